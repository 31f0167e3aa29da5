using System.Numerics;

namespace Pelmora.Engine.Collision;

/// The inside of one contour in local coordinates, bays and all. It may run either way round.
public sealed class PolygonCollider : Collider
{
    public IReadOnlyList<Vector2> Contour
    {
        get;
        set
        {
            if (value.Count < 3) throw new ArgumentException("A polygon has at least three corners.", nameof(value));
            field = value;
            Change();
        }
    } = [new(-0.5f, -0.5f), new(0.5f, -0.5f), new(0.5f, 0.5f), new(-0.5f, 0.5f)];

    private protected override void Shape(Outline outline)
    {
        var corners = outline.Begin(Contour.Count);
        for (var i = 0; i < corners.Length; i++) corners[i] = ToWorld(Contour[i]);
        outline.Finish(0);
    }
}
