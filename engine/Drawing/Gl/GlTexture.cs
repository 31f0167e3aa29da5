using System.Runtime.InteropServices;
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
        // First, because the card makes room for as many sizes as these say.
        if (!set || filter != owner.Filter || wrap != owner.Wrap) Adjust();
        if (version != owner.Version) Send();
        else if (Shrinks) device.Gl.GenerateMipmap(TextureTarget.Texture2D);
    }

    void Adjust()
    {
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
        var all = owner is RenderTexture ? null : owner.PassingPixels();
        fixed (byte* pixels = all)
        {
            if (first) gl.TexImage2D(TextureTarget.Texture2D, 0, owner is RenderTexture { Fine: true } ? InternalFormat.Rgba16 : InternalFormat.Rgba8, width, height, 0, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
            else gl.TexSubImage2D(TextureTarget.Texture2D, 0, 0, 0, width, height, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
        }
        if (!Shrinks) return;
        // Where the processor draws, it would take longer over the smaller picture than over all else.
        if (first) fixed (uint* half = Half(MemoryMarshal.Cast<byte, uint>(all), owner.Width, owner.Height))
            gl.TexImage2D(TextureTarget.Texture2D, 1, InternalFormat.Rgba8, Math.Max(1, width / 2), Math.Max(1, height / 2), 0, PixelFormat.Rgba, PixelType.UnsignedByte, half);
        else gl.GenerateMipmap(TextureTarget.Texture2D);
    }

    /// Each pixel is the mean of four.
    static uint[] Half(ReadOnlySpan<uint> pixels, int width, int height)
    {
        const uint Even = 0x00FF00FF, Rounding = 0x00020002;
        var (wide, high) = (Math.Max(1, width / 2), Math.Max(1, height / 2));
        var half = new uint[wide * high];
        for (var y = 0; y < high; y++)
        {
            var upper = pixels.Slice(2 * y * width, width);
            var lower = height > 1 ? pixels.Slice((2 * y + 1) * width, width) : upper;
            var row = half.AsSpan(y * wide, wide);
            for (var x = 0; x < row.Length; x++)
            {
                var next = Math.Min(2 * x + 1, width - 1);
                var (a, b, c, d) = (upper[2 * x], upper[next], lower[2 * x], lower[next]);
                row[x] = ((a & Even) + (b & Even) + (c & Even) + (d & Even) + Rounding >> 2 & Even)
                    | ((a >> 8 & Even) + (b >> 8 & Even) + (c >> 8 & Even) + (d >> 8 & Even) + Rounding >> 2 & Even) << 8;
            }
        }
        return half;
    }

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        device.Waste.Texture(id);
    }

    ~GlTexture() => device.Waste.Texture(id);
}
