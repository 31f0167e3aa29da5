namespace Pelmora.Net;

/// Which moment of the server a client shows: a tenth of a second ago, running evenly however unevenly the packets come.
sealed class PlaceClock
{
    const double Behind = 0.1;
    const double Drift = 0.02;

    uint first;
    double ahead;
    bool known;

    /// A packet that took less time than the others tells the server's clock best; the others pull only gently.
    public void Heard(uint serverMs, double now)
    {
        if (!known) first = serverMs;
        var lead = (int)(serverMs - first) / 1000.0 - now;
        ahead = !known || lead > ahead || lead < ahead - 1 ? lead : ahead + (lead - ahead) * Drift;
        known = true;
    }

    public uint Shown(double now) => first + (uint)(int)((now + ahead - Behind) * 1000);
}
