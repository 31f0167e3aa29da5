namespace Pelmora.Engine;

/// The latest 1024 of many measurements, and the largest of all.
public sealed class Samples
{
    const int Kept = 1024;

    readonly double[] values = new double[Kept];

    public long Count { get; private set; }
    public double Maximum { get; private set; }

    public void Add(double value)
    {
        if (!(value >= 0) || !double.IsFinite(value)) return;
        values[Count++ % Kept] = value;
        Maximum = Math.Max(Maximum, value);
    }

    public double Percentile95() => Sorted() is { Length: > 0 } sorted ? Rank(sorted, 0.95) : 0;

    /// The kept ones in ascending order.
    public double[] Sorted()
    {
        var sorted = values[..(int)Math.Min(Count, Kept)];
        Array.Sort(sorted);
        return sorted;
    }

    /// The nearest rank: the smallest value that this share of all does not exceed.
    public static double Rank(double[] sorted, double share) => sorted[Math.Max(0, (int)Math.Ceiling(sorted.Length * share) - 1)];
}
