/*
 * Plays the runtime's end of the connection in memory, over two unbounded channels, one for each
 * direction. What the client sends passes the Sending hook and then waits for Heard; what the test
 * says waits for ReceiveAsync. Say stamps messages with the session id of the last one sent, so
 * the client must have sent something before the test answers.
 */
using System.Threading.Channels;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// A transport whose other end is the test.
sealed class FakeTransport : IHobrinTransport
{
    readonly Channel<RuntimeToGame?> toGame = Channel.CreateUnbounded<RuntimeToGame?>();
    readonly Channel<GameToRuntime> toRuntime = Channel.CreateUnbounded<GameToRuntime>();
    readonly CancellationTokenSource aborted = new();
    /// <summary>
    /// Only Say counts here, from 1 up. A number given by hand to SayUnchecked does not move it.
    /// </summary>
    ulong sequence;

    public Func<CancellationToken, Task> Connecting { get; init; } = _ => Task.CompletedTask;
    public Func<GameToRuntime, Task> Sending { get; set; } = _ => Task.CompletedTask;
    public Func<Task> Disconnecting { get; init; } = () => Task.CompletedTask;
    public int Disposals;
    public int Aborts;
    public string SessionId { get; private set; } = "";

    public Task ConnectAsync(BridgeEndpoint endpoint, CancellationToken cancellation) => Connecting(cancellation);

    public async Task SendAsync(GameToRuntime message, CancellationToken cancellation)
    {
        cancellation.ThrowIfCancellationRequested();
        // A hook that throws or is cancelled keeps the message from Heard and leaves SessionId as
        // it was.
        await Sending(message).WaitAsync(cancellation);
        SessionId = message.SessionId;
        toRuntime.Writer.TryWrite(message);
    }

    public async Task<RuntimeToGame?> ReceiveAsync(CancellationToken cancellation)
    {
        using var either = CancellationTokenSource.CreateLinkedTokenSource(cancellation, aborted.Token);
        // The channel wraps a failure in ChannelClosedException; unwrapped, the client meets the
        // exception that the test gave to Fail.
        try { return await toGame.Reader.ReadAsync(either.Token); }
        catch (ChannelClosedException closed) when (closed.InnerException is { } failure) { throw failure; }
    }

    public Task DisconnectAsync(CancellationToken cancellation) => Disconnecting();

    public void Abort()
    {
        Interlocked.Increment(ref Aborts);
        aborted.Cancel();
    }

    public void Dispose() => Interlocked.Increment(ref Disposals);

    /// What the game sent next.
    public async Task<GameToRuntime> Heard()
    {
        // A message that never comes fails the test by cancellation after ten seconds instead of
        // hanging it.
        using var late = new CancellationTokenSource(TimeSpan.FromSeconds(10));
        return await toRuntime.Reader.ReadAsync(late.Token);
    }

    public bool HeardNothing => toRuntime.Reader.Count == 0;

    public void Fail(Exception failure) => toGame.Writer.Complete(failure);

    /// Says it just as it is; null ends the stream.
    public void SayUnchecked(RuntimeToGame? message) => toGame.Writer.TryWrite(message);

    public void Say(RuntimeToGame message)
    {
        message.SessionId = SessionId;
        message.Sequence = ++sequence;
        SayUnchecked(message);
    }

    public void SayHello() => Say(new() { Hello = new() { Accepted = true, ProtocolVersion = HobrinProtocol.Version } });
}
