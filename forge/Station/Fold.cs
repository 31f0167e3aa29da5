using System.Numerics;
using SkiaSharp;
using static System.MathF;
using static Pelmora.Forge.Station.Solid;

namespace Pelmora.Forge.Station;

/// Somebody falls: the mantle sinks, then lies on the floor with the hat over the face. Nothing more is ever shown.
readonly struct Fold(int stage) : ISolid
{
    /// The pivot is the body's point, so high above the feet of the one who stood there.
    public const float Feet = .46f;
    public static readonly SKRect Frame = new(-.62f, -.60f, .80f, .60f);

    public Touch At(Vector3 p) => stage < 2 ? Sinks(p, stage == 0 ? .3f : .65f) : Lies(p - new Vector3(0, .60f, 0));

    static Touch Sinks(Vector3 p, float sink)
    {
        p.Y -= .50f * sink * sink;
        var high = Blend(.67f, .13f, sink); var wide = Blend(.25f, .47f, sink);
        var up = Math.Clamp(p.Z / high, 0, 1);
        var folds = Blend(.010f, .030f, sink) * Sin(Atan2(p.Y, p.X) * 7 + 1.3f) * (1 - up);
        var cloth = Max((Flat(p) - wide * Sqrt(1.02f - up * .9f) - folds) * Blend(.8f, .35f, sink), p.Z - high);
        var hat = p - new Vector3(.22f * sink * sink, -.10f * sink, Blend(.80f, .16f, sink));
        return new Touch(cloth, Figure.Woven(.520f + (up - .74f) * .67f)) | Hat.At(hat, Blend(.24f, -.20f, sink), Blend(.10f, -.30f, sink));
    }

    static Touch Lies(Vector3 p)
    {
        p = new(p.X * .966f + p.Y * .26f, p.Y * .966f - p.X * .26f, p.Z);
        var along = p.X + .41f;                                        // from the soles to the hat
        var round = new Vector2(p.Y * .88f, p.Z * 1.5f).Length();
        var bell = .115f + .165f * Sqrt(Math.Clamp((.70f - along) / .56f, 0, 1));
        var folds = .022f * Sin(Atan2(p.Z, p.Y) * 7 + .6f) * Ease(.5f, .14f, along);
        var hem = .150f + .030f * Sin(p.Y * 17 + 1) + .25f * p.Y * p.Y;
        var skirt = Max((round - bell - folds) * .6f, Max((hem - along) * .8f, along - .70f));
        var cape = Max((round - bell - .020f) * .6f, Max(.395f + .010f * Sin(p.Y * 15) - along, along - .70f));
        var boot = new Vector3(along - .085f, Abs(p.Y) - .085f, p.Z - .070f);
        boot.Y += p.Y > 0 ? .02f * boot.Z : -.25f * boot.Z;            // one foot has tipped outwards
        var hat = p - new Vector3(.385f, -.04f, .175f);
        var (s, c) = SinCos(.62f);
        return new Touch(skirt, Stuff.Wool) | new Touch(cape, Figure.Woven(along)) | new Touch(Egg(boot, new(.062f, .056f, .086f)) * .9f, Stuff.Leather)
            | Hat.At(new(hat.X * c - hat.Z * s, hat.Y, hat.X * s + hat.Z * c), -.38f, 0);
    }

    static float Blend(float a, float b, float t) => a + (b - a) * t;
}
