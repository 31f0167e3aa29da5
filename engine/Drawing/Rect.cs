using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// A rectangle. Whether y grows up or down is up to who uses it: textures and screens count from the bottom, the GUI painter from the top.
public readonly record struct Rect(float X, float Y, float Width, float Height)
{
    public float EndX => X + Width;
    public float EndY => Y + Height;
    public Vector2 Center => new(X + Width / 2, Y + Height / 2);

    public bool Contains(Vector2 point) => point.X >= X && point.X < EndX && point.Y >= Y && point.Y < EndY;

    /// The part that both share; empty when there is none.
    public Rect And(Rect other)
    {
        var x = Math.Max(X, other.X);
        var y = Math.Max(Y, other.Y);
        return new(x, y, Math.Max(0, Math.Min(EndX, other.EndX) - x), Math.Max(0, Math.Min(EndY, other.EndY) - y));
    }
}
