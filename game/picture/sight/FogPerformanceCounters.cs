/*
 * Record takes the measurements of one frame, writes them into five rings and adds them to totals
 * that run over all frames. Snapshot makes a report of both: percentiles come from the rings,
 * while counts, rates and the two overall maxima come from the totals. A refused sample changes
 * neither.
 */
using Pelmora.Engine;

namespace Pelmora.Game;

/// What the fog costs, over the latest frames and in all.
public sealed class FogPerformanceCounters
{
    const int MostSamples = 4096, MostRays = 193;
    const double Deadline = 16.71666666666667;

    /// Its fields are the names in the file.
    public sealed class Report
    {
        public string schema = "hobrin.fog-performance.v1", algorithm = "human-current-eye-v1", timing = "";
        public string scope = "Per-frame pass of the active player's fog; percentiles cover the most recent 4096 frames; neither GPU time nor gameplay acceptance is measured.";
        public long active_frames, geometry_updates, actual_sight_queries, moving_frames, frames_over_16_72_ms;
        public double duration_seconds, geometry_updates_per_second, sight_queries_per_second, max_fog_cpu_ms_all_frames, max_frame_interval_ms_all_frames;
        public Distribution frame_interval_ms = new(), fog_cpu_ms = new(), geometry_cpu_ms = new(), mesh_upload_cpu_ms = new(), eye_lag_pixels = new();
    }

    public sealed class Distribution
    {
        /// <summary>
        /// How many values were usable, which can be fewer than the frames recorded.
        /// </summary>
        public int count;
        public double p50, p95, p99, max;
    }

    /// <summary>
    /// All five are written at the same cursor, so one index means the same frame in each.
    /// </summary>
    readonly double[] frame = new double[MostSamples], fog = new double[MostSamples], geometry = new double[MostSamples], upload = new double[MostSamples], lag = new double[MostSamples];
    /// <summary>
    /// The cursor is the next slot to write; the count stops at 4096, when each new frame replaces
    /// the oldest.
    /// </summary>
    int count, cursor;
    long frames, updates, rays, moving, frameDeadlineMisses;
    double first, last, maxFog, maxFrame;

    public static bool Finite(double value) => double.IsFinite(value) && value >= 0;

    /// `at` in seconds, durations in milliseconds.
    public void Record(double at, double fogMs, double geometryMs, double uploadMs, int rayCount, bool refreshed, bool sightChanged, double lagPixels)
    {
        // One bad value refuses the whole sample, so the rings stay in step.
        if (!Finite(at) || !Finite(fogMs) || !Finite(geometryMs) || !Finite(uploadMs) || !Finite(lagPixels) || rayCount is < 0 or > MostRays) return;
        // The first frame has no interval. Summarize leaves out what is not a number: after three
        // frames there are two intervals, but three values of the others.
        var interval = double.NaN;
        if (frames == 0) first = at;
        else if (at < last) return;
        else
        {
            interval = (at - last) * 1000;
            maxFrame = Math.Max(maxFrame, interval);
            if (interval > Deadline) frameDeadlineMisses++;
        }
        (frame[cursor], fog[cursor], geometry[cursor], upload[cursor], lag[cursor]) = (interval, fogMs, geometryMs, uploadMs, lagPixels);
        (cursor, count) = ((cursor + 1) % MostSamples, Math.Min(count + 1, MostSamples));
        frames++;
        if (refreshed) updates++;
        if (sightChanged) moving++;
        (last, rays, maxFog) = (at, rays + rayCount, Math.Max(maxFog, fogMs));
    }

    public Report Snapshot(bool legacyTiming)
    {
        // Zero until a second, later frame is recorded; the rates are then reported as 0 instead
        // of dividing by it.
        var duration = Math.Max(0, last - first);
        return new()
        {
            timing = legacyTiming ? "legacy30" : "per-render-moving",
            active_frames = frames, geometry_updates = updates, actual_sight_queries = rays, moving_frames = moving, frames_over_16_72_ms = frameDeadlineMisses,
            duration_seconds = duration, geometry_updates_per_second = duration > 0 ? updates / duration : 0, sight_queries_per_second = duration > 0 ? rays / duration : 0,
            max_fog_cpu_ms_all_frames = maxFog, max_frame_interval_ms_all_frames = maxFrame,
            frame_interval_ms = Summarize(frame), fog_cpu_ms = Summarize(fog), geometry_cpu_ms = Summarize(geometry), mesh_upload_cpu_ms = Summarize(upload), eye_lag_pixels = Summarize(lag),
        };
    }

    Distribution Summarize(double[] ring)
    {
        // Slots not yet written hold zeros and would pull the percentiles down, so only the first
        // count are taken. Where the ring begins does not matter, because the values are sorted.
        double[] kept = [.. ring.Take(count).Where(Finite).Order()];
        // With nothing kept there is no last element to read, so all fields stay 0.
        return kept.Length == 0 ? new() : new()
        {
            count = kept.Length,
            p50 = Samples.Rank(kept, 0.5), p95 = Samples.Rank(kept, 0.95), p99 = Samples.Rank(kept, 0.99),
            max = kept[^1],
        };
    }
}
