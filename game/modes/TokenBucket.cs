namespace Pelmora.Modes;

/// So many at once, and then so many a second.
public sealed class TokenBucket(double size, double perSecond, double now)
{
    double used, at = now;

    public bool Take(double now)
    {
        used = Math.Max(0, used - Math.Max(0, now - at) * perSecond);
        at = now;
        if (used > size - 1) return false;
        used++;
        return true;
    }
}
