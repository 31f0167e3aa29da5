using System.Net;
using System.Net.Sockets;

namespace Pelmora.Net;

/// What somebody can do who has no ticket, or only one.
public class StrangerTests
{
    [Fact]
    public void WhoAsksTooMuchKeepsOutOnlyHimself()
    {
        var strangers = new Strangers(each: 3);
        int Heard(int port, double now) => Enumerable.Range(0, 9).Count(_ => strangers.Hear(new(IPAddress.Loopback, port), now));
        Assert.Equal([3, 3, 3], new[] { 1, 2, 3 }.Select(port => Heard(port, 5)));
        Assert.Equal(0, Heard(1, 5.9));
        Assert.Equal(3, Heard(1, 6));
    }

    /// The shortest packets of the library, and a knock of the player's own that says another time: each used to end a link.
    [Fact]
    public void NobodyEndsTheLinkOfAnother()
    {
        using var play = new Play(Wire.Udp);
        byte[]? knock = null;
        using var relay = new Relay(play.Port) { Late = (datagram, _) => { if (datagram.Length > 20) knock ??= datagram.ToArray(); return 0; } };
        var client = play.Client(relay.Port);
        play.Until(() => client.Own is not null);
        for (var kind = 0; kind < 32; kind++)
        {
            // A farewell says when the link began; whoever knows that stands on the way and could cut it anyway.
            relay.Forge([(byte)kind, 0]);
            relay.Forge([(byte)(kind | 32), 0, 0, 0, 0, 0, 0, 0, 0]);
        }
        knock![5] ^= 1;
        relay.Forge(knock);
        play.Tick(20);
        client.Own!.Ask(5);
        play.Until(() => play.Server.Numbers(1).Contains(5));
        Assert.Equal(["connected 1"], play.Server.Heard);
    }

    /// A good ticket under a false address: the server asks that address first, with less than it was sent.
    [Fact]
    public void ATicketCountsOnlyWhereItCanBeAnswered()
    {
        using var play = new Play(Wire.Udp);
        var asked = 0;
        play.Server.Network.Approve = (_, _, response) => { asked++; response.Approved = response.CreatePlayerObject = true; };
        byte[]? stamped = null;
        using (var relay = new Relay(play.Port) { Late = (datagram, _) => { if (datagram.Length > 40) stamped = stamped is null || asked == 0 ? datagram.ToArray() : stamped; return 0; } })
        {
            var client = play.Client(relay.Port, "ticket");
            play.Until(() => client.Own is not null);
        }
        Assert.Equal(1, asked);
        using var stranger = new UdpClient("127.0.0.1", play.Port);
        stranger.Send(stamped!);
        play.Until(() => stranger.Available > 0);
        play.Tick(10);
        Assert.Equal(1, asked);
        Assert.InRange(stranger.Available, 1, stamped!.Length);
    }

    /// Somebody with a ticket who sends as fast as he can.
    [Fact]
    public void WhoFloodsTheServerIsThrownOut()
    {
        using var play = new Play(Wire.Udp);
        using var relay = new Relay(play.Port);
        var honest = play.Connected();
        var flood = play.Client(relay.Port);
        play.Until(() => flood.Network.IsConnectedClient && honest.Own is not null);
        for (var frame = 0; frame < 100 && play.Server.Network.ConnectedClientIds.Count > 1; frame++)
        {
            for (var i = 0; i < 20_000; i++) relay.Forge([0, 0, 0, 0]);
            play.Tick();
        }
        Assert.Equal([1ul], play.Server.Network.ConnectedClientIds);
        honest.Own!.Ask(5);
        play.Until(() => play.Server.Numbers(1).Contains(5));
    }

    /// It takes seconds until a server gives up telling them.
    [Fact]
    public void RefusedStrangersWhoNeverAnswerKeepOutNobody()
    {
        const int stamp = 8, stampInAnswer = 10, address = 17;
        using var play = new Play(Wire.Udp, side => side.Network.Settings.PendingLimit = TimeSpan.FromMilliseconds(1));
        play.Server.Network.Approve = (ticket, _, response) => response.Pending = !(response.Approved = ticket.Length > 0);
        byte[]? knock = null;
        using (var relay = new Relay(play.Port) { Late = (datagram, _) => { knock ??= datagram.ToArray(); return 0; } })
        {
            var refused = play.Client(relay.Port);
            play.Until(() => !refused.Network.IsListening);
        }
        var strangers = Enumerable.Range(0, 600).Select(_ => new UdpClient("127.0.0.1", play.Port)).ToList();
        foreach (var each in strangers)
        {
            each.Send(knock!);
            play.Until(() => each.Available > 0);
            var from = new IPEndPoint(IPAddress.Any, 0);
            each.Receive(ref from).AsSpan(stampInAnswer, stamp).CopyTo(knock.AsSpan(address + 1 + knock![address]));
            each.Send(knock);
            play.Tick(2);
        }
        Assert.True(play.Connected("ticket").Network.IsConnectedClient);
        Assert.Equal(0, play.Server.Network.Counters[Drop.TooManyWaiting]);
        foreach (var each in strangers) each.Dispose();
    }
}
