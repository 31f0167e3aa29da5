/*
 * Holds the engineer's evidence messages between their acceptance and the receipt from the
 * sheriff's client, and only then gives their text to the authority. CooperativeSession.Deliver
 * drives both ends, MessageAccepted and MessageReceipt. Refresh drops what has become too old or
 * belongs to another incident.
 */
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// How the engineer's evidence reaches the sheriff: in a private message, and only once the sheriff's own client has confirmed it.
partial class IncidentSession
{
    const int MostKept = 64;
    const long AcknowledgementWindow = 10_000;

    /// The engineer's messages on their way, oldest first.
    readonly OrderedDictionary<string, MessageReceivedEvent> pending = new(StringComparer.Ordinal);

    public bool AllowsTaskMessage(string hobrin, string taskId) => authority?.AllowsTaskMessage(hobrin, taskId) == true;

    public string ValidateEvidenceMessage(string hobrin, SendMessageCommand command) =>
        authority?.ValidateEvidenceMessage(hobrin, command.RecipientHobrinId, command.ChannelId, command.TaskId, command.Text, command.Sensitive) ?? "";

    public void MessageAccepted(MessageReceivedEvent message)
    {
        if (authority is not { Active: true } || message.MatchId != authority.MatchId || message.TaskId != authority.IncidentId
            || message is not { ChannelId: "direct", Sensitive: true } || message.SenderHobrinId != authority.EngineerHobrinId
            || message.RecipientHobrinId != authority.SheriffHobrinId || Now >= message.ExpiresAtUnixMs) return;
        // Only a new id can push another out, and the one with the earliest server time goes. A
        // known id just overwrites its entry.
        if (pending.Count == MostKept && !pending.ContainsKey(message.MessageId)) pending.Remove(pending.MinBy(static each => each.Value.ServerUnixMs).Key);
        // A copy, so that later changes to the delivered message don't reach the text kept here.
        pending[message.MessageId] = message.Clone();
    }

    public void MessageReceipt(MessageDeliveryResultEvent receipt)
    {
        // Removal is the last condition, so receipts of other stages leave the message waiting. A
        // fitting one uses it up even if the checks below fail, and a repeated receipt finds
        // nothing.
        if (authority is null || receipt is not { Stage: MessageDeliveryStage.ClientReceived, AcceptedByServer: true }
            || !pending.Remove(receipt.MessageId, out var message)) return;
        if (receipt.MatchId == message.MatchId && receipt.TaskId == message.TaskId && receipt.RecipientHobrinId == message.RecipientHobrinId && !IsOld(message))
            authority.OnDeliveredEvidence(message.SenderHobrinId, message.RecipientHobrinId, message.TaskId, message.Text, Now);
    }

    /// <summary>
    /// A message of server time 1,000 still counts at 11,000 and is old at 11,001, unless it
    /// expires earlier.
    /// </summary>
    bool IsOld(MessageReceivedEvent message) => Now >= message.ExpiresAtUnixMs || Now - message.ServerUnixMs > AcknowledgementWindow;

    void ForgetOldEvidence() => Forget(message => IsOld(message) || message.TaskId != authority?.IncidentId);

    void ForgetEvidenceOf(string hobrin) => Forget(message => message.SenderHobrinId == hobrin || message.RecipientHobrinId == hobrin);

    /// Nothing stays when the incident is over.
    void Forget(Predicate<MessageReceivedEvent> which)
    {
        // Runs backwards, because RemoveAt moves later entries down.
        for (var i = pending.Count - 1; i >= 0; i--)
            if (authority is not { Active: true } || which(pending.GetAt(i).Value)) pending.RemoveAt(i);
    }
}
