/*
 * Carries chat between players and decides what of it reaches whom. RequestCommunication brings
 * the rules up to date, asks `authority` whether the two may talk, and lets `communication`
 * execute the command. The deliveries go through DispatchCommunication, which asks again before it
 * hands a message over. PeersOf tells a player whom he can write to and on which channels;
 * PublishViews sends it.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules;
using Pelmora.Rules.Station;

namespace Pelmora.Match;

// Messages between the players. The station's own message rules carry them; the social rules say who can talk to whom.
partial class SocialMatchSession
{
    /// <summary>
    /// An id of 64 characters is sent back with a rejection; one of 65 is replaced by an empty
    /// text.
    /// </summary>
    const int LongestCorrelation = 64;
    const string Unavailable = "communication_unavailable";

    CooperativeAuthority? communication;

    /// <summary>
    /// Explicit, because the class has a public Request with the same parameters for the game's
    /// commands. Anything but a message to send is dropped.
    /// </summary>
    void ICommunicationSession.Request(string hobrin, IMessage command)
    {
        if (command is SendMessageCommand message) RequestCommunication(hobrin, message);
    }

    public void RequestCommunication(string hobrin, SendMessageCommand command)
    {
        // The check below needs the places and the phase of this moment, not those of the last
        // tick.
        Refresh();
        if (authority is null || communication is null) return;
        if (authority.CanCommunicate(hobrin, command.RecipientHobrinId, command.ChannelId))
            DispatchCommunication(communication.Execute(hobrin, command, Now));
        else if (endpoints.TryGetValue(hobrin, out var sender))
            sender.Chat.Deliver(new MessageDeliveryResultEvent
            {
                MatchId = authority.MatchId,
                CorrelationId = command.CorrelationId.Length <= LongestCorrelation ? command.CorrelationId : "",
                Stage = MessageDeliveryStage.Rejected,
                ReasonCode = Unavailable,
                ServerUnixMs = Now,
            });
    }

    public void Acknowledge(string hobrin, string messageId, string matchId)
    {
        if (communication is not null) DispatchCommunication(communication.Acknowledge(hobrin, messageId, matchId, Now));
    }

    /// The rules may have changed since a message was accepted: whoever can't hear it any more doesn't get it.
    void DispatchCommunication(IReadOnlyList<MatchRules.Delivery> deliveries)
    {
        foreach (var (recipient, payload) in deliveries)
        {
            // Comes before the recipient is looked up, so spectators get the message even if this
            // listener has just gone. Sensitive messages and other channels stay out.
            if (payload is MessageReceivedEvent { ChannelId: "discussion", Sensitive: false } claim && authority!.CanCommunicate(claim.SenderHobrinId, recipient, claim.ChannelId))
                TellSpectators(claim);
            if (!endpoints.TryGetValue(recipient, out var player) || !player.IsThere) continue;
            if (payload is MessageDeliveryResultEvent
                || payload is MessageReceivedEvent message && authority!.CanCommunicate(message.SenderHobrinId, recipient, message.ChannelId))
                player.Chat.Deliver(payload);
        }
    }

    /// <summary>
    /// Needs `authority` to be set. The dead get no channels, nor does a phase that isn't named
    /// here. Another player is listed if either of the two channels is open to the pair.
    /// </summary>
    CommunicationPeersObservation PeersOf(string hobrin)
    {
        var rules = authority!;
        var peers = new CommunicationPeersObservation { MatchId = rules.MatchId, ServerRevision = rules.State().PhaseRevision };
        if (rules.Life(hobrin) == SocialLife.Alive)
            peers.AllowedChannels.AddRange(rules.Phase switch
            {
                SocialPhase.Exploration => ["direct", "proximity"],
                SocialPhase.Discussion or SocialPhase.Voting => ["discussion"],
                _ => Array.Empty<string>(),
            });
        foreach (var (other, player) in endpoints)
            if (other != hobrin && (rules.CanCommunicate(hobrin, other, "direct") || rules.CanCommunicate(hobrin, other, "discussion")))
                peers.Peers.Add(new CommunicationPeer { HobrinId = other, DisplayName = player.Character.PlayerName });
        return peers;
    }
}
