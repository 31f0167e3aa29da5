namespace Pelmora.Engine;

/// The clocks of one App. Seconds are doubles everywhere: a float counts in steps of 8 ms after a day.
public sealed class Clock
{
    public const double FixedStep = 0.02;

    readonly TimeSource source;
    readonly long start;
    long frameStart;

    internal Clock(TimeSource source)
    {
        this.source = source;
        start = frameStart = source.Ticks;
    }

    /// Seconds since the start, read afresh at each use.
    public double RealTime => Seconds(source.Ticks - start);

    /// When this frame began; stays the same within the frame.
    public double FrameTime { get; private set; }

    /// The moment that the fixed steps have come to: where everything stands that they move.
    public double StepTime { get; private set; }

    /// From the beginning of the last frame to the beginning of this one.
    public double Delta { get; private set; }

    /// Counts from 1; 0 before the first frame.
    public int FrameNumber { get; private set; }

    public long UtcMs => source.UtcMs;

    /// The high-resolution timer, in units of `TimeSource.TicksPerSecond`.
    public long Ticks => source.Ticks;

    internal long DeltaTicks { get; private set; }

    internal void BeginFrame()
    {
        var now = source.Ticks;
        DeltaTicks = FrameNumber == 0 ? 0 : now - frameStart;
        frameStart = now;
        Delta = Seconds(DeltaTicks);
        FrameTime = Seconds(now - start);
        FrameNumber++;
    }

    /// So much of this frame's time is left for later steps.
    internal void EndSteps(long left) => StepTime = FrameTime - Seconds(left);

    static double Seconds(long ticks) => (double)ticks / TimeSource.TicksPerSecond;
}
