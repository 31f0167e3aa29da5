using System.Runtime.InteropServices;
using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// The pixels of a texture on their way to the card, the bottom row first. What was a file lies outside the managed heap,
/// where it would stay long after it has arrived.
sealed unsafe class Unpacked : IDisposable
{
    readonly int width, height;
    readonly byte[]? kept;
    void* pixels, half;

    public Unpacked(int width, int height, byte[] kept) => (this.width, this.height, this.kept) = (width, height, kept);

    public Unpacked(SKCodec codec)
    {
        (width, height) = (codec.Info.Width, codec.Info.Height);
        pixels = NativeMemory.Alloc((nuint)Length);
        Picture.Read(codec, new(pixels, Length));
    }

    ~Unpacked() => GiveBack();

    public ReadOnlySpan<byte> Pixels => kept ?? new ReadOnlySpan<byte>(pixels, Length);

    /// The same at half its size: each pixel is the mean of four.
    public ReadOnlySpan<byte> Half
    {
        get
        {
            var (wide, high) = (Math.Max(1, width / 2), Math.Max(1, height / 2));
            var bytes = wide * high * 4;
            if (half is null)
            {
                half = NativeMemory.Alloc((nuint)bytes);
                Shrink(MemoryMarshal.Cast<byte, uint>(Pixels), new(half, wide * high), wide, high);
            }
            return new(half, bytes);
        }
    }

    int Length => width * height * 4;

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        GiveBack();
    }

    void GiveBack()
    {
        NativeMemory.Free(pixels);
        NativeMemory.Free(half);
        pixels = half = null;
    }

    void Shrink(ReadOnlySpan<uint> from, Span<uint> to, int wide, int high)
    {
        const uint Even = 0x00FF00FF, Rounding = 0x00020002;
        for (var y = 0; y < high; y++)
        {
            var upper = from.Slice(2 * y * width, width);
            var lower = height > 1 ? from.Slice((2 * y + 1) * width, width) : upper;
            var row = to.Slice(y * wide, wide);
            for (var x = 0; x < row.Length; x++)
            {
                var next = Math.Min(2 * x + 1, width - 1);
                var (a, b, c, d) = (upper[2 * x], upper[next], lower[2 * x], lower[next]);
                row[x] = ((a & Even) + (b & Even) + (c & Even) + (d & Even) + Rounding >> 2 & Even)
                    | ((a >> 8 & Even) + (b >> 8 & Even) + (c >> 8 & Even) + (d >> 8 & Even) + Rounding >> 2 & Even) << 8;
            }
        }
    }
}
