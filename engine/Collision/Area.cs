using System.Numerics;

namespace Pelmora.Engine.Collision;

/// A rectangle along the axes of the world.
public readonly record struct Area(Vector2 Min, Vector2 Max)
{
    /// Touches nothing and adds nothing to another.
    public static readonly Area Nowhere = new(new(float.PositiveInfinity), new(float.NegativeInfinity));

    /// Whether distances in it can be computed.
    public bool Finite => float.IsFinite(Min.LengthSquared() + Max.LengthSquared());

    public Vector2 Center => (Min + Max) * 0.5f;
    public Vector2 Size => Max - Min;

    public static Area Around(Vector2 one, Vector2 other) => new(Vector2.Min(one, other), Vector2.Max(one, other));

    public Area Grown(Vector2 by) => new(Min - by, Max + by);
    public Area With(Area other) => new(Vector2.Min(Min, other.Min), Vector2.Max(Max, other.Max));

    public bool Touches(Area other) =>
        Min.X <= other.Max.X && Min.Y <= other.Max.Y && Max.X >= other.Min.X && Max.Y >= other.Min.Y;
}
