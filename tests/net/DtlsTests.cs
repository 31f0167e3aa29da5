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

    [Fact]
    public void AServerWithoutCertificateNoticesSecureClients()
    {
        using var play = new Play(Wire.Dtls, side => side.Network.Settings.Server = null);
        var client = play.Client();
        play.Until(() => play.Server.Network.Counters[Drop.EncryptedOnPlain] > 0);
        Assert.False(client.Network.IsConnectedClient);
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
