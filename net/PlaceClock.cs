namespace Pelmora.Net;

/// Which moment of the server a client shows: a little while ago, running evenly however unevenly the packets come.
sealed class PlaceClock
{
    /// Enough for a lost packet between two late ones.
    const double Behind = 0.13;
    const double Drift = 0.02;

    /// So much faster or slower than time itself it runs to come right: nobody sees that in a walk.
    const double Slew = 0.05;
    const double Jump = 0.25;

    uint first;
    double ahead, shown, last;
    bool known;

    /// A packet that took less time than the others tells the server's clock best; the others pull only gently.
    public void Heard(uint serverMs, double now)
    {
        if (!known) first = serverMs;
        var lead = (int)(serverMs - first) / 1000.0 - now;
        ahead = !known || lead > ahead || lead < ahead - 1 ? lead : ahead + (lead - ahead) * Drift;
        if (!known || Math.Abs(ahead - shown) > Jump) shown = ahead;
        known = true;
    }

    /// The moment in ms, and what is left of the next one.
    public (uint Ms, float Part) Shown(double now)
    {
        var most = Math.Max(0, now - last) * Slew;
        last = now;
        shown += Math.Clamp(ahead - shown, -most, most);
        var ms = (now + shown - Behind) * 1000;
        var whole = Math.Floor(ms);
        return (first + (uint)(int)whole, (float)(ms - whole));
    }
}
