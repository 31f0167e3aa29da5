using System.Numerics;
using Google.Protobuf;
using Hobrin;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Broadcast;

/// Real matches with real spectators. They have no screens, so the test confirms their pictures for them.
public class WatchedMatchTests
{
    static readonly Vector2 Hall = new(0, -0.94f);

    static BroadcastSession Of(Side side) => side.Network.SceneObject.Get<BroadcastSession>()!;

    static Side Watch(SocialPlay play, char name, ulong generation = 1)
    {
        var (station, watcher) = (play.Station, play.Station.Client());
        var identity = new ObserverTicketClaims
        {
            audience = ObserverTicketCodec.Audience, lobbyId = Station.MatchId, broadcastSessionId = new(name, 32), observerId = new(name, 32),
            gameVersion = "0.10.0", protocolVersion = "4", expiresAt = station.Time.UtcMs / 1000 + 60, nonce = Guid.NewGuid().ToString("N"), connectionGeneration = generation,
        };
        var admission = Station.Admission(Station.Claims("Watcher", 900, 0), MatchSession.Social);
        admission.joinTicket = ObserverTicketCodec.Sign(TicketClaims.Write(identity), Station.Secret);
        watcher.App.Do(() => watcher.Session.ConnectObserver(admission, identity));
        station.Until(() => Of(watcher).Fresh, 10);
        return watcher;
    }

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
        deaf.Network.Messages.Unregister(BroadcastSession.ViewMessage);
        var (impostor, victim) = (play.Impostor, play.Crew[0]);
        play.Place(new(20, 20), play.Crew[1..]);
        play.Place(Hall, impostor, victim);
        play.Station.Seconds(6);

        var server = Of(play.Server);
        var (sent, full) = (server.MotionDiagnostics().server_views_sent, server.MotionDiagnostics().server_window_full_skips);
        play.Station.Seconds(1);
        Assert.InRange(server.MotionDiagnostics().server_views_sent - sent, 28, 31);
        Assert.InRange(server.MotionDiagnostics().server_window_full_skips - full, 28, 31);
        Assert.Equal(8, server.MotionDiagnostics().server_inflight_current_max);

        var view = Of(watcher).Received!;
        Assert.Equal(2, view.Hobrins.Count);
        Assert.Equal(4, view.CameraTargets.Count);
        Draw(watcher);
        play.Station.Tick(3);
        Assert.Equal((1, 1), (server.MotionDiagnostics().server_presented_accepted, server.MotionDiagnostics().server_presented_rejected));

        var target = SocialPlay.Of(victim).Self;
        Assert.True(play.Do(impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target }).Accepted);
        play.Station.Seconds(0.2);
        var seen = Of(watcher).Received!;
        var attack = Assert.Single(seen.Facts, fact => fact.Predicate == "attack-witnessed");
        Assert.Equal((SocialPlay.Of(impostor).Self, target, Assert.Single(seen.Bodies).BodyId), (attack.HobrinId, attack.TargetHobrinId, attack.Label));
        Assert.DoesNotContain(seen.Hobrins, each => each.HobrinId == target);
    }

    [Fact]
    public void CameraTurnsAtARequestAndASpectatorComesBack()
    {
        using var play = new SocialPlay().Begin();
        var watcher = Watch(play, 'b');
        play.Station.Seconds(8);
        var session = Of(watcher);
        BroadcastViewSelectionResultEvent? answer = null;
        session.SelectionResult += result => answer = result;
        watcher.App.Do(() => Assert.True(session.Select(new()
        {
            Scope = session.Received!.Scope, CorrelationId = new('e', 32), AnchorId = "security", ExpiresAtUnixMs = play.Station.Time.UtcMs + 2000,
        })));
        play.Station.Until(() => answer is not null && session.Received!.Scope.ViewEpoch == 2, 2);
        Assert.True(answer!.Accepted);
        Assert.Equal("security", session.Received!.Camera.AnchorId);

        watcher.App.Do(watcher.Session.Disconnect);
        play.Station.Until(() => play.Server.Session.ObserverBindings.Count == 0, 10);
        var again = Of(Watch(play, 'b', 2)).Received!;
        Assert.Equal(("main-hall", 1ul), (again.Camera.AnchorId, again.Scope.ViewEpoch));
    }
}
