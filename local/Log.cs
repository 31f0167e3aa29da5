namespace Pelmora.Local;

/// What the services and the servers say: on standard output, or in a file when nobody reads that.
sealed class Log(string? file)
{
    readonly Lock writing = new();

    /// Forgets what an earlier run wrote.
    public void Begin(string line) => Write(line, File.WriteAllText);

    public void Write(string line) => Write(line, File.AppendAllText);

    void Write(string line, Action<string, string> write)
    {
        lock (writing)
        {
            try
            {
                if (file is not null)
                {
                    Directory.CreateDirectory(Path.GetDirectoryName(file)!);
                    write(file, line + "\n");
                    return;
                }
            }
            // Playing goes on without it.
            catch (Exception error) when (error is IOException or UnauthorizedAccessException) { file = null; }
            Console.WriteLine(line);
        }
    }
}
