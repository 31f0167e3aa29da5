namespace Pelmora.Village;

/// The strip at the top that turns with the view, with a marker for every place that the acting traveller is sent to.
public sealed class WindRose(QuarnVillage village, HudKit kit)
{
    const float HalfWidth = 69;

    readonly KeptText<ValueTuple<string>> golden = new();
    float middle;

    public void DrawWindRose(VillageHud hud, float w)
    {
        middle = MathF.Floor(w / 2);
        kit.DrawFitting("Compass", middle - 88, 6);
        for (var i = 0; i < 32; i++)
        {
            var angle = OnScreen(i * 11.25f, village.View.viewAngle);
            if (Math.Abs(angle) > 90) continue;
            var x = Place(angle);
            if (i % 4 != 0)
            {
                kit.Bar(x, 26, 1, 2, HudRim);
                continue;
            }
            kit.Bar(x, 24, 1, 3, HudMuted);
            if (Math.Abs(angle) < 81) kit.HudCenter(x, 11, WindNames[i / 4], i == 0 ? HudGold : HudPaper);
        }
        var clue = DrawMarkers();
        if (!hud.Points(new(middle - 88, 6, 177, 29))) return;
        var destination = TradePlaces[village.Cast.Acting.profession];
        if (clue is null) hud.Hover("Ветровая роза", golden.Of(new(destination), static it => "Золотая метка — " + it.Item1));
        else hud.Hover("Ветровая роза", clue, destination);
    }

    /// Says what the ringing bell points to, if it does.
    string? DrawMarkers()
    {
        var who = village.Cast.Acting;
        if (!village.Benches.CraftOpen && !who.wolfForm) Marker(village.Benches.CraftWaypoint, HudGold, 28);
        if (village.Jobs.VillageJobWaypoint(out var stop)) Marker(stop, HudJade, 31);
        if (village.Bats.VampireForm && village.Bats.ClosestRoost(who.feet) is >= 0 and var roost) Marker(RoostPositions[roost], HudJade, 28);
        if (village.Council.CouncilBellOpen) Marker(village.Benches.CouncilBellDoor, HudGold, 35, bell: true);
        if (!village.Belfry.CraftBellSignal(out var point, out var label)) return null;
        Marker(point, HudJade, 35, bell: true);
        return label;
    }

    /// What lies behind the traveller shows as a wedge at the end of the strip.
    void Marker(Vector2 target, Color color, int y, bool bell = false)
    {
        var way = target - village.Cast.Acting.feet;
        if (way.LengthSquared() < 0.001f) return;
        var angle = CompassDeviation(village.View.viewAngle, way);
        var x = Place(Math.Clamp(angle, -90, 90));
        if (Math.Abs(angle) > 90)
        {
            var side = angle < 0 ? -1 : 1;
            kit.Bar(x, y - 1, 1, 3, color);
            kit.Bar(x + side, y, 1, 1, color);
            kit.Bar(x - 2 * side, y - 2, 1, 5, color);
        }
        else if (bell)
        {
            kit.Bar(x - 2, y - 1, 5, 2, color);
            kit.Bar(x - 1, y - 3, 3, 2, color);
            kit.Bar(x, y + 1, 1, 1, color);
        }
        else
        {
            kit.Diamond(x, y, color);
            kit.Bar(x - 1, y, 2, 1, HudInk);
        }
    }

    float Place(float angle) => MathF.Round(middle + angle / 90 * HalfWidth);

    /// The way to a place of the map as an angle on the strip, from -180 to 180.
    public static float CompassDeviation(float yaw, Vector2 mapOffset) => OnScreen(MathF.Atan2(mapOffset.X, -mapOffset.Y) * 57.29578f, yaw);

    static float OnScreen(float bearing, float yaw)
    {
        var angle = bearing + yaw;
        angle -= MathF.Floor(angle / 360) * 360;
        return angle > 180 ? angle - 360 : angle;
    }
}
