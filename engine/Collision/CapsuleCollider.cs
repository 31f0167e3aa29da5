using System.Numerics;

namespace Pelmora.Engine.Collision;

/// A rectangle with half circles at both ends; upright unless it is told to lie.
public sealed class CapsuleCollider : Collider
{
    public Vector2 Size { get; set { field = value; Change(); } } = Vector2.One;
    public Vector2 Offset { get; set { field = value; Change(); } }
    public bool Horizontal { get; set { field = value; Change(); } }

    /// As it moves through the world: never turned, wherever its object stands.
    internal (Vector2 Center, Vector2 Half, float Around) Upright(Vector2 at)
    {
        var (half, around) = Core(Size * Scale);
        return (at + ToWorld(Offset) - ToWorld(Vector2.Zero), half, around);
    }

    private protected override void Shape(Outline outline)
    {
        var (half, around) = Core(Size * Scale);
        var center = ToWorld(Offset);
        var end = Vector2.Zero;
        if (half != Vector2.Zero)
        {
            var along = ToWorld(Offset + (Horizontal ? Vector2.UnitX : Vector2.UnitY)) - center;
            end = along * (half.Length() / along.Length());
        }
        var points = outline.Begin(2);
        (points[0], points[1]) = (center - end, center + end);
        outline.Finish(around);
    }

    (Vector2 Half, float Around) Core(Vector2 size) => Horizontal
        ? (new(Math.Max(0, size.X - size.Y) / 2, 0), size.Y / 2)
        : (new(0, Math.Max(0, size.Y - size.X) / 2), size.X / 2);
}
