using System.Numerics;
using SkiaSharp;
using static System.MathF;
using static Pelmora.Forge.Station.Solid;

namespace Pelmora.Forge.Station;

enum Facing { Down, DownRight, Right, UpRight, Up, Left = 6 }

/// One of the crew: a bell of wool, a wooden face, and a ringed planet for a hat.
readonly struct Figure : ISolid
{
    public static readonly SKRect Frame = new(-.42f, -1.02f, .42f, .12f);

    const float Size = .97f;                // makes it 0.95 high on the screen

    /// For this part of a cycle a foot stands on the floor, and so far it gets there from front to back: as far as the
    /// floor passes beneath somebody who walks at full speed. So no foot slides.
    const float Stands = .28f, Stride = .30f;

    readonly float sin, cos, swing, bob, drag;
    readonly (float Ahead, float High) left, right;

    /// Walking comes round after its last step; standing has two breaths.
    public Figure(Facing facing, bool walks, int phase)
    {
        (sin, cos) = SinCos(facing switch { Facing.DownRight => 42, Facing.Right => 76, Facing.UpRight => 124, Facing.Up => 180, Facing.Left => -76, _ => 0 } * PI / 180);
        if (!walks) { bob = phase * -.008f; return; }
        var time = (phase + .5f) / Crew.Steps;
        (left, right) = (Foot(time), Foot((time + .5f) % 1));
        (swing, var up) = SinCos(time * Tau);
        bob = .020f * Abs(up);
        drag = .045f;
    }

    static (float Ahead, float High) Foot(float time)
    {
        if (time < Stands) return (Stride * (.5f - time / Stands), 0);
        var through = (time - Stands) / (1 - Stands);
        return (Stride * (Ease(0, 1, through) - .5f), .075f * Sin(through * PI));
    }

    public Touch At(Vector3 p)
    {
        var touch = Whole(p / Size);
        return touch with { Distance = touch.Distance * Size };
    }

    Touch Whole(Vector3 p)
    {
        p = new(p.X * cos + p.Y * sin, p.Y * cos - p.X * sin, p.Z);     // from here on it looks towards -y
        var boots = Min(Boot(p - new Vector3(-.078f, -.03f, 0), left), Boot(p - new Vector3(.078f, -.03f, 0), right));
        var all = new Touch(boots, Stuff.Leather);
        p.Z -= bob;
        var head = p - new Vector3(0, -.01f, .835f);
        all |= p.Z > .85f ? new(p.Z - .73f, Stuff.Wool) : Mantle(p);                       // far parts need no exact answer
        return all | (Ball(head, .30f) > .1f ? new(Ball(head, .30f), Stuff.Wool) : Head(head));
    }

    /// Its shaft leans towards the hip above.
    static float Boot(Vector3 p, (float Ahead, float High) foot)
    {
        p -= new Vector3(0, -foot.Ahead, foot.High);
        return Min(Egg(p - new Vector3(0, 0, .055f), new(.062f, .092f, .058f)), Rod(p, new(0, .022f, .055f), new(0, .022f + .4f * foot.Ahead, .145f), .047f));
    }

    Touch Mantle(Vector3 p)
    {
        var low = Ease(.6f, .1f, p.Z);
        p.Y -= drag * low; p.X -= .015f * swing * low;
        var bell = .100f + .145f * Sqrt(Math.Clamp((.69f - p.Z) / .56f, 0, 1));
        var reach = Sqrt(p.X * p.X + p.Y * p.Y * 1.2f) - bell;
        if (reach > .10f) return new(Max(reach * .8f - .04f, .145f - p.Z), Stuff.Wool);
        var around = Atan2(p.Y, p.X);
        var skirt = Max((reach - .011f * Sin(around * 7 + 1.3f + swing * .5f) * Ease(.45f, .14f, p.Z)) * .8f, Max(.145f - p.Z, p.Z - .67f));
        var cape = Max((reach - .024f - .007f * Sin(around * 5 + .4f) * Ease(.55f, .38f, p.Z)) * .8f, Max(.395f - p.Z, p.Z - .67f));
        var collar = Hoop(p - new Vector3(0, 0, .662f), .082f, .050f);
        var clasp = Ball(p - new Vector3(0, -.150f, .648f), .024f);
        return new Touch(skirt, Stuff.Wool) | new Touch(cape, Woven(p.Z)) | new Touch(collar, Stuff.Wool) | new Touch(clasp, Stuff.Brass);
    }

    /// The dark band that everybody's mark is sewn on, between two light threads.
    public static Stuff Woven(float z) => Abs(z - .530f) switch { < .060f => Stuff.Felt, < .070f => Stuff.Birch, _ => Stuff.Wool };

    static Touch Head(Vector3 p)
    {
        var face = Egg(p - new Vector3(0, -.006f, -.012f), new(.156f, .152f, .156f));
        var hat = p - new Vector3(0, 0, .052f);
        var under = Hat.Level(hat, .24f, .10f);
        var hair = Max(Max(Egg(p - new Vector3(0, .018f, -.02f), new(.178f, .172f, .175f)), under), Max(-.115f - p.Z, -.030f - p.Y));
        return new Touch(face, Painted(p)) | new Touch(hair, Stuff.Hair) | Hat.At(hat, .24f, .10f);
    }

    static Stuff Painted(Vector3 p)
    {
        if (p.Y > 0) return Stuff.Birch;
        var eye = new Vector2(Abs(p.X) - .060f, p.Z + .042f);
        if ((eye / new Vector2(.022f, .032f)).LengthSquared() < 1)
            return new Vector2(p.X - CopySign(.060f, p.X) + .007f, p.Z + .030f).Length() < .0075f ? Stuff.Birch : Stuff.Eye;
        return new Vector2(Abs(p.X) - .100f, p.Z + .088f).Length() < .022f ? Stuff.Blush : Stuff.Birch;
    }
}
