using SkiaSharp;
using static System.MathF;

namespace Pelmora.Forge.Station;


/// Where the sun of the floor lies, how far its inner planets reach, and the planets: orbit and size as shares of that, angle from north.
sealed record Orrery(SKPoint Sun, float Reach, (float Orbit, float Angle, float Size)[] Planets);

/// Terrazzo with flecks like stars, and an orrery of brass laid into it: the crew wander over it like planets.
static class Floor
{
    const float Flat = .6f;                     // what is round on the floor is drawn flatter, because we look at it aslant
    const float Window = .04f;                  // planets larger than this are windows in the floor

    public static void Draw(SKCanvas canvas, SKRect area, Orrery orrery)
    {
        using var stone = new SKPaint { Color = Ink.Stone };
        canvas.DrawRect(area, stone);
        Flecks(canvas, area);
        Turned(canvas, orrery, () =>
        {
            Plates(canvas);
            Scale(canvas);
            foreach (var orbit in orrery.Planets.Select(p => p.Orbit).Distinct()) Line(canvas, 0, 0, orbit, .0032f, .8f);
        });
    }

    /// Cuts the windows out, so that the sky beneath shows through, and sets their frames. Comes after the light.
    public static void Windows(SKCanvas canvas, Orrery orrery) => Turned(canvas, orrery, () =>
    {
        using var paint = new SKPaint { IsAntialias = true };
        foreach (var (orbit, angle, size) in orrery.Planets)
        {
            var (s, c) = SinCos(angle);
            canvas.Save();
            canvas.Translate(s * orbit, c * orbit);
            canvas.Scale(size);
            if (size > Window) Pane(canvas, paint); else Planet(canvas, paint);
            canvas.Restore();
            Line(canvas, s * orbit, c * orbit, size, .0085f, 1);
        }
        Sunburst(canvas, paint);
    });

    /// A tread of dark felt between two strips of brass.
    public static void Threshold(SKCanvas canvas, SKPoint from, SKPoint to)
    {
        canvas.Save();
        canvas.Translate((from.X + to.X) / 2, (from.Y + to.Y) / 2);
        if (from.X == to.X) canvas.RotateDegrees(90);
        var half = SKPoint.Distance(from, to) / 2;
        using var paint = new SKPaint { Color = Ink.Night.Fade(.55f) };
        canvas.DrawRect(new(-half, -.13f, half, .13f), paint);
        paint.Color = Ink.Brass;
        foreach (var y in new[] { -.13f, .105f }) canvas.DrawRect(SKRect.Create(-half, y, 2 * half, .025f), paint);
        paint.Color = Ink.Brass.Fade(.45f);
        for (var x = -half + .05f; x < half - .03f; x += .09f) canvas.DrawRect(SKRect.Create(x, -.07f, .02f, .14f), paint);
        canvas.Restore();
    }

    /// A lamp let into the floor.
    public static void Lamp(SKCanvas canvas, float x, float y, SKColor glass)
    {
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(1, Flat);
        using var paint = new SKPaint { IsAntialias = true, Color = glass };
        canvas.DrawCircle(0, 0, .085f, paint);
        Line(canvas, 0, 0, .105f, .026f, 1);
        canvas.Restore();
    }

    static void Turned(SKCanvas canvas, Orrery orrery, Action draw)
    {
        canvas.Save();
        canvas.Translate(orrery.Sun.X, orrery.Sun.Y);
        canvas.Scale(orrery.Reach, orrery.Reach * Flat);
        draw();
        canvas.Restore();
    }

    static void Flecks(SKCanvas canvas, SKRect area)
    {
        var random = new Random(7);
        using var paint = new SKPaint { IsAntialias = true };
        for (var i = 0; i < area.Width * area.Height * 60; i++)
        {
            var bright = random.NextSingle();
            paint.Color = (bright > .5f ? SKColors.White : Ink.Night).Fade(.08f + .45f * bright * bright * bright);
            canvas.DrawCircle(area.Left + random.NextSingle() * area.Width, area.Top + random.NextSingle() * area.Height, .005f + .011f * random.NextSingle() * random.NextSingle(), paint);
        }
    }

    static void Plates(SKCanvas canvas)
    {
        using var line = new SKPaint { IsAntialias = true, Style = SKPaintStyle.Stroke };
        foreach (var (from, to, dark) in new[] { (0, .36f, .30f), (.53f, .70f, .15f), (.88f, 1.06f, .18f), (1.3f, 1.6f, .13f), (1.95f, 2.35f, .15f) })
        {
            (line.StrokeWidth, line.Color) = (to - from, Ink.Night.Fade(dark));
            canvas.DrawCircle(0, 0, (from + to) / 2, line);
        }
        for (var i = 0; i < 24; i++)
        {
            var (s, c) = SinCos((i + .5f) * Tau / 24);
            (line.StrokeWidth, line.Color) = (.0022f, Ink.Night.Fade(.30f));
            canvas.DrawLine(s * .40f, c * .40f, s * 4, c * 4, line);
        }
    }

    static void Scale(SKCanvas canvas)
    {
        using var line = new SKPaint { IsAntialias = true, StrokeWidth = .0028f, Color = Ink.Brass.Fade(.75f) };
        for (var i = 0; i < 144; i++)
        {
            var (s, c) = SinCos(i * Tau / 144);
            var to = i % 12 == 0 ? .396f : i % 6 == 0 ? .386f : .376f;
            canvas.DrawLine(s * .364f, c * .364f, s * to, c * to, line);
        }
        Line(canvas, 0, 0, .36f, .0050f, .95f);
        Line(canvas, 0, 0, .40f, .0032f, .80f);
    }

    static void Sunburst(SKCanvas canvas, SKPaint paint)
    {
        paint.Color = Ink.Brass;
        using var ray = new SKPathBuilder();
        for (var i = 0; i < 32; i++)
        {
            var (s, c) = SinCos(i * Tau / 32);
            var far = i % 2 == 1 ? .036f : i % 4 == 0 ? .082f : .064f;
            if (i == 0) ray.MoveTo(s * far, c * far); else ray.LineTo(s * far, c * far);
        }
        ray.Close();
        using var star = ray.Detach();
        canvas.DrawPath(star, paint);
        paint.Color = Ink.Stone.Mix(Ink.Night, .55f);
        canvas.DrawCircle(0, 0, .030f, paint);
        paint.Color = Ink.Brass;
        canvas.DrawCircle(0, 0, .022f, paint);
    }

    static void Planet(SKCanvas canvas, SKPaint paint)
    {
        paint.Color = Ink.Brass.Mix(Ink.Night, .25f);
        canvas.DrawCircle(0, 0, 1, paint);
    }

    /// An empty hole with the shade of its northern edge and a gleam on the glass.
    static void Pane(SKCanvas canvas, SKPaint paint)
    {
        (paint.BlendMode, paint.Color) = (SKBlendMode.DstOut, SKColors.Black);
        canvas.DrawCircle(0, 0, 1, paint);
        paint.BlendMode = SKBlendMode.SrcOver;
        using var round = SKPath.ParseSvgPathData("M-1,0 A1,1 0 1 1 1,0 A1,1 0 1 1 -1,0Z");
        canvas.Save();
        canvas.ClipPath(round, SKClipOperation.Intersect, true);
        using var edge = new SKPaint { IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = .26f, Color = Ink.Night.Fade(.6f) };
        canvas.DrawCircle(.02f, -.10f, 1.04f, edge);
        using var gleam = SKPath.ParseSvgPathData("M-.75,-1 L-.25,1 H.05 L-.45,-1Z M-.30,-1 L.20,1 H.28 L-.22,-1Z");
        paint.Color = SKColors.White.Fade(.07f);
        canvas.DrawPath(gleam, paint);
        canvas.Restore();
    }

    /// Brass laid into stone: a bright line with its own small shade.
    static void Line(SKCanvas canvas, float x, float y, float radius, float width, float strength)
    {
        using var paint = new SKPaint { IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width, Color = Ink.Night.Fade(.5f * strength) };
        canvas.DrawCircle(x + width * .4f, y - width * .8f, radius, paint);
        paint.Color = Ink.Brass.Fade(strength);
        canvas.DrawCircle(x, y, radius, paint);
    }
}
