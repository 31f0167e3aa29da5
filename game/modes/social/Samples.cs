/*
 * Keeps measurements in a ring, where the 1025th overwrites the first, and sorts a copy for the
 * percentile so that the ring's order survives.
 */
namespace Pelmora.Modes.Social;

/// The latest 1024 of many measurements, and the largest of all.
public sealed class Samples
{
    const int Kept = 1024;

    readonly double[] values = new double[Kept];

    public long Count { get; private set; }
    public double Maximum { get; private set; }

    public void Add(double value)
    {
        // Written as a negation so that NaN is refused, too.
        if (!(value >= 0) || !double.IsFinite(value)) return;
        values[Count++ % Kept] = value;
        Maximum = Math.Max(Maximum, value);
    }

    public double Percentile95()
    {
        var count = (int)Math.Min(Count, Kept);
        if (count == 0) return 0;
        var sorted = values[..count];
        Array.Sort(sorted);
        // Nearest rank: of 10 values, 9.5 rounds up to 10, thus index 9.
        return sorted[Math.Min(count - 1, (int)Math.Ceiling(count * 0.95) - 1)];
    }
}
