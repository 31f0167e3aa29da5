/*
 * Puts a Relay between a server and its clients and checks what the connection makes of a bad
 * line. One test sends numbered messages both ways and expects each once and in order, over plain
 * UDP and over DTLS. The other starts a second client behind the same address while the server
 * still holds the first one's link.
 */
namespace Pelmora.Net;

/// Real sockets over a line that loses, doubles and delays.
public class BadLineTests
{
    [Theory, InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void EverythingReliableComesThroughInOrder(Wire wire)
    {
        using var play = new Play(wire);
        using var relay = new Relay(play.Port) { Delay = 20, Loss = 0.1, Copies = 0.1 };
        var client = play.Client(relay.Port);
        play.Until(() => client.Own is not null);
        // What is encrypted can be changed by nobody: it counts as lost.
        if (wire == Wire.Dtls) relay.Damage = 0.1;
        var figure = play.Server.PlayerOf(1)!;
        var names = new List<int>();
        client.Network.Messages.Register("state", (_, data) => names.Add(data.Length));
        for (var i = 1u; i <= 100; i++)
        {
            figure.Answer(i);
            client.Own!.Ask(i);
            // Ten messages of 3000 to 30 000 bytes, more than a usual network packet holds. The
            // length alone tells which one arrived.
            if (i % 10 == 0) play.Server.Network.Messages.Send("state", 1, new byte[i * 300], Delivery.Reliable);
            play.Tick();
        }
        // The counts must be met exactly, and the comparisons below then check the order.
        play.Until(() => client.Numbers(1).Count == 100 && play.Server.Numbers(1).Count == 100 && names.Count == 10);
        Assert.Equal(Enumerable.Range(1, 100).Select(i => (uint)i), client.Numbers(1));
        Assert.Equal(Enumerable.Range(1, 100).Select(i => (uint)i), play.Server.Numbers(1));
        Assert.Equal(Enumerable.Range(1, 10).Select(i => i * 3000), names);
        // The relay delays by 20 ms in each direction, so a true round trip cannot be shorter than
        // 40.
        play.Until(() => client.Network.RoundTripMs(0) >= 40);
    }

    /// The server knows the address and still has the old link.
    [Fact]
    public void AClientStartedAnewAtTheSameAddressGetsIn()
    {
        using var play = new Play(Wire.Dtls);
        using var relay = new Relay(play.Port) { OneAddress = true, OnlyNewest = true };
        var first = play.Client(relay.Port);
        play.Until(() => first.Network.IsConnectedClient);
        var second = play.Client(relay.Port);
        play.Until(() => second.Network.IsConnectedClient);
        Assert.Equal(2ul, second.Network.LocalClientId);
        // The newcomer gets id 2, and the old client 1 has to disappear from the server's list.
        play.Until(() => play.Server.Network.ConnectedClientIds is [2]);
    }
}
