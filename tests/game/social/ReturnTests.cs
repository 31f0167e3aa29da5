/*
 * Breaks a player's connection at different moments and checks that he gets the same seat, role
 * and place again, or loses them when he stays away too long. A test waits for the resume
 * credential, cuts the line or lets the server disconnect, and returns through ComeBack or through
 * a second client with an exchanged credential. Own is null on a client while it is out, so
 * anything read through SocialPlay.Of must be read before the cut or after the return. The number
 * of objects spawned on the server shows whether a seat is kept or doubled.
 */
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Game;

/// A player whose connection is lost and who comes back into the running match.
public class ReturnTests
{
    static void ComeBack(SocialPlay play, Side player)
    {
        // Resuming is possible only once the client itself has noticed the loss, which takes a
        // while.
        play.Station.Until(() => player.Session.CanResume, 20);
        player.App.Do(player.Session.ResumeConnection);
        // Own is tested first, because Of would fail without it.
        play.Station.Until(() => player.Own is not null && SocialPlay.Of(player).HasOwnState);
    }

    [Fact]
    public void InEveryPhase()
    {
        using var play = new SocialPlay();
        // Without a credential there is no way back, so the first cut must wait for it.
        foreach (var player in play.Players) play.Station.Until(() => player.Session.HasPrivateResumeCredential);
        var dropper = play.Players[0];
        var self = SocialPlay.Of(dropper).Self;
        // The number of the connection that is running now. DropAndReturn raises it before
        // comparing, so the first return expects 2 and the sixth 7.
        ulong generation = 1;
        var alignment = SocialAlignment.Unspecified;

        DropAndReturn(SocialPhase.WaitingForPlayers);
        // Begin would run on to Exploration, but the next cut has to fall into the dealing of
        // roles.
        foreach (var player in play.Players) Assert.True(play.Do(player, context => new SocialReadyCommand { Context = context, Ready = true }).Accepted);
        play.Until(SocialPhase.RoleAssignment);
        // The local function below captures this variable, so later returns are compared with the
        // role dealt here.
        alignment = SocialPlay.Of(dropper).Own.Alignment;
        Assert.NotEqual(SocialAlignment.Unspecified, alignment);
        // The argument is the phase expected after the return, not the one of the cut. Here the
        // line is cut during RoleAssignment and the player comes back in Exploration.
        DropAndReturn(SocialPhase.Exploration);
        // Taken after one return and compared after the next, so the character must not move while
        // its player is away.
        var place = play.OnServer(dropper).SceneObject.Position;
        DropAndReturn(SocialPhase.Exploration);
        Assert.Equal(place, play.OnServer(dropper).SceneObject.Position);

        var caller = play.Players[1];
        play.Place(new(0, -0.1f), caller);
        Assert.Equal("meeting_started", play.Do(caller, context => new SocialCallMeetingCommand { Context = context }).ReasonCode);
        play.Until(SocialPhase.Discussion);
        DropAndReturn(SocialPhase.Discussion);
        play.Until(SocialPhase.Voting);
        DropAndReturn(SocialPhase.Voting);
        // The player who has just returned must be able to vote, which shows that his new
        // connection acts for the old seat.
        Assert.True(play.Do(dropper, context => new SocialCastVoteCommand { Context = context, MeetingId = SocialPlay.Of(dropper).Meeting.MeetingId, Skip = true }).Accepted);
        play.Until(SocialPhase.VoteResolution);
        // Cut during VoteResolution; the meeting is over when he returns.
        DropAndReturn(SocialPhase.Exploration);

        // The dealing of roles and a vote's result pass while the player is away.
        void DropAndReturn(SocialPhase phase)
        {
            ((MemoryTransport)dropper.Network.Settings.Transport!).Cut();
            // The client must have lost its character first, or ComeBack could look at the old
            // one.
            play.Station.Until(() => dropper.Own is null, 20);
            ComeBack(play, dropper);
            var channel = SocialPlay.Of(dropper);
            Assert.Equal((self, ++generation, phase), (channel.Self, channel.Own.ConnectionGeneration, channel.State.Phase));
            // Four means that the character was neither removed nor joined by a second one.
            Assert.Equal(4, play.Server.Network.Spawned.Count);
            // In the waiting room no role has been dealt yet, so there is nothing to compare.
            if (phase != SocialPhase.WaitingForPlayers) Assert.Equal((SocialLife.Alive, alignment), (channel.Own.Life, channel.Own.Alignment));
        }
    }

    /// The player's clock is wrong, and the server's is set while he is away.
    [Theory]
    [InlineData(-180_000)]
    [InlineData(3_600_000)]
    public void WrongClocksCostNobodyHisPlace(long by)
    {
        using var play = new SocialPlay(players: 3);
        var player = play.Station.Client();
        // The clock is set before joining, so the first admission already meets it. That is why
        // this player is not made by the constructor.
        player.Machine.Ahead = by;
        play.Players.Add(play.Station.Join(player, "Player D"));
        play.Begin();
        ((MemoryTransport)player.Network.Settings.Transport!).Cut();
        play.Station.Until(() => player.Own is null, 20);
        // The server's clock is off for just one second, and only while the player is out; it is
        // right again when he returns.
        play.Server.Machine.Ahead = by;
        play.Station.Seconds(1);
        play.Server.Machine.Ahead = 0;
        ComeBack(play, player);
        Assert.Equal(4, play.Server.Network.Spawned.Count);
    }

    /// A program that was killed has said no farewell. Another one with its credential takes its seat once the server has noticed the silence.
    [Fact]
    public void AfterItsProgramWasKilled()
    {
        using var play = new SocialPlay(players: 3);
        var victim = play.Station.Client();
        // The inner line is kept, because Kill needs it and not the tap around it.
        var line = (MemoryTransport)victim.Network.Settings.Transport!;
        var tap = new Tap(line);
        // The tap must be in place before the client joins, to record the credential when it
        // arrives.
        victim.Network.Settings.Transport = tap;
        play.Players.Add(play.Station.Join(victim, "Killed"));
        play.Station.Until(() => victim.Session.HasPrivateResumeCredential);
        play.Begin();
        // Read now, since a killed client can no longer be asked.
        var (self, alignment, place) = (SocialPlay.Of(victim).Self, SocialPlay.Of(victim).Own.Alignment, play.OnServer(victim).SceneObject.Position);
        // Finds the credential in the raw received bytes. Latin-1 turns each byte into one
        // character, so binary data around it does no harm, and ECMAScript keeps \w to ASCII
        // letters, digits and underscore. The last match is the newest credential.
        var credential = System.Text.RegularExpressions.Regex.Matches(System.Text.Encoding.Latin1.GetString(tap.Heard.ToArray()), @"ar1\.[\w-]+\.[\w-]{43}", System.Text.RegularExpressions.RegexOptions.ECMAScript)[^1].Value;

        victim.Kill(line);
        // The server has had no farewell and must first notice the silence; until then the seat is
        // still taken.
        play.Station.Seconds(8);
        var again = play.Station.Client();
        again.App.Do(() => again.Session.Connect(play.Exchanged(credential)));
        play.Station.Until(() => again.Own is not null && SocialPlay.Of(again).HasOwnState, 10);
        var channel = SocialPlay.Of(again);
        // It is the second connection of the same seat, hence generation 2.
        Assert.Equal((self, alignment, SocialLife.Alive, 2ul), (channel.Self, channel.Own.Alignment, channel.Own.Life, channel.Own.ConnectionGeneration));
        Assert.Equal(place, play.OnServer(again).SceneObject.Position);
    }

    /// A second window with the same credential finds the seat taken, and whoever sits there stays.
    [Fact]
    public void OnlyOneComesBack()
    {
        using var play = new SocialPlay();
        var player = play.Players[0];
        play.Station.Until(() => player.Session.HasPrivateResumeCredential);
        // Here the server ends the connection, so the seat is free at once for the first window's
        // return.
        play.Server.App.Do(() => play.Server.Network.Disconnect(player.Network.LocalClientId));
        play.Station.Until(() => player.Session.CanResume, 20);

        // The first window's way back is remembered and used again by the second.
        player.App.Do(player.Session.ResumeConnection);
        play.Station.Until(() => player.Own is not null);
        var self = SocialPlay.Of(player).Self;
        var second = play.Station.Client();
        // Uses the body of the last /resume request, the one that the first window has just sent.
        second.App.Do(() => second.Session.Connect(play.ExchangedAgain()));
        // The second window is expected to hear a refusal, so the wait is for a message and not
        // for a character.
        play.Station.Until(() => second.Heard.Count > 0, 30);
        Assert.StartsWith("This connection cannot be admitted", second.Heard[0]);
        Assert.Equal(self, SocialPlay.Of(player).Self);
        Assert.True(player.Session.IsConnected);
    }

    [Fact]
    public void WhoStaysAwayIsOut()
    {
        using var play = new SocialPlay();
        foreach (var player in play.Players) play.Station.Until(() => player.Session.HasPrivateResumeCredential);
        play.Begin();
        // Chosen before the disconnect, because Crew reads each player's own state and fails for
        // one who is out.
        var gone = play.Crew[0];
        play.Server.App.Do(() => play.Server.Network.Disconnect(gone.Network.LocalClientId));
        // The seat is still held after 29 seconds and gone after 31, so the limit lies between the
        // two.
        play.Station.Seconds(29);
        Assert.Equal(4, play.Server.Network.Spawned.Count);
        play.Station.Seconds(2);
        Assert.Equal(3, play.Server.Network.Spawned.Count);
        // Asks somebody who stayed; the match goes on without the lost player.
        Assert.Equal(SocialPhase.Exploration, SocialPlay.Of(play.Players.First(player => player != gone)).State.Phase);
    }

    /// The end waits for whoever was away when it came.
    [Fact]
    public void AfterTheEnd()
    {
        using var play = new SocialPlay();
        foreach (var player in play.Players) play.Station.Until(() => player.Session.HasPrivateResumeCredential);
        play.Begin();
        // Roles are read while everybody is connected, since both properties need each player's
        // character.
        var (impostor, crew) = (play.Impostor, play.Crew);
        play.Place(new(0, -0.1f), crew[0]);
        Assert.True(play.Do(crew[0], context => new SocialCallMeetingCommand { Context = context }).Accepted);
        play.Until(SocialPhase.Voting);
        var guilty = SocialPlay.Of(impostor).Self;
        // All three of the crew vote for the impostor, which ends the match with the reason
        // checked below.
        foreach (var voter in crew)
            Assert.True(play.Do(voter, context => new SocialCastVoteCommand { Context = context, MeetingId = SocialPlay.Of(voter).Meeting.MeetingId, CandidateHobrinId = guilty }).Accepted);
        play.Until(SocialPhase.GameOver);
        ((MemoryTransport)crew[1].Network.Settings.Transport!).Cut();
        play.Station.Until(() => crew[1].Own is null, 20);
        ComeBack(play, crew[1]);
        Assert.Equal(SocialPhase.GameOver, SocialPlay.Of(crew[1]).State.Phase);
        // The summary came out while he was connected, but his new character must receive it
        // again.
        Assert.Equal("impostors_eliminated", SocialPlay.Of(crew[1]).Postgame.Summary.WinReason);
    }
}
