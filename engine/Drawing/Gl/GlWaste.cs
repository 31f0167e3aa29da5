using System.Collections.Concurrent;
using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// What the graphics card no longer needs to keep. Any thread may say so; the drawing thread gives it back.
sealed class GlWaste(GL gl)
{
    readonly ConcurrentQueue<uint> textures = new(), buffers = new(), arrays = new(), framebuffers = new(), renderbuffers = new();

    public void Texture(uint id) => textures.Enqueue(id);
    public void Buffer(uint id) => buffers.Enqueue(id);
    public void Array(uint id) => arrays.Enqueue(id);
    public void Framebuffer(uint id) => framebuffers.Enqueue(id);
    public void Renderbuffer(uint id) => renderbuffers.Enqueue(id);

    public void GiveBack()
    {
        while (textures.TryDequeue(out var id)) gl.DeleteTexture(id);
        while (buffers.TryDequeue(out var id)) gl.DeleteBuffer(id);
        while (arrays.TryDequeue(out var id)) gl.DeleteVertexArray(id);
        while (framebuffers.TryDequeue(out var id)) gl.DeleteFramebuffer(id);
        while (renderbuffers.TryDequeue(out var id)) gl.DeleteRenderbuffer(id);
    }
}
