namespace Pelmora.Game;

/// The soft edge of the fog, and how an emergency comes and goes.
public static class StationAtmosphereRules
{
    /// The width in the world of an edge that is so many pixels wide on the screen.
    public static float FeatherWorldWidth(float pixels, float orthographicSize, float pixelHeight)
    {
        if (!float.IsFinite(pixels) || !(pixelHeight > 0) || !(orthographicSize > 0) || !float.IsFinite(orthographicSize)) return 0;
        var width = Math.Clamp(pixels, 1, 72) * (2 * orthographicSize / pixelHeight);
        return float.IsFinite(width) ? width : 0;
    }

    /// Where the edge begins, as a share of the distance. It never takes more than a quarter of the view.
    public static float InwardFeatherInsetFraction(float width, float distance) =>
        !(distance > 0) || !float.IsFinite(distance) ? 0
        : !(width > 0) || !float.IsFinite(width) ? 1
        : Math.Clamp(1 - Math.Min(width, distance * 0.25f) / distance, 0.75f, 1);

    public static bool SamePublicMatch(string? current, string? source) => !string.IsNullOrEmpty(current) && current == source;

    public static float EmergencyEnvelope(float previous, bool permitted, bool active, double seconds, bool reset)
    {
        if (!permitted) return 0;
        var target = active ? 1f : 0;
        if (reset || !float.IsFinite(previous) || !double.IsFinite(seconds) || seconds is > 0.5 or < 0) return target;
        var next = (Math.Clamp(previous, 0, 1) - target) * (float)Math.Exp(seconds / -0.3) + target;
        return Math.Abs(next - target) < 0.001f ? target : Math.Clamp(next, 0, 1);
    }
}
