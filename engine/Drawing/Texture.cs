using SkiaSharp;

namespace Pelmora.Engine.Drawing;

public enum Filter { Point, Smooth }
public enum Wrap { Clamp, Repeat }

/// A picture that can be drawn. One from a file knows its size at once and decodes its pixels when somebody wants them.
public class Texture : IDisposable
{
    readonly Func<Picture>? decode;
    byte[]? pixels;
    Task<Picture>? decoding;
    SKImage? image;
    readonly Lock making = new();

    protected Texture(int width, int height, byte[]? pixels, Func<Picture>? decode)
    {
        if (width <= 0 || height <= 0) throw new ArgumentOutOfRangeException(nameof(width), $"A texture cannot have {width} x {height} pixels.");
        Width = width;
        Height = height;
        this.pixels = pixels;
        this.decode = decode;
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
        using var codec = Codec(open);
        return new(codec.Info.Width, codec.Info.Height, null, () => { using var again = Codec(open); return Picture.Decode(again); }) { Name = name };
    }

    /// The pixels, the bottom row first. They stay in memory from then on; do not write to them, but call `Write`.
    public virtual byte[] ReadPixels() => pixels ??= decode!().Pixels;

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
                var rows = new byte[Width * Height * 4];
                Picture.Flip(PassingPixels(), rows, Width * 4, Height);
                return image = SKImage.FromPixelCopy(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Unpremul), rows);
            }
        }
    }

    /// Begins to decode on another thread, so that the frame which first draws this texture need not wait for it.
    public void Prepare()
    {
        if (pixels is null && OnDevice is null && decode is not null) decoding ??= Task.Run(decode);
    }

    /// The pixels for one passing use: a picture file is decoded, but not kept.
    internal byte[] PassingPixels()
    {
        if (pixels is not null) return pixels;
        var picture = decoding is { } ready ? ready.GetAwaiter().GetResult() : decode!();
        decoding = null;
        return picture.Pixels;
    }

    public void Dispose()
    {
        image?.Dispose();
        image = null;
        OnDevice?.Dispose();
        OnDevice = null;
        GC.SuppressFinalize(this);
    }

    static SKCodec Codec(Func<Stream> open) => SKCodec.Create(open()) ?? throw new InvalidDataException("This is no picture.");
}
