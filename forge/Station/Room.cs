using SkiaSharp;

namespace Pelmora.Forge.Station;


/// Sky, floor and walls of a whole scene: everything that stands still and that light falls on.
sealed class Room(Plan plan, Orrery orrery, SKPoint[] lamps, Filling[] fillings)
{
    const float Thick = .30f;

    /// So far a hat reaches beyond the one who leans against a wall.
    const float Brim = .06f;

    /// So far the foot of a door post is behind the rim.
    const float PostFoot = .1f;

    readonly (float X, float Y, float Half, Filling Filling)[] bays = [.. plan.Walls().SelectMany(Bays).Select((b, i) => (b.X, b.Y, b.Half, fillings[i % fillings.Length]))];
    readonly SKPoint[] lanterns = [.. plan.Walls().SelectMany(Lanterns)];

    /// The posts of all doorways: they stand among people.
    public IEnumerable<SKPoint> Posts => plan.Doors().SelectMany(d => d.From.Y == d.To.Y
        ? new SKPoint[] { new(d.From.X - .1f, d.From.Y - .04f), new(d.To.X + .1f, d.To.Y - .04f) }
        : [new(d.From.X + .05f, d.From.Y - .08f), new(d.To.X + .05f, d.To.Y + .06f)]);

    public void Behind(SKCanvas canvas, Mood mood)
    {
        var area = plan.Floors.Aggregate(SKRect.Union);
        using var outline = new SKPathBuilder();
        foreach (var floor in plan.Floors) outline.AddRect(floor);
        using var floors = outline.Detach();
        canvas.Save();
        canvas.ClipPath(floors, SKClipOperation.Intersect, true);
        Sky.Draw(canvas, area, mood.Space);
        canvas.SaveLayer();
        Floor.Draw(canvas, area, orrery);
        foreach (var (from, to) in plan.Doors()) Floor.Threshold(canvas, from, to);
        foreach (var (x, y, half, _) in bays) Shade(canvas, x - half, x + half, y);
        Light.Fall(canvas, lanterns.Select(l => new Light.Lamp(l.X, l.Y - .35f, 3.1f)).Concat(lamps.Select(l => new Light.Lamp(l.X, l.Y, 2.5f))), mood);
        Floor.Windows(canvas, orrery);
        foreach (var lamp in lamps) Floor.Lamp(canvas, lamp.X, lamp.Y, mood.Glass);
        canvas.Restore();
        canvas.Restore();
        Walls(canvas, mood, _ => true, false);
        Rims(canvas, mood);
    }

    /// The fronts of northern walls, as far as they are wanted. Above the fog they fade in over the heads of people, not to cut off their hats.
    public void Walls(SKCanvas canvas, Mood mood, Func<SKRect, bool> wanted, bool aboveFog)
    {
        foreach (var (x, y, half, filling) in bays)
        {
            var front = new SKRect(x - half, y, x + half, y + Bay.Height);
            if (!wanted(front)) continue;
            canvas.SaveLayer();
            canvas.ClipRect(front);
            Casts.Of(filling, half).Draw(canvas, x, y);
            Light.Fall(canvas, lanterns.Select(l => new Light.Lamp(l.X, l.Y + .45f, 1.5f)), mood with { Air = mood.Air.Mix(SKColors.White, .25f) });
            using var overHeads = new SKPaint { BlendMode = SKBlendMode.DstIn, Shader = SKShader.CreateLinearGradient(new(0, y + .2f), new(0, y + .4f), [SKColors.Transparent, SKColors.White], SKShaderTileMode.Clamp) };
            if (aboveFog) canvas.DrawPaint(overHeads);
            canvas.Restore();
        }
        foreach (var lamp in lanterns)
        {
            if (!wanted(new(lamp.X - .1f, lamp.Y, lamp.X + .1f, lamp.Y + Bay.Height))) continue;
            Casts.Of(Piece.Lantern).Draw(canvas, lamp.X, lamp.Y + .42f);
            Light.Pool(canvas, new(lamp.X, lamp.Y + .48f, .75f), mood.Flame.Mix(Ink.Night, .25f));
        }
    }

    /// The southern rims once more, to hide the feet of whoever leans against them. Those beside people would cut into their hats.
    public void Front(SKCanvas canvas, Mood mood)
    {
        using var strips = new SKPathBuilder();
        foreach (var floor in plan.Floors) strips.AddRect(new(floor.Left - Brim, floor.Top - 2 * Thick, floor.Right + Brim, floor.Top));
        using var southern = strips.Detach();
        canvas.Save();
        canvas.ClipPath(southern);
        foreach (var floor in plan.Floors) canvas.ClipRect(new(floor.Left - Brim, floor.Top, floor.Right + Brim, floor.Bottom - PostFoot), SKClipOperation.Difference);
        Rims(canvas, mood);
        canvas.Restore();
    }

    /// All walls but the northern ones are cut low: dark metal, hatched as in a drawing, with a line of brass along the floor.
    void Rims(SKCanvas canvas, Mood mood)
    {
        canvas.Save();
        foreach (var floor in plan.Floors) canvas.ClipRect(floor, SKClipOperation.Difference);
        foreach (var (x, y, half, _) in bays) canvas.ClipRect(new(x - half, y, x + half, y + Bay.Height), SKClipOperation.Difference);
        using var metal = new SKPaint { Color = Ink.Rim };
        using var line = new SKPaint { IsAntialias = true, Style = SKPaintStyle.Stroke };
        SKRect Around(SKRect floor, float by) => new(floor.Left - by, floor.Top - by, floor.Right + by, floor.Bottom + Bay.Height);
        (line.Color, line.StrokeWidth) = (Ink.Grid.Mix(mood.Air, .3f), .03f);
        foreach (var floor in plan.Floors) canvas.DrawRect(Around(floor, Thick), line);
        foreach (var floor in plan.Floors) canvas.DrawRect(Around(floor, Thick), metal);
        Hatch(canvas, line);
        (line.Color, line.StrokeWidth) = (Ink.Brass.Mix(mood.Air, .25f), .05f);
        foreach (var floor in plan.Floors) canvas.DrawRect(Around(floor, 0), line);
        canvas.Restore();
    }

    void Hatch(SKCanvas canvas, SKPaint line)
    {
        canvas.Save();
        using var rims = new SKPathBuilder();
        foreach (var floor in plan.Floors) rims.AddRect(new(floor.Left - Thick, floor.Top - Thick, floor.Right + Thick, floor.Bottom + Bay.Height));
        using var shape = rims.Detach();
        canvas.ClipPath(shape);
        (line.Color, line.StrokeWidth) = (Ink.Grid.Fade(.45f), .012f);
        for (var x = shape.Bounds.Left - shape.Bounds.Height; x < shape.Bounds.Right; x += .11f) canvas.DrawLine(x, shape.Bounds.Top, x + shape.Bounds.Height, shape.Bounds.Bottom, line);
        canvas.Restore();
    }

    static IEnumerable<(float X, float Y, float Half)> Bays((float From, float To, float Y) wall)
    {
        var count = Math.Max(1, (int)MathF.Round((wall.To - wall.From) / 1.14f));
        var half = (wall.To - wall.From) / count / 2;
        for (var i = 0; i < count; i++) yield return (wall.From + half * (2 * i + 1), wall.Y, half);
    }

    /// A lantern on every other column, never in a corner.
    static IEnumerable<SKPoint> Lanterns((float From, float To, float Y) wall) =>
        Bays(wall).Skip(1).Where((_, i) => i % 2 == 0).Select(b => new SKPoint(b.X - b.Half, b.Y));

    static void Shade(SKCanvas canvas, float from, float to, float y)
    {
        using var soft = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, .16f);
        using var paint = new SKPaint { Color = Ink.Night.Fade(.75f), MaskFilter = soft };
        canvas.DrawRect(new(from, y - .12f, to, y + .4f), paint);
    }
}
