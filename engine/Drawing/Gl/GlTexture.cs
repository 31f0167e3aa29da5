using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// A texture as the graphics card keeps it. When nobody needs the texture any more, the card's copy is given back with the next frame.
sealed unsafe class GlTexture(GlDevice device, Texture owner) : IDisposable
{
    readonly uint id = device.Gl.GenTexture();
    int version = -1;
    Filter filter;
    Wrap wrap;
    bool set;

    public GlDevice Device => device;
    public uint Id => id;

    /// The texture has changed since the card got it.
    public bool Old => version != owner.Version || !set || filter != owner.Filter || wrap != owner.Wrap;

    /// A smooth picture that is shown at half its size or less would flicker without a smaller one beside it.
    /// There is just one: with more, drawings on one sheet would run into each other.
    bool Shrinks => owner.Filter == Filter.Smooth && owner is not RenderTexture;

    /// Expects this texture to be bound to the active unit.
    public void Refresh()
    {
        if (!Old) return;
        if (version != owner.Version) Send();
        if (Shrinks) device.Gl.GenerateMipmap(TextureTarget.Texture2D);
        if (set && filter == owner.Filter && wrap == owner.Wrap) return;
        (set, filter, wrap) = (true, owner.Filter, owner.Wrap);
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

    void Send()
    {
        var (gl, first, width, height) = (device.Gl, version < 0, (uint)owner.Width, (uint)owner.Height);
        version = owner.Version;
        fixed (byte* pixels = owner is RenderTexture ? null : owner.PassingPixels())
        {
            if (first) gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.Rgba8, width, height, 0, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
            else gl.TexSubImage2D(TextureTarget.Texture2D, 0, 0, 0, width, height, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
        }
    }

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        device.Waste.Texture(id);
    }

    ~GlTexture() => device.Waste.Texture(id);
}
