using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// The space that something drawn takes up, along the axes of the world.
public readonly record struct Box(Vector3 Min, Vector3 Max)
{
    public Vector3 Center => (Min + Max) / 2;
    public Vector3 Size => Max - Min;

    /// Whether both share a place when seen along z.
    public bool Meets(in Box other) => Min.X <= other.Max.X && Min.Y <= other.Max.Y && other.Min.X <= Max.X && other.Min.Y <= Max.Y;

    public static Box Around(ReadOnlySpan<Vector3> points)
    {
        if (points.IsEmpty) return default;
        var (min, max) = (points[0], points[0]);
        foreach (var point in points[1..])
        {
            min = Vector3.Min(min, point);
            max = Vector3.Max(max, point);
        }
        return new(min, max);
    }

    /// The box around this one after it was moved, turned or stretched.
    public Box In(in Matrix4x4 world)
    {
        var center = Vector3.Transform(Center, world);
        var half = Size / 2;
        var reach = half.X * Vector3.Abs(new(world.M11, world.M12, world.M13))
            + half.Y * Vector3.Abs(new(world.M21, world.M22, world.M23))
            + half.Z * Vector3.Abs(new(world.M31, world.M32, world.M33));
        return new(center - reach, center + reach);
    }
}
