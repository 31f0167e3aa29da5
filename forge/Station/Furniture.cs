using System.Numerics;
using SkiaSharp;
using static System.MathF;
using static Pelmora.Forge.Station.Solid;

namespace Pelmora.Forge.Station;


enum Piece { Diagnostics, Records, Cooling, Calibration, Telegraph, Bell, Air, Lantern, Jamb }

/// The things with a use. All stay below 0.45, so that their name has room above them; what a hand may touch is brass.
readonly struct Furniture(Piece piece) : ISolid
{
    public static readonly SKRect Frame = new(-.50f, -.75f, .50f, .14f);

    public Touch At(Vector3 p) => piece switch
    {
        Piece.Diagnostics => Post(p) | Dial(Tilt(p - new Vector3(0, -.01f, .345f), .75f)),
        Piece.Records => Post(p) | Ledger(Tilt(p - new Vector3(0, -.01f, .345f), .55f)),
        Piece.Cooling => Cabinet(p) | Valves(p),
        Piece.Calibration => Cabinet(p) | Arc(Tilt(p - new Vector3(0, .02f, .36f), .7f)),
        Piece.Telegraph => Telegraph(p),
        Piece.Bell => Post(p) | Bell(p - new Vector3(0, 0, .31f)),
        Piece.Air => Cabinet(p) | Air(p),
        Piece.Jamb => Jamb(p),
        _ => Lantern(p),
    };

    static Touch Post(Vector3 p) =>
        new Touch(Melt(Drum(p - new Vector3(0, 0, .03f), .098f, .03f, .012f), Drum(p - new Vector3(0, 0, .17f), .032f, .17f, .01f), .06f), Stuff.Enamel)
        | new Touch(Hoop(p - new Vector3(0, 0, .062f), .088f, .010f), Stuff.Brass);

    static Touch Dial(Vector3 p)
    {
        var trace = Abs(p.Y - .032f * Sin(p.X * 42) * Ease(.13f, .03f, Abs(p.X))) < .008f && p.Z > 0;
        return new Touch(Drum(p, .150f, .030f, .012f), Stuff.Enamel) | new Touch(Hoop(p - new Vector3(0, 0, .028f), .138f, .016f), Stuff.Brass)
            | new Touch(Drum(p - new Vector3(0, 0, .022f), .130f, .012f, 0), trace ? Stuff.Screen : Stuff.Glass);
    }

    static Touch Ledger(Vector3 p)
    {
        var line = Abs(p.Y / .042f - MathF.Round(p.Y / .042f)) < .18f && Abs(p.X) < .10f - .05f * Abs(Sin(MathF.Round(p.Y / .042f) * 2.3f)) && Abs(p.Y) < .08f;
        return new Touch(Box(p, new(.175f, .125f, .026f), .02f), Stuff.Enamel) | new Touch(Max(Box(p - new Vector3(0, 0, .022f), new(.160f, .110f, .012f), .01f), -Box(p, new(.138f, .090f, .1f), .01f)), Stuff.Brass)
            | new Touch(Box(p - new Vector3(0, 0, .018f), new(.142f, .094f, .012f), .004f), line ? Stuff.Screen : Stuff.Glass);
    }

    static Touch Cabinet(Vector3 p) =>
        new Touch(Box(p - new Vector3(0, 0, .15f), new(.29f, .14f, .16f), .03f), Stuff.Enamel) | new Touch(Box(p - new Vector3(0, 0, .05f), new(.295f, .145f, .012f), .008f), Stuff.Brass)
        | new Touch(Box(p - new Vector3(0, 0, .305f), new(.30f, .15f, .016f), .012f), Stuff.Oak);

    static Touch Valves(Vector3 p)
    {
        var q = new Vector3(Abs(p.X) - .14f, p.Y + .02f, p.Z - .37f);
        var pipe = Min(Rod(q, new(0, 0, -.06f), new(0, 0, .0f), .028f), Rod(p - new Vector3(0, .09f, .40f), new(-.22f, 0, 0), new(.22f, 0, 0), .026f));
        var wheel = Tilt(q - new Vector3(0, -.02f, .02f), .9f);
        return new Touch(pipe, Stuff.Iron) | new Touch(Min(Hoop(wheel, .075f, .014f), Min(Rod(wheel, new(-.07f, 0, 0), new(.07f, 0, 0), .009f), Rod(wheel, new(0, -.07f, 0), new(0, .07f, 0), .009f))), Stuff.Brass);
    }

    static Touch Arc(Vector3 p)
    {
        var scale = Flat(p - new Vector3(0, -.09f, 0));
        var tick = Abs(scale - .155f) < .02f && Sin(Atan2(p.X, p.Y + .09f) * 34) > .2f;
        var needle = Abs(p.X + (p.Y + .09f) * -.35f) < .007f && scale < .17f && p.Y > -.08f;
        return new Touch(Box(p, new(.22f, .115f, .024f), .02f), Stuff.Enamel) | new Touch(Max(Box(p - new Vector3(0, 0, .02f), new(.205f, .10f, .012f), .01f), -Box(p, new(.185f, .082f, .1f), .01f)), Stuff.Brass)
            | new Touch(Box(p - new Vector3(0, 0, .016f), new(.19f, .086f, .012f), .004f), tick || needle ? Stuff.Screen : Stuff.Glass);
    }

    static Touch Telegraph(Vector3 p)
    {
        var dial = Front(p - new Vector3(0, 0, .26f));
        var sector = Flat(dial) < .12f && dial.Y > 0 && Abs(dial.X) < dial.Y * .7f;
        return new Touch(Drum(dial, .175f, .045f, .02f), Stuff.Brass) | new Touch(Drum(dial - new Vector3(0, 0, .04f), .140f, .012f, 0), sector ? Stuff.Screen : Stuff.Glass)
            | new Touch(Rod(dial, new(0, 0, .07f), new(.09f, .19f, .07f), .014f), Stuff.Brass) | new Touch(Ball(dial - new Vector3(.095f, .20f, .07f), .028f), Stuff.Oak)
            | new Touch(Box(p - new Vector3(0, .01f, .06f), new(.20f, .05f, .02f), .012f), Stuff.Brass);
    }

    static Touch Bell(Vector3 p) =>
        new Touch(Max(Egg(p - new Vector3(0, 0, -.01f), new(.125f, .125f, .130f)), -.01f - p.Z), Stuff.Brass) | new Touch(Hoop(p - new Vector3(0, 0, -.012f), .132f, .014f), Stuff.Brass)
        | new Touch(Min(Ball(p - new Vector3(0, 0, .135f), .022f), Drum(p - new Vector3(0, 0, -.035f), .05f, .025f, .01f)), Stuff.Oak);

    static Touch Air(Vector3 p)
    {
        var q = new Vector3(Abs(p.X) - .135f, p.Y, p.Z - .335f);
        var bubble = Sin(p.X * 95) * Sin(q.Z * 85 + p.X * 30) > .70f;
        var jar = Min(Max(Ball(q - new Vector3(0, 0, .045f), .092f), .045f - q.Z), Drum(q, .092f, .05f, 0));
        return new Touch(jar, bubble ? Stuff.Screen : Stuff.Algae) | new Touch(Min(Hoop(q, .094f, .014f), Ball(q - new Vector3(0, 0, .145f), .018f)), Stuff.Brass);
    }

    static Touch Jamb(Vector3 p) =>
        new Touch(Drum(p - new Vector3(0, 0, .15f), .095f, .15f, .012f), Stuff.Enamel) | new Touch(Max(Ball(p - new Vector3(0, 0, .335f), .092f), .335f - p.Z), Stuff.Brass)
        | new Touch(Drum(p - new Vector3(0, 0, .318f), .078f, .022f, 0), Stuff.Screen) | new Touch(Hoop(p - new Vector3(0, 0, .295f), .095f, .012f), Stuff.Brass) | new Touch(Hoop(p - new Vector3(0, 0, .04f), .100f, .014f), Stuff.Brass);

    static Touch Lantern(Vector3 p)
    {
        var dome = Max(Ball(p - new Vector3(0, 0, .12f), .075f), .12f - p.Z);
        return new Touch(dome, Stuff.Brass) | new Touch(Drum(p - new Vector3(0, 0, .116f), .095f, .008f, .006f), Stuff.Brass)
            | new Touch(Egg(p - new Vector3(0, 0, .07f), new(.05f, .05f, .06f)), Stuff.Flame) | new Touch(Ball(p - new Vector3(0, 0, .205f), .014f), Stuff.Brass)
            | new Touch(Rod(p, new(0, .09f, .10f), new(0, .02f, .135f), .012f), Stuff.Brass);
    }

    /// Leans a lying plate towards the viewer.
    static Vector3 Tilt(Vector3 p, float angle)
    {
        var (s, c) = SinCos(angle);
        return new(p.X, p.Y * c + p.Z * s, p.Z * c - p.Y * s);
    }
}
