/*
 * Checks the channel between one client and the server: what may be sent, what is dropped on
 * arrival, and what the client remembers from the answers. Most tests look at the first player,
 * through Channel on the client's side and Deliver on the server's. Deliver hands a message
 * straight to that player's server object, so a test can send news that the rules would not
 * produce. Events are gathered in heard once a test has subscribed to PermittedEvent.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

public sealed class ChannelTests : IDisposable
{
    /// <summary>
    /// A new match of four for each test, because xUnit makes a new instance of the class for each.
    /// </summary>
    readonly SocialPlay play = new();
    readonly List<IMessage> heard = [];

    public void Dispose() => play.Dispose();

    Side One => play.Players[0];
    NetworkSocialMatch Channel => SocialPlay.Of(One);

    void Deliver(IMessage message)
    {
        play.Server.App.Do(() => play.OnServer(One).SceneObject.Get<NetworkSocialMatch>()!.Deliver(message));
        // Gives the message time to travel; without these ticks the asserts would look at the
        // client before it has arrived.
        play.Station.Tick(2);
    }

    [Fact]
    public void EightCommandsAtOnceAndNoLargeOnes()
    {
        play.Station.Until(() => Channel.HasOwnState);
        Channel.PermittedEvent += heard.Add;
        One.App.Do(() =>
        {
            // Submit says yes nine times, but that only means the client took the command. Eight
            // answers come back, so the ninth is lost after Submit.
            for (var i = 0; i < 9; i++) Assert.True(Channel.Submit(new SocialReadyCommand { Context = Channel.Context() }));
            Assert.False(Channel.Submit(new SocialReadyCommand { Context = new() { CorrelationId = new('x', 2048) } }));
            // An observation is no command, and the chat channel does not take a calibration
            // command; both are refused on the client, as is the overlong one above.
            Assert.False(Channel.Submit(new SocialMatchStateObservation()));
            Assert.False(SocialPlay.ChatOf(One).Submit(new StartCalibrationCommand()));
        });
        play.Station.Seconds(0.2);
        Assert.Equal(8, heard.OfType<SocialActionResultEvent>().Count());
        // The server's side has the opposite rule: a command given to Deliver throws.
        Assert.Throws<ArgumentException>(() => play.Server.App.Do(() => play.OnServer(One).SceneObject.Get<NetworkSocialMatch>()!.Deliver(new SocialReadyCommand())));
    }

    [Fact]
    public void OthersHearARepeatedGoodbyeOnce()
    {
        play.Begin();
        var (leaver, other) = (SocialPlay.Of(play.Crew[0]), SocialPlay.Of(play.Crew[1]));
        var revision = other.World.ServerRevision;
        play.Crew[0].App.Do(() =>
        {
            // A hundred requests within one turn of the client, so that they pile up before the
            // network can answer.
            for (var i = 0; i < 100; i++) leaver.RequestExplicitLeave();
        });
        play.Station.Seconds(0.5);
        Assert.True(leaver.ExplicitLeaveAcknowledged);
        // Bounds how far the others' world revision moves in this half second. A hundred separate
        // changes would go far past 8.
        Assert.InRange(other.World.ServerRevision - revision, 4ul, 8ul);
    }

    [Fact]
    public void AnswersTellWhatThePlayerWorksOn()
    {
        // Work is the default action; the third answer below differs from the last only by being a
        // TaskStep.
        void Answer(string work, bool accepted, bool completed, SocialAction action = SocialAction.WorkTask) =>
            Deliver(new SocialActionResultEvent { MatchId = Station.MatchId, WorkId = work, Accepted = accepted, Completed = completed, Action = action });
        Answer("one", true, false);
        Assert.Equal("one", Channel.ActiveWorkId);
        Answer("two", false, false);
        // Neither a refusal for other work nor a refused step of the same work ends it. Only the
        // last answer, a refusal of "one" itself, empties ActiveWorkId.
        Answer("one", false, false, SocialAction.TaskStep);
        Assert.Equal("one", Channel.ActiveWorkId);
        Answer("one", false, false);
        Assert.Equal("", Channel.ActiveWorkId);
    }

    [Fact]
    public void ForeignNewsIsDropped()
    {
        play.Station.Until(() => Channel.HasOwnState);
        // Subscribed after the own state has come, so that events of joining are less likely to be
        // counted as foreign news.
        Channel.PermittedEvent += heard.Add;
        // Each of the three messages is wrong in one respect: another player's state, another
        // observer, another match. The first two carry the right match id, so that check alone
        // would let them through.
        Deliver(new SocialOwnStateChangedEvent { State = new() { MatchId = Station.MatchId, HobrinId = "other" } });
        Deliver(new SocialVisibleActivityEvent { MatchId = Station.MatchId, ObserverHobrinId = "other" });
        Deliver(new SocialActionResultEvent { MatchId = "other" });
        Assert.Empty(heard);
        Assert.Equal(Channel.Self, Channel.Own.HobrinId);
    }

    [Fact]
    public void OldSightIsNoSight()
    {
        play.Begin();
        play.Place(new(-2, -1), [.. play.Players]);
        play.Station.Seconds(0.3);
        // Four stand together, and the player himself is not counted.
        Assert.Equal(3, One.App.Do(() => Channel.CaptureWorld()).Hobrins.Count);
        // The server says nothing for a while.
        for (var frame = 0; frame < 42; frame++)
        {
            // Only the clock and this one client move on; the server gets no tick and sends
            // nothing. 42 frames of 1/60 second make 0.7 seconds, after which the sight is too old
            // to be given out.
            play.Station.Time.Move(1.0 / 60);
            One.App.Tick();
        }
        var world = One.App.Do(() => Channel.CaptureWorld());
        // The capture still knows whose it is, though it shows nobody.
        Assert.Equal((0, Channel.Self), (world.Hobrins.Count, world.RecipientHobrinId));
    }

    [Fact]
    public void PeopleTalkToWhomTheySee()
    {
        play.Begin();
        var (speaker, near, far) = (play.Players[0], play.Players[1], play.Players[2]);
        play.Place(new(-2, -1), speaker, near);
        play.Place(new(5, -7), far);
        play.Station.Seconds(0.3);
        var chat = SocialPlay.ChatOf(speaker);
        // The order of the channels counts in this comparison.
        Assert.Equal(["direct", "proximity"], chat.Peers.AllowedChannels);
        Assert.Contains(chat.Peers.Peers, peer => peer.DisplayName == near.Own!.PlayerName);
        Assert.DoesNotContain(chat.Peers.Peers, peer => peer.HobrinId == SocialPlay.Of(far).Self);

        Say(far, "one");
        // Submit accepted the message, as Say asserts; the refusal comes back from beyond the
        // client and is counted later.
        play.Station.Until(() => chat.RejectedCount == 1, 5);
        Assert.StartsWith("communication_unavailable", chat.LastAction);
        Say(near, "two");
        // The first message must not be counted here, so one means that just the second was
        // received.
        play.Station.Until(() => chat.ClientReceivedCount == 1, 5);
        Assert.Equal("Тут кто-то есть?", SocialPlay.ChatOf(near).Inbox.Single().Text);
        Assert.Empty(SocialPlay.ChatOf(far).Inbox);

        void Say(Side to, string correlation) => speaker.App.Do(() => Assert.True(chat.Submit(new SendMessageCommand
        {
            MatchId = Station.MatchId, CorrelationId = correlation, RecipientHobrinId = SocialPlay.Of(to).Self, ChannelId = "direct", Text = "Тут кто-то есть?",
            TtlMs = 10_000,
        })));
    }
}
