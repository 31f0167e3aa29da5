using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// A part of a texture with a place where it stands. Two sprites are the same only when they are one object.
public sealed class Sprite
{
    public const float UsualPixelsPerUnit = 32;

    /// `rect` counts pixels from the bottom left corner of the texture; `pivot` is a share of the rectangle, from its bottom left corner.
    /// `filled` is the part of the rectangle that is not empty, if somebody knows it: no more is drawn.
    public Sprite(Texture texture, Rect rect, Vector2 pivot, float pixelsPerUnit = UsualPixelsPerUnit, string name = "", Rect? filled = null)
    {
        if (!(pixelsPerUnit > 0)) throw new ArgumentOutOfRangeException(nameof(pixelsPerUnit));
        Texture = texture;
        Rect = rect;
        Pivot = pivot;
        PixelsPerUnit = pixelsPerUnit;
        Name = name;
        var drawn = filled ?? rect;
        Low = (new Vector2(drawn.X - rect.X, drawn.Y - rect.Y) - PivotPixels) / pixelsPerUnit;
        High = Low + new Vector2(drawn.Width, drawn.Height) / pixelsPerUnit;
        LowShare = new(drawn.X / texture.Width, drawn.Y / texture.Height);
        HighShare = new(drawn.EndX / texture.Width, drawn.EndY / texture.Height);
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
    public Vector2 Size => new Vector2(Rect.Width, Rect.Height) / PixelsPerUnit;

    /// The corners of what is drawn, in the world around the pivot, and in the texture from 0 to 1.
    internal Vector2 Low { get; }
    internal Vector2 High { get; }
    internal Vector2 LowShare { get; }
    internal Vector2 HighShare { get; }
}
