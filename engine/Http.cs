using System.Collections.Concurrent;
using System.Net.Security;

namespace Pelmora.Engine;

/// Requests to other services, several at once. They carry secrets and tickets, so no proxy is asked and no redirect
/// followed: its status comes back as it is.
public sealed class Http : IDisposable
{
    const long LongestReply = 8 << 20;

    readonly ConcurrentQueue<(HttpCall Call, int Status, byte[] Body)> finished = new();
    readonly Lazy<HttpClient> client = new(() => Client(null));

    readonly Clock clock;
    readonly List<HttpCall> awaited = [];
    int open;

    internal Http(Clock clock) => this.clock = clock;

    /// Requests that are still on their way. A clock that is moved by hand can wait for them.
    public int Open => Volatile.Read(ref open);

    /// Never fails: what cannot be sent is done with status 0.
    public HttpCall Send(HttpRequest request)
    {
        var call = new HttpCall(clock.RealTime + request.TimeOut.TotalSeconds);
        awaited.Add(call);
        Interlocked.Increment(ref open);
        _ = Task.Run(() => Run(request, call));
        return call;
    }

    public void Dispose()
    {
        if (client.IsValueCreated) client.Value.Dispose();
    }

    internal void Deliver()
    {
        while (finished.TryDequeue(out var reply))
        {
            awaited.Remove(reply.Call);
            reply.Call.Finish(reply.Status, reply.Body);
        }
        // By the App's own clock: one that stands still gives every reply its time.
        foreach (var call in awaited)
            if (clock.RealTime >= call.Deadline) call.Abort();
    }

    async Task Run(HttpRequest request, HttpCall call)
    {
        var own = request.AcceptsCertificate is null ? null : Client(request.AcceptsCertificate);
        try
        {
            using var message = new HttpRequestMessage(new(request.Method), request.Url);
            if (request.Body is not null) message.Content = new ByteArrayContent(request.Body);
            foreach (var (name, value) in request.Headers)
                if (!message.Headers.TryAddWithoutValidation(name, value)) message.Content?.Headers.TryAddWithoutValidation(name, value);
            using var reply = await (own ?? client.Value).SendAsync(message, call.Token);
            finished.Enqueue((call, (int)reply.StatusCode, await reply.Content.ReadAsByteArrayAsync(call.Token)));
        }
        catch (Exception)
        {
            // Every reason means the same to the caller, and a message could name what must stay private.
            finished.Enqueue((call, 0, []));
        }
        finally
        {
            Interlocked.Decrement(ref open);
            own?.Dispose();
        }
    }

    static HttpClient Client(Func<byte[], bool>? accepts)
    {
        var handler = new SocketsHttpHandler { AllowAutoRedirect = false, UseCookies = false, UseProxy = false };
        if (accepts is not null)
            handler.SslOptions = new SslClientAuthenticationOptions
            {
                RemoteCertificateValidationCallback = (_, certificate, _, _) => certificate is not null && accepts(certificate.GetRawCertData()),
            };
        return new(handler) { Timeout = Timeout.InfiniteTimeSpan, MaxResponseContentBufferSize = LongestReply };
    }
}
