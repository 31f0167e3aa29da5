/*
 * Runs the server's end of a social player's channel. `Deliver` serializes what the rules permit
 * and sends it to the owner, leaving out snapshots equal to those in `sent`. The handlers go the
 * other way: they pass on commands of the owner, acknowledgements of resume credentials and the
 * wish to leave. Leaving and losing control both end in `GiveUp`, which closes the way back
 * through the `MatchSession`.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Modes.Social;

// The server's side: tests who sends what, and sends the owner what the rules permit him.
partial class NetworkSocialMatch
{
    /// What the owner has already: an observation that did not change costs nothing.
    readonly Dictionary<Kind, byte[]> sent = [];

    public void Deliver(IMessage message)
    {
        // Off the server or outside a social match nothing happens; the exceptions below are for
        // callers with a wrong type or too large a message.
        if (!IsServer || !IsSocial) return;
        if (payloads.Of(message) is not { } number) throw new ArgumentException("Unsupported social delivery.");
        var bytes = message.ToByteArray();
        if (bytes.Length > LongestPayload) throw new ArgumentException("Bounded social payload exceeded.");
        var kind = (Kind)number;
        // World observations have a call of their own and skip the comparison with `sent`: each
        // one goes out, even if unchanged.
        if (message is SocialVisibleWorldObservation world)
        {
            SocialMatchMetrics.RecordPayload(Self, bytes.Length);
            SocialMatchMetrics.RecordWorld(Self, world.Hobrins.Count);
            receiveWorld.Send(receiveWorld.Begin().MaybeBytes(bytes));
            return;
        }
        // Only snapshots are compared, since the owner still holds the last one. Events go out
        // every time, because two equal ones may be two happenings. A new snapshot kind must be
        // listed here to be spared.
        if (kind is Kind.Match or Kind.Own or Kind.Meeting or Kind.Tasks or Kind.Emergency or Kind.Postgame or Kind.Waiting or Kind.TaskWork)
        {
            if (sent.TryGetValue(kind, out var last) && last.AsSpan().SequenceEqual(bytes)) return;
            sent[kind] = bytes;
        }
        SocialMatchMetrics.RecordPayload(Self, bytes.Length);
        receivePermitted.Send(receivePermitted.Begin().Byte(number).MaybeBytes(bytes));
    }

    public void SendResumeCredential(string credential, long expiresAtUnixMs, ulong generation)
    {
        if (IsServer && IsSpawned)
            receiveResumeCredential.Send(receiveResumeCredential.Begin().MaybeText(credential).Int64(expiresAtUnixMs).UInt64(generation));
    }

    void OnRequest(ulong sender, ref NetReader arguments)
    {
        if (IsSocial && Receive(sender, ref arguments, commands) is { } command) SocialMatchSession.Current?.Request(Self, command);
    }

    void OnControlUnavailable(ulong sender, ref NetReader arguments)
    {
        if (IsSocial && Approves(sender)) GiveUp();
    }

    void OnExplicitLeave(ulong sender, ref NetReader arguments)
    {
        if (!IsSocial || !Approves(sender)) return;
        // Before the acknowledgement, so that the owner hears of it only once the resume has been
        // revoked.
        GiveUp();
        explicitLeaveAck.Send();
    }

    void OnResumeCredentialAck(ulong sender, ref NetReader arguments)
    {
        if (IsSocial && Approves(sender) && arguments.UInt64(out var generation)) Match!.AcknowledgeResume(Self, generation, OwnerClientId);
    }

    /// Whoever gives up his character does not come back.
    void GiveUp()
    {
        Match!.RevokeResume(Self);
        SocialMatchSession.Current?.ControlUnavailable(Self);
    }
}
