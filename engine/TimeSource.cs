using System.Diagnostics;

namespace Pelmora.Engine;

/// Where the clocks of an App come from: the machine, or a test that moves them. One source may serve several Apps.
public abstract class TimeSource
{
    /// The unit of `Ticks`; a hundredth of a second is always a whole number of them.
    public static long TicksPerSecond => Stopwatch.Frequency;

    public abstract long Ticks { get; }
    public abstract long UtcMs { get; }

    /// Returns when the time is over or `wake` is set.
    public abstract void Sleep(TimeSpan time, WaitHandle wake);
}

public sealed class MachineTime : TimeSource
{
    public override long Ticks => Stopwatch.GetTimestamp();
    public override long UtcMs => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
    public override void Sleep(TimeSpan time, WaitHandle wake) => wake.WaitOne(time);
}

/// Stands still until somebody moves it.
public sealed class MovedTime(long utcMs = 1_800_000_000_000) : TimeSource
{
    long ticks;

    public override long Ticks => Interlocked.Read(ref ticks);
    public override long UtcMs => utcMs + (long)(Ticks * 1000.0 / TicksPerSecond);
    public override void Sleep(TimeSpan time, WaitHandle wake) => Move(time.TotalSeconds);

    public void Move(double seconds) => Interlocked.Add(ref ticks, (long)Math.Round(seconds * TicksPerSecond));
}
