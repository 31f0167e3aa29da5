namespace Pelmora.Engine;

/// What a routine can wait for: one of these, another routine, or an HTTP call.
public interface IWait
{
    bool Done { get; }
}

public static class Wait
{
    /// The routine goes on with the updates of the next frame.
    public static readonly IWait Frame = new Mark();

    /// Everything is drawn, but not yet shown.
    public static readonly IWait EndOfFrame = new Mark();

    /// Seconds of real time from now on.
    public static IWait Seconds(double seconds)
    {
        var clock = App.Current.Clock;
        return new Moment(clock, clock.RealTime + seconds);
    }

    /// Asked once a frame.
    public static IWait Until(Func<bool> test) => new Condition(test);

    sealed class Mark : IWait { public bool Done => true; }
    sealed class Moment(Clock clock, double end) : IWait { public bool Done => clock.RealTime >= end; }
    sealed class Condition(Func<bool> test) : IWait { public bool Done => test(); }
}
