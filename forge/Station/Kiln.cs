using System.Numerics;
using SkiaSharp;
using static System.MathF;
using static Pelmora.Forge.Station.Solid;

namespace Pelmora.Forge.Station;


/// A finished drawing of a solid: how it looks by itself, and its cloth alone, white, ready to be dyed.
sealed record Cast(SKImage Picture, SKImage Cloth, SKRect Frame)
{
    /// Draws it with the pivot at the given point of a canvas whose y runs up.
    public void Draw(SKCanvas canvas, float x, float y, SKColor? dye = null, bool mirrored = false)
    {
        var smooth = new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear);
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(mirrored ? -1 : 1, -1);
        canvas.DrawImage(Picture, Frame, smooth);
        if (dye is { } colour)
        {
            using var paint = new SKPaint { ColorFilter = SKColorFilter.CreateBlendMode(colour, SKBlendMode.Modulate) };
            canvas.DrawImage(Cloth, Frame, smooth, paint);
        }
        canvas.Restore();
    }
}

/// Turns solids into pictures. One light from the upper left, cool air all around, a soft shadow on the floor.
static class Kiln
{
    const float Slant = 25 * PI / 180;

    /// How high one unit of height looks.
    public static readonly float Upright = Cos(Slant);

    static readonly Vector3 Look = new(0, Cos(Slant), -Sin(Slant)), Up = new(0, Sin(Slant), Cos(Slant));
    static readonly Vector3 Lamp = Vector3.Normalize(new(-.70f, -.42f, .72f));
    static readonly Vector3 Warm = new(1, .95f, .86f), Cool = new(.13f, .19f, .23f);

    /// The frame is what the picture shows, in world units around the pivot, as Skia counts: (left, -top, right, -bottom).
    /// Feet tells how far below the pivot the thing stands on the floor, spot how far the dark reaches beneath something
    /// that hardly touches it.
    public static Cast Fire<T>(T solid, SKRect frame, float scale, float feet = 0, float spot = 0) where T : struct, ISolid
    {
        int width = (int)Ceiling(frame.Width * scale), height = (int)Ceiling(frame.Height * scale);
        var picture = new uint[width * height]; var cloth = new uint[width * height];
        Parallel.For(0, height, row =>
        {
            for (var column = 0; column < width; column++)
            {
                Vector4 seen = default, dyed = default;
                var last = new Touch(-9, Stuff.Wool); (Vector4 All, Vector4 Cloth) colour = default;
                for (var part = 0; part < 4; part++)
                {
                    var from = Start(frame.Left + (column + .25f + .5f * (part & 1)) * frame.Width / width, feet - frame.Top - (row + .25f + .5f * (part >> 1)) * frame.Height / height);
                    var hit = March(solid, from);
                    if (hit.Stuff == Stuff.Floor) colour = (Shadow(solid, from + Look * hit.Distance, spot), default);
                    else if (hit.Stuff != last.Stuff || Abs(hit.Distance - last.Distance) > .008f) colour = Shade(solid, from + Look * hit.Distance, hit.Stuff);
                    last = hit;
                    seen += colour.All; dyed += colour.Cloth;
                }
                picture[row * width + column] = Pack(seen / 4);
                cloth[row * width + column] = Pack(dyed / 4);
            }
        });
        return new(Image(picture, width, height), Image(cloth, width, height), frame);
    }

    static Vector3 Start(float x, float y)
    {
        const float Near = -.6f;
        return new(x, Near, (y - Near * Up.Y) / Up.Z);
    }

    /// How far along the ray something is met, and what: at last the floor.
    static Touch March<T>(T solid, Vector3 from) where T : struct, ISolid
    {
        var floor = from.Z / -Look.Z;
        for (float t = 0, steps = 0; t < floor && steps < 96; steps++)
        {
            var touch = solid.At(from + Look * t);
            if (touch.Distance < .0007f) return touch with { Distance = t };
            t += touch.Distance;
        }
        return new(floor, Stuff.Floor);
    }

    static Vector4 Shadow<T>(T solid, Vector3 floor, float spot) where T : struct, ISolid
    {
        var near = solid.At(floor + new Vector3(-.045f, -.01f, .02f)).Distance;
        var contact = Max(0, .5f * Exp(-Max(near, 0) / .040f) - .015f);
        var beneath = spot > 0 ? .42f * Ease(spot, 0, Flat(floor - new Vector3(.025f, 0, 0))) : 0;
        return new(0, 0, 0, 1 - (1 - contact) * (1 - beneath));
    }

    static (Vector4, Vector4) Shade<T>(T solid, Vector3 p, Stuff stuff) where T : struct, ISolid
    {
        const float d = .002f;
        var normal = Vector3.Normalize(new(
            solid.At(p + new Vector3(d, 0, 0)).Distance - solid.At(p - new Vector3(d, 0, 0)).Distance,
            solid.At(p + new Vector3(0, d, 0)).Distance - solid.At(p - new Vector3(0, d, 0)).Distance,
            solid.At(p + new Vector3(0, 0, d)).Distance - solid.At(p - new Vector3(0, 0, d)).Distance));
        var open = 1f;
        for (var i = 1; i < 5; i++) open -= Max(0, .03f * i - solid.At(p + normal * .03f * i).Distance) * 3.4f / i;
        open = Math.Clamp(open, .1f, 1);
        var lit = 1f;
        for (float t = .02f, i = 0; t < .6f && i < 30 && lit > 0; i++)
        {
            var free = solid.At(p + Lamp * t).Distance;
            lit = Min(lit, 8 * free / t);
            t += Math.Clamp(free * .7f, .008f, .05f);
        }
        lit = Math.Clamp(lit, 0, 1) * Max(0, (Vector3.Dot(normal, Lamp) + .1f) / 1.1f);
        var rim = Pow(1 - Max(0, -Vector3.Dot(normal, Look)), 3) * open;
        var air = Cool * open * (.75f + .45f * normal.Z + .8f * rim);

        var glint = Pow(Max(0, Vector3.Dot(Vector3.Reflect(Look, normal), Lamp)), 18) * lit * stuff.Shine;
        var colour = stuff.Colour.Linear();
        var seen = Vector3.Lerp(colour * (Warm * lit + air), colour, stuff.Glow) + Warm * glint;
        return (Gamma(seen), stuff.Cloth ? Gamma(new Vector3(.96f) * lit + air) : default);
    }

    static Vector4 Gamma(Vector3 c)
    {
        c = Vector3.Min(c, Vector3.One);
        return new(Pow(c.X, 1 / 2.2f), Pow(c.Y, 1 / 2.2f), Pow(c.Z, 1 / 2.2f), 1);
    }

    static uint Pack(Vector4 c) => (uint)(c.X * 255 + .5f) | (uint)(c.Y * 255 + .5f) << 8 | (uint)(c.Z * 255 + .5f) << 16 | (uint)(c.W * 255 + .5f) << 24;

    static SKImage Image(uint[] pixels, int width, int height) => SKImage.FromPixelCopy(
        new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul), System.Runtime.InteropServices.MemoryMarshal.AsBytes(pixels.AsSpan()));
}
