using System.Numerics;
using Pelmora.Engine.Text;
using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// Lines of text as small textures, white on nothing, at exactly the size that they have on the screen.
sealed class GuiLetters(App app)
{
    /// Letters may reach a little beyond their width.
    public const int Margin = 2;
    const int Kept = 256;

    readonly Dictionary<(string, float, bool), Written> known = [];

    public readonly record struct Written(Texture Texture, float Width);

    public Vector2 Measure(string text, float size, bool bold)
    {
        var line = Line(text, size, bold);
        return new(line.Width, line.Height);
    }

    public Written Of(string text, float size, bool bold)
    {
        if (known.TryGetValue((text, size, bold), out var written)) return written;
        if (known.Count >= Kept)
        {
            foreach (var old in known.Values) old.Texture.Dispose();
            known.Clear();
        }
        var line = Line(text, size, bold);
        return known[(text, size, bold)] = new(Draw(line), line.Width);
    }

    TextLine Line(string text, float size, bool bold) => app.State<Fonts>().Line(text, size, bold);

    static unsafe Texture Draw(TextLine line)
    {
        var info = new SKImageInfo((int)MathF.Ceiling(line.Width) + 2 * Margin, (int)MathF.Ceiling(line.Height) + 1, SKColorType.Rgba8888);
        var (rows, pixels) = (new byte[info.BytesSize], new byte[info.BytesSize]);
        using var surface = SKSurface.Create(info);
        using var paint = new SKPaint { Color = SKColors.White, IsAntialias = true };
        line.Draw(surface.Canvas, Margin, MathF.Round(line.Ascent), paint);
        fixed (byte* first = rows) surface.ReadPixels(info.WithAlphaType(SKAlphaType.Unpremul), (nint)first, info.RowBytes, 0, 0);
        Picture.Flip(rows, pixels, info.RowBytes, info.Height);
        return Texture.FromPixels(info.Width, info.Height, pixels);
    }
}
