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
