namespace Pelmora.Engine;

/// The command line: "--name value" only, and the first occurrence of a name wins.
public sealed class Arguments(IReadOnlyList<string> words)
{
    public IReadOnlyList<string> Words => words;

    public bool Has(string name) => IndexOf(name) >= 0;

    /// The word after the name, even if it looks like an option; none when the name is absent or last.
    public string? Value(string name)
    {
        var at = IndexOf(name);
        return at >= 0 && at + 1 < words.Count ? words[at + 1] : null;
    }

    int IndexOf(string name)
    {
        for (var i = 0; i < words.Count; i++)
            if (string.Equals(words[i], name, StringComparison.Ordinal)) return i;
        return -1;
    }
}
