using System.Buffers.Binary;
using SkiaSharp;

namespace Pelmora.Engine.Drawing;

public enum Filter { Point, Smooth }
public enum Wrap { Clamp, Repeat }

/// A picture that can be drawn. One from a file knows its size at once and decodes its pixels when somebody wants them.
public class Texture : IDisposable
{
    static readonly byte[] png = [0x89, .. "PNG\r\n"u8, 0x1A, (byte)'\n'];

    /// Not all processors at once: meanwhile they draw, too.
    static readonly ConcurrentExclusiveSchedulerPair few = new(TaskScheduler.Default, Math.Max(1, Environment.ProcessorCount / 3));

    readonly Func<Stream>? file;
    byte[]? pixels;
    Task<Unpacked>? unpacking;
    SKImage? image;
    readonly Lock making = new();

    protected Texture(int width, int height, byte[]? pixels, Func<Stream>? file)
    {
        if (width <= 0 || height <= 0) throw new ArgumentOutOfRangeException(nameof(width), $"A texture cannot have {width} x {height} pixels.");
        Width = width;
        Height = height;
        this.pixels = pixels;
        this.file = file;
    }

    public string Name { get; set; } = "";
    public int Width { get; }
    public int Height { get; }
    public Filter Filter { get; set; }
    public Wrap Wrap { get; set; }

    /// Grows with every change of the pixels.
    internal int Version { get; private set; }

    /// What the drawing device keeps of this texture.
    internal IDisposable? OnDevice { get; set; }

    /// Pixels are red, green, blue and straight alpha, one byte each, the bottom row first.
    public static Texture FromPixels(int width, int height, byte[] pixels)
    {
        if (pixels.Length != width * height * 4) throw new ArgumentException($"{width} x {height} pixels need {width * height * 4} bytes, not {pixels.Length}.");
        return new(width, height, pixels, null);
    }

    public static Texture FromPicture(Picture picture) => FromPixels(picture.Width, picture.Height, picture.Pixels);

    /// `open` gives the bytes of a picture file each time it is called.
    public static Texture FromFile(Func<Stream> open, string name = "")
    {
        var (width, height) = Size(open);
        return new(width, height, null, open) { Name = name };
    }

    /// The pixels, the bottom row first. They stay in memory from then on; do not write to them, but call `Write`.
    public virtual byte[] ReadPixels()
    {
        if (pixels is not null) return pixels;
        using var codec = Codec(file!);
        return pixels = Picture.Decode(codec).Pixels;
    }

    /// Replaces all pixels.
    public void Write(ReadOnlySpan<byte> newPixels)
    {
        newPixels.CopyTo(ReadPixels());
        image?.Dispose();
        image = null;
        Version++;
    }

    /// The same picture for Skia's canvases. It can be made ready on another thread, before it is drawn.
    public SKImage Image
    {
        get
        {
            lock (making)
            {
                if (image is not null) return image;
                using var bitmap = new SKBitmap(Picture.Info(Width, Height));
                if (pixels is not null) Picture.Flip(pixels, bitmap.GetPixelSpan(), Width * 4, Height);
                else
                {
                    using var codec = Codec(file!);
                    Picture.ReadRows(codec, bitmap.GetPixelSpan());
                }
                // The image then takes over its pixels.
                bitmap.SetImmutable();
                return image = SKImage.FromBitmap(bitmap);
            }
        }
    }

    /// Another thread still unpacks the picture file.
    internal bool Unpacking => unpacking is { IsCompleted: false };

    internal void BeginUnpacking()
    {
        if (pixels is null && file is not null) unpacking ??= Task.Factory.StartNew(Read, default, TaskCreationOptions.None, few.ConcurrentScheduler);
    }

    /// The pixels for one passing use: those of a picture file are not kept.
    internal Unpacked Unpack()
    {
        if (pixels is not null) return new(Width, Height, pixels);
        var unpacked = unpacking is { } ready ? ready.GetAwaiter().GetResult() : Read();
        unpacking = null;
        return unpacked;
    }

    public void Dispose()
    {
        image?.Dispose();
        image = null;
        OnDevice?.Dispose();
        OnDevice = null;
        GC.SuppressFinalize(this);
    }

    Unpacked Read()
    {
        using var codec = Codec(file!);
        var unpacked = new Unpacked(codec);
        if (Filter is Filter.Smooth) _ = unpacked.Half;
        return unpacked;
    }

    /// A PNG says it in its first bytes: who draws nothing needs no codec for that.
    static (int Width, int Height) Size(Func<Stream> open)
    {
        const int Header = 24;
        Span<byte> first = stackalloc byte[Header];
        using (var file = open())
            if (file.ReadAtLeast(first, Header, throwOnEndOfStream: false) == Header && first.StartsWith(png))
                return (BinaryPrimitives.ReadInt32BigEndian(first[16..]), BinaryPrimitives.ReadInt32BigEndian(first[20..]));
        using var codec = Codec(open);
        return (codec.Info.Width, codec.Info.Height);
    }

    static SKCodec Codec(Func<Stream> open) => SKCodec.Create(open()) ?? throw new InvalidDataException("This is no picture.");
}
