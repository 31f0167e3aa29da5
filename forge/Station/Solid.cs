using System.Numerics;
using static System.MathF;

namespace Pelmora.Forge.Station;

/// A thing that can be modelled: how far is a point from it, and what is it made of there.
interface ISolid { Touch At(Vector3 p); }

readonly record struct Touch(float Distance, Stuff Stuff)
{
    public static Touch operator |(Touch a, Touch b) => a.Distance < b.Distance ? a : b;
}

/// Distances to simple solids in world units: x to the right, y away from the viewer, z up.
static class Solid
{
    public static float Ball(Vector3 p, float r) => p.Length() - r;

    public static float Egg(Vector3 p, Vector3 r)
    {
        var k = (p / r).Length();
        return k < .001f ? -Min(r.X, Min(r.Y, r.Z)) : k * (k - 1) / (p / (r * r)).Length();
    }

    public static float Rod(Vector3 p, Vector3 a, Vector3 b, float r)
    {
        var along = b - a;
        return Vector3.Distance(p, a + along * Math.Clamp(Vector3.Dot(p - a, along) / along.LengthSquared(), 0, 1)) - r;
    }

    public static float Box(Vector3 p, Vector3 half, float round)
    {
        var q = Vector3.Abs(p) - half + new Vector3(round);
        return Vector3.Max(q, Vector3.Zero).Length() + Min(Max(q.X, Max(q.Y, q.Z)), 0) - round;
    }

    /// A drum or disc that stands on the z axis.
    public static float Drum(Vector3 p, float radius, float half, float round)
    {
        var a = Flat(p) - radius + round; var b = Abs(p.Z) - half + round;
        return Min(Max(a, b), 0) + new Vector2(Max(a, 0), Max(b, 0)).Length() - round;
    }

    public static float Hoop(Vector3 p, float radius, float r) => new Vector2(Flat(p) - radius, p.Z).Length() - r;

    public static float Flat(Vector3 p) => Sqrt(p.X * p.X + p.Y * p.Y);

    /// The point, seen from a solid whose middle is that high.
    public static Vector3 Raised(Vector3 p, float height) => p - new Vector3(0, 0, height);

    /// Turns a solid that stands on z so that it looks at the viewer.
    public static Vector3 Front(Vector3 p) => new(p.X, p.Z, -p.Y);

    public static float Melt(float a, float b, float k)
    {
        var h = Max(k - Abs(a - b), 0) / k;
        return Min(a, b) - h * h * k / 4;
    }

    public static float Ease(float from, float to, float x)
    {
        x = Math.Clamp((x - from) / (to - from), 0, 1);
        return x * x * (3 - 2 * x);
    }
}
