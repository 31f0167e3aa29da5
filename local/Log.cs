namespace Pelmora.Local;

/// What the services and the servers say: on standard output, or in a file when nobody reads that.
sealed class Log(string? file)
{
    /// In bytes. A server writes a line for each message, and somebody may talk all day.
    public const int Longest = 16 << 20;

    readonly Lock writing = new();

    /// What an earlier run wrote is kept once more beside it: it may say why that run ended.
    public void Begin(string line)
    {
        PutAside();
        Write(line);
    }

    public void Write(string line)
    {
        lock (writing)
        {
            try
            {
                if (file is not null)
                {
                    Directory.CreateDirectory(Path.GetDirectoryName(file)!);
                    if (new FileInfo(file) is { Exists: true, Length: > Longest }) PutAside();
                    File.AppendAllText(file, line + "\n");
                    return;
                }
            }
            // Playing goes on without it, and the next line may get in again.
            catch (Exception error) when (error is IOException or UnauthorizedAccessException) { }
            Console.WriteLine(line);
        }
    }

    void PutAside()
    {
        try
        {
            if (File.Exists(file)) File.Move(file, file + ".last", overwrite: true);
        }
        // Then both stand in one file.
        catch (Exception error) when (error is IOException or UnauthorizedAccessException) { }
    }
}
