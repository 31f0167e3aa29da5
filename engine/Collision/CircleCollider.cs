using System.Numerics;

namespace Pelmora.Engine.Collision;

public sealed class CircleCollider : Collider
{
    public float Radius { get; set { field = value; Change(); } } = 0.5f;
    public Vector2 Offset { get; set { field = value; Change(); } }

    private protected override void Shape(Outline outline)
    {
        outline.Begin(1)[0] = ToWorld(Offset);
        var scale = Scale;
        outline.Finish(Radius * Math.Max(scale.X, scale.Y));
    }
}
