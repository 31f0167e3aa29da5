/*
 * Carries messages between the match server and one player's channel, seen from the server.
 * Deliver serializes a message and picks its way: worlds go out unreliably each time, other
 * observations only when their bytes have changed, and events always. The Rpc methods take the
 * owner's calls, drop what fails their tests, and hand the rest to the social session or the match
 * under this channel's own Self.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

// The server's side: tests who sends what, and sends the owner what the rules permit him.
partial class NetworkSocialMatch
{
    /// What the owner has already: an observation that did not change is not sent again.
    readonly Dictionary<Kind, byte[]> sent = [];
    /// <summary>
    /// Reused by each delivery and enlarged when needed, so its contents last only until the next
    /// one.
    /// </summary>
    byte[] buffer = new byte[1024];

    public void Deliver(IMessage message)
    {
        if (!IsServer || !IsSocial) return;
        if (payloads.Of(message) is not { } number) throw new ArgumentException("Unsupported social delivery.");
        var size = message.CalculateSize();
        if (size > LongestPayload) throw new ArgumentException("Bounded social payload exceeded.");
        if (buffer.Length < size) buffer = new byte[size];
        // Cut to the exact size, because WriteTo refuses a span of any other length.
        var bytes = buffer.AsSpan(0, size);
        message.WriteTo(bytes);
        var kind = (Kind)number;
        if (message is SocialVisibleWorldObservation world)
        {
            SocialMatchMetrics.RecordPayload(Self, bytes.Length);
            SocialMatchMetrics.RecordWorld(Self, world.Hobrins.Count);
            receiveWorld.Send(receiveWorld.Begin().Bool(true).Bytes(bytes));
            return;
        }
        // Events are missing here on purpose: two equal events are still two happenings, and both
        // must arrive.
        if (kind is Kind.Match or Kind.Own or Kind.Meeting or Kind.Tasks or Kind.Emergency or Kind.Postgame or Kind.Waiting or Kind.TaskWork)
        {
            if (sent.TryGetValue(kind, out var last) && bytes.SequenceEqual(last)) return;
            // A copy, since the bytes lie in the shared buffer that the next delivery overwrites.
            sent[kind] = [.. bytes];
        }
        SocialMatchMetrics.RecordPayload(Self, bytes.Length);
        receivePermitted.Send(receivePermitted.Begin().Byte(number).Bool(true).Bytes(bytes));
    }

    /// <summary>
    /// The grace time must stay last: the owner's side reads it as optional and takes int.MaxValue
    /// when it is absent.
    /// </summary>
    public void SendResumeCredential(string credential, long expiresAtUnixMs, ulong generation, long graceMs)
    {
        if (IsServer && IsSpawned)
            receiveResumeCredential.Send(receiveResumeCredential.Begin().MaybeText(credential).Int64(expiresAtUnixMs).UInt64(generation).Int64(graceMs));
    }

    void RequestRpc(ulong sender, ref NetReader arguments)
    {
        if (IsSocial && Receive(sender, ref arguments, commands) is { } command) SocialMatchSession.Current?.Request(Self, command);
    }

    void ControlUnavailableRpc(ulong sender, ref NetReader arguments)
    {
        if (IsSocial && Approves(sender)) GiveUp();
    }

    void ExplicitLeaveRpc(ulong sender, ref NetReader arguments)
    {
        if (!IsSocial || !Approves(sender)) return;
        GiveUp();
        // Sent even when GiveUp had no notice to pass on, so a repeated request is answered too.
        explicitLeaveAck.Send();
    }

    void ResumeCredentialAckRpc(ulong sender, ref NetReader arguments)
    {
        if (IsSocial && Approves(sender) && arguments.UInt64(out var generation)) Match!.AcknowledgeResume(Self, generation, OwnerClientId);
    }

    /// Whoever gives up his character does not come back.
    void GiveUp()
    {
        // Stands before and outside the TakeNotice test, so the way back is closed even when no
        // notice goes out.
        Match!.RevokeResume(Self);
        if (TakeNotice()) SocialMatchSession.Current?.ControlUnavailable(Self);
    }
}
