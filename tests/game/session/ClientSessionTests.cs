/*
 * Tests the client's session from Connect until it is back in the lobby. A Station supplies
 * server, network and clock, and Heard collects what the player is told: "connected" first when he
 * got in, then why it ended. The tests therefore wait for Heard to grow and read its second entry
 * for the reason. Some look at the scenes, the camera or the log instead, to see what a session
 * leaves behind.
 */
namespace Pelmora.Game;

public class ClientSessionTests
{
    [Fact]
    public void OneConnectionAtATime()
    {
        using var station = new Station();
        var client = station.Client();
        client.App.Do(() => client.Session.Connect(station.Admission()));
        // No tick has run since the first Connect, so the refusal must already hold while that
        // connection is only being made.
        Assert.Equal("A network session is already active or closing.",
            client.App.Do(() => Assert.Throws<InvalidOperationException>(() => client.Session.Connect(station.Admission()))).Message);
        station.Until(() => client.Own is not null);
        Assert.NotNull(client.App.Scenes.Open.SingleOrDefault(scene => scene.Name == MainHall.Name));
        Assert.False(client.Session.LobbyCamera!.Active);

        client.App.Do(client.Session.Disconnect);
        station.Until(() => client.Heard.Count == 2);
        Assert.Equal(["connected", "Disconnected from the room."], client.Heard);
        // The main hall is closed again, and the lobby is the one scene left.
        Assert.Single(client.App.Scenes.Open);
        Assert.True(client.Session.LobbyCamera.Active);
        // The same session object must be usable again after a disconnect.
        client.App.Do(() => client.Session.Connect(station.Admission()));
        station.Until(() => client.Own is not null);
    }

    [Fact]
    public void GivesUpWhereNobodyAnswers()
    {
        using var station = new Station();
        var client = station.Client();
        // Holds every answer back for longer than the client is willing to wait.
        station.Medium.Delay = 1000;
        var began = station.Time.UtcMs;
        client.App.Do(() => client.Session.Connect(station.Admission()));
        station.Until(() => client.Heard.Count > 0);
        Assert.Equal(["The game server did not complete the connection. Please try again."], client.Heard);
        // The client gives up after about twenty seconds of the station's clock; the margin allows
        // for the length of ticks.
        Assert.InRange(station.Time.UtcMs - began, 19_900, 22_000);
    }

    [Fact]
    public void LostMatchServerLeadsBackToTheLobby()
    {
        using var station = new Station();
        var client = station.Joined();
        // A reason given by the server reaches the player word for word. The shutdown below gives
        // none, so the client uses its own text about a lost connection.
        station.Server.App.Do(() => station.Server.Network.Disconnect(1, "Observer session ended."));
        station.Until(() => client.Heard.Count > 1);
        // The first client is gone by now, so a second one has to join to see the shutdown.
        var other = station.Joined();
        station.Server.App.Do(station.Server.Network.Shutdown);
        station.Until(() => other.Heard.Count > 1);
        Assert.Equal("Observer session ended.", client.Heard[1]);
        Assert.Equal("Connection was lost. You can reconnect from the lobby.", other.Heard[1]);
    }

    /// A spectator stays to the end, and is not told to come back.
    [Theory]
    [InlineData(false, "The expedition has ended.")]
    [InlineData(true, "The match has ended: its server was shut down.")]
    public void EndedMatchIsNoLostConnection(bool shutDown, string told)
    {
        using var station = new Station();
        var client = station.Joined();
        if (shutDown)
        {
            station.Server.App.Quit();
            station.Server.App.Dispose();
        }
        else station.Server.App.Do(() => station.Server.Session.StartRoutine(station.Server.Session.FinishMatch()));
        station.Until(() => client.Heard.Count > 1);
        // Either end must be told as the end of the match, not as a lost connection with an
        // invitation to reconnect.
        Assert.Equal(told, client.Heard[1]);
    }

    [Theory]
    [InlineData("", 7777)]
    [InlineData("ticket", 0)]
    [InlineData("ticket", 70000)]
    public void UselessAdmissionChangesNothing(string ticket, int port)
    {
        using var station = new Station();
        var client = station.Client();
        var admission = station.Admission();
        (admission.joinTicket, admission.port) = (ticket, port);
        client.App.Do(() => Assert.Throws<ArgumentException>(() => client.Session.Connect(admission)));
        // Connect has to check the admission before it stores anything, so the room code is still
        // empty.
        Assert.Equal("", client.Session.RoomCode);
        // This would throw "already active" if the refused attempt had left a session behind.
        client.App.Do(() => client.Session.Connect(station.Admission()));
    }

    [Fact]
    public void ConnectionLogEnds()
    {
        using var station = new Station();
        var client = station.Client();
        // Every round writes several lines, and forty rounds are enough to pass the limit of 128.
        // Waiting for Heard to grow lets each session close before the next Connect, which would
        // otherwise throw.
        for (var i = 0; i < 40; i++)
        {
            client.App.Do(() => client.Session.Connect(station.Admission()));
            client.App.Do(client.Session.Disconnect);
            station.Until(() => client.Heard.Count > i);
        }
        var lines = client.Log.Split('\n', StringSplitOptions.RemoveEmptyEntries);
        // 128 ordinary lines and the one that announces the limit, which is therefore at index
        // 128.
        Assert.Equal(129, lines.Length);
        Assert.Matches(@"^HOBRIN_NETWORK utc_ms=\d+ phase=admission-received host=127\.0\.0\.1 port=7777$", lines[0]);
        Assert.Equal("HOBRIN_NETWORK phase=log-limit limit=128", lines[128]);
        Assert.Contains(lines, line => line.EndsWith("phase=lobby-restored "));
    }

    [Theory]
    [InlineData("example-1.org", "example-1.org")]
    [InlineData("[::1]", "[::1]")]
    [InlineData("a b", "invalid")]
    [InlineData("a_b", "invalid")]
    public void LogsOnlyPlainHosts(string host, string shown)
    {
        using var station = new Station();
        var client = station.Client();
        var admission = station.Admission();
        admission.host = host;
        client.App.Do(() => client.Session.Connect(admission));
        // Fields in the log are parted by spaces, so a host such as "a b" would read as two of
        // them. It is logged as "invalid", yet Connect itself does not throw.
        Assert.Contains($"phase=admission-received host={shown} port=7777", client.Log);
    }
}
