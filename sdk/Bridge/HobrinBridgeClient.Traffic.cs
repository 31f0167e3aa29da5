/*
 * Carries commands from the reader's task to the game thread, and results, frames, events and
 * heartbeats to the writer. EnqueueCommand fills the command queue; Exchange, run by each pump of
 * a live session, empties it through DispatchNext and then sends what is due. Messages that must
 * arrive go through EnqueueReliable, while a frame waits in a single slot that a newer one
 * overwrites. The session's Gate guards these and is released before Fail, which takes the
 * client's lock first.
 */
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

// What travels through an accepted session: commands in; results, observation frames, events and heartbeats out.
public sealed partial class HobrinBridgeClient
{
    /// What an envelope adds to the frame that it carries.
    const int EnvelopeBytes = 128;

    /// LatestKey is the capability's id when a newer command of it replaces this one.
    readonly record struct PendingCommand(CommandEnvelope Command, string? LatestKey);

    /// Takes in one command, on the reader's task.
    void EnqueueCommand(Session session, CommandEnvelope command)
    {
        var id = command.CommandId;
        if (id != 0)        // the registry answers a command without id
        {
            // After id 7, another 7 or a 5 is answered with a rejection; the session goes on.
            if (id <= session.LastCommandId)
            {
                EnqueueReliable(session, Rejected(id, "CommandOutOfOrder", "Command ID must increase within its session."));
                return;
            }
            session.LastCommandId = id;
        }
        // A null key means that the command simply queues and is never replaced.
        var key = command.TargetHobrinId == manifest.SelfHobrinId && registry.IsLatestValueCommand(command.CapabilityId) ? command.CapabilityId : null;

        CommandEnvelope? superseded = null;
        bool full;
        lock (session.Gate)
        {
            if (session.IsEnding) return;
            session.Diagnostics.CommandsReceived++;
            // The older command leaves before the count, so a replacement fits into a full queue.
            // The new one joins at the end: A1, B2 and then A3 leaves B2, A3.
            if (key is not null && session.LatestCommands.Remove(key, out var older))
            {
                session.Commands.Remove(older);
                session.Diagnostics.CommandsSuperseded++;
                superseded = older.Value.Command;
            }
            full = session.Commands.Count >= options.QueueCapacity;
            if (!full)
            {
                var node = session.Commands.AddLast(new PendingCommand(command.Clone(), key));
                if (key is not null) session.LatestCommands.Add(key, node);
            }
        }
        if (superseded is not null)
            EnqueueReliable(session, Rejected(superseded.CommandId, "CommandSuperseded", "Newer latest-value command replaced this pending command."));
        if (full) Fail(session, "BufferOverflow", "Runtime command buffer is full.", retryable: false);
    }

    static GameToRuntime Rejected(ulong id, string code, string message) =>
        new() { CommandResult = HobrinCapabilityRegistry.Rejected(id, code, message) };

    /// One pump's work: time-outs, commands, the frame and the heartbeat that are due.
    void Exchange(Session session, double now)
    {
        if (!session.Accepted)
        {
            if (time.GetElapsedTime(session.StartedAt).TotalSeconds > options.HandshakeTimeoutSeconds)
                Fail(session, "HandshakeTimedOut", "HOBRIN Runtime did not complete the handshake.", retryable: true);
            return;
        }
        // Any valid message renews LastReceivedAt, heartbeats included.
        if (time.GetElapsedTime(session.LastReceivedAt).TotalSeconds > options.PeerTimeoutSeconds)
        {
            Fail(session, "PeerTimedOut", "HOBRIN Runtime stopped responding.", retryable: true);
            return;
        }
        // IsEnding is read each round because a handler may stop the session, or a full result
        // queue may fail it.
        for (var handed = 0; handed < options.MaxCommandsPerPump && !session.IsEnding; handed++)
            if (!DispatchNext(session)) break;

        // Counted from this pump: frames that were missed are not made up for.
        if (!session.IsEnding && !(now < session.NextObservation))
        {
            // NextObservation starts as NaN, and no comparison with NaN is true, so the first pump
            // captures at once. At 10 Hz, a pump at 5.00 sets 5.10; if the next comes at 5.37, it
            // captures one frame and sets 5.47.
            session.NextObservation = now + 1 / options.ObservationRateHz;
            Capture(session);
        }
        if (!session.IsEnding && !(now < session.NextHeartbeat))
        {
            session.NextHeartbeat = now + options.HeartbeatIntervalSeconds;
            EnqueueReliable(session, new GameToRuntime { Heartbeat = new Heartbeat { LastReceivedSequence = session.IncomingSequence } });
        }
    }

    bool DispatchNext(Session session)
    {
        PendingCommand next;
        lock (session.Gate)
        {
            if (session.Commands.First is not { } first) return false;
            next = first.Value;
            session.Commands.RemoveFirst();
            // The key must go with its node: otherwise a later command would find a node that is
            // no longer in the list, and removing it would throw.
            if (next.LatestKey is not null) session.LatestCommands.Remove(next.LatestKey);
        }
        // Runs outside Gate, so reader and writer can go on meanwhile. An exception reaches Pump,
        // which fails the session.
        var result = registry.DispatchCommand(next.Command, manifest.SelfHobrinId, time.GetUtcNow().ToUnixTimeMilliseconds());
        session.Diagnostics.CommandsDispatched++;
        EnqueueReliable(session, new GameToRuntime { CommandResult = result });
        return true;
    }

    void Capture(Session session)
    {
        // Numbered before capturing: if this frame gets 8 and an event published meanwhile gets 9,
        // the frame counts as outdated below.
        var revision = ++session.Revision;
        var frame = registry.CaptureObservations(manifest.SelfHobrinId, manifest.SelfHobrinId, revision);
        // Leaves room for the session id and sequence that NextToWrite adds later.
        if (frame.CalculateSize() > HobrinProtocol.MaxMessageBytes - EnvelopeBytes)
        {
            Fail(session, "MessageTooLarge", "Observation frame exceeds the message size limit.", retryable: false);
            return;
        }
        lock (session.Gate)
        {
            session.Diagnostics.ObservationsCaptured++;
            // A frame older than an event, published while it was captured, must not follow that event.
            var outdated = revision < session.LastEventRevision;
            if (outdated || session.Observation is not null) session.Diagnostics.ObservationsCoalesced++;
            if (!outdated && !session.IsEnding) session.Observation = new GameToRuntime { Observation = frame };
        }
        WakeWriter(session);
    }

    /// Queues an event that the game publishes.
    void OnEvent(GameEventEnvelope published)
    {
        RequireGameThread();
        Session? session;
        lock (stateGate) session = current;
        if (session is null || session.IsEnding) return;
        // Cloned because the revision is written into it; the publisher's object stays as it was.
        var happened = published.Clone();
        lock (session.Gate)
        {
            if (!session.Accepted) return;
            happened.Revision = session.LastEventRevision = ++session.Revision;
            // The writer takes reliable messages first, so a waiting frame 8 would go out after
            // event 9 with older state.
            if (session.Observation is not null)
            {
                session.Observation = null;
                session.Diagnostics.ObservationsCoalesced++;
            }
        }
        EnqueueReliable(session, new GameToRuntime { Event = happened });
    }
}
