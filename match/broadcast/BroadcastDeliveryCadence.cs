namespace Pelmora.Match;

/// What is due in a frame of a social match's server: its rules, and the views of its spectators.
public readonly record struct BroadcastTicks(bool Authority, bool Observer);

/// Keeps both rates of a social match's server. What a long frame missed is skipped, not made up for. Times in seconds.
public sealed class BroadcastDeliveryCadence
{
    public const double AuthorityInterval = 0.1, ObserverInterval = 1 / 30.0;

    double lastAt = -1, nextAuthority, nextObserver;
    bool initialized;

    public double NextAuthorityAt => nextAuthority;
    public double NextObserverAt => nextObserver;

    /// Nothing is due at a time that can't be, or that lies before the last one.
    public BroadcastTicks Take(double monotonicAt)
    {
        if (!(monotonicAt >= 0) || monotonicAt < lastAt || monotonicAt + ObserverInterval <= monotonicAt || !double.IsFinite(monotonicAt + AuthorityInterval)) return default;
        lastAt = monotonicAt;
        if (initialized) return new(TakeDue(monotonicAt, AuthorityInterval, ref nextAuthority), TakeDue(monotonicAt, ObserverInterval, ref nextObserver));
        (initialized, nextAuthority, nextObserver) = (true, monotonicAt + AuthorityInterval, monotonicAt + ObserverInterval);
        return new(true, true);
    }

    public static bool TakeDue(double now, double interval, ref double deadline)
    {
        if (now < deadline) return false;
        var next = deadline + (Math.Floor((now - deadline) / interval) + 1) * interval;
        deadline = double.IsFinite(next) && next > now ? next : now + interval;
        return true;
    }
}
