namespace Pelmora.Village;

/// The strip at the top that turns with the view.
public sealed class WindRose(QuarnVillage village, HudKit kit)
{
    const float HalfWidth = 69;

    public void DrawWindRose(VillageHud hud, float w)
    {
        var middle = MathF.Floor(w / 2);
        kit.DrawFitting("Compass", middle - 88, 6);
        for (var i = 0; i < 32; i++)
        {
            var angle = OnScreen(i * 11.25f, village.View.viewAngle);
            if (Math.Abs(angle) > 90) continue;
            var x = middle + MathF.Round(angle / 90 * HalfWidth);
            if (i % 4 != 0)
            {
                kit.Bar(x, 26, 1, 2, HudRim);
                continue;
            }
            kit.Bar(x, 24, 1, 3, HudMuted);
            if (Math.Abs(angle) < 81) kit.HudCenter(x, 11, WindNames[i / 4], i == 0 ? HudGold : HudPaper);
        }
        if (hud.Points(new(middle - 88, 6, 177, 29))) hud.Hover("Ветровая роза", "");
    }

    /// The way to a place of the map as an angle on the strip, from -180 to 180.
    public static float CompassDeviation(float yaw, Vector2 mapOffset) => OnScreen(MathF.Atan2(mapOffset.X, -mapOffset.Y) * 57.29578f, yaw);

    static float OnScreen(float bearing, float yaw)
    {
        var angle = bearing + yaw;
        angle -= MathF.Floor(angle / 360) * 360;
        return angle > 180 ? angle - 360 : angle;
    }
}
