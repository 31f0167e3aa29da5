namespace Pelmora.Engine;

/// Environment variables: the process's own, or a set of their own for an App that shares its process.
public sealed class Variables(IDictionary<string, string>? own = null)
{
    public string? Read(string name) =>
        own is null ? Environment.GetEnvironmentVariable(name) : own.TryGetValue(name, out var value) ? value : null;

    /// Reads a value and clears it, so that neither later code nor child processes see it.
    public string? Take(string name)
    {
        var value = Read(name);
        if (own is null) Environment.SetEnvironmentVariable(name, null);
        else own.Remove(name);
        return value;
    }
}
