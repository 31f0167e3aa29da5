/*
 * Decides when the fog is rebuilt, when the next idle rebuild falls due and when an opening ray
 * has arrived. It holds no state: the caller keeps the deadline and the shown distances and passes
 * them back in.
 */
namespace Pelmora.Game;

/// When the fog is computed anew.
public static class FogRefreshRules
{
    const double Period = 1.0 / 30;

    public static bool Refresh(bool observer, bool legacyTiming, bool initialized, bool sightChanged, bool opening, double now, double deadline) =>
        now >= deadline || !observer && !legacyTiming && (sightChanged || opening || !initialized);

    /// The next point of a steady beat, whatever came between.
    public static double NextIdleDeadline(double now, double deadline)
    {
        if (!double.IsFinite(now)) throw new ArgumentOutOfRangeException(nameof(now));
        if (deadline <= 0 || !double.IsFinite(deadline) || now - deadline > 0.2) return now + Period;
        if (deadline > now) return deadline;
        // With a deadline of 1.00 and now at 1.05, one whole period has passed, so two are added:
        // 1.067.
        var next = deadline + (Math.Floor((now - deadline) / Period) + 1) * Period;
        return next > now ? next : now + Period;
    }

    public static float FinishOpening(float allowed, float displayed) =>
        !(allowed > 0) || !float.IsFinite(allowed) || !(displayed >= 0) || !float.IsFinite(displayed) ? 0
        : allowed - displayed <= 1e-4f ? allowed : displayed;
}
