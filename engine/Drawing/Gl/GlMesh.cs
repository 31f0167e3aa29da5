using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// A mesh as the graphics card keeps it: one buffer with a part for each channel, one for the indices.
sealed unsafe class GlMesh : IDisposable
{
    readonly GlDevice device;
    readonly uint array, vertices, indices;
    int version = -1, channels;
    nuint size;

    public GlMesh(GlDevice device)
    {
        this.device = device;
        array = device.Gl.GenVertexArray();
        vertices = device.Gl.GenBuffer();
        indices = device.Gl.GenBuffer();
    }

    public GlDevice Device => device;

    /// Binds the mesh and says how many indices it has.
    public int Use(Mesh mesh)
    {
        device.Bind(array);
        if (version == mesh.Version) return Count;
        version = mesh.Version;
        Send(mesh);
        return Count;
    }

    int Count { get; set; }

    void Send(Mesh mesh)
    {
        var gl = device.Gl;
        var now = (mesh.Normals is null ? 0 : 1) | (mesh.Colors is null ? 0 : 2) | (mesh.Texture0 is null ? 0 : 4) | (mesh.Texture1 is null ? 0 : 8) | (mesh.Texture2 is null ? 0 : 16);
        var each = 12u + (now & 1) * 12u + (now >> 1 & 1) * 4u + (now >> 2 & 1) * 16u + (now >> 3 & 1) * 16u + (now >> 4 & 1) * 16u;
        gl.BindBuffer(BufferTargetARB.ArrayBuffer, vertices);
        var needed = (nuint)(each * mesh.Positions.Length);
        var layout = size != needed || channels != now;
        (size, channels) = (needed, now);
        // New storage of the same size lets the card finish with the old one undisturbed.
        gl.BufferData(BufferTargetARB.ArrayBuffer, needed, null, BufferUsageARB.DynamicDraw);
        nint at = 0;
        Channel(0, mesh.Positions, 3, VertexAttribPointerType.Float, false, layout, ref at);
        Channel(1, mesh.Normals, 3, VertexAttribPointerType.Float, false, layout, ref at);
        Channel(2, mesh.Colors, 4, VertexAttribPointerType.UnsignedByte, true, layout, ref at);
        Channel(3, mesh.Texture0, 4, VertexAttribPointerType.Float, false, layout, ref at);
        Channel(4, mesh.Texture1, 4, VertexAttribPointerType.Float, false, layout, ref at);
        Channel(5, mesh.Texture2, 4, VertexAttribPointerType.Float, false, layout, ref at);
        gl.BindBuffer(BufferTargetARB.ElementArrayBuffer, indices);
        gl.BufferData<int>(BufferTargetARB.ElementArrayBuffer, mesh.Indices, BufferUsageARB.DynamicDraw);
        Count = mesh.Indices.Length;
    }

    void Channel<T>(uint place, T[]? values, int parts, VertexAttribPointerType type, bool share, bool layout, ref nint at) where T : unmanaged
    {
        var gl = device.Gl;
        if (values is null)
        {
            if (layout) gl.DisableVertexAttribArray(place);
            return;
        }
        gl.BufferSubData<T>(BufferTargetARB.ArrayBuffer, at, values);
        if (layout)
        {
            gl.EnableVertexAttribArray(place);
            gl.VertexAttribPointer(place, parts, type, share, 0, (void*)at);
        }
        at += MemoryMarshal.AsBytes(values.AsSpan()).Length;
    }

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        GiveBack();
    }

    ~GlMesh() => GiveBack();

    void GiveBack()
    {
        device.Waste.Array(array);
        device.Waste.Buffer(vertices);
        device.Waste.Buffer(indices);
    }
}
