using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// The framebuffer around a render texture.
sealed class GlTarget : IDisposable
{
    readonly GlDevice device;
    readonly uint framebuffer, depth;

    public GlTarget(GlDevice device, RenderTexture texture)
    {
        this.device = device;
        var gl = device.Gl;
        Color = new(device, texture);
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2D, Color.Id);
        Color.Refresh();
        framebuffer = gl.GenFramebuffer();
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, framebuffer);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0, TextureTarget.Texture2D, Color.Id, 0);
        depth = gl.GenRenderbuffer();
        gl.BindRenderbuffer(RenderbufferTarget.Renderbuffer, depth);
        gl.RenderbufferStorage(RenderbufferTarget.Renderbuffer, InternalFormat.DepthComponent24, (uint)texture.Width, (uint)texture.Height);
        gl.FramebufferRenderbuffer(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, RenderbufferTarget.Renderbuffer, depth);
        var state = gl.CheckFramebufferStatus(FramebufferTarget.Framebuffer);
        if (state != GLEnum.FramebufferComplete) throw new InvalidOperationException($"No picture of {texture.Width} x {texture.Height} can be drawn into: {state}.");
    }

    public GlDevice Device => device;
    public GlTexture Color { get; }
    public uint Framebuffer => framebuffer;

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        Color.Dispose();
        GiveBack();
    }

    ~GlTarget() => GiveBack();

    void GiveBack()
    {
        device.Waste.Framebuffer(framebuffer);
        device.Waste.Renderbuffer(depth);
    }
}
