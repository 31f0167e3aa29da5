namespace Pelmora.Game;

/// A view that opens is revealed softly, one that closes is gone at once.
public static class TemporalFogRules
{
    public static float Step(float allowed, float previous, double seconds, bool reset)
    {
        if (!(allowed > 0) || !float.IsFinite(allowed)) return 0;
        if (reset || !(previous >= 0) || !float.IsFinite(previous) || allowed <= previous || !double.IsFinite(seconds) || (float)seconds > 0.2f) return allowed;
        if (seconds <= 0) return previous;
        return Math.Min(allowed, previous + (allowed - previous) * (float)(1 - Math.Exp(-seconds / 0.075)));
    }
}
