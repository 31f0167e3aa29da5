using System.Diagnostics;
using System.Net;

namespace Pelmora.Net;

public class DtlsTests
{
    [Fact]
    public void BothKindsOfKeysServe()
    {
        using var play = new Play(Wire.Dtls, side => side.Network.Settings.Server = Certificates.RsaServer);
        Assert.True(play.Connected().Network.IsConnectedClient);
    }

    /// Another name, another root, an expired certificate: each time the client does not connect.
    [Theory, InlineData("name"), InlineData("root"), InlineData("expired"), InlineData("plain client")]
    public void WithoutTheExpectedCertificateNobodyConnects(string wrong)
    {
        var expired = wrong == "expired" ? Certificates.Make(rsa: false, "rooms.test", endsInDays: -1) : null;
        using var play = new Play(Wire.Dtls, side =>
        {
            var settings = side.Network.Settings;
            settings.ConnectAttempts = 2;
            if (expired is not null) settings.Server = expired;
            if (wrong == "name") settings.Client = new() { ServerName = "other.test", CaPem = Certificates.CaPem };
            if (wrong == "root") settings.Client = new() { ServerName = "rooms.test" };
            if (wrong == "plain client") settings.Client = null;
        });
        var asked = 0;
        play.Server.Network.Approve = (_, _, _) => asked++;
        var client = play.Client("ticket");
        play.Until(() => !client.Network.IsListening);
        Assert.Equal(0, asked);
        Assert.Equal(["failed"], client.Heard);
    }

    /// On this line a change of keys that travels alone is overtaken by what needs it, and a repetition gets lost.
    [Fact]
    public void AHandshakeNeedsNoRepetition()
    {
        const byte changeOfKeys = 20, handshake = 22;
        using var play = new Play(Wire.Dtls);
        var seen = new HashSet<(object, byte)>();
        using var relay = new Relay(play.Port)
        {
            Late = (datagram, direction) =>
            {
                var (kind, encrypted) = (datagram.Span[0], datagram.Span[4] == 1);
                if (kind != changeOfKeys && !(kind == handshake && encrypted)) return 0;
                lock (seen) return !seen.Add((direction, kind)) ? -1 : kind == changeOfKeys ? 50 : 0;
            },
        };
        var client = play.Client(relay.Port);
        play.Until(() => !client.Network.IsListening || client.Network.IsConnectedClient);
        Assert.True(client.Network.IsConnectedClient);
    }

    /// A dozen from one address begin and never go on: they do not even get all the places that there are, and lose them again.
    [Theory]
    [InlineData("127.0.0.1")]
    [InlineData("127.0.0.2")]
    public void HandshakesThatNeverEndKeepOutNobody(string address)
    {
        const byte handshake = 22, clientHello = 1, askForCookie = 3;
        Assert.SkipWhen(OperatingSystem.IsMacOS() && address != "127.0.0.1", "There it has only one address.");
        using var play = new Play(Wire.Dtls);
        using var relay = new Relay(play.Port)
        {
            Address = IPAddress.Parse(address),
            Late = (datagram, _) => datagram.Span[0] == handshake && datagram.Span[13] is (clientHello or askForCookie) ? 0 : -1,
        };
        for (var i = 0; i < 12; i++) play.Client(relay.Port);
        // On a busy machine they come so late that the first ones are given up for them.
        play.Until(() => play.Server.Network.Counters[Drop.TooManyWaiting] + play.Server.Network.Counters[Drop.HandshakeFailed] > 0);
        Assert.True(play.Connected().Network.IsConnectedClient);
    }

    /// As many as may shake hands at once, each from an address of its own.
    [Fact]
    public void HandshakesThatNeverEndMakeRoom()
    {
        const byte handshake = 22, clientHello = 1, askForCookie = 3;
        Assert.SkipWhen(OperatingSystem.IsMacOS(), "There it has only one address.");
        using var play = new Play(Wire.Dtls);
        var begun = new HashSet<int>();
        var relays = Enumerable.Range(0, 16).Select(number => new Relay(play.Port)
        {
            Address = new([127, 0, 1, (byte)number]),
            Late = (datagram, _) =>
            {
                if (datagram.Span[0] == handshake && datagram.Span[13] is clientHello or askForCookie) return 0;
                lock (begun) begun.Add(number);
                return -1;
            },
        }).ToList();
        foreach (var relay in relays) play.Client(relay.Port);
        play.Until(() => begun.Count == relays.Count);
        Assert.True(play.Connected().Network.IsConnectedClient);
        Assert.Equal(0, play.Server.Network.Counters[Drop.TooManyWaiting]);
        foreach (var relay in relays) relay.Dispose();
    }

    /// More than there are places shake hands and say a word now and then, while the server's program stands still; or they knock,
    /// and it takes long to find out that they may not come in.
    [Theory, InlineData(false), InlineData(true)]
    public void StrangersTakeNoPlaceOfWhoPlays(bool knock)
    {
        using var play = new Play(Wire.Dtls);
        play.Server.Network.Approve = (ticket, _, response) => response.Pending = !(response.Approved = response.CreatePlayerObject = ticket.Length > 0);
        var client = play.Connected("ticket");
        var strangers = new List<HandshakeOnly>();
        while (strangers.Count < 280)
        {
            Parallel.For(0, 4, _ =>
            {
                if (HandshakeOnly.With(play.Port) is { } made) lock (strangers) strangers.Add(made);
            });
            for (var i = 0; i < 3; i++)
            {
                foreach (var each in strangers)
                    if (knock) each.Knock();
                    else each.Speak();
                if (knock) play.Tick();
            }
        }
        play.Until(() => client.Own is not null || !client.Network.IsListening);
        client.Own?.Ask(5);
        play.Until(() => play.Server.Numbers(1).Contains(5) || !client.Network.IsListening);
        foreach (var each in strangers) each.Dispose();
        Assert.Equal(["connected 1"], play.Server.Heard);
    }

    /// There is no place left to wait in.
    [Fact]
    public void WhoFindsTheDoorCrowdedKnocksAgain()
    {
        // On a slow machine the first strangers would be given up before the last ones come.
        using var play = new Play(Wire.Dtls, side => side.Network.Settings.SilenceLimit = TimeSpan.FromMinutes(10));
        play.Server.Network.Approve = (ticket, _, response) => response.Pending = !(response.Approved = ticket.Length > 0);
        var strangers = new List<HandshakeOnly>();
        while (play.Server.Network.Counters[Drop.TooManyWaiting] == 0)
        {
            if (HandshakeOnly.With(play.Port) is not { } made) continue;
            strangers.Add(made);
            made.Knock();
            play.Server.App.Tick();
        }
        Assert.True(play.Connected("ticket").Network.IsConnectedClient);
        foreach (var each in strangers) each.Dispose();
    }

    /// Somebody on the way can use a player's address, but he neither cuts him off nor speaks for him.
    [Fact]
    public async Task WhoBorrowsAnAddressGetsNothingOfItsPlayer()
    {
        using var play = new Play(Wire.Dtls);
        using var relay = new Relay(play.Port) { OneAddress = true };
        var client = play.Client(relay.Port);
        play.Until(() => client.Own is not null);
        var shaking = Task.Run(() => HandshakeOnly.With(relay.Port));
        while (!shaking.IsCompleted)
        {
            client.Own!.AskLoosely(1);
            play.Tick();
        }
        Assert.Null(await shaking);
        client.Own!.Ask(2);
        play.Until(() => play.Server.Numbers(1).Contains(2));
        Assert.Equal(["connected 1"], play.Server.Heard);
    }

    /// Whoever sends that much is thrown out, but these were never the player's. Nor do many in one datagram hide what he says next.
    [Theory, InlineData(1, 23, 40), InlineData(100, 22, 0)]
    public void ForgedRecordsThrowNobodyOut(int together, byte kind, byte length)
    {
        using var play = new Play(Wire.Dtls);
        using var relay = new Relay(play.Port);
        var client = play.Client(relay.Port);
        play.Until(() => client.Own is not null);
        byte[] record = [kind, 254, 253, 0, 1, 0, 0, 0, 1, 0, 0, 0, length, .. new byte[length]];
        byte[] forged = [.. Enumerable.Repeat(record, together).SelectMany(static each => each)];
        for (var i = 0; i < 10_000; i++) relay.Forge(forged);
        client.Own!.Ask(5);
        play.Until(() =>
        {
            relay.Forge(forged);
            return play.Server.Numbers(1).Contains(5) || !client.Network.IsListening;
        });
        Assert.Equal(["connected 1"], play.Server.Heard);
    }

    [Fact]
    public void AServerWithoutCertificateNoticesSecureClients()
    {
        using var play = new Play(Wire.Dtls, side => side.Network.Settings.Server = null);
        var client = play.Client();
        play.Until(() => play.Server.Network.Counters[Drop.EncryptedOnPlain] > 0);
        Assert.False(client.Network.IsConnectedClient);
    }

    /// Shaking hands alone would take four seconds.
    [Fact]
    public void WhoeverLeavesDoesNotWaitForASilentServer()
    {
        using var play = new Play(Wire.Dtls);
        using var relay = new Relay(play.Port) { Cut = true };
        var client = play.Client(relay.Port);
        play.Tick(50);
        var left = Stopwatch.StartNew();
        client.Network.Shutdown();
        play.Until(() => !client.Network.ShutdownInProgress);
        Assert.InRange(left.Elapsed.TotalSeconds, 0, 3);
    }

    [Fact]
    public void ARootThatCannotBeReadIsNoStart()
    {
        using var play = new Play(Wire.Dtls);
        var client = play.Join("client");
        client.Network.Settings.Client = new() { ServerName = "rooms.test", CaPem = "no certificate" };
        Assert.False(client.Network.StartClient("127.0.0.1", play.Port, []));
        Assert.False(client.Network.IsListening);
    }

    [Fact]
    public void AServerDoesNotStartWithAKeyThatIsNotItsOwn()
    {
        using var play = new Play(Wire.Udp);
        var other = play.Join("other");
        other.Network.Settings.Server = new() { CertificatePem = Certificates.Server.CertificatePem, KeyPem = Certificates.RsaServer.KeyPem };
        Assert.ThrowsAny<Exception>(() => other.Network.StartServer(IPAddress.Loopback, 0));
        Assert.False(other.Network.IsListening);
    }
}
