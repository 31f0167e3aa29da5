using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

/// The rules of messages between participants and of the calibration task that two of them solve together.
/// The social mode runs an engine of its own as its chat: with a recipient policy the channels are those of that mode.
public sealed partial class CooperativeAuthority : MatchRules
{
    static readonly string[] channels = ["direct", "station"];

    readonly Func<string, string, bool>? additionalTaskScope;
    readonly Func<string, SendMessageCommand, string?>? additionalMessagePolicy;
    readonly Func<string, string, string, bool>? recipientPolicy;
    OrderedDictionary<string, Participant> hobrins = new(StringComparer.Ordinal);
    ulong rosterRevision;

    /// The policies: which further task ids a sender may attach, a further veto on a message, and who receives on a channel.
    public CooperativeAuthority(string matchId, Func<string, string, bool>? additionalTaskScope = null,
        Func<string, SendMessageCommand, string?>? additionalMessagePolicy = null, Func<string, string, string, bool>? recipientPolicy = null)
        : base(matchId, "Expected server match identity.")
    {
        this.additionalTaskScope = additionalTaskScope;
        this.additionalMessagePolicy = additionalMessagePolicy;
        this.recipientPolicy = recipientPolicy;
        task = new() { MatchId = MatchId, Status = CalibrationStatus.Available };
    }

    public IReadOnlyList<Delivery> Refresh(IEnumerable<Participant> approved, long now)
    {
        var next = Participant.Listed(approved, "Approved roster must contain distinct bounded hobrins.");
        var deliveries = new List<Delivery>();
        Tick(now, deliveries);
        var changed = !Participant.SamePeople(hobrins, next);
        foreach (var id in hobrins.Keys)
        {
            if (next.ContainsKey(id)) continue;
            if (Active && IsPartner(id)) Finish(CalibrationStatus.Cancelled, "participant_disconnected");
            rate.Forget(id);
            GiveUpMessagesOf(id, deliveries);
        }
        hobrins = next;
        if (!changed) return deliveries;
        rosterRevision++;
        foreach (var id in hobrins.Keys) deliveries.Add(new(id, Peers()));
        TellState(deliveries);
        return deliveries;
    }

    void Tick(long now, List<Delivery> deliveries)
    {
        if (Active && now >= task.ExpiresAtUnixMs)
        {
            Finish(CalibrationStatus.Expired, "authorization_expired");
            TellState(deliveries);
        }
        foreach (var (key, stored) in replays)
            if (stored.Expires <= now) replays.Remove(key);
        foreach (var (id, message) in pending)
        {
            if (message.Expires > now) continue;
            TellRejected(message, "client_ack_timeout", deliveries);
            pending.Remove(id);
        }
    }

    CommunicationPeersObservation Peers()
    {
        var peers = new CommunicationPeersObservation { MatchId = MatchId, ServerRevision = rosterRevision, AllowedChannels = { channels } };
        foreach (var (id, participant) in hobrins.OrderBy(each => each.Key, StringComparer.Ordinal))
            peers.Peers.Add(new CommunicationPeer { HobrinId = id, DisplayName = participant.Name ?? "" });
        return peers;
    }
}
