/*
 * Runs the program's self-test inside a Station, on the moved clock and the network in memory. Run
 * starts one client for each role, waits until all have logged completion and reads their reports
 * before the folder goes. Passed then judges one report.
 */
using System.Text.Json;
using Pelmora.Engine;

namespace Pelmora.Game;

public class SelfTestTests
{
    /// Runs the program's own self-test and gives its report.
    static JsonElement[] Run(Station station, params string[] roles)
    {
        station.Web.Answer = request => request.Path.EndsWith("/join") ? (200, Json.Write(station.Admission())) : (200, "");
        var folder = Directory.CreateTempSubdirectory("pelmora-selftest-");
        try
        {
            string PathOf(string role) => Path.Combine(folder.FullName, "out", role + ".json");
            // The relay port also tells the client whether the line is delayed: with no delay it
            // is "none". Set Medium.Delay before calling Run.
            var clients = roles.Select(role => station.Client("--auto-room", "K7Q2MD", "--player-name", "Probe " + role, "--probe-role", role,
                "--probe-output", PathOf(role), "--probe-relay-port", station.Medium.Delay > 0 ? Station.Port.ToString() : "none")).ToArray();
            station.Until(() => clients.All(client => client.Log.Contains("HOBRIN_PROBE_COMPLETE")), 120);
            return [.. roles.Select(role => JsonDocument.Parse(File.ReadAllText(PathOf(role))).RootElement)];
        }
        finally { folder.Delete(recursive: true); }
    }

    /// <summary>
    /// Failed checks and errors are joined into one text, so that a failing test shows them by
    /// name. The exact count catches checks that were silently left out; change it when a check is
    /// added or removed.
    /// </summary>
    static void Passed(JsonElement report, int checks)
    {
        var failed = report.GetProperty("checks").EnumerateArray().Where(check => !check.GetProperty("passed").GetBoolean())
            .Select(check => check.GetProperty("name").GetString() + ": " + check.GetProperty("detail").GetString());
        Assert.Equal("", string.Join("\n", failed.Concat(report.GetProperty("errors").EnumerateArray().Select(error => error.ToString()))));
        Assert.Equal(checks, report.GetProperty("checks").GetArrayLength());
        Assert.True(report.GetProperty("completed").GetBoolean());
    }

    /// <summary>
    /// The delayed line has one check more than the perfect one, 14 against 13.
    /// </summary>
    [Theory]
    [InlineData(0, 0, 13)]
    [InlineData(0.08, 0.02, 14)]
    public void OneClientsPredictionHolds(double delay, double loss, int checks)
    {
        using var station = new Station();
        (station.Medium.Delay, station.Medium.Loss) = (delay, loss);
        Passed(Run(station, "P")[0], checks);
    }

    [Fact]
    public void TwoClientsAgree()
    {
        using var station = new Station();
        var reports = Run(station, "A", "B");
        Passed(reports[0], 9);
        Passed(reports[1], 8);
    }
}
