using System.Numerics;
using Pelmora.Engine.Drawing;
using SkiaSharp;

namespace Pelmora.Engine.Ui;

/// Draws for an element that paints itself: from 0 to `Width` and `Height`, y down.
public sealed class Painter : IDisposable
{
    readonly SKCanvas canvas;
    readonly SKPaint paint = new() { IsAntialias = true, StrokeCap = SKStrokeCap.Butt, StrokeJoin = SKStrokeJoin.Round };

    internal Painter(SKCanvas canvas, float width, float height) => (this.canvas, Width, Height) = (canvas, width, height);

    public float Width { get; }
    public float Height { get; }

    public void Line(Vector2 from, Vector2 to, float width, Color color) => canvas.DrawLine(from.X, from.Y, to.X, to.Y, Stroke(width, color));

    public void Disc(Vector2 center, float radius, Color color) => canvas.DrawCircle(center.X, center.Y, radius, Fill(color));

    /// Angles in degrees, 0 to the right, growing clockwise.
    public void Arc(Vector2 center, float radius, float from, float sweep, float width, Color color) =>
        canvas.DrawArc(new(center.X - radius, center.Y - radius, center.X + radius, center.Y + radius), from, sweep, false, Stroke(width, color));

    /// An area within these corners; where it crosses itself it stays filled as long as it winds one way.
    public void Area(ReadOnlySpan<Vector2> corners, Color color)
    {
        if (corners.Length < 3) return;
        using var path = new SKPathBuilder();
        path.MoveTo(corners[0].X, corners[0].Y);
        foreach (var corner in corners[1..]) path.LineTo(corner.X, corner.Y);
        path.Close();
        using var area = path.Detach();
        canvas.DrawPath(area, Fill(color));
    }

    /// A rectangle with a colour for each corner, mixed in between.
    public void Quad(Rect area, Color topLeft, Color topRight, Color bottomRight, Color bottomLeft)
    {
        if (topLeft == bottomLeft && topRight == bottomRight)
        {
            // Only a gradient is dithered: a wide one would show its steps.
            using var across = SKShader.CreateLinearGradient(new(area.X, 0), new(area.EndX, 0), [UiPainter.Of(topLeft), UiPainter.Of(topRight)], SKShaderTileMode.Clamp);
            var fill = Fill(Color.White);
            (fill.Shader, fill.IsDither) = (across, true);
            canvas.DrawRect(area.X, area.Y, area.Width, area.Height, fill);
            fill.Shader = null;
            return;
        }
        SKPoint[] corners = [new(area.X, area.Y), new(area.EndX, area.Y), new(area.EndX, area.EndY), new(area.X, area.EndY)];
        SKColor[] colors = [UiPainter.Of(topLeft), UiPainter.Of(topRight), UiPainter.Of(bottomRight), UiPainter.Of(bottomLeft)];
        using var mesh = SKVertices.CreateCopy(SKVertexMode.Triangles, corners, null, colors, [0, 1, 2, 2, 3, 0]);
        canvas.DrawVertices(mesh, SKBlendMode.Dst, Fill(Color.White));
    }

    /// A picture stretched over an area; the tint is multiplied with it.
    public void Image(Sprite image, Rect area, Color tint)
    {
        using var filter = SKColorFilter.CreateBlendMode(UiPainter.Of(tint), SKBlendMode.Modulate);
        Image(image, area, filter);
    }

    /// The form of a picture in one colour, without its soft shadow.
    public void Silhouette(Sprite image, Rect area, Color color)
    {
        using var filter = SKColorFilter.CreateColorMatrix([0, 0, 0, 0, color.Red, 0, 0, 0, 0, color.Green, 0, 0, 0, 0, color.Blue, 0, 0, 0, 4, -3]);
        Image(image, area, filter);
    }

    void Image(Sprite image, Rect area, SKColorFilter filter)
    {
        var fill = Fill(Color.White);
        fill.ColorFilter = filter;
        canvas.DrawImage(image.Texture.Image, UiPainter.PartOf(image), new SKRect(area.X, area.Y, area.EndX, area.EndY), new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear), fill);
        fill.ColorFilter = null;
    }

    public void Dispose() => paint.Dispose();

    SKPaint Fill(Color color)
    {
        (paint.Style, paint.Color) = (SKPaintStyle.Fill, UiPainter.Of(color));
        return paint;
    }

    SKPaint Stroke(float width, Color color)
    {
        (paint.Style, paint.StrokeWidth, paint.Color) = (SKPaintStyle.Stroke, width, UiPainter.Of(color));
        return paint;
    }
}
