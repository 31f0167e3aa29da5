using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// Named inputs of shaders: numbers, vectors, lists of vectors and textures. A name that a shader does not declare is kept and does nothing.
public sealed class ShaderValues
{
    internal struct Entry
    {
        public string Name;
        public Vector4 Value;
        public Vector4[]? List;
        public int Length;
        public Texture? Texture;
    }

    Entry[] entries = [];
    int count;

    /// Grows with every change, so that a device sends only what is new.
    internal int Version { get; private set; }
    internal ReadOnlySpan<Entry> Entries => entries.AsSpan(0, count);

    public bool Empty => count == 0;
    public bool Has(string name) => IndexOf(name) >= 0;

    public void Set(string name, float value) => Set(name, new Vector4(value, 0, 0, 0));

    public void Set(string name, Vector4 value)
    {
        ref var entry = ref Place(name, out var fresh);
        if (!fresh && entry.List is null && entry.Texture is null && entry.Value == value) return;
        entry.Value = value;
        entry.List = null;
        entry.Texture = null;
        Version++;
    }

    public void Set(string name, ReadOnlySpan<Vector4> values)
    {
        ref var entry = ref Place(name, out _);
        if (entry.List is null || entry.List.Length < values.Length) entry.List = new Vector4[values.Length];
        values.CopyTo(entry.List);
        entry.Length = values.Length;
        entry.Texture = null;
        Version++;
    }

    public void Set(string name, Texture? texture)
    {
        ref var entry = ref Place(name, out var fresh);
        if (!fresh && entry.Texture == texture) return;
        entry.Texture = texture;
        entry.List = null;
        Version++;
    }

    /// A number is in X; what was never set reads as zero.
    public Vector4 Get(string name) => IndexOf(name) is >= 0 and var at ? entries[at].Value : default;
    public Texture? GetTexture(string name) => IndexOf(name) is >= 0 and var at ? entries[at].Texture : null;
    public ReadOnlySpan<Vector4> GetList(string name) => IndexOf(name) is >= 0 and var at ? entries[at].List.AsSpan(0, entries[at].List is null ? 0 : entries[at].Length) : default;

    public void Clear()
    {
        if (count == 0) return;
        Array.Clear(entries, 0, count);
        count = 0;
        Version++;
    }

    /// Makes this set the same as the other one.
    public void CopyFrom(ShaderValues other)
    {
        if (other == this) return;
        if (entries.Length < other.count) entries = new Entry[other.count];
        else Array.Clear(entries, 0, count);
        count = other.count;
        for (var i = 0; i < count; i++)
        {
            entries[i] = other.entries[i];
            if (entries[i].List is { } list) entries[i].List = [.. list];
        }
        Version++;
    }

    internal bool Find(string name, out Entry entry)
    {
        var at = IndexOf(name);
        entry = at < 0 ? default : entries[at];
        return at >= 0;
    }

    int IndexOf(string name)
    {
        for (var i = 0; i < count; i++)
            if (ReferenceEquals(entries[i].Name, name)) return i;
        for (var i = 0; i < count; i++)
            if (entries[i].Name == name) return i;
        return -1;
    }

    ref Entry Place(string name, out bool fresh)
    {
        var at = IndexOf(name);
        fresh = at < 0;
        if (!fresh) return ref entries[at];
        if (count == entries.Length) Array.Resize(ref entries, Math.Max(4, count * 2));
        entries[count].Name = name;
        return ref entries[count++];
    }
}
