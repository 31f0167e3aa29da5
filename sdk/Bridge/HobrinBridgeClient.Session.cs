using Hobrin.Protocol.Core.V1;

namespace Hobrin;

// One connection from start to cleanup: its state, its writer and its reader.
public sealed partial class HobrinBridgeClient
{
    sealed class Session(BridgeEndpoint endpoint, long startedAt)
    {
        /// Guards the queues and the waiting frame. Everything else that changes has one thread or task that writes it.
        public readonly Lock Gate = new();
        public readonly string Id = Guid.NewGuid().ToString("N");
        public readonly BridgeEndpoint Endpoint = endpoint;
        public readonly long StartedAt = startedAt;

        public readonly Queue<GameToRuntime> Reliable = new();
        public readonly LinkedList<PendingCommand> Commands = new();
        public readonly Dictionary<string, LinkedListNode<PendingCommand>> LatestCommands = new(StringComparer.Ordinal);
        public readonly HobrinBridgeDiagnostics Diagnostics = new();

        /// The one captured frame that isn't written yet; it goes when no reliable message waits.
        public GameToRuntime? Observation;
        public ulong OutgoingSequence;
        public Task? ShutdownTask;

        // Written by the reader.
        public volatile bool Accepted;
        public long LastReceivedAt = startedAt;
        public ulong IncomingSequence;
        public ulong LastCommandId;

        // The game thread's own. Revision numbers frames and events together; the times are pump times, and NaN is due at once.
        public ulong Revision;
        public ulong LastEventRevision;
        public double NextObservation = double.NaN;
        public double NextHeartbeat = double.NaN;
        public double LastPump = double.NegativeInfinity;
        public bool DisconnectNotified;

        public readonly CancellationTokenSource Cancellation = new();
        public readonly SemaphoreSlim WriteSignal = new(0, 1);
        public IHobrinTransport? Transport;
        public Task ConnectTask = Task.CompletedTask;
        public Task ReaderTask = Task.CompletedTask;
        public Task WriterTask = Task.CompletedTask;

        /// Set once the session has failed or is stopped. One that isn't ending is the current one.
        public bool IsEnding => ending;
        volatile bool ending;

        public string Redact(string text) => text.Replace(Endpoint.Token, "[redacted]", StringComparison.Ordinal);

        /// Ends the session and drops everything that waits; false when it had ended already. Called under the client's lock.
        public bool End()
        {
            if (ending) return false;
            ending = true;
            lock (Gate)
            {
                Commands.Clear();
                LatestCommands.Clear();
                Reliable.Clear();
                Observation = null;
            }
            return true;
        }

        public HobrinBridgeDiagnostics CopyDiagnostics()
        {
            lock (Gate)
            {
                var copy = Diagnostics.Copy();
                copy.PendingReliableMessages = Reliable.Count;
                copy.PendingCommands = Commands.Count;
                copy.PendingObservations = Observation is null ? 0 : 1;
                return copy;
            }
        }
    }

    /// Opens the stream, queues hello and manifest, and lets writer and reader run.
    async Task OpenAsync(Session session, CancellationToken stop)
    {
        IHobrinTransport? transport = null;
        try
        {
            transport = transportFactory()
                ?? throw new HobrinTransportException("TransportUnavailable", "Transport factory returned no transport.", retryable: true);
            Volatile.Write(ref session.Transport, transport);
            if (!session.IsEnding) await (session.ConnectTask = transport.ConnectAsync(session.Endpoint, stop)).ConfigureAwait(false);
            if (session.IsEnding)
            {
                Release(session, transport);
                return;
            }
            EnqueueReliable(session, new GameToRuntime
            {
                Hello = new GameHello
                {
                    GameId = manifest.GameId,
                    GameVersion = manifest.GameVersion,
                    SelfHobrinId = manifest.SelfHobrinId,
                    ProtocolVersion = HobrinProtocol.Version,
                },
            });
            EnqueueReliable(session, new GameToRuntime { Manifest = manifest.Clone() });
            // On the pool from their first step: a transport that always has a message ready would otherwise hold the game's thread.
            session.WriterTask = Task.Run(() => WriterAsync(session, transport, stop), CancellationToken.None);
            session.ReaderTask = Task.Run(() => ReaderAsync(session, transport, stop), CancellationToken.None);
        }
        catch (Exception failure)
        {
            if (session.IsEnding) Release(session, transport);
            else FailTransport(session, failure, "TransportUnavailable", "Could not connect to the local HOBRIN Runtime.");
        }
    }

    /// A stop during the start may have cleaned up before the transport was there, or before it had opened its stream.
    static void Release(Session session, IHobrinTransport? transport)
    {
        if (transport is null) return;
        Quietly(transport.Abort);
        if (Interlocked.Exchange(ref session.Transport, null) is { } left) Quietly(left.Dispose);
    }

    async Task WriterAsync(Session session, IHobrinTransport transport, CancellationToken stop)
    {
        try
        {
            while (!session.IsEnding)
            {
                if (NextToWrite(session) is not { } message)
                {
                    await session.WriteSignal.WaitAsync(stop).ConfigureAwait(false);
                    continue;
                }
                var size = message.CalculateSize();
                if (size > HobrinProtocol.MaxMessageBytes)
                {
                    Fail(session, "MessageTooLarge", "Outgoing message exceeds the message size limit.", retryable: false);
                    return;
                }
                await transport.SendAsync(message, stop).ConfigureAwait(false);
                session.Diagnostics.MessagesSent++;
                session.Diagnostics.BytesSent += size;
                if (message.BodyCase == GameToRuntime.BodyOneofCase.Observation) session.Diagnostics.ObservationsSent++;
                if (message.BodyCase == GameToRuntime.BodyOneofCase.CommandResult) session.Diagnostics.CommandResultsSent++;
            }
        }
        catch (Exception failure)
        {
            FailTransport(session, failure, "TransportWriteFailed", "HOBRIN Runtime stream could not be written.");
        }
    }

    /// Takes the next message out and numbers it, so that numbers run without gaps in the order of writing.
    static GameToRuntime? NextToWrite(Session session)
    {
        lock (session.Gate)
        {
            if (!session.Reliable.TryDequeue(out var message)) (message, session.Observation) = (session.Observation, null);
            if (message is null) return null;
            message.SessionId = session.Id;
            message.Sequence = ++session.OutgoingSequence;
            return message;
        }
    }

    async Task ReaderAsync(Session session, IHobrinTransport transport, CancellationToken stop)
    {
        try
        {
            while (!session.IsEnding)
            {
                var message = await transport.ReceiveAsync(stop).ConfigureAwait(false);
                if (session.IsEnding || !Accept(session, message)) return;
            }
        }
        catch (Exception failure)
        {
            FailTransport(session, failure, "TransportReadFailed", "HOBRIN Runtime stream could not be read.");
        }
    }

    /// Checks and takes in one message of the runtime; false when it ended the session.
    bool Accept(Session session, RuntimeToGame? message)
    {
        if (message is null) return End("TransportClosed", "HOBRIN Runtime closed its stream.", retryable: true);
        var size = message.CalculateSize();
        if (size > HobrinProtocol.MaxMessageBytes) return End("MessageTooLarge", "Incoming message exceeds the message size limit.");
        // Strictly rising, so 0 is never right.
        if (message.SessionId != session.Id || message.Sequence <= session.IncomingSequence)
            return End("InvalidStreamOrder", "Runtime session/sequence is invalid.");
        session.IncomingSequence = message.Sequence;
        session.LastReceivedAt = time.GetTimestamp();
        session.Diagnostics.MessagesReceived++;
        session.Diagnostics.BytesReceived += size;
        switch (message.BodyCase)
        {
            case RuntimeToGame.BodyOneofCase.Hello:
                if (session.Accepted || message.Hello is not { Accepted: true, ProtocolVersion: { Major: HobrinProtocol.Major, Minor: HobrinProtocol.Minor } })
                    return End("HandshakeRejected", "HOBRIN Runtime rejected or repeated the protocol handshake.");
                session.Accepted = true;
                lock (stateGate) if (!session.IsEnding) state = HobrinConnectionState.Connected;
                return true;
            case RuntimeToGame.BodyOneofCase.Command:
                if (!session.Accepted) return End("UnexpectedMessage", "Command arrived before handshake acceptance.");
                EnqueueCommand(session, message.Command);
                return true;
            case RuntimeToGame.BodyOneofCase.Heartbeat:
                return true;
            case RuntimeToGame.BodyOneofCase.Disconnect:
                return End("RuntimeDisconnected", message.Disconnect.Reason, retryable: true);
            case RuntimeToGame.BodyOneofCase.Error:
                return End(message.Error.Code, message.Error.Message);
            default:
                return End("UnexpectedMessage", "Runtime message has no recognized body.");
        }

        bool End(string code, string reason, bool retryable = false)
        {
            Fail(session, code, reason, retryable);
            return false;
        }
    }

    /// Queues a message that must arrive. A full queue ends the session: nothing is ever dropped quietly.
    void EnqueueReliable(Session session, GameToRuntime message)
    {
        bool full;
        lock (session.Gate)
        {
            if (session.IsEnding) return;
            full = session.Reliable.Count >= options.QueueCapacity;
            if (!full) session.Reliable.Enqueue(message);
        }
        if (full) Fail(session, "BufferOverflow", "Reliable HOBRIN message buffer is full.", retryable: false);
        else WakeWriter(session);
    }

    static void WakeWriter(Session session)
    {
        if (session.WriteSignal.CurrentCount > 0) return;       // the writer will look anyway
        try { session.WriteSignal.Release(); }
        catch (Exception idle) when (idle is SemaphoreFullException or ObjectDisposedException) { }
    }

    void FailTransport(Session session, Exception failure, string code, string message)
    {
        if (failure is HobrinTransportException known) Fail(session, known.Code, known.Message, known.Retryable);
        else Fail(session, code, message, retryable: true);     // without effect when the session is ending: a stop cancels its tasks
    }

    void EndSession(Session session, bool notify)
    {
        Quietly(session.Cancellation.Cancel);
        if (Volatile.Read(ref session.Transport) is { } transport) Quietly(transport.Abort);
        if (notify) disconnectNotifications.Enqueue(session);
        if (OnGameThread) DrainDisconnectNotifications();
        _ = ShutdownAsync(session);
    }

    /// The session's one cleanup.
    Task ShutdownAsync(Session session)
    {
        // Started on the pool: its first steps call the transport, which must not happen under the lock.
        lock (session.Gate) return session.ShutdownTask ??= Task.Run(() => CleanupAsync(session));
    }

    /// Closes the transport and lets the tasks run out, half a second at most, then releases everything.
    static async Task CleanupAsync(Session session)
    {
        using var limit = new CancellationTokenSource(CleanupLimit);
        var workers = Task.WhenAll(session.ConnectTask, session.ReaderTask, session.WriterTask, DisconnectAsync(session, limit.Token));
        _ = workers.ContinueWith(late => late.Exception, TaskContinuationOptions.OnlyOnFaulted);    // read, so that nobody reports it
        await workers.WaitAsync(CleanupLimit).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        if (Interlocked.Exchange(ref session.Transport, null) is { } transport) Quietly(transport.Dispose);
        session.Cancellation.Dispose();
        session.WriteSignal.Dispose();
    }

    static async Task DisconnectAsync(Session session, CancellationToken limit)
    {
        if (Volatile.Read(ref session.Transport) is { } transport) await transport.DisconnectAsync(limit).ConfigureAwait(false);
    }

    /// Runs a step of an ending that must not keep the others from running.
    static void Quietly(Action step)
    {
        try { step(); }
        catch (Exception) { }
    }
}
