/*
 * Accepts a text message, hands it to its recipients and follows it until they have acknowledged
 * it or it is given up. Send validates and distributes the message and puts it into pending;
 * Acknowledge takes one recipient after another off the entry, while Tick and GiveUpMessagesOf end
 * entries that ran out of time or lost a participant. These later outcomes reach the sender
 * through TellReceipt, which also updates the reply stored in replays. Messages that quote the
 * challenge of the calibration task follow stricter rules, and their acknowledgement by the
 * technician sets authorizationDelivered.
 */
using System.Text;
using Hobrin.Protocol.Standard.Communication.V1;

namespace Pelmora.Rules.Station;

// Messages between participants, from their acceptance to the last acknowledgement.
public sealed partial class CooperativeAuthority
{
    /// <summary>
    /// The text limit counts UTF-8 bytes, not characters, and the pending limit is shared by all
    /// senders.
    /// </summary>
    const int MaxTextBytes = 512, MaxPending = 64;
    const uint ShortestLife = 1_000, LongestLife = 300_000;
    /// <summary>
    /// A message leaves pending after this time at the latest, even if its own life is longer.
    /// </summary>
    const long AcknowledgementWindow = 10_000;

    readonly Dictionary<string, Pending> pending = new(StringComparer.Ordinal);
    readonly Dictionary<string, ulong> recipientSequences = new(StringComparer.Ordinal);
    ulong sequence;

    /// Accepted, and not yet acknowledged by everybody in `Recipients`.
    sealed record Pending(string Sender, string Correlation, string Task, HashSet<string> Recipients,
        MessageDeliveryResultEvent Receipt, long Expires, bool Authorization);

    public IReadOnlyList<Delivery> Acknowledge(string participantId, string messageId, string matchId, long now)
    {
        var deliveries = new List<Delivery>();
        Tick(now, deliveries);
        // Remove stands last, so a wrong match or unknown message changes nothing. It returns
        // false for a stranger and for a second acknowledgement, which are both ignored. Tick has
        // run before, so an acknowledgement that comes too late finds no entry.
        if (matchId != MatchId || !pending.TryGetValue(messageId, out var message) || !message.Recipients.Remove(participantId)) return deliveries;
        // The task is compared again because it may have ended or been replaced since the message
        // was sent.
        if (message.Authorization && participantId == task.TechnicianHobrinId && message.Task == task.TaskId && Active) authorizationDelivered = true;
        // With three recipients the first two acknowledgements return here without a receipt; the
        // third empties the set and the sender is told.
        if (message.Recipients.Count > 0) return deliveries;
        pending.Remove(messageId);
        var receipt = message.Receipt.Clone();
        receipt.ServerUnixMs = now;
        TellReceipt(message, receipt, MessageDeliveryStage.ClientReceived, "client_received", deliveries);
        return deliveries;
    }

    void Send(string sender, SendMessageCommand command, long now, List<Delivery> deliveries)
    {
        var direct = command.ChannelId == "direct";
        var reason = MessageFault(sender, command, direct);
        // The extra policy sees just those commands that passed MessageFault; null from it means
        // no objection.
        if (reason.Length == 0) reason = additionalMessagePolicy?.Invoke(sender, command) ?? "";

        // Whoever else may quote the code: it travels from the coordinator to the technician alone.
        var authorization = challenge.Length > 0 && command.Text.Contains(challenge, StringComparison.OrdinalIgnoreCase);
        // This reason replaces an earlier one. The length test on challenge is needed because
        // Contains finds an empty string in every text, which would turn each message into an
        // authorization.
        if (authorization && !(direct && sender == task.CoordinatorHobrinId && command.RecipientHobrinId == task.TechnicianHobrinId))
            reason = "authorization_requires_private_partner";

        // A message with the code belongs to the task even if the command named none; Acknowledge
        // relies on this id.
        var taskId = authorization ? task.TaskId : command.TaskId;
        var expires = now + command.TtlMs;
        // Such a message must not outlive the task: at 100_000 with a ttl of 60_000 and a task
        // ending at 130_000, it expires at 130_000 instead of 160_000.
        if (authorization || command.Sensitive && task.TaskId.Length > 0 && taskId == task.TaskId) expires = Math.Min(expires, task.ExpiresAtUnixMs);
        // A valid ttl is at least 1_000, so for a command without a fault just the cap above can
        // bring the expiry down to now.
        if (reason.Length == 0 && expires <= now) reason = "authorization_expired";
        if (reason.Length > 0)
        {
            deliveries.Add(new(sender, Rejection(command, HeadingOf(command), reason, now)));
            return;
        }

        var id = NewId();
        // A channel message goes to everybody listed, the sender included, unless the recipient
        // policy leaves someone out.
        var recipients = direct ? [command.RecipientHobrinId]
            : hobrins.Keys.Where(each => recipientPolicy is null || recipientPolicy(sender, each, command.ChannelId)).ToList();
        var receipt = new MessageDeliveryResultEvent
        {
            CorrelationId = command.CorrelationId, MessageId = id, AcceptedByServer = true, Stage = MessageDeliveryStage.ServerAccepted,
            ReasonCode = "server_accepted", ServerUnixMs = now, RecipientHobrinId = command.RecipientHobrinId, TaskId = taskId, MatchId = MatchId,
        };
        deliveries.Add(new(sender, receipt));
        sequence++;
        // Without a policy all recipients share one number per message. With one, each has its own
        // count, which shows no gap for messages it was not sent.
        foreach (var recipient in recipients)
            deliveries.Add(new(recipient, new MessageReceivedEvent
            {
                MessageId = id, SenderHobrinId = sender, RecipientHobrinId = recipient, ChannelId = command.ChannelId, Text = command.Text,
                ServerUnixMs = now, CorrelationId = command.CorrelationId, TaskId = taskId, Sensitive = command.Sensitive || authorization,
                ExpiresAtUnixMs = expires, MatchId = MatchId, ServerSequence = recipientPolicy is null ? sequence : NextRecipientSequence(recipient),
            }));
        // The receipt is cloned because the first one is already on its way in deliveries, while
        // this copy serves as the template for later receipts.
        pending.Add(id, new(sender, command.CorrelationId, taskId, new(recipients, StringComparer.Ordinal), receipt.Clone(),
            Math.Min(expires, now + AcknowledgementWindow), authorization));
    }

    string MessageFault(string sender, SendMessageCommand command, bool direct)
    {
        var known = direct || (recipientPolicy is null ? command.ChannelId == "station" : command.ChannelId is "proximity" or "discussion");
        // The first fault found names the reason, so later tests can rely on earlier ones. Both
        // ttl bounds are themselves allowed. The task id comes last: a partner may attach the
        // current task, and for anything else additionalTaskScope has to return true.
        return !known ? "channel_unavailable"
            : string.IsNullOrWhiteSpace(command.Text) || Encoding.UTF8.GetByteCount(command.Text) > MaxTextBytes ? "invalid_text"
            : command.TtlMs is < ShortestLife or > LongestLife ? "invalid_ttl"
            : direct && (command.RecipientHobrinId == sender || !hobrins.ContainsKey(command.RecipientHobrinId)) ? "recipient_unavailable"
            : !direct && command.RecipientHobrinId.Length > 0 ? "invalid_recipient"
            : command.RecipientHobrinId.Length > Limits.Identifier || command.TaskId.Length > Limits.Identifier ? "invalid_identifier"
            : command.Sensitive && !direct ? "sensitive_requires_direct"
            : pending.Count >= MaxPending ? "delivery_capacity"
            : command.TaskId.Length > 0 && !(command.TaskId == task.TaskId && IsPartner(sender))
                && additionalTaskScope?.Invoke(sender, command.TaskId) != true ? "task_not_assigned"
            : "";
    }

    /// A message to several is given up as a whole when one of them leaves.
    void GiveUpMessagesOf(string leaver, List<Delivery> deliveries)
    {
        // Entries are removed while the dictionary is being enumerated, which .NET allows for
        // Remove but not for Add.
        foreach (var (id, message) in pending)
        {
            if (message.Sender != leaver && !message.Recipients.Contains(leaver)) continue;
            // When the sender is the one who left, the entry is dropped without a notice.
            if (message.Sender != leaver) TellRejected(message, "recipient_disconnected", deliveries);
            pending.Remove(id);
        }
    }

    /// <summary>
    /// The clone keeps the message id, AcceptedByServer and the time of acceptance; just stage and
    /// reason change.
    /// </summary>
    void TellRejected(Pending message, string reason, List<Delivery> deliveries) =>
        TellReceipt(message, message.Receipt.Clone(), MessageDeliveryStage.Rejected, reason, deliveries);

    /// The sender's repeat of the command then learns the latest, too.
    void TellReceipt(Pending message, MessageDeliveryResultEvent receipt, MessageDeliveryStage stage, string reason, List<Delivery> deliveries)
    {
        receipt.Stage = stage;
        receipt.ReasonCode = reason;
        var key = (message.Sender, message.Correlation);
        // Hash and expiry stay as they were, so the repeat is still recognised. An entry that is
        // already gone is not created anew.
        if (replays.TryGetValue(key, out var stored)) replays[key] = stored with { Reply = receipt.Clone() };
        deliveries.Add(new(message.Sender, receipt));
    }

    /// <summary>
    /// A recipient without an entry counts from 0, so its first message gets number 1.
    /// </summary>
    ulong NextRecipientSequence(string recipient) => recipientSequences[recipient] = recipientSequences.GetValueOrDefault(recipient) + 1;
}
