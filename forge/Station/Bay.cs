using System.Numerics;
using SkiaSharp;
using static System.MathF;
using static Pelmora.Forge.Station.Solid;

namespace Pelmora.Forge.Station;


enum Filling { Drawers, Charts, Window, Globe }

/// One bay of a northern wall: an arched niche between two half columns. Bays stand side by side without a seam.
readonly struct Bay(Filling filling, float half) : ISolid
{
    public const float Height = 1;

    public static SKRect Frame(float half) => new(-half, -Height, half, 0);

    public Touch At(Vector3 p)
    {
        var column = new Vector3(Abs(p.X) - half, p.Y, p.Z);
        var hole = Arch(p, Min(.36f, half - .13f), .47f);
        var slab = Max(-p.Y, -Max(hole, p.Y - .16f));
        var all = new Touch(slab, p.Z < .13f ? Stuff.Felt : Stuff.Enamel);
        all |= new Touch(Max(Abs(hole) - .014f, Abs(p.Y) - .014f), Stuff.Brass);
        all |= new Touch(Drum(column - new Vector3(0, .02f, 0), .065f, 3, 0), Stuff.Enamel);
        all |= new Touch(Min(Drum(column - new Vector3(0, .02f, .13f), .082f, .018f, .01f), Drum(column - new Vector3(0, .02f, .93f), .082f, .018f, .01f)), Stuff.Brass);
        all |= new Touch(Max(Abs(p.Z - .13f) - .010f, -.012f - p.Y), Stuff.Brass);
        all |= new Touch(Max(Abs(p.Z - 1.01f) - .020f, -.035f - p.Y), Stuff.Brass);
        return all | Inside(p, hole);
    }

    Touch Inside(Vector3 p, float hole)
    {
        switch (filling)
        {
            case Filling.Drawers:
                var q = new Vector3(Round(p.X, .165f), p.Y - .10f, Round(p.Z - .215f, .115f));
                return new Touch(Max(Box(q, new(.076f, .05f, .051f), .012f), hole + .02f), Stuff.Oak) | new Touch(Max(Ball(q - new Vector3(0, -.058f, 0), .013f), hole + .05f), Stuff.Brass);
            case Filling.Charts:
                var row = Floor((p.Z - .13f) / .098f);
                var c = new Vector3(Round(p.X + (row % 2 == 0 ? 0 : .056f), .112f), p.Y - .09f, Round(p.Z - .18f, .098f));
                var roll = Max(Max(Drum(Front(c), .047f, .06f, .006f), -Drum(Front(c + new Vector3(0, .06f, 0)), .022f, .03f, 0)), hole + .03f);
                return new(roll, Stuff.Paper);
            case Filling.Window:
                var w = Front(p - new Vector3(0, .12f, .48f));
                return new Touch(Max(Drum(w, .25f, .03f, .01f), .20f - Flat(w)), Stuff.Brass) | new Touch(Drum(w, .21f, .01f, 0), Starry(w.X, w.Y));
            default:
                var g = p - new Vector3(0, .07f, .46f);
                return new Touch(Ball(g, .125f), Stuff.Oak) | new Touch(Max(Abs(g.Z - g.X * .35f) - .008f, Max(Flat(g) - .205f, .160f - Flat(g))) * .9f, Stuff.Brass)
                    | new Touch(Min(Rod(g, new(0, 0, -.29f), new(0, 0, -.1f), .016f), Drum(g - new Vector3(0, 0, -.275f), .08f, .02f, .01f)), Stuff.Brass);
        }
    }

    /// One star at most in each small square of the pane.
    static Stuff Starry(float x, float y)
    {
        const float Square = .05f;
        var (row, column) = (Floor(y / Square), Floor(x / Square));
        float Chance(float salt) { var c = Sin(row * 12.9898f + column * 78.233f + salt) * 43758.55f; return c - Floor(c); }
        var at = new Vector2(x / Square - column - .2f - .6f * Chance(1), y / Square - row - .2f - .6f * Chance(2));
        return Chance(3) > .45f && at.Length() < .05f + .15f * Chance(4) ? Stuff.Flame : Stuff.Space;
    }

    static float Arch(Vector3 p, float wide, float spring) => Max(p.Z < spring ? Abs(p.X) - wide : new Vector2(p.X, p.Z - spring).Length() - wide, .17f - p.Z);

    static float Round(float x, float step) => x - step * MathF.Round(x / step);
}
