using System.Numerics;
using System.Runtime.InteropServices;

namespace Pelmora.Engine.Drawing;

/// A renderer in its turn: by order, then with `LowerInFront` by height, then by creation. What hangs on another renderer
/// has that one's turn there and follows directly after it.
readonly record struct DrawItem(Renderer Renderer, int Order, float Height, long Number, int OwnOrder) : IComparable<DrawItem>
{
    public int CompareTo(DrawItem other)
    {
        if (Order != other.Order) return Order < other.Order ? -1 : 1;
        if (Height != other.Height) return Height > other.Height ? -1 : 1;
        if (Number != other.Number) return Number < other.Number ? -1 : 1;
        if (OwnOrder != other.OwnOrder) return OwnOrder < other.OwnOrder ? -1 : 1;
        return Renderer.Number.CompareTo(other.Renderer.Number);
    }
}

/// What one camera draws, in order. The list is filled anew for each camera and each frame, without new memory.
sealed class DrawList
{
    readonly List<DrawItem> items = [];

    public ReadOnlySpan<DrawItem> Fill(List<Renderer> renderers, in Matrix4x4 toClip, bool lowerInFront)
    {
        items.Clear();
        foreach (var renderer in renderers)
        {
            if (renderer is SpriteRenderer { Sprite: null } or MeshRenderer { Mesh: null } || !Sees(toClip, renderer.Bounds)) continue;
            items.Add(lowerInFront ? Standing(renderer) : new(renderer, renderer.Order, 0, renderer.Number, 0));
        }
        var turns = CollectionsMarshal.AsSpan(items);
        turns.Sort();
        return turns;
    }

    /// All that throws a shadow, in any order.
    public ReadOnlySpan<DrawItem> FillCasters(List<Renderer> renderers)
    {
        items.Clear();
        foreach (var renderer in renderers)
            if (renderer is MeshRenderer { Mesh: not null, CastsShadow: true }) items.Add(new(renderer, 0, 0, 0, 0));
        return CollectionsMarshal.AsSpan(items);
    }

    static DrawItem Standing(Renderer renderer)
    {
        var foot = renderer;
        while (foot.SceneObject.Parent?.GetAbove<Renderer>() is { } above) foot = above;
        return new(renderer, foot.Order, foot.SceneObject.Position.Y, foot.Number, renderer == foot ? int.MinValue : renderer.Order);
    }

    /// Only the four sides count: flat worlds are not cut off by near and far.
    static bool Sees(in Matrix4x4 toClip, in Box box)
    {
        var sides = 0b1111;
        for (var corner = 0; corner < 8 && sides != 0; corner++)
        {
            var at = Vector4.Transform(new Vector4(
                (corner & 1) == 0 ? box.Min.X : box.Max.X, (corner & 2) == 0 ? box.Min.Y : box.Max.Y, (corner & 4) == 0 ? box.Min.Z : box.Max.Z, 1), toClip);
            if (at.X >= -at.W) sides &= ~1;
            if (at.X <= at.W) sides &= ~2;
            if (at.Y >= -at.W) sides &= ~4;
            if (at.Y <= at.W) sides &= ~8;
        }
        return sides == 0;
    }
}
