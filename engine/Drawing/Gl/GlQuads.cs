using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// Flat pieces of four corners, sent to the graphics card all at once and drawn in stretches.
sealed unsafe class GlQuads
{
    readonly GlDevice device;
    readonly uint array, vertices, indices;
    QuadVertex[] corners = new QuadVertex[4096];
    int indexed, capacity;

    public GlQuads(GlDevice device)
    {
        this.device = device;
        var gl = device.Gl;
        array = gl.GenVertexArray();
        vertices = gl.GenBuffer();
        indices = gl.GenBuffer();
        device.Bind(array);
        gl.BindBuffer(BufferTargetARB.ArrayBuffer, vertices);
        gl.BindBuffer(BufferTargetARB.ElementArrayBuffer, indices);
        var each = (uint)sizeof(QuadVertex);
        gl.EnableVertexAttribArray(0);
        gl.VertexAttribPointer(0, 3, VertexAttribPointerType.Float, false, each, (void*)0);
        gl.EnableVertexAttribArray(2);
        gl.VertexAttribPointer(2, 4, VertexAttribPointerType.UnsignedByte, true, each, (void*)12);
        gl.EnableVertexAttribArray(3);
        gl.VertexAttribPointer(3, 2, VertexAttribPointerType.Float, false, each, (void*)16);
    }

    int Count { get; set; }

    public void Clear() => Count = 0;

    public void Add(SpriteRenderer renderer)
    {
        if (corners.Length < Count * 4 + 4) Array.Resize(ref corners, corners.Length * 2);
        var next = corners.AsSpan(Count++ * 4, 4);
        var sprite = renderer.Sprite!;
        Color32 color = renderer.Color;
        next[0] = new(renderer.Corner0, color, sprite.LowShare);
        next[1] = new(renderer.Corner1, color, new(sprite.HighShare.X, sprite.LowShare.Y));
        next[2] = new(renderer.Corner2, color, sprite.HighShare);
        next[3] = new(renderer.Corner3, color, new(sprite.LowShare.X, sprite.HighShare.Y));
    }

    public void Send() => Send(corners.AsSpan(0, Count * 4));

    public void Send(ReadOnlySpan<QuadVertex> all)
    {
        if (all.IsEmpty) return;
        var gl = device.Gl;
        device.Bind(array);
        gl.BindBuffer(BufferTargetARB.ArrayBuffer, vertices);
        while (capacity < all.Length) capacity = Math.Max(4096, capacity * 2);
        // New storage of the same size lets the card finish with the old one undisturbed.
        gl.BufferData(BufferTargetARB.ArrayBuffer, (nuint)(capacity * sizeof(QuadVertex)), null, BufferUsageARB.StreamDraw);
        gl.BufferSubData(BufferTargetARB.ArrayBuffer, 0, all);
        if (indexed < all.Length / 4) Index(capacity / 4);
    }

    public void Draw(int first, int count)
    {
        device.Bind(array);
        device.Gl.DrawElements(PrimitiveType.Triangles, (uint)count * 6, DrawElementsType.UnsignedInt, (void*)(first * 6 * sizeof(uint)));
    }

    void Index(int quads)
    {
        indexed = quads;
        var all = new uint[quads * 6];
        for (uint i = 0, corner = 0; i < all.Length; i += 6, corner += 4)
        {
            all[i] = corner;
            all[i + 1] = corner + 1;
            all[i + 2] = all[i + 3] = corner + 2;
            all[i + 4] = corner + 3;
            all[i + 5] = corner;
        }
        device.Gl.BufferData<uint>(BufferTargetARB.ElementArrayBuffer, all, BufferUsageARB.StaticDraw);
    }
}
