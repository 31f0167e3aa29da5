/*
 * Starts servers under chosen rules and checks whether they open, what they log and which files
 * they leave. Server passes the rules, the fixture folder and the summary folder as environment
 * settings and does not start the station by itself, so each test waits for the log line or the
 * exit it expects. The last test stands apart and exercises Samples directly.
 */
using System.Text.Json;
using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora.Game;

public sealed class ConfigurationTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("pelmora-social-").FullName;

    public void Dispose() => Directory.Delete(folder, recursive: true);

    Station Server(string configuration, string? fixture = null)
    {
        // The fixture is found by the match id as its file name. Null means no file at all, which
        // is another case than a file with "{}".
        if (fixture is not null) File.WriteAllText(Path.Combine(folder, Station.MatchId + ".json"), fixture);
        return new(MatchSession.Social, 6, new()
        {
            ["HOBRIN_SOCIAL_CONFIG"] = configuration, ["HOBRIN_SOCIAL_FIXTURE_DIRECTORY"] = folder, ["HOBRIN_SOCIAL_SUMMARY_DIRECTORY"] = Path.Combine(folder, "made", "here"),
        }, start: false);
    }

    /// <summary>
    /// A null in the last column means that the rules are accepted. A discussion of 5000 ms is
    /// refused without a fixture and accepted with one, and an unknown name does no harm.
    /// </summary>
    [Theory]
    [InlineData("", null, null)]
    [InlineData("""{"MinPlayers":5,"MaxPlayers":5,"KillDistance":2,"VisibilityRadius":2,"Unknown":1}""", null, null)]
    [InlineData("""{"MaxPlayers":99}""", null, "MaxPlayers is 99; it must be 4 to 6.")]
    [InlineData("""{"VisibilityRadius":1.9}""", null, "VisibilityRadius")]
    [InlineData("""{"DiscussionDurationMs":5000}""", null, "DiscussionDurationMs")]
    [InlineData("""{"DiscussionDurationMs":5000}""", "{}", null)]
    [InlineData("""{"TaskThreshold":9}""", null, null)]
    [InlineData("""{"TaskThreshold":20}""", null, "Task threshold")]     // more than four have to do on this station
    [InlineData("", "[]", "")]
    public void BadRulesEndTheServerBeforeAnybodyJoins(string configuration, string? fixture, string? named)
    {
        // ExitCode is also 0 while the server is still running, so the wait below ends at
        // readiness or at quitting.
        var exitCode = named is null ? 0 : 8;
        using var station = Server(configuration, fixture);
        station.Until(() => station.Server.App.Quitting || station.Server.Log.Contains("HOBRIN_READY"));
        Assert.Equal(exitCode, station.Server.App.ExitCode);
        // Split gives one piece more than there are matches: one piece means no complaint, two
        // mean exactly one.
        Assert.Equal(exitCode == 0 ? 1 : 2, station.Server.Log.Split("HOBRIN_SOCIAL configuration_invalid").Length);
        // The empty string in the last row asks only for the general sentence, without naming a
        // rule.
        if (named is not null) Assert.Contains("This match can't be played by its rules. " + named, station.Server.Log);
    }

    /// <summary>
    /// Both limits are inclusive: 8192 and 1024 pass, and one more character in either text ends
    /// the server with 8. The padding is spaces, so the JSON stays valid and only the length
    /// differs.
    /// </summary>
    [Theory]
    [InlineData(8192, 1024, 0)]
    [InlineData(8193, 1024, 8)]
    [InlineData(8192, 1025, 8)]
    public void TextsHaveALimit(int configuration, int fixture, int exitCode)
    {
        using var station = Server("{}".PadRight(configuration), "{}".PadRight(fixture));
        station.Until(() => station.Server.App.Quitting || station.Server.Log.Contains("HOBRIN_READY"));
        Assert.Equal(exitCode, station.Server.App.ExitCode);
    }

    [Fact]
    public void EndOfAMatchIsWrittenDownOnce()
    {
        using var station = Server("""{"WaitingTimeoutMs":30000}""");
        // Nobody joins, so the match ends by its waiting timeout after 30 seconds.
        station.Until(() => station.Server.Log.Contains("HOBRIN_SOCIAL game_over"), 40);
        // One more second, in which a repeated ending would show up as a third piece below.
        station.Seconds(1);
        Assert.Equal(2, station.Server.Log.Split("HOBRIN_SOCIAL game_over winner=Unspecified reason=waiting_timeout duration_ms=0").Length);

        // The server has to make both nested folders itself; the two files share this path and
        // differ in their endings.
        var made = Path.Combine(folder, "made", "here", Station.MatchId);
        Assert.Equal("waiting_timeout", JsonDocument.Parse(File.ReadAllText(made + ".json")).RootElement.GetProperty("winReason").GetString());
        var report = JsonDocument.Parse(File.ReadAllText(made + ".performance.json")).RootElement;
        Assert.Equal(Station.MatchId, report.GetProperty("match_id").GetString());
        Assert.InRange(report.GetProperty("elapsed_seconds").GetDouble(), 29, 31);
        Assert.InRange(report.GetProperty("physics_ticks_per_second").GetDouble(), 49, 51);
    }

    [Fact]
    public void FilesThatCannotBeWrittenAreReported()
    {
        // A plain file takes the name of the folder that the server needs, so the summary cannot
        // be written. The server must log that and keep running.
        File.WriteAllText(Path.Combine(folder, "made"), "in the way");
        using var station = Server("""{"WaitingTimeoutMs":30000}""");
        station.Until(() => station.Server.Log.Contains("HOBRIN_SOCIAL game_over"), 40);
        Assert.Contains("HOBRIN_SOCIAL summary_write_failed", station.Server.Log);
        Assert.False(station.Server.App.Quitting);
    }

    [Fact]
    public void SamplesKnowTheirLatestAndTheLargest()
    {
        var samples = new Samples();
        // No samples give 0 instead of an exception.
        Assert.Equal(0, samples.Percentile95());
        for (var value = 1; value <= 20; value++) samples.Add(value);
        samples.Add(double.NaN);
        // Of the values 1 to 20 the 19th is the 95th percentile, as 0.95 × 20 = 19. NaN is left
        // out, even of the count.
        Assert.Equal((20, 19.0, 20.0), (samples.Count, samples.Percentile95(), samples.Maximum));
        for (var count = 0; count < 1024; count++) samples.Add(3);
        // The count is 20 + 1024 = 1044 and the maximum stays 20. The percentile falls to 3,
        // because the seventeen larger values are less than five per cent of those added.
        Assert.Equal((1044, 3.0, 20.0), (samples.Count, samples.Percentile95(), samples.Maximum));
    }
}
