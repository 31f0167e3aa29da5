/*
 * Holds at most one connection at a time. ConnectAsync opens it, SendAsync and ReceiveAsync borrow
 * it through Current, and Abort takes it away and has it disposed in the background, after which
 * ConnectAsync may be called again. DisconnectAsync first tells the runtime that no more requests
 * come, then aborts too. Failures of the call become cancellations or HobrinTransportExceptions,
 * whose retryable flag tells whether another try makes sense.
 */
using Grpc.Core;
using Grpc.Net.Client;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// Carries a bridge session over one gRPC call to the agent runtime on this machine.
public sealed class GrpcHobrinTransport : IHobrinTransport
{
    const string TokenHeader = "x-hobrin-bridge-token";
    /// <summary>
    /// DisconnectAsync applies this limit twice, to closing the stream and to the disposal, so it
    /// can wait about a second in all.
    /// </summary>
    static readonly TimeSpan CloseLimit = TimeSpan.FromMilliseconds(500);
    static readonly TimeSpan StatusLimit = TimeSpan.FromSeconds(1);
    static readonly TimeSpan StatusInterval = TimeSpan.FromMilliseconds(5);

    /// <summary>
    /// Guards connection and cleanup. It is held only to read or swap them and to set up a call,
    /// not while waiting for the network or a disposal.
    /// </summary>
    readonly Lock gate = new();
    Connection? connection;
    Task cleanup = Task.CompletedTask;

    sealed record Connection(
        SocketsHttpHandler Handler,
        GrpcChannel Channel,
        AsyncDuplexStreamingCall<GameToRuntime, RuntimeToGame> Call,
        CancellationTokenSource Lifetime);

    /// Completes at once: whether anybody listens and takes the token shows at the first send or receive.
    public Task ConnectAsync(BridgeEndpoint endpoint, CancellationToken cancellation)
    {
        ArgumentNullException.ThrowIfNull(endpoint);
        cancellation.ThrowIfCancellationRequested();
        lock (gate)
        {
            if (connection is not null) throw new InvalidOperationException("Transport is already connected.");
            // The token given to ConnectAsync stays linked for the life of the call: cancelling it
            // later ends the open session, not just the connecting.
            var lifetime = CancellationTokenSource.CreateLinkedTokenSource(cancellation);
            var handler = new SocketsHttpHandler
            {
                UseProxy = false,       // a proxy is no way to this machine, and would read the token
                ConnectTimeout = TimeSpan.FromSeconds(3),
                KeepAlivePingDelay = TimeSpan.FromSeconds(10),
                KeepAlivePingTimeout = TimeSpan.FromSeconds(3),
            };
            var channel = GrpcChannel.ForAddress(endpoint.Address, new GrpcChannelOptions
            {
                HttpHandler = handler,
                MaxSendMessageSize = HobrinProtocol.MaxMessageBytes,
                MaxReceiveMessageSize = HobrinProtocol.MaxMessageBytes,
            });
            var call = new HobrinBridge.HobrinBridgeClient(channel)
                .Connect(new Metadata { { TokenHeader, endpoint.Token } }, cancellationToken: lifetime.Token);
            connection = new Connection(handler, channel, call, lifetime);
        }
        return Task.CompletedTask;
    }

    public async Task SendAsync(GameToRuntime message, CancellationToken cancellation)
    {
        cancellation.ThrowIfCancellationRequested();
        var (_, _, call, lifetime) = Current();
        try
        {
            // The caller's token doesn't stop a write under way; Lifetime does, being the token of
            // the whole call.
            await call.RequestStream.WriteAsync(message, CancellationToken.None).ConfigureAwait(false);
        }
        catch (RpcException failure)
        {
            // Only Cancelled and OK leave the reason open, so only they are looked up again. OK
            // here means the runtime finished the call while the game was still sending, which is
            // reported as closed and retryable.
            var status = failure.StatusCode;
            if (status is StatusCode.Cancelled or StatusCode.OK)
                status = await LearnStatusAsync(call, status, cancellation, lifetime).ConfigureAwait(false);
            throw status == StatusCode.OK
                ? new HobrinTransportException("TransportClosed", "HOBRIN Runtime closed its stream.", retryable: true, failure)
                : Translate(status, failure, cancellation);
        }
    }

    public async Task<RuntimeToGame?> ReceiveAsync(CancellationToken cancellation)
    {
        var answers = Current().Call.ResponseStream;
        try
        {
            // Null means that the runtime ended its stream in order; a broken stream throws
            // instead.
            return await answers.MoveNext(cancellation).ConfigureAwait(false) ? answers.Current : null;
        }
        catch (RpcException failure)
        {
            throw Translate(failure.StatusCode, failure, cancellation);
        }
    }

    public async Task DisconnectAsync(CancellationToken cancellation)
    {
        Connection? open;
        lock (gate) open = connection;
        try
        {
            // An already cancelled token skips the orderly close and goes straight to Abort.
            if (open is not null && !cancellation.IsCancellationRequested)
                await open.Call.RequestStream.CompleteAsync().WaitAsync(CloseLimit, cancellation).ConfigureAwait(false);
        }
        catch (Exception gone) when (gone is RpcException or OperationCanceledException or ObjectDisposedException or TimeoutException) { }
        finally
        {
            Abort();
            Task disposal;
            // Read after Abort, so that the disposal it has just started is included. A disposal
            // that is late or fails throws nothing here, and a late one goes on in the background.
            lock (gate) disposal = cleanup;
            await disposal.WaitAsync(CloseLimit, CancellationToken.None).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        }
    }

    public void Abort()
    {
        Connection? open;
        // Taking and clearing in one step under the lock lets just one of several callers tear the
        // connection down; the others find null and return.
        lock (gate) (open, connection) = (connection, null);
        if (open is null) return;
        // Cancelling comes first, so that pending reads and writes end before their call and
        // channel are disposed.
        open.Lifetime.Cancel();
        open.Call.Dispose();
        var disposal = Task.Run(() =>
        {
            // Disposal runs from the inside out: channel, handler, then Lifetime. The using blocks
            // go on to the outer ones even if an inner one throws.
            using (open.Lifetime)
            using (open.Handler)
                open.Channel.Dispose();
        });
        // Joined with the earlier task, so that a quick reconnect and abort doesn't lose sight of
        // a disposal still running.
        lock (gate) cleanup = Task.WhenAll(cleanup, disposal);
    }

    public void Dispose() => Abort();

    Connection Current()
    {
        lock (gate)
            return connection ?? throw new HobrinTransportException("TransportClosed", "The local bridge stream is closed.", retryable: true);
    }

    /// A write can fail before the call knows why it ended. Taken at its word, a refused token would look like
    /// a passing cancellation, and the game would try it again for ever: so wait until the call has its status.
    static async Task<StatusCode> LearnStatusAsync(
        AsyncDuplexStreamingCall<GameToRuntime, RuntimeToGame> call, StatusCode seen, CancellationToken cancellation, CancellationTokenSource lifetime)
    {
        // GetStatus throws InvalidOperationException while the call is unfinished. One second in
        // steps of 5 ms gives up to 200 tries; after that the status first seen stands.
        for (var waited = TimeSpan.Zero; waited < StatusLimit; waited += StatusInterval)
        {
            if (cancellation.IsCancellationRequested || lifetime.IsCancellationRequested) return seen;
            try { return call.GetStatus().StatusCode; }
            catch (InvalidOperationException) { await Task.Delay(StatusInterval, CancellationToken.None).ConfigureAwait(false); }
        }
        return seen;
    }

    /// <summary>
    /// The order of the arms matters: a cancelled token wins over any status, so even
    /// Unauthenticated then comes out as a cancellation. Statuses not named here count as
    /// retryable.
    /// </summary>
    static Exception Translate(StatusCode status, RpcException failure, CancellationToken cancellation) => status switch
    {
        _ when cancellation.IsCancellationRequested || status == StatusCode.Cancelled =>
            new OperationCanceledException("The local bridge operation was cancelled.", failure, cancellation),
        StatusCode.Unauthenticated or StatusCode.PermissionDenied =>
            new HobrinTransportException("BridgeAuthenticationFailed", "Runtime rejected the bridge credential.", retryable: false, failure),
        StatusCode.ResourceExhausted or StatusCode.InvalidArgument or StatusCode.DataLoss or StatusCode.Unimplemented =>
            new HobrinTransportException("BridgeProtocolRejected", "Runtime rejected the bridge protocol or message limits.", retryable: false, failure),
        _ => new HobrinTransportException("RuntimeUnavailable", "The local HOBRIN Runtime is unavailable or its stream failed.", retryable: true, failure),
    };
}
