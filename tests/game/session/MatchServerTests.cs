/*
 * Tests the match server as a program: which settings it refuses, how it reports to the lobby
 * service, and when and with what exit code it ends. A Station runs it, and station.Web answers
 * its requests and records them for comparison. Where something must differ from the beginning,
 * the station is made with start: false, changed, and only then ticked. The exit codes seen here
 * are 2 for configuration, 3 for the port, 4 for the scene, 6 for the ready report, 7 for
 * heartbeats and 0 for an ordinary end.
 */
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Game;

public class MatchServerTests
{
    const string BadConfiguration = "HOBRIN: invalid dedicated server configuration.";

    [Theory]
    [InlineData("--match-id", "K7Q2MD")]
    [InlineData("--match-id", null)]
    [InlineData("--port", "1023")]
    [InlineData("--port", "65536")]
    [InlineData("--max-players", "1")]
    [InlineData("--max-players", "17")]
    [InlineData("--game-version", "")]
    [InlineData("--protocol-version", null)]
    [InlineData("--game-mode", "sandbox")]
    [InlineData("HOBRIN_INTERNAL_API_URL", "http://example.com")]
    [InlineData("HOBRIN_INTERNAL_API_URL", "/x")]
    [InlineData("HOBRIN_INTERNAL_API_URL", "file:///x")]
    [InlineData("HOBRIN_MATCH_SECRET", null)]
    [InlineData("HOBRIN_MATCH_SECRET", "no base64!")]
    [InlineData("HOBRIN_MATCH_SECRET", "AQIDBAUGBwgJCgsMDQ4PEBESExQVFhcYGRobHB0eHw==")]        // 31 bytes
    [InlineData("HOBRIN_MATCH_SECRET", "AQRYRVXBPfjTQocPLR3CIXHACbENIsuCZDuyOC9iQpZo")]      // 33 bytes
    public void RefusesWhatItCannotServe(string name, string? value)
    {
        // Each case changes a single setting of a station that otherwise works, so the refusal
        // must come from that one. Numbers and key lengths lie just outside what is allowed.
        using var station = new Station(instead: new() { [name] = value }, start: false);
        station.Tick(2);
        Assert.Equal(2, station.Server.App.ExitCode);
        Assert.StartsWith(BadConfiguration + "\n", station.Server.Log);
        // The complaint has to name the setting, so that whoever starts the server can find it.
        Assert.Contains(name, station.Server.Log);
        Assert.False(station.Server.Network.IsListening);
    }

    [Theory]
    [InlineData(3, null, BadConfiguration)]
    [InlineData(int.MaxValue, null, BadConfiguration)]
    [InlineData(4, "{\"ReconnectGraceMs\": 500}", "HOBRIN: invalid resume configuration.")]
    [InlineData(4, "[]", "HOBRIN: invalid resume configuration.")]
    [InlineData(4, "{\"ReconnectGraceMs\": 1000}", null)]
    [InlineData(4, "", null)]
    public void SocialMatchHasItsOwnLimits(int players, string? configuration, string? complaint)
    {
        // The cap turns int.MaxValue into one more than the mode allows, so the case stays right
        // when that limit changes. Three players are too few, while four pass in the cases below.
        using var station = new Station(MatchSession.Social, Math.Min(players, Rules.GameMode.Social.MostPlayers + 1), new() { ["HOBRIN_SOCIAL_CONFIG"] = configuration }, start: false);
        station.Tick(2);
        // No complaint means that the server must have started: exit code 0 and listening.
        Assert.Equal(complaint is null ? 0 : 2, station.Server.App.ExitCode);
        Assert.Equal(complaint is null, station.Server.Network.IsListening);
        if (complaint is not null) Assert.StartsWith(complaint + "\n", station.Server.Log);
    }

    [Fact]
    public void SaysWhenItsPortIsTaken()
    {
        using var station = new Station();
        using var other = new Station(start: false);
        // Sharing the first station's medium makes the port taken. The swap has to come before the
        // first tick, in which the server would bind.
        other.Server.Network.Settings.Transport = new MemoryTransport(station.Medium);
        other.Tick(2);
        Assert.Equal(3, other.Server.App.ExitCode);
        Assert.EndsWith("HOBRIN: could not bind the game server transport.\n", other.Server.Log);
    }

    [Theory]
    [InlineData("Nowhere")]
    [InlineData("Broken")]
    public void EndsWithoutAScene(string scene)
    {
        using var station = new Station(start: false);
        // "Nowhere" is never registered, while "Broken" is found but throws as it loads. Both must
        // end in the same exit code and not in an escaped exception.
        station.Server.App.Scenes.Register("Broken", _ => throw new FileNotFoundException("A picture is missing."));
        station.Server.Session.ClientSettings.gameplayScene = scene;
        station.Tick(2);
        Assert.Equal(4, station.Server.App.ExitCode);
        Assert.EndsWith("HOBRIN: could not load the gameplay scene.\n", station.Server.Log);
    }

    [Theory]
    [InlineData(2, 0)]
    [InlineData(3, 6)]
    public void TriesThreeTimesToReportReady(int failures, int exitCode)
    {
        using var station = new Station(start: false);
        // The request being answered is already counted. With failures = 2 the counts 1 and 2 get
        // 503 and the third gets 200; with failures = 3 the third is refused too, and the server
        // gives up.
        station.Web.Answer = _ => station.Web.To("/ready").Count() > failures ? (200, "") : (503, "");
        station.Until(() => station.Server.App.Quitting || station.Server.Log.Contains("HOBRIN_READY"));
        Assert.Equal(exitCode, station.Server.App.ExitCode);
        Assert.Equal(3, station.Web.To("/ready").Count());
        if (exitCode == 0) Assert.Contains($"\nHOBRIN_READY match={Station.MatchId} room=K7Q2MD port=7777\n", station.Server.Log);
        var call = station.Web.Requests.First();
        // The report is an empty JSON object, and the match secret goes with it in base64.
        Assert.Equal(("POST", $"/internal/game-servers/{Station.MatchId}/ready", "{}", Convert.ToBase64String(Station.Secret), "application/json"),
            (call.Method, call.Path, call.Body, call.Secret, call.ContentType));
    }

    [Fact]
    public void ThirdFailedHeartbeatInARowEndsIt()
    {
        using var station = new Station();
        var client = station.Joined();
        (int, string)[] answers = [(500, ""), (302, ""), (200, ""), (200, "{}"), (200, "{\"revokedObserverSessions\":[\"x\"]}"), (200, "{\"revokedObserverSessions\":[]}"), (404, ""), (200, "nonsense"), (500, "")];
        var beats = 0;
        // Each heartbeat takes the next answer, so a tenth one would run past the array. Other
        // requests succeed and do not disturb the count.
        station.Web.Answer = request => request.Path.EndsWith("/heartbeat") ? answers[beats++] : (200, "");
        station.Until(() => station.Server.App.Quitting);
        // The first 500 must not end the match, as good answers follow and start the count again.
        // Then 404, a body that is no JSON and 500 are three failures in a row, so it ends on the
        // ninth answer.
        Assert.Equal((7, answers.Length), (station.Server.App.ExitCode, beats));
        Assert.False(station.Server.Network.IsListening);
        Assert.Empty(station.Web.To("/elsewhere"));
        station.Until(() => client.Heard is [_, "The match has ended: the lobby service no longer answers."]);
    }

    [Fact]
    public void HeartbeatTellsWhoIsThere()
    {
        using var station = new Station();
        station.Until(() => station.Web.To("/heartbeat").Any());
        // Compared letter by letter, so the order of the fields counts and empty lists must be
        // written out.
        Assert.Equal("""{"currentPlayers":0,"serverState":"Ready","connectedNonces":[],"connectedHobrinIds":[],"connectedObserverSessions":[]}""", station.Web.To("/heartbeat").Last().Body);
        station.Joined();
        var before = station.Web.To("/heartbeat").Count();
        // Waits for the second heartbeat after the join, since the first may still tell of the
        // time before it.
        station.Until(() => station.Web.To("/heartbeat").Count() > before + 1);
        Assert.Equal($$"""{"currentPlayers":1,"serverState":"Running","connectedNonces":["{{1:x32}}"],"connectedHobrinIds":["{{1001:x32}}"],"connectedObserverSessions":[]}""", station.Web.To("/heartbeat").Last().Body);
    }

    [Fact]
    public void RestsWhileNobodyIsThere()
    {
        using var station = new Station();
        var frame = station.Server.App.Frame;
        station.Tick();
        Assert.Equal(20, frame.TargetRate);
        var client = station.Joined();
        // Checked without a further wait: the full rate must be back by the time the player has
        // his character.
        Assert.Equal(60, frame.TargetRate);
        client.App.Do(client.Session.Disconnect);
        station.Until(() => frame.TargetRate == 20);
    }

    [Theory]
    [InlineData(false, 595, 610)]
    [InlineData(true, 55, 70)]
    public void EndsWhenItsPlayersHaveGone(bool somebodyCame, double least, double most)
    {
        using var station = new Station();
        if (somebodyCame)
        {
            var client = station.Joined();
            client.App.Do(client.Session.Disconnect);
            // The shorter wait begins when the server notices that the last player has gone, so
            // the clock is read only after that.
            station.Until(() => station.Server.Log.Contains("HOBRIN_PLAYER_DISCONNECTED client=1 players=0"));
        }
        var began = station.Time.UtcMs;
        station.Until(() => station.Server.App.Quitting, most, 0.5);
        // An empty server waits about ten minutes for its first player, but only about one minute
        // once somebody has come and gone.
        Assert.InRange((station.Time.UtcMs - began) / 1000.0, least, most);
        Assert.Equal(0, station.Server.App.ExitCode);
        // The report that it has finished must be the last one, with no heartbeat after it.
        Assert.EndsWith("/finished", station.Web.Requests.Last(request => request.Path.StartsWith("/internal")).Path);
    }
}
