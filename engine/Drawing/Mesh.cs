using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// Triangles of its own making. Fill the arrays, then call `Upload`; the same arrays can be rewritten every frame.
/// A texture channel that is missing reads as zero, missing colours as white.
public sealed class Mesh : IDisposable
{
    static int forms;

    Box? fixedBounds;
    Box computed;

    public string Name { get; set; } = "";
    public Vector3[] Positions { get; set; } = [];
    public Vector3[]? Normals { get; set; }
    public Color32[]? Colors { get; set; }
    public Vector4[]? Texture0 { get; set; }
    public Vector4[]? Texture1 { get; set; }
    public Vector4[]? Texture2 { get; set; }

    /// Three for each triangle.
    public int[] Indices { get; set; } = [];

    /// Computed at each upload, until somebody sets it by hand because a shader moves the vertices.
    public Box Bounds { get => fixedBounds ?? computed; set { fixedBounds = value; Form = Interlocked.Increment(ref forms); } }

    internal int Version { get; private set; }

    /// Another number for each mesh and each change of its bounds.
    internal int Form { get; private set; }

    internal IDisposable? OnDevice { get; set; }

    public void Upload()
    {
        Check(Normals?.Length, nameof(Normals));
        Check(Colors?.Length, nameof(Colors));
        Check(Texture0?.Length, nameof(Texture0));
        Check(Texture1?.Length, nameof(Texture1));
        Check(Texture2?.Length, nameof(Texture2));
        if (Indices.Length % 3 != 0) throw new ArgumentException($"Mesh {Name}: {Indices.Length} indices are no whole triangles.");
        foreach (var index in Indices)
            if ((uint)index >= Positions.Length) throw new ArgumentException($"Mesh {Name}: there is no vertex {index}.");
        if (fixedBounds is null) computed = Box.Around(Positions);
        Version++;
        Form = Interlocked.Increment(ref forms);
    }

    public void Dispose()
    {
        OnDevice?.Dispose();
        OnDevice = null;
    }

    void Check(int? length, string channel)
    {
        if (length is { } count && count != Positions.Length) throw new ArgumentException($"Mesh {Name}: {count} {channel} for {Positions.Length} vertices.");
    }
}
