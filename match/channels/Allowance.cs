namespace Pelmora.Match;

/// How often something may happen: `most` times at once, then `perSecond` times a second. Times in seconds.
public sealed class Allowance(double most, double perSecond)
{
    double used, at;

    /// What is used stays so; the time before `now` no longer counts.
    public void StartAt(double now) => at = now;

    public bool Take(double now)
    {
        used = Math.Max(0, used - Math.Max(0, now - at) * perSecond);
        at = now;
        if (most - used < 1) return false;
        used++;
        return true;
    }
}
