/*
 * Starts the published match server as a process of its own several times, and times each start
 * until the server has called back to a local web stub at /ready. The process of the last round is
 * kept alive, left to settle and then watched for processor time and working set while nobody is
 * connected. From these two figures follows how many such servers fit on half of a given machine.
 * Start and End also serve the social server benchmark, which runs the same program with its own
 * port and mode.
 */
using System.Diagnostics;
using Pelmora.Game;
using Pelmora.Match;

namespace Pelmora.Bench;

/// What an empty match server costs, as the platform starts it: a process of its own.
static class Server
{
    const int StartRounds = 5;
    const double Settling = 5, Measured = 20;
    const int Cores = 8;
    const double Memory = 24.0 * 1024;

    /// What players get: the build leaves it compiled ahead in a folder of its own.
    public static readonly string Program = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../../publish/app/release", OperatingSystem.IsWindows() ? "pelmora.exe" : "pelmora"));

    public static void Run(Report report)
    {
        var starts = new List<double>();
        for (var round = 0; round < StartRounds; round++)
        {
            using var web = new WebStub();
            var watch = Stopwatch.StartNew();
            using var process = Start(web);
            while (!web.To("/ready").Any())
            {
                if (process.HasExited) throw new InvalidOperationException($"The match server has ended with code {process.ExitCode}.");
                Thread.Sleep(1);
            }
            starts.Add(watch.Elapsed.TotalMilliseconds);
            // The earlier rounds give only a start time. The last one goes on with its process
            // still running, so the median below covers all five starts.
            if (round < StartRounds - 1) { End(process); continue; }

            Thread.Sleep(TimeSpan.FromSeconds(Settling));
            process.Refresh();
            var (before, time) = (process.TotalProcessorTime, Stopwatch.StartNew());
            Thread.Sleep(TimeSpan.FromSeconds(Measured));
            process.Refresh();
            // A time span divided by another is a plain share: 0.2 s of processor time in 20 s
            // gives 0.01, reported as 1 % of a core.
            var idle = (process.TotalProcessorTime - before) / time.Elapsed;
            var memory = process.WorkingSet64 / 1024.0 / 1024;
            End(process);
            starts.Sort();
            report.Add("start", starts[starts.Count / 2], "ms");
            report.Add("idle", 100 * idle, "% of a core");
            report.Add("memory", memory, "MiB");
            // The scarcer resource decides. With an idle share of 0.01 and 100 MiB, the processor
            // allows 4 / 0.01 = 400 servers, the memory 12288 / 100 = 122.88, so 122 is reported.
            report.Add("servers", Math.Floor(Math.Min(Cores / 2.0 / idle, Memory / 2 / memory)), "empty ones, on 8 cores and 24 GiB, half used");
        }
    }

    public static Process Start(WebStub web, ushort port = 27777, string mode = MatchSession.Sandbox, int players = 8)
    {
        var start = new ProcessStartInfo(Program,
        [
            "--dedicated-server", "--batch", "--no-graphics", "--match-id", Station.MatchId, "--room-code", "K7Q2MD", "--game-version", Station.Version,
            "--protocol-version", Station.Protocol, "--game-mode", mode, "--port", $"{port}", "--max-players", $"{players}",
        ]) { RedirectStandardOutput = true };
        start.Environment["HOBRIN_INTERNAL_API_URL"] = web.Url;
        start.Environment["HOBRIN_MATCH_SECRET"] = Convert.ToBase64String(Station.Secret);
        return Process.Start(start)!;
    }

    public static void End(Process process)
    {
        process.Kill();
        process.WaitForExit();
    }
}
