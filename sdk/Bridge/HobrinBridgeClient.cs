using System.Collections.Concurrent;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// The game's end of the agent bridge. It belongs to the thread that makes it: there it is started and pumped,
/// and there the game is called back. Stops and properties work from any thread.
///
/// Two locks: this client's, and each session's. Whoever needs both takes the client's first;
/// neither is held while the transport, the registry or the game runs.
public sealed partial class HobrinBridgeClient : IDisposable
{
    static readonly TimeSpan CleanupLimit = TimeSpan.FromMilliseconds(500);

    readonly Lock stateGate = new();
    readonly int gameThread = Environment.CurrentManagedThreadId;
    readonly IHobrinGameAdapter adapter;
    readonly Func<IHobrinTransport?> transportFactory;
    readonly HobrinBridgeOptions options;
    readonly HobrinCapabilityRegistry registry = new();
    readonly CapabilityManifest manifest;
    readonly TimeProvider time;

    /// Ended sessions of which the game hasn't heard yet.
    readonly ConcurrentQueue<Session> disconnectNotifications = new();

    /// The session in use. It stays here after a failure, until the next start or stop.
    Session? current;
    Session? lastSession;
    HobrinConnectionState state;
    string lastErrorCode = "";
    string lastErrorMessage = "";
    bool canRetry;
    bool disposed;
    bool gameFailed;

    public HobrinBridgeClient(IHobrinGameAdapter adapter, Func<IHobrinTransport?> transportFactory, HobrinBridgeOptions? options = null)
        : this(adapter, transportFactory, options, TimeProvider.System) { }

    internal HobrinBridgeClient(IHobrinGameAdapter adapter, Func<IHobrinTransport?> transportFactory, HobrinBridgeOptions? options, TimeProvider time)
    {
        ArgumentNullException.ThrowIfNull(adapter);
        ArgumentNullException.ThrowIfNull(transportFactory);
        this.adapter = adapter;
        this.transportFactory = transportFactory;
        this.options = (options ?? new()).ValidatedCopy();
        this.time = time;
        adapter.Register(registry);
        manifest = registry.BuildManifest(adapter.Identity, adapter.SelfHobrinId);
        registry.EventPublished += OnEvent;
        registry.HandlerFailed += TellFailure;
    }

    /// The game itself has failed while the bridge called it. Only the first time is told: the next frame may fail alike.
    public event Action<Exception>? GameFailed;

    public HobrinConnectionState State { get { lock (stateGate) return state; } }
    public string LastErrorCode { get { lock (stateGate) return lastErrorCode; } }
    public string LastErrorMessage { get { lock (stateGate) return lastErrorMessage; } }

    /// Whether the last failure may go away by starting again.
    public bool CanRetry { get { lock (stateGate) return canRetry; } }

    /// The id of the current session, or of the last one.
    public string SessionId { get { lock (stateGate) return (current ?? lastSession)?.Id ?? ""; } }

    /// A copy of the counters of the current session, or of the last one.
    public HobrinBridgeDiagnostics Diagnostics
    {
        get
        {
            Session? session;
            lock (stateGate) session = current ?? lastSession;
            return session?.CopyDiagnostics() ?? new();
        }
    }

    /// Starts a session. The task ends once the stream is opened, or the start has failed; it carries errors of misuse only.
    public async Task StartAsync(BridgeEndpoint endpoint)
    {
        RequireGameThread();
        ArgumentNullException.ThrowIfNull(endpoint);
        lock (stateGate) RequireStartable();
        DrainDisconnectNotifications();

        var session = new Session(endpoint, time.GetTimestamp());
        var stop = session.Cancellation.Token;      // once others know the session, they may stop it and clean it up
        Session? previous;
        lock (stateGate)
        {
            RequireStartable();     // again: the game may have started or disposed the client when it heard of an ended session
            previous = current;
            lastSession = current = session;
            state = HobrinConnectionState.Connecting;
            lastErrorCode = lastErrorMessage = "";
            canRetry = false;
        }
        if (previous is not null) _ = ShutdownAsync(previous);
        await OpenAsync(session, stop).ConfigureAwait(false);
    }

    /// One frame's share of work. Failures of the runtime, the transport or the game's callbacks never come out of here: they change the state.
    public void Pump(double monotonicSeconds)
    {
        RequireGameThread();
        if (!double.IsFinite(monotonicSeconds)) throw new ArgumentOutOfRangeException(nameof(monotonicSeconds));
        var started = time.GetTimestamp();
        DrainDisconnectNotifications();
        Session? session;
        lock (stateGate) session = current;
        if (session is null || session.IsEnding) return;
        if (monotonicSeconds < session.LastPump) throw new ArgumentException("Pump time must be monotonic.", nameof(monotonicSeconds));
        session.LastPump = monotonicSeconds;
        try
        {
            Exchange(session, monotonicSeconds);
        }
        catch (Exception error)
        {
            TellFailure(error);
            Fail(session, "GameAdapterFailed", "Game adapter failed while capturing/dispatching HOBRIN data.", retryable: false);
        }
        finally
        {
            var took = time.GetElapsedTime(started).TotalMilliseconds;
            session.Diagnostics.LastPumpMilliseconds = took;
            session.Diagnostics.MaxPumpMilliseconds = Math.Max(session.Diagnostics.MaxPumpMilliseconds, took);
            DrainDisconnectNotifications();
        }
    }

    /// Stops the session, if there is one; it is cleaned up in the background.
    public void Abort()
    {
        if (StopCore() is { } session) _ = ShutdownAsync(session);
    }

    /// Stops the session, if there is one, and waits until it is cleaned up.
    public Task StopAsync() => StopCore() is { } session ? ShutdownAsync(session) : Task.CompletedTask;

    /// Stops for good. Waits for the cleanup, but half a second at most.
    public void Dispose()
    {
        lock (stateGate)
        {
            if (disposed) return;
            disposed = true;
        }
        registry.EventPublished -= OnEvent;
        if (StopCore() is not { } session) return;
        try { ShutdownAsync(session).Wait(CleanupLimit); }
        catch (AggregateException) { }      // a transport that fails to close is closed all the same
    }

    Session? StopCore()
    {
        Session? session;
        lock (stateGate)
        {
            session = current;
            current = null;
            state = HobrinConnectionState.Disconnected;
            lastErrorCode = lastErrorMessage = "";
            canRetry = false;
            session?.End();
        }
        if (session is not null) EndSession(session, notify: true);
        if (OnGameThread) DrainDisconnectNotifications();
        return session;
    }

    /// Ends a session with a reason. The first failure of a session counts, and only while it is the current one.
    void Fail(Session session, string? code, string? message, bool retryable)
    {
        lock (stateGate)
        {
            if (session != current || !session.End()) return;
            state = HobrinConnectionState.Error;
            lastErrorCode = string.IsNullOrEmpty(code) ? "ProtocolError" : session.Redact(code);
            lastErrorMessage = session.Redact(message ?? "");
            canRetry = retryable;
            disconnectNotifications.Enqueue(session);
        }
        EndSession(session, notify: false);
    }

    /// Tells the game of every ended session, once each.
    void DrainDisconnectNotifications()
    {
        RequireGameThread();
        while (disconnectNotifications.TryDequeue(out var ended))
        {
            if (ended.DisconnectNotified) continue;      // it failed, and was stopped before the game heard of it
            ended.DisconnectNotified = true;
            try { adapter.OnDisconnected(); }
            catch (Exception error) { TellFailure(error); }     // the game's mistake must not keep the bridge from ending in order
        }
    }

    void TellFailure(Exception error)
    {
        if (gameFailed) return;
        gameFailed = true;
        GameFailed?.Invoke(error);
    }

    void RequireStartable()
    {
        if (disposed) throw new ObjectDisposedException(nameof(HobrinBridgeClient));
        if (current is { IsEnding: false }) throw new InvalidOperationException("Bridge is already starting or connected.");
    }

    bool OnGameThread => Environment.CurrentManagedThreadId == gameThread;

    void RequireGameThread()
    {
        if (!OnGameThread) throw new InvalidOperationException("HobrinBridgeClient must be pumped/started on its creating game thread.");
    }
}
