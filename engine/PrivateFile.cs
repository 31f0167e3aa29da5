namespace Pelmora.Engine;

/// Reports that only their owner may read, at a place that somebody else named.
public static class PrivateFile
{
    const int LongestPath = 1024;
    const UnixFileMode Owner = UnixFileMode.UserRead | UnixFileMode.UserWrite;

    /// Absolute and written as it is resolved, of this ending (".json"), nothing there yet, and no link on the way to it.
    public static bool Accepts(string? path, string ending, bool anyCase = false)
    {
        try
        {
            if (string.IsNullOrEmpty(path) || path.Length > LongestPath || !Path.IsPathRooted(path) || Path.GetFullPath(path) != path) return false;
            if (!string.Equals(Path.GetExtension(path), ending, anyCase ? StringComparison.OrdinalIgnoreCase : StringComparison.Ordinal)) return false;
            if (Exists(path)) return false;
            var above = new FileInfo(path).Directory;
            if (above is not { Exists: true }) return false;
            for (; above is not null; above = above.Parent)
                if ((above.Attributes & FileAttributes.ReparsePoint) != 0) return false;
            return true;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException or NotSupportedException or System.Security.SecurityException)
        {
            return false;
        }
    }

    /// Never opens what is there already, and belongs to its owner alone from the first byte on.
    public static FileStream Create(string path)
    {
        var options = new FileStreamOptions { Mode = FileMode.CreateNew, Access = FileAccess.Write, Share = FileShare.None };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = Owner;
        var stream = new FileStream(path, options);
        try
        {
            if (!OperatingSystem.IsWindows()) File.SetUnixFileMode(stream.SafeFileHandle, Owner);
            return stream;
        }
        catch
        {
            stream.Dispose();
            throw;
        }
    }

    public static void Write(string path, ReadOnlySpan<byte> bytes)
    {
        using var stream = Create(path);
        stream.Write(bytes);
        stream.Flush(flushToDisk: true);
    }

    /// A link that leads nowhere is something, too.
    static bool Exists(string path) => Path.Exists(path) || new FileInfo(path).LinkTarget is not null;
}
