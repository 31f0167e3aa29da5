namespace Pelmora.Engine;

/// The same seed gives the same numbers on every machine and with every version of the runtime.
public sealed class SeededRandom(ulong seed)
{
    ulong state = seed;

    public SeededRandom(int seed) : this((ulong)seed) { }

    public ulong NextBits()
    {
        state += 0x9E3779B97F4A7C15;
        var mixed = (state ^ state >> 30) * 0xBF58476D1CE4E5B9;
        mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EB;
        return mixed ^ mixed >> 31;
    }

    /// From 0 up to, but without, 1.
    public double NextDouble() => (NextBits() >> 11) * (1.0 / (1L << 53));

    /// From 0 up to, but without, `below`.
    public int Next(int below)
    {
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(below);
        return (int)(((NextBits() >> 32) * (ulong)below) >> 32);
    }

    /// From `first` up to, but without, `below`.
    public int Next(int first, int below) => first + Next(below - first);

    public void Shuffle<T>(Span<T> items)
    {
        for (var i = items.Length - 1; i > 0; i--)
        {
            var other = Next(i + 1);
            (items[i], items[other]) = (items[other], items[i]);
        }
    }
}
