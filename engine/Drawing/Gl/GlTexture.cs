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

    /// Expects this texture to be bound to the active unit.
    public void Refresh()
    {
        var gl = device.Gl;
        if (version != owner.Version)
        {
            var first = version < 0;
            version = owner.Version;
            if (owner is RenderTexture) gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.Rgba8, (uint)owner.Width, (uint)owner.Height, 0, PixelFormat.Rgba, PixelType.UnsignedByte, null);
            else
                fixed (byte* pixels = owner.PassingPixels())
                {
                    if (first) gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.Rgba8, (uint)owner.Width, (uint)owner.Height, 0, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
                    else gl.TexSubImage2D(TextureTarget.Texture2D, 0, 0, 0, (uint)owner.Width, (uint)owner.Height, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
                }
        }
        if (!Old) return;
        (set, filter, wrap) = (true, owner.Filter, owner.Wrap);
        var near = (int)(filter == Filter.Point ? GLEnum.Nearest : GLEnum.Linear);
        var edge = (int)(wrap == Wrap.Clamp ? GLEnum.ClampToEdge : GLEnum.Repeat);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMinFilter, near);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMagFilter, near);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapS, edge);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapT, edge);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMaxLevel, 0);
    }

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        device.Waste.Texture(id);
    }

    ~GlTexture() => device.Waste.Texture(id);
}
