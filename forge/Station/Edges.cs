using SkiaSharp;

namespace Pelmora.Forge.Station;

/// Gives the clear pixels beside a drawing its colour. They stay clear, but where the game scales the drawing smoothly
/// its edge is mixed with them: black ones would draw a dark line around everything.
static class Edges
{
    public static SKBitmap Spread(SKSurface drawing)
    {
        using var picture = drawing.Snapshot();
        var bitmap = new SKBitmap(new SKImageInfo(picture.Width, picture.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        if (!picture.ReadPixels(bitmap.Info, bitmap.GetPixels(), bitmap.RowBytes, 0, 0)) throw new InvalidOperationException("The drawing has no pixels.");
        var before = bitmap.GetPixelSpan().ToArray();
        var after = bitmap.GetPixelSpan();
        var row = bitmap.RowBytes;
        for (var y = 0; y < bitmap.Height; y++)
            for (var x = 0; x < bitmap.Width; x++)
            {
                var at = y * row + x * 4;
                if (before[at + 3] != 0) continue;
                var (red, green, blue, weight) = (0, 0, 0, 0);
                for (var v = Math.Max(0, y - 1); v <= Math.Min(bitmap.Height - 1, y + 1); v++)
                    for (var u = Math.Max(0, x - 1); u <= Math.Min(bitmap.Width - 1, x + 1); u++)
                    {
                        var near = v * row + u * 4;
                        var alpha = before[near + 3];
                        (red, green, blue, weight) = (red + before[near] * alpha, green + before[near + 1] * alpha, blue + before[near + 2] * alpha, weight + alpha);
                    }
                if (weight == 0) continue;
                (after[at], after[at + 1], after[at + 2]) = ((byte)(red / weight), (byte)(green / weight), (byte)(blue / weight));
            }
        return bitmap;
    }
}
