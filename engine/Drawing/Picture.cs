using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// Pixels in memory: red, green, blue and straight alpha, the bottom row first.
public sealed class Picture(int width, int height, byte[] pixels)
{
    public int Width => width;
    public int Height => height;
    public byte[] Pixels => pixels;

    public Color32 At(int x, int y)
    {
        var at = (y * width + x) * 4;
        return new(pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]);
    }

    public unsafe byte[] ToPng()
    {
        var rows = new byte[pixels.Length];
        Flip(pixels, rows, width * 4, height);
        fixed (byte* first = rows)
        {
            using var map = new SKPixmap(Info(width, height), (nint)first);
            // A screen must be written within half a second, so speed counts more than the last tenth of the size.
            using var data = map.Encode(new SKPngEncoderOptions(SKPngEncoderFilterFlags.Sub, 3)) ?? throw new InvalidOperationException($"No PNG of {width} x {height} could be made.");
            return data.ToArray();
        }
    }

    /// Reads a PNG, JPEG or WebP file.
    public static Picture Decode(byte[] file)
    {
        using var codec = SKCodec.Create(new SKMemoryStream(file)) ?? throw new InvalidDataException("This is no picture.");
        return Decode(codec);
    }

    internal static Picture Decode(SKCodec codec)
    {
        var pixels = new byte[codec.Info.Width * codec.Info.Height * 4];
        Read(codec, pixels);
        return new(codec.Info.Width, codec.Info.Height, pixels);
    }

    internal static void Read(SKCodec codec, Span<byte> pixels)
    {
        ReadRows(codec, pixels);
        var bytes = codec.Info.Width * 4;
        var row = new byte[bytes];
        for (var (low, high) = (0, pixels.Length - bytes); low < high; (low, high) = (low + bytes, high - bytes))
        {
            pixels.Slice(low, bytes).CopyTo(row);
            pixels.Slice(high, bytes).CopyTo(pixels[low..]);
            row.CopyTo(pixels[high..]);
        }
    }

    /// The top row first.
    internal static unsafe void ReadRows(SKCodec codec, Span<byte> rows)
    {
        fixed (byte* first = rows)
        {
            var result = codec.GetPixels(Info(codec.Info.Width, codec.Info.Height), (nint)first);
            if (result is not SKCodecResult.Success) throw new InvalidDataException($"The picture is damaged: {result}.");
        }
    }

    internal static SKImageInfo Info(int width, int height) => new(width, height, SKColorType.Rgba8888, SKAlphaType.Unpremul);

    internal static void Flip(ReadOnlySpan<byte> from, Span<byte> to, int rowBytes, int rows)
    {
        for (var y = 0; y < rows; y++) from.Slice((rows - 1 - y) * rowBytes, rowBytes).CopyTo(to[(y * rowBytes)..]);
    }
}
