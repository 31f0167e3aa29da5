/*
 * Time for tests that moves only through Pass, whose seconds become whole ticks added atomically
 * to what GetTimestamp reads.
 */
namespace Hobrin;

/// Stands still until the test moves it.
sealed class TestClock : TimeProvider
{
    long ticks = TimeSpan.TicksPerDay;

    public override long TimestampFrequency => TimeSpan.TicksPerSecond;
    public override long GetTimestamp() => Interlocked.Read(ref ticks);

    public void Pass(double seconds) => Interlocked.Add(ref ticks, (long)(seconds * TimeSpan.TicksPerSecond));
}
