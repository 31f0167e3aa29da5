using Pelmora.Engine;

namespace Pelmora.Net;

/// The medium between `MemoryTransport`s: a network with the faults of a real one, on a clock that a test moves.
public sealed class MemoryNet(TimeSource time, int seed = 1)
{
    readonly Random random = new(seed);
    long order;

    /// One way, in seconds.
    public double Delay { get; set; }

    /// Up to so many seconds more, anew for each packet.
    public double Jitter { get; set; }

    /// Shares of the packets, from 0 to 1.
    public double Loss { get; set; }
    public double Doubles { get; set; }

    /// Share of the packets that arrive cut, lengthened or with other bytes: what a bad peer sends.
    public double Damage { get; set; }

    internal Dictionary<int, MemoryTransport> Listeners { get; } = [];
    internal double Now => (double)time.Ticks / TimeSource.TicksPerSecond;
    internal long NextOrder => ++order;
    internal int NextLink { get; set; }

    internal bool Chance(double share) => share > 0 && random.NextDouble() < share;

    internal byte[] Pass(ReadOnlySpan<byte> data)
    {
        var passed = data.ToArray();
        if (!Chance(Damage)) return passed;
        if (random.Next(3) == 0) Array.Resize(ref passed, random.Next(passed.Length + 20));
        for (var changes = random.Next(4); changes > 0 && passed.Length > 0; changes--) passed[random.Next(Math.Min(passed.Length, 1 << random.Next(1, 12)))] = (byte)random.Next(256);
        return passed;
    }

    /// When a packet that leaves now arrives.
    internal double Arrival() => Now + Delay + Jitter * random.NextDouble();

    /// A lost one is sent again until it comes through.
    internal double ReliableArrival()
    {
        var at = Arrival();
        while (Chance(Loss)) at += 0.025 + 2.1 * 2 * Delay;
        return at;
    }
}
