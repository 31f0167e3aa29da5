using System.Text;

namespace Pelmora.Engine;

/// Pictures, sounds, texts and other things by their path without ending: "Art/StationFog". The kind is part of the question,
/// so one path may be a picture and a text. The same question gives the same object.
public sealed class Resources
{
    readonly IReadOnlyList<string> folders;
    readonly Dictionary<Type, Func<string, object?>> kinds = [];
    readonly Dictionary<(Type, string), Func<object>> made = [];
    readonly Dictionary<(Type, string), object?> loaded = [];

    public Resources(params IReadOnlyList<string> folders)
    {
        this.folders = folders;
        AddKind(path => Find(path, ".json", ".txt") is { } file ? File.ReadAllText(file, Encoding.UTF8) : null);
        AddKind(path => Find(path, ".bytes") is { } file ? File.ReadAllBytes(file) : null);
    }

    /// None when there is no such thing.
    public T? Load<T>(string path) where T : class
    {
        var question = (typeof(T), path);
        if (loaded.TryGetValue(question, out var known)) return (T?)known;
        var found = made.TryGetValue(question, out var make) ? make()
            : kinds.TryGetValue(typeof(T), out var load) ? load(path)
            : throw new InvalidOperationException($"Nobody knows how to load a {typeof(T).Name}.");
        loaded[question] = found;
        return (T?)found;
    }

    /// A thing that nobody can go on without.
    public T Need<T>(string path) where T : class =>
        Load<T>(path) ?? throw new FileNotFoundException($"The {typeof(T).Name} {path} is missing beside the program. Build it again.");

    /// A thing that code makes, when it is first asked for.
    public void Register<T>(string path, Func<T> make) where T : class
    {
        made[(typeof(T), path)] = make;
        loaded.Remove((typeof(T), path));
    }

    /// How a kind is loaded from a path; none when there is no file for it.
    public void AddKind<T>(Func<string, T?> load) where T : class => kinds[typeof(T)] = load;

    /// The file of a resource with the first of these endings that exists.
    public string? Find(string path, params ReadOnlySpan<string> endings)
    {
        if (path.Length == 0 || Path.IsPathRooted(path) || path.Split('/', '\\').Contains("..")) return null;
        foreach (var folder in folders)
            foreach (var ending in endings)
                if (Path.Combine(folder, path + ending) is var file && File.Exists(file)) return file;
        return null;
    }

    /// Beside the program, then where the build of this project puts them.
    internal static IReadOnlyList<string> AssetFolders()
    {
        var folders = new List<string>();
        for (var at = new DirectoryInfo(AppContext.BaseDirectory); at is not null; at = at.Parent)
            if (File.Exists(Path.Combine(at.FullName, "assets", "made.txt"))) folders.Add(Path.Combine(at.FullName, "assets"));
        return folders;
    }
}
