using System.Numerics;
using SkiaSharp;
using static System.MathF;
using static Pelmora.Forge.Station.Solid;

namespace Pelmora.Forge.Station;

/// The house from outside, a model as large as a hat: dome, telescope, ring.
readonly struct Observatory : ISolid
{
    public static readonly SKRect Frame = new(-.62f, -.42f, .62f, .46f);
    public const float Above = .9f;          // it floats: the floor is far below the pivot

    public Touch At(Vector3 p)
    {
        p.Z -= Above / Kiln.Upright;
        p = new(p.X * .985f + p.Z * .17f, p.Y, p.Z * .985f - p.X * .17f);
        return Dome(p) | Trunk(p) | Ring(p) | Wings(p);
    }

    static Touch Dome(Vector3 p)
    {
        var q = new Vector3(p.X * .87f - p.Y * .5f, p.X * .5f + p.Y * .87f, p.Z - .04f);      // the slit looks to the left of the viewer
        var slit = Max(Abs(q.X) - .030f, Max(q.Y - .03f, .02f - q.Z));
        var shell = Max(Max(Ball(q, .205f), -q.Z), -slit);
        var rib = Abs(Sin(Atan2(q.Y, q.X) * 8)) < .10f;
        var tube = Rod(q, new(0, -.10f, .09f), new(0, -.285f, .225f), .026f);
        var end = Rod(q, new(0, -.265f, .210f), new(0, -.285f, .225f), .034f);
        var roof = new Touch(shell, rib ? Stuff.Brass : Stuff.Hull);
        var inside = new Touch(Max(Ball(q, .188f), -q.Z), Stuff.Eye);
        var telescope = new Touch(Min(tube, end), Stuff.Brass);
        var collar = new Touch(Hoop(p - new Vector3(0, 0, .04f), .208f, .012f), Stuff.Brass);
        return roof | inside | telescope | collar;
    }

    static Touch Trunk(Vector3 p)
    {
        var around = Atan2(p.Y, p.X) * 12 / PI;
        var window = Abs(around - MathF.Round(around)) < .26f && Abs(p.Z + .030f) < .020f;
        var gallery = new Touch(Drum(p - new Vector3(0, 0, -.03f), .195f, .07f, .01f), window ? Stuff.Flame : Stuff.Enamel);
        var neck = new Touch(Drum(p - new Vector3(0, 0, -.155f), .105f, .07f, .02f), Stuff.Hull);
        var bowl = new Touch(Max(Ball(p - new Vector3(0, 0, -.215f), .09f), p.Z + .215f), Stuff.Brass);
        var mast = new Touch(Rod(p, new(0, 0, -.25f), new(0, 0, -.40f), .008f), Stuff.Brass);
        var beacon = new Touch(Ball(p - new Vector3(0, 0, -.40f), .018f), Stuff.Screen);
        return gallery | neck | bowl | mast | beacon;
    }

    static Touch Ring(Vector3 p)
    {
        var r = Flat(p); var angle = Atan2(p.Y, p.X) * 3 / PI;
        var light = Abs(r - .385f) < .010f && Abs(Sin(angle * 12)) > .86f;
        var ring = Max(Abs(p.Z + .03f) - .010f, Abs(r - .385f) - .045f) * .9f;
        var spoke = Max(Max(Abs(p.Z + .03f) - .007f, Abs(angle - MathF.Round(angle)) * r - .010f), Max(r - .36f, .17f - r)) * .6f;
        return new Touch(ring, light ? Stuff.Flame : Stuff.Brass) | new Touch(spoke, Stuff.Brass);
    }

    static Touch Wings(Vector3 p)
    {
        var q = new Vector3(Abs(p.X) - .515f, p.Y, p.Z + .03f);
        var pod = new Touch(Egg(q, new(.055f, .04f, .04f)), Stuff.Hull);
        var arm = new Touch(Rod(q, new(-.09f, 0, 0), new(-.04f, 0, 0), .010f), Stuff.Brass);
        var band = new Touch(Hoop(new(q.Y, q.Z, q.X), .040f, .007f), Stuff.Brass);
        return pod | arm | band;
    }

    /// The wide picture on top of the lobby; its left end stays quiet for the title.
    public static void Strip(SKCanvas canvas, float width, float height)
    {
        canvas.Save();
        canvas.Scale(height, -height);
        canvas.Translate(0, -1);
        var wide = width / height;
        Sky.Draw(canvas, new(0, 0, wide, 1), Ink.Haze, .62f);
        Planet(canvas, wide);
        canvas.Save();
        canvas.Translate(wide - 2.35f, .74f);
        canvas.Scale(.42f);
        Kiln.Fire(new Elsewhere(), Elsewhere.Frame, height, Above).Draw(canvas, 0, 0, Ink.Honey);
        canvas.Restore();
        canvas.Translate(wide - 1.22f, .54f);
        canvas.Scale(1.36f);
        Kiln.Fire(new Observatory(), Frame, height * 1.36f * 2, Above).Draw(canvas, 0, 0);
        canvas.Restore();
    }

    static void Planet(SKCanvas canvas, float wide)
    {
        const float Radius = 5.2f, Air = Radius * 1.07f;
        var middle = new SKPoint(wide - 2.1f, .26f - Radius);
        Disc(Air, [Ink.Phosphor.Fade(.85f), Ink.Haze.Fade(.7f), Ink.Haze.Fade(0)], [Radius / Air, .955f, 1]);
        Disc(Radius, [Ink.Deep, Ink.Deep, Ink.Haze, Ink.Phosphor.Mix(Ink.Haze, .25f)], [0, .90f, .965f, 1]);

        void Disc(float radius, SKColor[] colours, float[] at)
        {
            using var paint = new SKPaint { IsAntialias = true, IsDither = true, Shader = SKShader.CreateRadialGradient(middle, radius, colours, at, SKShaderTileMode.Clamp) };
            canvas.DrawCircle(middle, radius, paint);
        }
    }
}

/// A far planet: somebody's hat.
readonly struct Elsewhere : ISolid
{
    public static readonly SKRect Frame = new(-.3f, -.3f, .3f, .3f);

    public Touch At(Vector3 p) => Hat.At(p - new Vector3(0, 0, Observatory.Above / Kiln.Upright), -.2f, .35f);
}
