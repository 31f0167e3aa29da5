using SkiaSharp;

namespace Pelmora.Forge.Station;

/// The crew, standing, walking and falling; how each looks undyed, and its cloth alone, ready to be dyed.
sealed class Crew : Product
{
    public const int Breaths = 2, Steps = 10, Falls = 3;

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
        for (var mark = 0; mark < 6; mark++) marks.Add($"Mark{mark}", Mark(mark), null, new(-Marks.Size / 2, -Marks.Size / 2, Marks.Size / 2, Marks.Size / 2));
        marks.Write(output, "Art/Marks");
    }

    static SKImage Mark(int index)
    {
        const int size = 80;
        using var surface = SKSurface.Create(new SKImageInfo(size, size));
        surface.Canvas.Translate(size / 2f, size / 2f);
        surface.Canvas.Scale(1, -1);
        Marks.Draw(surface.Canvas, index, 0, 0, size, SKColors.White);
        return surface.Snapshot();
    }
}
