using System.Numerics;

namespace Pelmora.Engine.Drawing;

public sealed class SpriteRenderer : Renderer
{
    Sprite? sprite;
    bool flipX, flipY;
    int form;

    public Sprite? Sprite
    {
        get => sprite;
        set
        {
            if (sprite == value) return;
            sprite = value;
            form++;
        }
    }

    public Color Color { get; set; } = Color.White;

    /// Mirrored about the pivot.
    public bool FlipX { get => flipX; set { if (flipX != value) { flipX = value; form++; } } }
    public bool FlipY { get => flipY; set { if (flipY != value) { flipY = value; form++; } } }

    /// The corners in the world, counter-clockwise from the one at the lower left of the unflipped sprite; as fresh as `Bounds`.
    internal Vector3 Corner0, Corner1, Corner2, Corner3;

    private protected override int Form => form;

    private protected override Box Place(in Matrix4x4 world)
    {
        var (low, high) = sprite is null ? default : (sprite.Low, sprite.High);
        if (flipX) (low.X, high.X) = (-low.X, -high.X);
        if (flipY) (low.Y, high.Y) = (-low.Y, -high.Y);
        Corner0 = Vector3.Transform(new Vector3(low, 0), world);
        Corner1 = Vector3.Transform(new Vector3(high.X, low.Y, 0), world);
        Corner2 = Vector3.Transform(new Vector3(high, 0), world);
        Corner3 = Vector3.Transform(new Vector3(low.X, high.Y, 0), world);
        return new(
            Vector3.Min(Vector3.Min(Corner0, Corner1), Vector3.Min(Corner2, Corner3)),
            Vector3.Max(Vector3.Max(Corner0, Corner1), Vector3.Max(Corner2, Corner3)));
    }
}
