using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// A part of a texture with a place where it stands. Two sprites are the same only when they are one object.
public sealed class Sprite
{
    public const float UsualPixelsPerUnit = 32;

    /// `rect` counts pixels from the bottom left corner of the texture; `pivot` is a share of the rectangle, from its bottom left corner.
    public Sprite(Texture texture, Rect rect, Vector2 pivot, float pixelsPerUnit = UsualPixelsPerUnit, string name = "")
    {
        if (!(pixelsPerUnit > 0)) throw new ArgumentOutOfRangeException(nameof(pixelsPerUnit));
        Texture = texture;
        Rect = rect;
        Pivot = pivot;
        PixelsPerUnit = pixelsPerUnit;
        Name = name;
        Low = -PivotPixels / pixelsPerUnit;
        High = Low + new Vector2(rect.Width, rect.Height) / pixelsPerUnit;
        LowShare = new(rect.X / texture.Width, rect.Y / texture.Height);
        HighShare = new(rect.EndX / texture.Width, rect.EndY / texture.Height);
    }

    /// The whole texture, standing on its middle.
    public Sprite(Texture texture, float pixelsPerUnit = UsualPixelsPerUnit, string name = "")
        : this(texture, new(0, 0, texture.Width, texture.Height), new(0.5f, 0.5f), pixelsPerUnit, name) { }

    public string Name { get; set; }
    public Texture Texture { get; }
    public Rect Rect { get; }
    public Vector2 Pivot { get; }
    public float PixelsPerUnit { get; }

    public Vector2 PivotPixels => Pivot * new Vector2(Rect.Width, Rect.Height);

    /// Its size in the world at scale 1.
    public Vector2 Size => High - Low;

    /// The corners in the world around the pivot, and in the texture from 0 to 1.
    internal Vector2 Low { get; }
    internal Vector2 High { get; }
    internal Vector2 LowShare { get; }
    internal Vector2 HighShare { get; }
}
