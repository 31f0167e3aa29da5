using System.Runtime.InteropServices;
using SkiaSharp;

namespace Pelmora.Forge.Village;

/// A surface of real colours, on which cels are laid as the game lays them on the screen.
sealed class Raster(int width, int height)
{
    readonly uint[] pixels = new uint[width * height];

    public int Width => width;
    public int Height => height;

    public uint this[int x, int y]
    {
        get => pixels[x + y * width];
        set
        {
            if ((uint)x >= (uint)width || (uint)y >= (uint)height) return;
            pixels[x + y * width] = Over(value, pixels[x + y * width]);
        }
    }

    public void Fill(int x, int y, int w, int h, uint argb)
    {
        for (var v = y; v < y + h; v++)
            for (var u = x; u < x + w; u++)
                this[u, v] = argb;
    }

    /// Lays a cel with its pivot at (x, y), each of its pixels <paramref name="zoom"/> pixels large.
    public void Draw(Cel cel, int x, int y, int zoom = 1)
    {
        for (var v = 0; v < cel.Height; v++)
            for (var u = 0; u < cel.Width; u++)
                if (cel[u, v] is var ink and not Ink.None)
                    Fill(x + (u - cel.PivotX) * zoom, y + (v - cel.PivotY) * zoom, zoom, zoom, ink.Argb());
    }

    /// Lays a whole picture over this one, each of its pixels <paramref name="zoom"/> pixels large.
    public void Draw(Raster other, int x, int y, int zoom = 1)
    {
        for (var v = 0; v < other.Height; v++)
            for (var u = 0; u < other.Width; u++)
                if (other[u, v] >> 24 != 0) Fill(x + u * zoom, y + v * zoom, zoom, zoom, other[u, v]);
    }

    public SKBitmap ToBitmap()
    {
        var bitmap = new SKBitmap(new SKImageInfo(width, height, SKColorType.Bgra8888, SKAlphaType.Unpremul));
        Marshal.Copy((int[])(object)pixels, 0, bitmap.GetPixels(), pixels.Length);
        return bitmap;
    }

    static uint Over(uint top, uint under)
    {
        var alpha = top >> 24;
        if (alpha == 255 || under >> 24 == 0) return top;
        uint Mix(int shift) => ((top >> shift & 255) * alpha + (under >> shift & 255) * (255 - alpha) + 127) / 255 << shift;
        return Math.Max(under >> 24, alpha) << 24 | Mix(16) | Mix(8) | Mix(0);
    }
}
