namespace Pelmora.Engine.Drawing;

/// Names that switch parts of a shader on.
sealed class KeywordSet
{
    readonly HashSet<string> names = new(StringComparer.Ordinal);

    public bool Has(string name) => names.Contains(name);

    public void Set(string name, bool on)
    {
        if (on) names.Add(name);
        else names.Remove(name);
    }

    public void CopyFrom(KeywordSet other) => names.UnionWith(other.names);
}
