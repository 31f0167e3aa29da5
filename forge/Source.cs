using System.Collections.Concurrent;
using System.IO.Enumeration;
using System.Security.Cryptography;

namespace Pelmora.Forge;

/// The files that people write, named from the top folder of the project.
static class Source
{
    static readonly ConcurrentDictionary<string, string> digests = new();

    public static string Root { get; } = FindRoot();

    public static string Text(string file) => File.ReadAllText(Path.Combine(Root, file));
    public static string[] Lines(string file) => File.ReadAllLines(Path.Combine(Root, file));
    public static byte[] Bytes(string file) => File.ReadAllBytes(Path.Combine(Root, file));

    /// "assets/ui/*.css" looks into one folder, "hamlet/**/*.cs" also below it. Sorted, so that every machine sees one order.
    public static IReadOnlyList<string> Files(string pattern)
    {
        var slash = pattern.LastIndexOf('/');
        var (folder, name) = (pattern[..Math.Max(slash, 0)], pattern[(slash + 1)..]);
        var deep = folder.EndsWith("/**", StringComparison.Ordinal);
        if (deep) folder = folder[..^3];
        var start = Path.Combine(Root, folder);
        if (!Directory.Exists(start)) return [];
        var found = new FileSystemEnumerable<string>(start, (ref entry) => entry.ToFullPath(), new EnumerationOptions { RecurseSubdirectories = deep })
        {
            ShouldIncludePredicate = (ref entry) => !entry.IsDirectory && FileSystemName.MatchesSimpleExpression(name, entry.FileName),
            ShouldRecursePredicate = (ref entry) => entry.FileName is not "obj" and not "bin",
        };
        return [.. found.Select(file => Path.GetRelativePath(Root, file).Replace('\\', '/')).Order(StringComparer.Ordinal)];
    }

    public static string Digest(string file) =>
        digests.GetOrAdd(file, static file => Convert.ToHexStringLower(SHA256.HashData(Bytes(file))));

    static string FindRoot()
    {
        for (var at = new DirectoryInfo(AppContext.BaseDirectory); at is not null; at = at.Parent)
            if (File.Exists(Path.Combine(at.FullName, "Pelmora.slnx"))) return at.FullName;
        throw new DirectoryNotFoundException("The forge works inside the project's own folder.");
    }
}
