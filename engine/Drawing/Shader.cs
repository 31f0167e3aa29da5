namespace Pelmora.Engine.Drawing;

enum Blend { Alpha, Add, Multiply, Off }
enum DepthTest { Off, Nearer, Farther }
enum Cull { Off, Back, Front }

/// How to draw, as GLSL text with a few lines that say how it meets what is already there:
/// "#pragma blend alpha|add|multiply|off", "#pragma depth off|nearer|farther", "#pragma write depth",
/// "#pragma cull off|back|front" and "#pragma keywords A B:C". Without them a shader is flat: blended by alpha, no depth, both sides.
/// The keyword B does something only where C is on as well: what it does not change is not made anew for it.
/// What every shader can use stands in "Common" beside them.
public sealed class Shader
{
    public Shader(string name, string source)
    {
        Name = name;
        Source = source;
        foreach (var line in source.AsSpan().EnumerateLines())
        {
            if (!line.StartsWith("#pragma ", StringComparison.Ordinal)) continue;
            var words = line[8..].ToString().Split(' ', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
            switch (words)
            {
                case ["blend", var how]: Blend = Read<Blend>(how); break;
                case ["depth", var how]: DepthTest = Read<DepthTest>(how); break;
                case ["write", "depth"]: WritesDepth = true; break;
                case ["cull", var how]: Cull = Read<Cull>(how); break;
                case ["keywords", .. var names] when names.Length <= 16:
                    Keywords = [.. Keywords, .. names.Select(name => name.Split(':')).Select(parts => (parts[0], parts.ElementAtOrDefault(1)))];
                    break;
                default: throw new FormatException($"Shader {name}: '{line}' is not understood.");
            }
        }

        T Read<T>(string word) where T : struct, Enum =>
            Enum.TryParse<T>(word, true, out var value) ? value : throw new FormatException($"Shader {name}: '{word}' is no {typeof(T).Name}.");
    }

    public string Name { get; }

    /// Whether the drawing device can use it; without a device everybody can.
    public bool Supported => App.Current.Graphics.Supports(this);

    internal string Source { get; }
    internal Blend Blend { get; }
    internal DepthTest DepthTest { get; }
    internal bool WritesDepth { get; }
    internal Cull Cull { get; }
    internal (string Name, string? Beside)[] Keywords { get; } = [];

    /// The keywords of this shader that are on, as bits.
    internal int Switches(KeywordSet one, KeywordSet other)
    {
        var bits = 0;
        for (var i = 0; i < Keywords.Length; i++)
            if (On(Keywords[i].Name) && (Keywords[i].Beside is not { } beside || On(beside))) bits |= 1 << i;
        return bits;

        bool On(string name) => one.Has(name) || other.Has(name);
    }
}
