using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// A camera's picture in dots that lie still in the world. The screen shows all but a part of the outermost ones: it moves over them by whole pixels.
/// `Screen` says which dot the screen's lower left corner shows, and how much of a dot one pixel is. It is `Even` when each pixel of a drawing
/// covers a whole number of the screen's.
readonly record struct Dots(int Columns, int Rows, Matrix4x4 View, Matrix4x4 Projection, Vector4 Screen, bool Even)
{
    /// Of the screen's pixels for each dot, about: figures still move smoothly, and little is left to draw.
    const float Coarse = 1.8f;

    public static Dots Seen(Camera camera, int width, int height)
    {
        var view = camera.View;
        var scale = height / (2 * camera.Size * camera.PixelsPerUnit);
        var perUnit = camera.PixelsPerUnit * MathF.Max(1, MathF.Round(scale / Coarse));
        var (high, wide) = (2 * camera.Size * perUnit, 2 * camera.Size * camera.Aspect * perUnit);
        var pixel = new Vector2(wide / width, high / height);
        // The view holds where the world's middle lies from the camera.
        var corner = new Vector2(-view.M41, -view.M42) * perUnit - new Vector2(wide, high) / 2;
        corner = new Vector2(MathF.Round(corner.X / pixel.X), MathF.Round(corner.Y / pixel.Y)) * pixel;
        var first = new Vector2(MathF.Floor(corner.X), MathF.Floor(corner.Y));
        var (columns, rows) = ((int)MathF.Ceiling(wide) + 1, (int)MathF.Ceiling(high) + 1);
        var middle = (first + new Vector2(columns, rows) / 2) / perUnit;
        (view.M41, view.M42) = (-middle.X, -middle.Y);
        var projection = camera.Projection;
        (projection.M11, projection.M22) = (2 * perUnit / columns, 2 * perUnit / rows);
        return new(columns, rows, view, projection, new(corner - first, pixel.X, pixel.Y), MathF.Abs(scale - MathF.Round(scale)) < 0.001f);
    }
}
