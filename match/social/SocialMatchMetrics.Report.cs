/*
 * Turns the running totals of the metrics into a JSON report once a match is over. SavePostgame
 * takes the active instance, has Build compute the figures and replaces the file in the given
 * directory. Build changes none of the totals; elapsed time and processor time count from the
 * values that OnWake stored. A Payload is both the live counter for one recipient and a row of the
 * report.
 */
using System.Diagnostics;
using Pelmora.Engine;

namespace Pelmora.Match;

// The file. Its keys are the names of the fields.
partial class SocialMatchMetrics
{
    internal sealed class Payload
    {
        public string hobrin_id = "";
        public long bytes, messages, world_samples, visible_hobrin_total;
        public int visible_hobrin_max;
    }

    internal sealed class Report
    {
        public string schema = "hobrin.social-performance.v1";
        public string match_id = "";
        public string scope = "server session initialization through GameOver";
        public string percentile_window = "latest 1024 samples; maximum covers all samples";
        public string payload_scope = "Only the bytes of social protobuf payloads are counted: no headers of calls, network layer or transport, no transforms, spawns or standard communication messages.";
        public double elapsed_seconds, physics_ticks_per_second, mean_update_rate, server_process_cpu_seconds, server_cpu_percent_one_core;
        public long server_peak_working_set_bytes, physics_ticks, update_frames, visibility_samples, refresh_samples;
        public double visibility_p95_ms, visibility_max_ms, refresh_p95_ms, refresh_max_ms, mean_observer_pairs;
        public long observer_pair_samples;
        public Payload[] social_payloads = [];
    }

    public static void SavePostgame(string directory, string matchId)
    {
        // Without an active instance no file is written. Match `m1` gives `m1.performance.json`.
        if (Active is { } active) Files.Replace(Path.Combine(directory, matchId + ".performance.json"), Json.Write(active.Build(matchId), indented: true) + "\n");
    }

    internal Report Build(string matchId)
    {
        using var process = Process.GetCurrentProcess();
        var elapsed = App.Clock.RealTime - started;
        // Both readings cover the whole process, so the difference is what it has used since
        // OnWake.
        var cpu = Math.Max(0, CpuSeconds() - cpuStarted);
        // Processor use is measured against one core: 180 s of it in 720 s gives 25 percent, and
        // two busy cores give 200. Recipients are sorted by id, so their order doesn't hang on the
        // dictionary.
        return new()
        {
            match_id = matchId,
            elapsed_seconds = elapsed,
            physics_ticks_per_second = Rate(ticks),
            mean_update_rate = Rate(frames),
            server_process_cpu_seconds = cpu,
            server_cpu_percent_one_core = Rate(cpu) * 100,
            server_peak_working_set_bytes = process.PeakWorkingSet64,
            physics_ticks = ticks,
            update_frames = frames,
            visibility_samples = visibility.Count,
            refresh_samples = refresh.Count,
            visibility_p95_ms = visibility.Percentile95(),
            visibility_max_ms = visibility.Maximum,
            refresh_p95_ms = refresh.Percentile95(),
            refresh_max_ms = refresh.Maximum,
            mean_observer_pairs = observerSamples == 0 ? 0 : observerPairs / observerSamples,
            observer_pair_samples = observerSamples,
            social_payloads = [.. payloads.Values.OrderBy(payload => payload.hobrin_id, StringComparer.Ordinal)],
        };

        // No elapsed time gives 0 instead of infinity or NaN. 36000 ticks in 720 s give 50.
        double Rate(double count) => elapsed > 0 ? count / elapsed : 0;
    }
}
