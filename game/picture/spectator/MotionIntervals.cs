using Pelmora.Engine;

namespace Pelmora.Game;

/// The time between one event and the next.
public sealed class MotionIntervals
{
    /// The names of the fields are the keys of the files.
    public sealed record MotionSummary
    {
        public long count, retained_count;
        public double mean_ms, p50_ms, p95_ms, max_ms;
    }

    readonly Samples samples = new();
    double previous = -1, sum;

    /// In seconds.
    public void Record(double now)
    {
        if (previous >= 0 && now >= previous)
        {
            samples.Add((now - previous) * 1000);
            sum += (now - previous) * 1000;
        }
        previous = now;
    }

    public MotionSummary Summary()
    {
        var sorted = samples.Sorted();
        return sorted.Length == 0 ? new() : new()
        {
            count = samples.Count, retained_count = sorted.Length, mean_ms = sum / samples.Count,
            p50_ms = Samples.Rank(sorted, 0.5), p95_ms = Samples.Rank(sorted, 0.95), max_ms = samples.Maximum,
        };
    }
}
