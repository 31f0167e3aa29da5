/*
 * Plays matches on a simulated station and checks what the server lets spectators know and how it
 * paces them. SocialPlay supplies the server and the players, Watch adds a spectator, and Seconds,
 * Tick and Until move the shared time. The server sends about thirty views a second to a spectator
 * and holds back once eight are unanswered; receipts free that window, while a separate message
 * confirms that a picture was presented. The witness tests call Draw just ahead of the kill,
 * because the projector counts only a recently confirmed picture.
 */
using System.Numerics;
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Engine;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Game;

/// Real matches with real spectators. They have no screens, so the test confirms their pictures for them.
public class WatchedMatchTests
{
    static readonly Vector2 Hall = new(0, -0.94f);

    static BroadcastSession Of(Side side) => side.Broadcast();
    static Side Watch(SocialPlay play, char name, ulong generation = 1) => play.Station.Watch(name, generation);

    /// <summary>
    /// Confirms the latest received view by hand, since MarkPresented declines without a screen.
    /// Each message is a four-byte length followed by the acknowledgement. The second one claims a
    /// byte more than it carries, so each call should add one accepted and one rejected message to
    /// the server's counters.
    /// </summary>
    static void Draw(Side watcher)
    {
        var view = Of(watcher).Received!;
        var ack = new BroadcastPresentationAck { Scope = view.Scope, RenderedSequence = view.Sequence, FrameCounter = 1, Width = 800, Height = 600 }.ToByteArray();
        watcher.App.Do(() =>
        {
            Assert.False(Of(watcher).MarkPresented(view, [], 1, 800, 600, false));
            watcher.Network.Messages.Send(BroadcastSession.PresentedMessage, 0, [.. BitConverter.GetBytes(ack.Length), .. ack], Delivery.Reliable);
            watcher.Network.Messages.Send(BroadcastSession.PresentedMessage, 0, [.. BitConverter.GetBytes(ack.Length + 1), .. ack], Delivery.Reliable);
        });
    }

    [Fact]
    public void WitnessLearnsOfTheKillAndADeafOneSlowsNobody()
    {
        using var play = new SocialPlay().Begin();
        var (watcher, deaf) = (Watch(play, 'b'), Watch(play, 'c'));
        // Without a handler for views this spectator sends no receipts, so its window fills up and
        // stays full.
        deaf.Network.Messages.Unregister(BroadcastSession.ViewMessage);
        var (impostor, victim) = (play.Impostor, play.Crew[0]);
        play.Place(new(20, 20), play.Crew[1..]);
        play.Place(Hall, impostor, victim);
        play.Station.Seconds(6);

        var server = Of(play.Server);
        // The counters run from the start of the match, so the test compares them across one
        // second. In that second the watcher gets about thirty views, and the deaf one is skipped
        // about as often.
        var (sent, full) = (server.MotionDiagnostics().server_views_sent, server.MotionDiagnostics().server_window_full_skips);
        play.Station.Seconds(1);
        Assert.InRange(server.MotionDiagnostics().server_views_sent - sent, 28, 31);
        Assert.InRange(server.MotionDiagnostics().server_window_full_skips - full, 28, 31);
        Assert.Equal(8, server.MotionDiagnostics().server_inflight_current_max);

        var view = Of(watcher).Received!;
        // Two are in sight in the hall, but the camera targets name all four players, including
        // those sent away to (20, 20).
        Assert.Equal(2, view.Hobrins.Count);
        Assert.Equal(4, view.CameraTargets.Count);
        Draw(watcher);
        // Gives both messages time to reach the server before its counters are read and the kill
        // follows.
        play.Station.Tick(3);
        Assert.Equal((1, 1), (server.MotionDiagnostics().server_presented_accepted, server.MotionDiagnostics().server_presented_rejected));

        var target = SocialPlay.Of(victim).Self;
        Assert.True(play.Do(impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target }).Accepted);
        play.Station.Seconds(0.2);
        var seen = Of(watcher).Received!;
        var attack = Assert.Single(seen.Facts, fact => fact.Predicate == "attack-witnessed");
        // The fact names killer and victim, and its label is the id of the body that now lies in
        // the view, which ties the two together.
        Assert.Equal((SocialPlay.Of(impostor).Self, target, Assert.Single(seen.Bodies).BodyId), (attack.HobrinId, attack.TargetHobrinId, attack.Label));
        Assert.DoesNotContain(seen.Hobrins, each => each.HobrinId == target);
    }

    [Fact]
    public void AKillIsWitnessedThoughTheVictimsLineIsCut()
    {
        using var play = new SocialPlay().Begin();
        var watcher = Watch(play, 'b');
        var (impostor, victim) = (play.Impostor, play.Crew[0]);
        var target = SocialPlay.Of(victim).Self;
        // The credential has to be there before the line is cut: the test relies on the server
        // retaining the victim, so that there is still somebody to kill.
        play.Station.Until(() => victim.Session.HasPrivateResumeCredential);
        play.Place(Hall, impostor, victim);
        play.Station.Seconds(5);
        ((MemoryTransport)victim.Network.Settings.Transport!).Cut();
        play.Station.Until(() => play.Server.Session.RetainedSocialPlayers.Any());
        // Drawn only after the server has noticed the loss, since waiting for that could leave an
        // earlier confirmation too old.
        Draw(watcher);
        play.Station.Tick(3);
        Assert.True(play.Do(impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target }).Accepted);
        play.Station.Seconds(0.2);
        Assert.Single(Of(watcher).Received!.Facts, fact => fact.Predicate == "attack-witnessed");
    }

    [Fact]
    public void WhoeverWalksMovesEvenly()
    {
        using var play = new SocialPlay().Begin();
        var session = Of(Watch(play, 'b'));
        // Everyone else is out of sight, so the single walker can be picked from each view without
        // looking at ids.
        play.Place(new(20, 20), [.. play.Players.Skip(1)]);
        play.Place(new(-2.5f, -2.5f), play.Players[0]);
        play.Players[0].Own!.SetLocalInputSource(new Steering { Value = new(1, 0) });
        // Lets the walker reach full speed first; while speeding up, the steps between views would
        // differ.
        play.Station.Seconds(0.5);
        for (var (view, before) = (0, float.NaN); view < 20; view++)
        {
            // Two ticks make one view. At a full speed of 2.6 a second and thirty views a second,
            // each must lie 2.6 / 30, about 0.087, beyond the last. The first round has nothing to
            // compare with and just sets the start.
            play.Station.Tick(2);
            var at = Assert.Single(session.Received!.Hobrins).X;
            if (view > 0) Assert.Equal(2.6f / 30, at - before, 0.002f);
            before = at;
        }
    }

    [Fact]
    public void CameraTurnsAtARequestAndASpectatorComesBack()
    {
        using var play = new SocialPlay().Begin();
        var watcher = Watch(play, 'b');
        // The projector refuses another view during the first eight seconds.
        play.Station.Seconds(8);
        var session = Of(watcher);
        BroadcastViewSelectionResultEvent? answer = null;
        session.SelectionResult += result => answer = result;
        watcher.App.Do(() => Assert.True(session.Select(new()
        {
            Scope = session.Received!.Scope, CorrelationId = new('e', 32), AnchorId = "security", ExpiresAtUnixMs = play.Station.Time.UtcMs + 2000,
        })));
        // Waits for both the answer and a view of epoch 2, since having one doesn't mean that the
        // other has arrived.
        play.Station.Until(() => answer is not null && session.Received!.Scope.ViewEpoch == 2, 2);
        Assert.True(answer!.Accepted);
        Assert.Equal("security", session.Received!.Camera.AnchorId);

        watcher.App.Do(watcher.Session.Disconnect);
        // The server must have let go of the old binding before the same observer returns, now
        // with generation 2.
        play.Station.Until(() => play.Server.Session.ObserverBindings.Count == 0, 10);
        // The security camera is not carried over: the returning spectator starts in the main hall
        // at epoch 1 again.
        var again = Of(Watch(play, 'b', 2)).Received!;
        Assert.Equal(("main-hall", 1ul), (again.Camera.AnchorId, again.Scope.ViewEpoch));
    }

    /// One never answers, the other only twice a second: players notice nothing, and the slow one always gets the latest.
    [Fact]
    public void TwoBadSpectatorsSlowDownNobody()
    {
        using var play = new SocialPlay().Begin();
        var (slow, deaf) = (Watch(play, 'b'), Watch(play, 'c'));
        deaf.Network.Messages.Unregister(BroadcastSession.ViewMessage);
        var (news, latest, behind) = (0, 0ul, 0L);
        slow.App.Do(() =>
        {
            // Replaces the handler that sends receipts, so the loop below alone decides when one
            // goes out. The first four bytes are the length, which the parser must not see.
            slow.Network.Messages.Unregister(BroadcastSession.ViewMessage);
            slow.Network.Messages.Register(BroadcastSession.ViewMessage, (_, data) =>
            {
                var view = BroadcastView.Parser.ParseFrom(data[4..]);
                (latest, behind) = (view.Sequence, Math.Max(behind, play.Station.Time.UtcMs - view.ObservedAtUnixMs));
            });
        });
        play.Station.Seconds(1);
        var player = SocialPlay.Of(play.Crew[0]);
        player.PermittedEvent += _ => news++;
        var (sent, revision) = (Of(play.Server).MotionDiagnostics().server_views_sent, player.World.ServerRevision);
        for (var turn = 0; turn < 20; turn++)
        {
            // One receipt for the latest sequence frees the whole window, not just one place in
            // it.
            slow.App.Do(() => slow.Network.Messages.Send(BroadcastSession.ReceiptMessage, 0, BitConverter.GetBytes(latest), Delivery.Reliable));
            play.Station.Seconds(0.5);
            Assert.True(play.Crew[0].Own!.AuthoritativeSnapshotAge < 0.1);
        }
        // Twenty receipts, each freeing eight places, allow 160 views in these ten seconds; the
        // deaf spectator adds none.
        Assert.Equal(160, Of(play.Server).MotionDiagnostics().server_views_sent - sent, 8.0);
        // Views that find no room are skipped and not queued, so even the slow spectator gets none
        // older than 100 ms.
        Assert.InRange(behind, 0, 100);
        // About ten revisions a second reach the player over the ten seconds, as if nobody lagged.
        Assert.InRange(player.World.ServerRevision - revision, 95ul, 105ul);
    }

    /// Somebody who watches the hall learns neither of a murder in storage, nor what is said in private, nor who is who, until all may know.
    [Fact]
    public void NoSecretComesBeforeItsTime()
    {
        using var play = new SocialPlay(5).Begin();
        var (impostor, victim, finder, friend) = (play.Impostor, play.Crew[0], play.Crew[1], play.Crew[2]);
        Tap? tap = null;
        // The tap is put around the transport before station time moves on, so it hears the
        // admission as well as the views.
        var watcher = play.Station.Watch('b', prepare: side => side.Network.Settings.Transport = tap = new(side.Network.Settings.Transport!));
        // Murderer and victim are out of the hall's sight, a third player is elsewhere, and the
        // two who will talk stand right in front of the camera.
        play.Place(new(5, -7), impostor, victim);
        play.Place(new(6.4f, 3), play.Crew[3]);
        play.Place(Hall, finder, friend);
        play.Station.Seconds(5);
        // A spectator is given views and no networked objects, which could otherwise give away
        // hidden players.
        Assert.Empty(watcher.Network.Spawned);

        var target = SocialPlay.Of(victim).Self;
        Assert.True(play.Do(impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target }).Accepted);
        finder.App.Do(() => Assert.True(SocialPlay.ChatOf(finder).Submit(new SendMessageCommand
        {
            MatchId = Station.MatchId, CorrelationId = "private", RecipientHobrinId = SocialPlay.Of(friend).Self, ChannelId = "direct", Text = "Between you and me", TtlMs = 10_000,
        })));
        // The message must really have been delivered, or its absence from the tap would prove
        // nothing.
        play.Station.Until(() => SocialPlay.ChatOf(friend).Inbox.Any());
        play.Station.Seconds(2);
        var body = play.Server.Network.Spawned.Select(each => each.SceneObject.Get<SocialBody>()).Single(each => each is not null)!.BodyId;
        // Also shows that the tap finds an id when one does pass, which gives the next line its
        // worth.
        Assert.True(tap!.Knows(target));    // from the roster of all who play
        Assert.False(tap.Knows(body) || tap.Knows("Between you and me") || tap.Knows("parity"));
        var view = Of(watcher).Received!;
        Assert.Equal((2, 0, 0), (view.Hobrins.Count, view.Bodies.Count, view.FinalPlayers.Count));
    }

    /// The end is shown to the last spectator, and the server's report tells how the views flowed.
    [Fact]
    public void AMatchEndsWhileItIsWatched()
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-watched").FullName;
        try
        {
            // Declared inside the try, so the match is disposed before the finally block deletes
            // the folder it writes to.
            using var play = new SocialPlay(instead: new() { ["HOBRIN_SOCIAL_SUMMARY_DIRECTORY"] = folder }).Begin();
            var watcher = Watch(play, 'b');
            play.Station.Seconds(5);
            // Of four players one is the impostor, so two kills leave one against one and the
            // match ends by parity. The array fixes both victims before the first dies.
            foreach (var victim in play.Crew.Take(2).ToArray())
            {
                play.Place(Hall, play.Impostor, victim);
                var target = SocialPlay.Of(victim).Self;
                Assert.Equal(SocialAlignment.Unspecified, Of(watcher).Received!.WinningSide);
                Assert.True(play.Do(play.Impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target }).Accepted);
                play.Station.Seconds(5.1);
            }
            var end = Of(watcher).Received!;
            Assert.Equal((true, SocialAlignment.Impostor, "parity", 4), (end.Terminal, end.WinningSide, end.WinReason, end.FinalPlayers.Count));
            var report = Json.Read<BroadcastSession.MotionSnapshot>(File.ReadAllText(Path.Combine(folder, Station.MatchId + ".broadcast-performance.json")));
            // The second kill comes after about 10.1 seconds of watching, which at thirty views a
            // second makes some 300.
            Assert.InRange(report.server_views_sent, 200, 400);
            Assert.Equal(0, report.server_send_failures + report.server_oversize + report.server_receipts_rejected);
        }
        finally { Directory.Delete(folder, recursive: true); }
    }
}
