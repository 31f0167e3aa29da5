namespace Pelmora.Forge;

/// What lies in the build's asset folder: for each product a line with its name and the digest of all that went into it,
/// then an indented line for each file.
sealed class Ledger(string file)
{
    public sealed record Entry(string Digest, IReadOnlyList<string> Files);

    public Dictionary<string, Entry> Read()
    {
        var entries = new Dictionary<string, Entry>(StringComparer.Ordinal);
        if (!File.Exists(file)) return entries;
        List<string> files = [];
        foreach (var line in File.ReadLines(file))
        {
            if (line.StartsWith('\t')) files.Add(line[1..]);
            else if (line.Split('\t') is [var name, var digest]) entries[name] = new(digest, files = []);
        }
        return entries;
    }

    public void Write(IEnumerable<KeyValuePair<string, Entry>> entries)
    {
        var partial = $"{file}.{Environment.ProcessId}.partial";
        File.WriteAllLines(partial, entries.OrderBy(entry => entry.Key, StringComparer.Ordinal)
            .SelectMany(entry => entry.Value.Files.Order(StringComparer.Ordinal).Select(made => "\t" + made).Prepend($"{entry.Key}\t{entry.Value.Digest}")));
        File.Move(partial, file, overwrite: true);
    }
}
