using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using Pelmora.Engine;

namespace Pelmora.Net;

public class ConnectionTests
{
    [Theory, InlineData(Wire.Memory), InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void AClientComesSeesItsFigureAndGoes(Wire wire)
    {
        using var play = new Play(wire);
        var client = play.Client("ticket");
        Assert.True(client.Network is { IsListening: true, IsClient: true, IsConnectedClient: false, LocalClientId: ulong.MaxValue });
        play.Until(() => client.Own is not null);

        Assert.Equal(["connected 1"], client.Heard);
        Assert.Equal(["connected 1"], play.Server.Heard);
        Assert.Equal([1ul], play.Server.Network.ConnectedClientIds);
        Assert.True(client.Own!.IsOwner && client.Own.Object.IsPlayerObject);
        Assert.Equal(client.Own.Object.Id, play.Server.Network.PlayerObjectOf(1)!.Id);

        client.Own.Ask(7);
        client.Network.Shutdown();
        Assert.False(client.Network.IsListening || client.Network.IsClient);
        var figure = play.Server.PlayerOf(1)!;
        play.Until(() => play.Server.Heard.Count == 2);
        Assert.Equal("1: 7", figure.Heard[^2]);
        play.Until(() => !client.Network.ShutdownInProgress);
        Assert.Equal(["connected 1"], client.Heard);
        Assert.Equal(["connected 1", "disconnected 1"], play.Server.Heard);
        Assert.Empty(play.Server.Network.Spawned);
        Assert.Equal(LinkEnd.Left, play.Server.Network.LastDisconnect);
    }

    [Theory, InlineData(Wire.Memory), InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void WhoIsRefusedIsToldWhy(Wire wire)
    {
        using var play = new Play(wire);
        byte[]? told = null;
        play.Server.Network.Approve = (data, _, response) => { told = data; response.Reason = "Недействительный билет"; };
        var client = play.Client("билет");
        play.Until(() => !client.Network.IsListening);

        Assert.Equal("билет"u8.ToArray(), told);
        Assert.Equal("Недействительный билет", client.Network.DisconnectReason);
        Assert.Equal(LinkEnd.Refused, client.Network.LastDisconnect);
        Assert.Equal([$"disconnected {ulong.MaxValue}"], client.Heard);
        Assert.Empty(play.Server.Heard);
        Assert.Empty(play.Server.Network.ConnectedClientIds);
    }

    [Theory, InlineData(Wire.Memory), InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void AKickTakesEffectInTheNextFrameAndCarriesItsReason(Wire wire)
    {
        using var play = new Play(wire);
        var client = play.Connected();
        play.Server.Network.Disconnect(1, "enough");
        Assert.Equal(["connected 1"], play.Server.Heard);
        play.Tick();
        Assert.Equal(["connected 1", "disconnected 1"], play.Server.Heard);
        play.Until(() => !client.Network.IsListening);
        Assert.Equal(["connected 1", "disconnected 1"], client.Heard);
        Assert.Equal("enough", client.Network.DisconnectReason);
        Assert.Equal(1ul, client.Network.LocalClientId);
        Assert.Empty(client.Network.Spawned);
    }

    [Fact]
    public void AKickInsideACallbackWaitsForTheNextFrame()
    {
        using var play = new Play();
        play.Connected();
        play.Connected();
        play.Server.Network.ClientDisconnected += _ => play.Server.Network.Disconnect(2);
        play.Server.Network.Disconnect(1);
        play.Tick();
        Assert.Equal("disconnected 1", play.Server.Heard[^1]);
        play.Tick();
        Assert.Equal("disconnected 2", play.Server.Heard[^1]);
    }

    [Theory, InlineData(Wire.Memory), InlineData(Wire.Udp)]
    public void WhereNobodyListensThereIsNoCallback(Wire wire)
    {
        using var play = new Play(wire);
        var client = play.Join("client");
        client.Network.Settings.ConnectAttempts = 2;
        Assert.True(client.Network.StartClient("127.0.0.1", 9, []));
        play.Until(() => !client.Network.IsListening);
        Assert.Equal(["failed"], client.Heard);
        Assert.Equal(LinkEnd.Unreachable, client.Network.LastDisconnect);
        Assert.Null(client.Network.DisconnectReason);
    }

    [Fact]
    public void AnAnswerMayComeLate()
    {
        using var play = new Play();
        var answers = new Dictionary<ulong, ApprovalResponse>();
        play.Server.Network.Approve = (_, id, response) => { response.Pending = true; answers[id] = response; };
        var early = play.Client();
        var late = play.Client();
        var gone = play.Client();
        var forgotten = play.Client();
        play.Seconds(5);
        Assert.True(play.Server.Network.IsPending(1));
        Assert.Empty(play.Server.Network.ConnectedClientIds);

        answers[2].Approved = true;
        answers[2].Pending = false;
        Assert.True(play.Server.Network.IsPending(2));
        play.Tick(3);
        Assert.True(late.Network.IsConnectedClient);
        Assert.False(play.Server.Network.IsPending(2));

        // Approved and gone in the same frame: both callbacks still come.
        answers[3].Approved = true;
        answers[3].Pending = false;
        gone.Network.Shutdown();
        play.Seconds(1);
        Assert.Equal(["connected 2", "connected 3", "disconnected 3"], play.Server.Heard);

        early.Network.Shutdown();
        play.Seconds(1);
        Assert.False(play.Server.Network.IsPending(1));
        Assert.True(play.Server.Network.IsPending(4));
        play.Seconds(6);
        Assert.False(play.Server.Network.IsPending(4));
        Assert.False(forgotten.Network.IsListening);
        Assert.Null(forgotten.Network.DisconnectReason);
        Assert.Equal(3, play.Server.Heard.Count);
    }

    [Fact]
    public void ASilentLinkIsLostOnBothSidesOnce()
    {
        using var play = new Play();
        var client = play.Connected();
        client.Wire!.Cut();
        play.Seconds(6.5);
        Assert.Equal(["connected 1"], play.Server.Heard);
        play.Seconds(1);
        Assert.Equal(["connected 1", "disconnected 1"], play.Server.Heard);
        Assert.Equal(["connected 1", "disconnected 1"], client.Heard);
        Assert.Equal(LinkEnd.Silent, client.Network.LastDisconnect);
        Assert.Equal(LinkEnd.Silent, play.Server.Network.LastDisconnect);

        // The next one gets a number of its own.
        play.Connected();
        Assert.Equal([2ul], play.Server.Network.ConnectedClientIds);
    }

    [Fact]
    public void AClientThatIsLostMayConnectAgainInItsCallback()
    {
        using var play = new Play();
        var client = play.Connected();
        var lost = client.Own!;
        client.Network.ClientDisconnected += _ =>
        {
            Assert.True(lost.IsSpawned);
            client.Network.Shutdown();
            Assert.False(lost.IsSpawned);
            Assert.True(client.Network.StartClient("127.0.0.1", play.Port, []));
        };
        play.Server.Network.Disconnect(1);
        play.Until(() => client.Network.LocalClientId == 2);
        Assert.Equal(["connected 1", "disconnected 1", "connected 2"], client.Heard);
    }

    [Fact]
    public void OthersProtocolsAndTooLargeTicketsDoNotReachTheApproval()
    {
        using var play = new Play();
        var asked = 0;
        play.Server.Network.Approve = (_, _, _) => asked++;
        var other = play.Join("other");
        other.Network.Settings.Protocol = 3;
        other.Network.StartClient("127.0.0.1", play.Port, []);
        var large = play.Join("large");
        Assert.False(large.Network.StartClient("127.0.0.1", play.Port, new byte[Network.LongestData + 1]));
        Assert.False(large.Network.IsListening);
        play.Seconds(1);
        Assert.Equal(0, asked);
        Assert.Equal(1, play.Server.Network.Counters[Drop.WrongProtocol]);
        Assert.False(other.Network.IsListening);
        Assert.True(large.Network.StartClient("127.0.0.1", play.Port, new byte[Network.LongestData]));
        play.Seconds(1);
        Assert.Equal(1, asked);
    }

    [Fact]
    public void SomebodyCanBeSentAwayAndDespawnedWhileAnotherIsApproved()
    {
        using var play = new Play();
        var first = play.Connected();
        play.Server.Network.Approve = (_, _, response) =>
        {
            play.Server.Network.PlayerObjectOf(1)!.Despawn();
            play.Server.Network.Disconnect(1, "replaced");
            response.Approved = response.CreatePlayerObject = true;
            response.Position = new(5, 6, 0);
        };
        var second = play.Connected();
        play.Seconds(0.5);
        Assert.Equal("replaced", first.Network.DisconnectReason);
        Assert.Equal(["connected 1", "connected 2", "disconnected 1"], play.Server.Heard);
        Assert.Equal(5, second.Own!.SceneObject.Position.X);
        Assert.Single(second.Network.Spawned);
    }

    [Fact]
    public void APortInUseIsRefusedAndFreeAfterTheEnd()
    {
        using var play = new Play(Wire.Udp);
        var other = play.Join("other");
        Assert.False(other.Network.StartServer(IPAddress.Loopback, play.Port));
        play.Server.Network.Shutdown();
        play.Until(() => !play.Server.Network.ShutdownInProgress);
        Assert.True(other.Network.StartServer(IPAddress.Loopback, play.Port));
    }

    /// Whoever has left is in the lobby at once, and not when the link's time is over.
    [Theory, InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void LeavingTakesNoLongerThanTheWay(Wire wire)
    {
        using var play = new Play(wire);
        var client = play.Connected();
        play.Until(() => client.Own is not null);
        var left = Stopwatch.StartNew();
        client.Network.Shutdown();
        play.Until(() => !client.Network.ShutdownInProgress);
        Assert.InRange(left.Elapsed.TotalSeconds, 0, 0.8);
    }

    [Fact]
    public void TheLastWordsLeaveWhenTheProgramEnds()
    {
        using var play = new Play(Wire.Udp);
        var client = play.Connected();
        play.Until(() => client.Own is not null);
        var figure = play.Server.PlayerOf(1)!;
        client.Own!.Ask(99);
        client.App.Quit();
        client.App.Dispose();
        play.Until(() => play.Server.Heard.Count == 2 && !client.Network.ShutdownInProgress);
        Assert.Contains("1: 99", figure.Heard);
    }

    /// Its port can be reached by others, too.
    [Fact]
    public void AClientListensToNobodyButItsServer()
    {
        using var play = new Play(Wire.Udp);
        var client = play.Connected();
        var stranger = play.Join("stranger");
        stranger.Network.Settings.ConnectAttempts = 2;
        stranger.Network.StartClient("127.0.0.1", (ushort)client.Network.Port, []);
        play.Until(() => !stranger.Network.IsListening);
        Assert.Equal(["failed"], stranger.Heard);
        play.Tick(10);
        Assert.Equal(["connected 1"], client.Heard);
    }

    /// Each of these could come from an address that is not the sender's own.
    [Fact]
    public void WhoeverIsRefusedGetsOneAnswerAndLeavesNothingBehind()
    {
        using var play = new Play(Wire.Udp);
        play.Server.Network.Approve = (data, _, response) => { response.Approved = data.Length > 0; response.Reason = "no ticket"; };
        byte[]? knock = null;
        using (var relay = new Relay(play.Port) { Late = (datagram, _) => { knock ??= datagram.ToArray(); return 0; } })
        {
            var refused = play.Client(relay.Port);
            play.Until(() => !refused.Network.IsListening);
            Assert.Equal("no ticket", refused.Network.DisconnectReason);
        }
        var strangers = Enumerable.Range(0, 600).Select(_ => new UdpClient()).ToList();
        foreach (var each in strangers)
        {
            // Hears nobody else: the port may have been another test's.
            each.Connect(IPAddress.Loopback, play.Port);
            each.Send(knock!);
            play.Tick();
        }
        play.Until(() => strangers.All(each => each.Available > 0));
        Assert.True(play.Connected("ticket").Network.IsConnectedClient);
        Assert.Equal(0, play.Server.Network.Counters[Drop.TooManyWaiting]);
        foreach (var each in strangers)
        {
            var from = new IPEndPoint(IPAddress.Any, 0);
            Assert.InRange(each.Receive(ref from).Length, 1, knock!.Length);
            Assert.Equal(0, each.Available);
            each.Dispose();
        }
    }
}
