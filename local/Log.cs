namespace Pelmora.Local;

/// What the services and the servers say: on standard output, or in a file when nobody reads that.
sealed class Log(string? file)
{
    readonly Lock writing = new();

    /// Forgets what an earlier run wrote.
    public void Begin()
    {
        if (file is null) return;
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.Delete(file);
    }

    public void Write(string line)
    {
        lock (writing)
        {
            if (file is null) Console.WriteLine(line);
            else File.AppendAllText(file, line + "\n");
        }
    }
}
