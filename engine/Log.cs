using System.Collections.Concurrent;

namespace Pelmora.Engine;

public enum LogKind { Message, Warning, Error, Exception }

public readonly record struct LogEntry(LogKind Kind, string Text);

/// Each entry leaves at once, whole and without a prefix, on standard output: supervisors read it there.
/// Subscribers hear of it on the App's own thread; what other threads write reaches them with the next frame.
public sealed class Log
{
    readonly TextWriter output;
    readonly int thread = Environment.CurrentManagedThreadId;
    readonly ConcurrentQueue<LogEntry> fromOthers = new();
    bool telling;

    internal Log(TextWriter output) => this.output = output;

    public event Action<LogEntry>? Written;

    public void Message(string text) => Write(new(LogKind.Message, text));
    public void Warning(string text) => Write(new(LogKind.Warning, text));
    public void Error(string text) => Write(new(LogKind.Error, text));
    public void Exception(Exception error) => Write(new(LogKind.Exception, error.ToString()));

    /// Calls every listener of an event. One that fails is logged, and ends only its own call.
    public void Tell<T>(T? listeners, Action<T> call) where T : Delegate
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners))
        {
            try { call(listener); }
            catch (Exception error) { Exception(error); }
        }
    }

    internal void TellOthers()
    {
        while (fromOthers.TryDequeue(out var entry)) Tell(entry);
    }

    void Write(LogEntry entry)
    {
        try
        {
            lock (output)
            {
                output.WriteLine(entry.Text);
                output.Flush();
            }
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // A full disk or a closed output costs the log, not the program.
        }
        if (Environment.CurrentManagedThreadId == thread) Tell(entry);
        else if (Written is not null) fromOthers.Enqueue(entry);
    }

    /// What a subscriber itself writes is printed, but not told again: it would never end.
    void Tell(LogEntry entry)
    {
        if (telling || Written is null) return;
        telling = true;
        Tell(Written, listener => listener(entry));
        telling = false;
    }
}
