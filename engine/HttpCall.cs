using System.Text;

namespace Pelmora.Engine;

/// A request on its way. A routine can wait for it; what it brings is there from the beginning of a frame on.
public sealed class HttpCall : IWait, IDisposable
{
    readonly CancellationTokenSource ending = new();

    /// In the App's seconds.
    internal HttpCall(double deadline) => Deadline = deadline;

    public bool Done { get; private set; }

    /// 0 when no whole reply came: no connection, too late, too long, or aborted.
    public int Status { get; private set; }

    /// The reply as text, that of an error too.
    public string Body { get; private set; } = "";

    internal double Deadline { get; }
    internal CancellationToken Token => ending.Token;

    public void Abort()
    {
        if (!Done) ending.Cancel();
    }

    /// Aborts what is still on its way.
    public void Dispose() => Abort();

    internal void Finish(int status, byte[] body)
    {
        Done = true;
        Status = status;
        Body = Encoding.UTF8.GetString(body);
        ending.Dispose();
    }
}
