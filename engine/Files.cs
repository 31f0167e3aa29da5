using System.Text;

namespace Pelmora.Engine;

/// Files that others may read at any time: they are whole or not there.
public static class Files
{
    public static void Replace(string path, string text) => Replace(path, Encoding.UTF8.GetBytes(text));

    /// Makes the folder when it is missing. Until the new file is complete the old one stays.
    public static void Replace(string path, ReadOnlySpan<byte> bytes)
    {
        path = Path.GetFullPath(path);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        var partial = $"{path}.{Guid.NewGuid():N}.tmp";
        try
        {
            using (var stream = new FileStream(partial, FileMode.CreateNew, FileAccess.Write))
            {
                stream.Write(bytes);
                stream.Flush(flushToDisk: true);
            }
            File.Move(partial, path, overwrite: true);
        }
        catch
        {
            File.Delete(partial);
            throw;
        }
    }

    /// None when the file holds more than `most` bytes; it is not read then.
    public static byte[]? ReadAtMost(string path, int most)
    {
        using var stream = File.OpenRead(path);
        if (stream.Length > most) return null;
        // It may grow while it is read.
        var bytes = new byte[most + 1];
        var length = stream.ReadAtLeast(bytes, bytes.Length, throwOnEndOfStream: false);
        return length > most ? null : bytes[..length];
    }
}
