/*
 * Plays whole social matches between several clients and a server, and checks both the course of
 * the match and what each client is allowed to see. The tests drive a SocialPlay: they place
 * people, send commands, and wait for the next phase before they go on. Visibility is judged by
 * the objects spawned on a client, because somebody hidden is not merely undrawn there but absent.
 * The later tests upset the clocks or the visibility system and check what remains.
 */
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

public class WholeMatchTests
{
    [Fact]
    public void FromBoardingToTheEnd()
    {
        using var play = new SocialPlay();
        play.Until(SocialPhase.WaitingForPlayers);
        // Before the match begins each client has a single spawned object, although four people
        // are connected.
        Assert.All(play.Players, player => Assert.Single(player.Network.Spawned));
        play.Begin();

        var (impostor, victim, finder, other) = (play.Impostor, play.Crew[0], play.Crew[1], play.Crew[2]);
        // The impostor and the victim share one place and the other two stand far off, so that the
        // kill has no witness and the body is at first unknown to the finder.
        play.Place(new(-2, -1), impostor, victim);
        play.Place(new(5, -7), finder, other);
        play.Station.Seconds(5);
        var target = SocialPlay.Of(victim).Self;
        var kill = play.Do(impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target });
        Assert.Equal(("kill_completed", true), (kill.ReasonCode, kill.Completed));
        Assert.Equal(SocialLife.Dead, SocialPlay.Of(victim).Own.Life);
        Assert.Single(victim.Network.Spawned);
        Assert.DoesNotContain(finder.Network.Spawned, each => each.SceneObject.Get<SocialBody>() is not null);

        // Coming near is what spawns the body on the finder's client; nothing else has changed
        // since the check above.
        play.Place(new(-1.5f, -1), finder);
        play.Station.Until(() => finder.Network.Spawned.Any(each => each.SceneObject.Get<SocialBody>() is not null));
        var body = finder.Network.Spawned.Select(each => each.SceneObject.Get<SocialBody>()).Single(each => each is not null)!;
        Assert.Equal((target, victim.Own!.PlayerName), (body.VictimId, body.VictimName));
        Assert.True(play.Do(finder, context => new SocialReportBodyCommand { Context = context, BodyId = body.BodyId }).Accepted);
        play.Until(SocialPhase.Discussion);
        // The report removes the body from the server too, so nobody can find it a second time.
        Assert.DoesNotContain(play.Server.Network.Spawned, each => each.SceneObject.Get<SocialBody>() is not null);

        play.Until(SocialPhase.Voting);
        var guilty = SocialPlay.Of(impostor).Self;
        // The victim is dead and the impostor casts no vote, so two votes against him decide the
        // meeting.
        foreach (var voter in (Side[])[finder, other])
            Assert.True(play.Do(voter, context => new SocialCastVoteCommand { Context = context, MeetingId = SocialPlay.Of(voter).Meeting.MeetingId, CandidateHobrinId = guilty }).Accepted);
        play.Until(SocialPhase.GameOver);
        Assert.All(play.Players, player => Assert.Equal("impostors_eliminated", SocialPlay.Of(player).Postgame.Summary.WinReason));
        Assert.Contains("HOBRIN_SOCIAL game_over winner=Crew reason=impostors_eliminated duration_ms=", play.Server.Log);
    }

    [Fact]
    public void NobodyIsInTheWayBeforeHeCanBeSeen()
    {
        using var play = new SocialPlay();
        play.Until(SocialPhase.WaitingForPlayers);
        foreach (var player in play.Players) play.Place(new(-2, -1), player);
        // All four stand on one spot while they wait, so there is one distinct position. Beginning
        // the match must spread them over four.
        Assert.Single(Places());
        play.Begin().Station.Seconds(0.5);
        Assert.Equal(4, Places().Count());

        IEnumerable<System.Numerics.Vector3> Places() => play.Players.Select(player => play.OnServer(player).SceneObject.Position).Distinct();
    }

    /// One player's clock is wrong, and the server's is set in the middle of the match.
    [Theory]
    [InlineData(-180_000)]
    [InlineData(3_600_000)]
    public void WrongClocksHarmNoMatch(long by)
    {
        using var play = new SocialPlay(players: 3);
        var client = play.Station.Client();
        // The clock is put wrong before this client joins, so admission and the start of the match
        // already run with it. The values are three minutes behind and one hour ahead.
        client.Machine.Ahead = by;
        play.Players.Add(play.Station.Join(client, "Player D"));
        play.Begin();
        // Now the server's clock jumps by the same amount, while the match is running. The three
        // other clients keep theirs.
        play.Server.Machine.Ahead = by;
        play.Station.Seconds(2);
        Assert.All(play.Players, player => Assert.NotEmpty(player.App.Do(SocialPlay.Of(player).CaptureWorld).Hobrins));
        play.Place(new(0, -0.1f), client);
        Assert.True(play.Do(client, context => new SocialCallMeetingCommand { Context = context }).Accepted);
        play.Until(SocialPhase.Discussion);
    }

    [Fact]
    public void SightSwitchedOffHidesEverybody()
    {
        using var play = new SocialPlay().Begin();
        play.Place(new(-2, -1), [.. play.Players]);
        // Everybody has to be visible first, or the check after switching off would prove nothing.
        play.Station.Until(() => play.Players.TrueForAll(player => player.Network.Spawned.Count == 4));
        play.Server.App.Do(() => play.Server.Network.SceneObject.Get<SocialVisibilitySystem>()!.Enabled = false);
        play.Station.Seconds(0.5);
        // Without the system only a player's own character stays spawned: a failure hides people
        // rather than showing them.
        Assert.All(play.Players, player => Assert.Same(player.Own!.Object, Assert.Single(player.Network.Spawned)));
    }

    [Fact]
    public void AFaultThatHidesEverybodyIsLoggedOnce()
    {
        using var play = new SocialPlay().Begin();
        // The policy now throws whenever it is asked, and everybody but oneself must disappear
        // again.
        play.Server.App.Do(() => play.Server.Network.SceneObject.Get<SocialVisibilitySystem>()!.ObserverPolicy = (_, _) => throw new InvalidOperationException("Nobody knows."));
        play.Station.Seconds(0.5);
        Assert.All(play.Players, player => Assert.Single(player.Network.Spawned));
        // Splitting gives one piece more than there are matches, so two pieces mean one entry in
        // the log, however often the policy failed in that half second.
        Assert.Equal(2, play.Server.Log.Split("Nobody knows.").Length);
    }
}
