using System.Numerics;

namespace Pelmora.Engine.Collision;

/// A rectangle that turns with its object.
public sealed class BoxCollider : Collider
{
    public Vector2 Size { get; set { field = value; Change(); } } = Vector2.One;
    public Vector2 Offset { get; set { field = value; Change(); } }

    private protected override void Shape(Outline outline)
    {
        var half = Size / 2;
        var corners = outline.Begin(4);
        corners[0] = ToWorld(Offset - half);
        corners[1] = ToWorld(Offset + new Vector2(half.X, -half.Y));
        corners[2] = ToWorld(Offset + half);
        corners[3] = ToWorld(Offset + new Vector2(-half.X, half.Y));
        outline.Finish(0);
    }
}
