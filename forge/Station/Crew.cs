using SkiaSharp;

namespace Pelmora.Forge.Station;

/// The crew, standing, walking and falling; how each looks undyed, and its cloth and its hat alone, ready to be dyed.
sealed class Crew : Product
{
    public const int Breaths = 2, Steps = 10, Falls = 3;

    /// As the game scales it: 0.45 of it on a chest, 0.28 on a body.
    const float MarkSize = .28f;

    public override IEnumerable<string> Inputs => ["game/picture/people/CrewDress.cs"];

    public override void Make(Output output)
    {
        var sheet = new Sheet(2048);
        foreach (var facing in Enum.GetValues<Facing>())
        {
            for (var breath = 0; breath < Breaths; breath++) sheet.Add($"Idle_{facing}{breath}", Casts.Of(facing, false, breath));
            for (var step = 0; step < Steps; step++) sheet.Add($"Walk_{facing}{step}", Casts.Of(facing, true, step));
        }
        for (var stage = 0; stage < Falls; stage++) sheet.Add($"Fold{stage}", Casts.Falls(stage));
        sheet.Write(output, "Art/Crew", cloth: true);

        // For meetings and reports, so that the interface need not keep all the others.
        var portraits = new Sheet(512);
        portraits.Add("Standing", Casts.Of(Facing.Down, false, 0));
        portraits.Add("Lying", Casts.Falls(Falls - 1));
        portraits.Write(output, "Art/Portraits", cloth: true);

        var marks = new Sheet(512);
        for (var i = 0; i < CrewDress.All.Count; i++) marks.Add($"Mark{i}", Mark(CrewDress.All[i].Mark), null, new(-MarkSize / 2, -MarkSize / 2, MarkSize / 2, MarkSize / 2));
        marks.Write(output, "Art/Marks");
    }

    static SKImage Mark(string outline)
    {
        const int size = 80;
        using var surface = SKSurface.Create(new SKImageInfo(size, size));
        surface.Canvas.Translate(size / 2f, size / 2f);
        surface.Canvas.Scale(size, -size);
        using var path = SKPath.ParseSvgPathData(outline);
        using var paint = new SKPaint { IsAntialias = true, Color = SKColors.White };
        surface.Canvas.DrawPath(path, paint);
        return surface.Snapshot();
    }
}
