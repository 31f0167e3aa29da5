/*
 * Serves time from an atomic tick counter that sleeping itself advances, so a sleep returns
 * without waiting.
 */
namespace Pelmora.Engine;

/// Stands still until somebody moves it.
public sealed class MovedTime(long utcMs = 1_800_000_000_000) : TimeSource
{
    long ticks;

    public override long Ticks => Interlocked.Read(ref ticks);
    public override long UtcMs => utcMs + (long)(Ticks * 1000.0 / TicksPerSecond);
    public override void Sleep(TimeSpan time, WaitHandle wake) => Move(time.TotalSeconds);

    /// <summary>
    /// Added atomically, so moves from several threads all count.
    /// </summary>
    public void Move(double seconds) => Interlocked.Add(ref ticks, (long)Math.Round(seconds * TicksPerSecond));
}
