namespace Pelmora.Net;

public class MessageTests
{
    [Theory, InlineData(Wire.Memory), InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void NamedMessagesGoBothWaysWholeAndInOrder(Wire wire)
    {
        using var play = new Play(wire);
        var client = play.Connected();
        var (up, down) = (new List<string>(), new List<string>());
        play.Server.Network.Messages.Register("state", (sender, data) => up.Add($"{sender}: {data.Length}"));
        client.Network.Messages.Register("state", (sender, data) => down.Add($"{sender}: {data.Length}"));
        // Several times what may wait at once.
        for (var round = 0; round < 3; round++)
        {
            for (var i = 1; i <= 40; i++)
            {
                client.Network.Messages.Send("state", 0, new byte[i * 800], Delivery.Reliable);
                play.Server.Network.Messages.Send("state", 1, new byte[i * 1200], Delivery.Reliable);
            }
            play.Until(() => up.Count == 40 && down.Count == 40);
            Assert.Equal(Enumerable.Range(1, 40).Select(i => $"1: {i * 800}"), up);
            Assert.Equal(Enumerable.Range(1, 40).Select(i => $"0: {i * 1200}"), down);
            up.Clear();
            down.Clear();
        }

        client.Network.Messages.Send("unknown", 0, new byte[1100], Delivery.UnreliableSequenced);
        play.Until(() => play.Server.Network.Counters[Drop.UnknownMessage] == 1);
        play.Server.Network.Messages.Send("state", 77, [1], Delivery.Reliable);
    }

    [Fact]
    public void NothingIsHandedOverBeforeTheWelcome()
    {
        using var play = new Play();
        play.Medium.Jitter = 0.4;
        play.Server.Network.ClientConnected += id =>
        {
            for (var i = 0; i < 5; i++) play.Server.Network.Messages.Send("roster", id, [(byte)i], Delivery.Reliable);
        };
        for (var i = 0; i < 20; i++)
        {
            var client = play.Client();
            client.Network.Messages.Register("roster", (_, data) => client.Heard.Add($"roster {data[0]}"));
            play.Until(() => client.Heard.Count == 6);
            Assert.Equal([$"connected {i + 1}", "roster 0", "roster 1", "roster 2", "roster 3", "roster 4"], client.Heard);
        }
    }

    [Fact]
    public void TooMuchIsNotSentAndSaidOnce()
    {
        using var play = new Play();
        var client = play.Connected();
        for (var i = 0; i < 2; i++) client.Network.Messages.Send("state", 0, new byte[NetMessages.LargestToServer + 1], Delivery.Reliable);
        Assert.Single(client.TakeLog().Split('\n', StringSplitOptions.RemoveEmptyEntries));
        var offline = play.Join("offline");
        offline.Network.Messages.Send("state", 0, [1], Delivery.Reliable);
        Assert.Contains("no connection", offline.TakeLog());
    }

    [Fact]
    public void AFailingHandlerEndsOnlyItsOwnCall()
    {
        using var play = new Play();
        var client = play.Connected();
        var heard = 0;
        play.Server.Network.Messages.Register("state", (_, data) => { heard++; if (data[0] == 1) throw new InvalidDataException("torn"); });
        for (byte i = 1; i <= 3; i++) client.Network.Messages.Send("state", 0, [i], Delivery.Reliable);
        play.Tick(2);
        Assert.Equal(3, heard);
        Assert.Contains("torn", play.Server.TakeLog());
        Assert.True(client.Network.IsConnectedClient);
    }

    [Fact]
    public void WhoTakesNothingInIsDisconnected()
    {
        using var play = new Play();
        play.Server.Network.Settings.QueueLimit = 262_144;
        var client = play.Connected();
        play.Medium.Delay = 3;
        for (var i = 0; i < 10 && play.Server.Heard.Count < 2; i++)
        {
            play.Server.Network.Messages.Send("state", 1, new byte[32_768], Delivery.Reliable);
            play.Tick(2);
        }
        Assert.Equal("disconnected 1", play.Server.Heard[^1]);
        Assert.Equal(1, play.Server.Network.Counters[Drop.QueueFull]);
    }
}
