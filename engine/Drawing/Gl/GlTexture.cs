using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// A texture as the graphics card keeps it. When nobody needs the texture any more, the card's copy is given back with the next frame.
sealed unsafe class GlTexture(GlDevice device, Texture owner) : IDisposable
{
    /// Half of what is sent at once.
    const int PartPixels = 1 << 16;

    readonly uint id = device.Gl.GenTexture();
    int version = -1;
    Filter filter;
    Wrap wrap;

    /// A new picture on its way: its version, and how many of its rows are there.
    Unpacked? arriving;
    int coming, sent;
    bool halved;

    public GlDevice Device => device;
    public uint Id => id;

    /// The texture has changed since the card got it.
    public bool Old => version != owner.Version || filter != owner.Filter || wrap != owner.Wrap;

    /// A smooth picture that is shown at half its size or less would flicker without a smaller one beside it.
    /// There is just one: with more, drawings on one sheet would run into each other.
    bool Shrinks => owner.Filter == Filter.Smooth && owner is not RenderTexture;

    /// Brings the card's copy up to date. Expects this texture to be bound to the active unit, as `SendPart` does.
    public void Refresh()
    {
        while (!SendPart()) { }
    }

    /// A new picture goes in parts, so that no frame has to wait for all of it. Says whether nothing is left to do.
    public bool SendPart()
    {
        if (!Old) return true;
        if (version < 0)
        {
            Arrive();
            return !Old;
        }
        if (filter != owner.Filter || wrap != owner.Wrap) Adjust();
        if (version != owner.Version)
            fixed (byte* pixels = owner.ReadPixels())
                device.Gl.TexSubImage2D(TextureTarget.Texture2D, 0, 0, 0, (uint)owner.Width, (uint)owner.Height, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
        version = owner.Version;
        if (Shrinks) device.Gl.GenerateMipmap(TextureTarget.Texture2D);
        return true;
    }

    void Adjust()
    {
        (filter, wrap) = (owner.Filter, owner.Wrap);
        var near = filter == Filter.Point ? GLEnum.Nearest : GLEnum.Linear;
        var edge = wrap == Wrap.Clamp ? GLEnum.ClampToEdge : GLEnum.Repeat;
        Set(TextureParameterName.TextureMinFilter, Shrinks ? GLEnum.LinearMipmapLinear : near);
        Set(TextureParameterName.TextureMagFilter, near);
        Set(TextureParameterName.TextureWrapS, edge);
        Set(TextureParameterName.TextureWrapT, edge);
        device.Gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMaxLevel, Shrinks ? 1 : 0);
        device.Gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureLodBias, -0.5f);
    }

    void Set(TextureParameterName name, GLEnum value) => device.Gl.TexParameter(TextureTarget.Texture2D, name, (int)value);

    void Arrive()
    {
        var (width, height) = (owner.Width, owner.Height);
        var (halfWidth, halfHeight) = (Math.Max(1, width / 2), Math.Max(1, height / 2));
        if (sent == 0)
        {
            // First, because the card makes room for as many sizes as these say.
            Adjust();
            (coming, halved) = (owner.Version, Shrinks);
            Room(0, width, height);
            if (halved) Room(1, halfWidth, halfHeight);
        }
        if (owner is RenderTexture)
        {
            version = coming;
            return;
        }
        try { arriving ??= owner.Unpack(); }
        catch
        {
            // A damaged file is told once, and shows nothing.
            version = coming;
            throw;
        }
        var rows = Math.Max(1, PartPixels / width) * 2;
        var last = sent + rows >= height;
        Rows(0, arriving.Pixels, width, sent, last ? height : sent + rows);
        // Where the processor draws, it would take longer to make the smaller picture than for all else.
        if (halved) Rows(1, arriving.Half, halfWidth, sent / 2, last ? halfHeight : (sent + rows) / 2);
        sent += rows;
        if (!last) return;
        version = coming;
        arriving.Dispose();
        arriving = null;
    }

    void Room(int size, int width, int height) =>
        device.Gl.TexImage2D(TextureTarget.Texture2D, size, owner is RenderTexture { Fine: true } ? InternalFormat.Rgba16 : InternalFormat.Rgba8, (uint)width, (uint)height, 0, PixelFormat.Rgba, PixelType.UnsignedByte, null);

    void Rows(int size, ReadOnlySpan<byte> pixels, int width, int from, int to)
    {
        fixed (byte* first = pixels[(from * width * 4)..])
            device.Gl.TexSubImage2D(TextureTarget.Texture2D, size, 0, from, (uint)width, (uint)(to - from), PixelFormat.Rgba, PixelType.UnsignedByte, first);
    }

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        arriving?.Dispose();
        device.Waste.Texture(id);
    }

    ~GlTexture() => device.Waste.Texture(id);
}
