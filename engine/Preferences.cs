using System.Globalization;
using System.Text.Encodings.Web;
using System.Text.Json;

namespace Pelmora.Engine;

/// The player's own settings, one value a key, in one file. Programs may share it: each saves only what it has changed itself.
/// Values come back as they were stored; whoever applies one checks it.
public sealed class Preferences
{
    const int MostBytes = 1 << 20;

    readonly string file;
    readonly Log log;
    readonly HashSet<string> changed = new(StringComparer.Ordinal);
    SortedDictionary<string, object>? values;

    internal Preferences(string folder, Log log)
    {
        file = Path.Combine(folder, "preferences.json");
        this.log = log;
    }

    SortedDictionary<string, object> Values => values ??= Load() ?? new(StringComparer.Ordinal);

    public bool Has(string key) => Values.ContainsKey(key);

    /// A value of another kind counts as absent.
    public float Float(string key, float absent = 0) => Values.GetValueOrDefault(key) is double number ? (float)number : absent;
    public int Int(string key, int absent = 0) => Values.GetValueOrDefault(key) is double number && number == (int)number ? (int)number : absent;
    public string Text(string key, string absent = "") => Values.GetValueOrDefault(key) as string ?? absent;

    public void Set(string key, float value) => Change(key, double.Parse(value.ToString(CultureInfo.InvariantCulture), CultureInfo.InvariantCulture));
    public void Set(string key, int value) => Change(key, (double)value);
    public void Set(string key, string value) => Change(key, value);

    void Change(string key, object value)
    {
        if (Values.TryGetValue(key, out var old) && old.Equals(value)) return;
        Values[key] = value;
        changed.Add(key);
    }

    /// A full or locked disk costs the settings, not the game.
    public void Save()
    {
        if (changed.Count == 0) return;
        // Another window may have saved since.
        if (Load() is not { } stored) return;
        foreach (var key in changed) stored[key] = Values[key];
        using var buffer = new MemoryStream();
        using (var writer = new Utf8JsonWriter(buffer, new() { Indented = true, Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping }))
        {
            writer.WriteStartObject();
            foreach (var (key, value) in stored)
                if (value is string text) writer.WriteString(key, text);
                else if (value is double number && double.IsFinite(number)) writer.WriteNumber(key, number);
            writer.WriteEndObject();
        }
        try
        {
            Files.Replace(file, buffer.GetBuffer().AsSpan(0, (int)buffer.Length));
            changed.Clear();
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException) { log.Warning($"The settings could not be saved: {error.Message}"); }
    }

    /// None while another program holds the file: what it says still counts, and the next save comes back to it.
    SortedDictionary<string, object>? Load()
    {
        var found = new SortedDictionary<string, object>(StringComparer.Ordinal);
        try
        {
            if (!File.Exists(file)) return found;
            var bytes = Files.ReadAtMost(file, MostBytes) ?? throw new FormatException("it is too long");
            using var document = JsonDocument.Parse(new MemoryStream(bytes));
            if (document.RootElement.ValueKind != JsonValueKind.Object) throw new FormatException("it holds no settings");
            foreach (var value in document.RootElement.EnumerateObject())
                if (value.Value.ValueKind == JsonValueKind.String) found[value.Name] = value.Value.GetString()!;
                else if (value.Value.ValueKind == JsonValueKind.Number) found[value.Name] = value.Value.GetDouble();
            return found;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            log.Warning($"The settings in {file} cannot be read now: {error.Message}");
            return null;
        }
        // A text with half a surrogate pair is an invalid operation.
        catch (Exception error) when (error is JsonException or FormatException or InvalidOperationException)
        {
            log.Warning($"The settings in {file} cannot be read ({error.Message}). The game goes on without them; the old file is kept as {Keep()}.");
            return new(StringComparer.Ordinal);
        }
    }

    /// Out of the way of the next save, under a name that no other damaged file has.
    string Keep()
    {
        var number = 1;
        while (File.Exists($"{file}.damaged-{number}")) number++;
        try { File.Move(file, $"{file}.damaged-{number}"); }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException) { return file; }
        return $"{file}.damaged-{number}";
    }
}
