/*
 * Holds what the owning client knows of chat and calibration, fed by `OnPermitted` through `Take`.
 * Observations replace the stored snapshots quietly, while events also update counters and
 * `LastAction` and are then raised through `PermittedEvent`. Messages pass through `Receive`,
 * which acknowledges them, drops repeats and fills `Inbox`. Server revisions keep an older task
 * state or progress from overwriting a newer one, and `Forget` clears this knowledge on despawn.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Modes;

// What the owner knows of messages and of the calibration.
partial class NetworkCooperation
{
    const int MostInInbox = 64, MostRemembered = 256;
    const double LongestLatencyMs = 300_000;

    /// <summary>
    /// `seen` answers whether an id is known, `seenOrder` which one is oldest. Both must change
    /// together, or ids would stay remembered without limit.
    /// </summary>
    readonly HashSet<string> seen = new(StringComparer.Ordinal);
    readonly Queue<string> seenOrder = new();
    double latencyTotal;
    /// <summary>
    /// Revision that counts for `TaskState`. It can be higher than the state's own, see `Apply`.
    /// </summary>
    ulong taskStateRevision;

    public CommunicationPeersObservation Peers { get; private set; } = new();
    public CalibrationTaskStateObservation TaskState { get; private set; } = new();
    public CalibrationProgressObservation Progress { get; private set; } = new();
    public Queue<MessageReceivedEvent> Inbox { get; } = new();

    /// The coordinator's own authorization, as long as its task runs.
    public DiagnosticResultEvent? PrivateDiagnostic { get; private set; }

    /// One line about the last thing that came.
    public string LastAction { get; private set; } = "";
    public long MessageCount { get; private set; }
    public long DiagnosticCount { get; private set; }
    public long ServerAcceptedCount { get; private set; }
    public long ClientReceivedCount { get; private set; }
    public long RejectedCount { get; private set; }
    public string LastMessageId { get; private set; } = "";
    public string LastMessageSender { get; private set; } = "";
    public string LastMessageTask { get; private set; } = "";
    public double MeanMessageLatencyMs => MessageCount == 0 ? 0 : latencyTotal / MessageCount;

    /// Hears of every event that the rules permit this player.
    public event Action<IMessage>? PermittedEvent;

    public string DisplayName(string hobrin)
    {
        // Falls back to the id itself for a participant whom the latest peers observation does not
        // list.
        foreach (var peer in Peers.Peers)
            if (peer.HobrinId == hobrin) return peer.DisplayName;
        return hobrin;
    }

    /// <summary>
    /// `OnPermitted` compares the result with the session's match before it calls `Take`, so a new
    /// delivery kind needs a case here as well. A task change carries its match inside `State`,
    /// which may be null.
    /// </summary>
    static string MatchOf(IMessage message) => message switch
    {
        CommunicationPeersObservation it => it.MatchId,
        MessageReceivedEvent it => it.MatchId,
        MessageDeliveryResultEvent it => it.MatchId,
        CalibrationTaskStateObservation it => it.MatchId,
        CalibrationProgressObservation it => it.MatchId,
        CalibrationAssignmentEvent it => it.MatchId,
        CalibrationTaskChangedEvent it => it.State?.MatchId ?? "",
        DiagnosticResultEvent it => it.MatchId,
        CalibrationResultEvent it => it.MatchId,
        _ => "",
    };

    void Take(IMessage message)
    {
        // A case that returns keeps the message from `PermittedEvent`, one that breaks lets it
        // through. Observations and messages that are no news return.
        switch (message)
        {
            case CommunicationPeersObservation peers: Peers = peers; return;
            case CalibrationTaskStateObservation state: Apply(state); return;
            case CalibrationProgressObservation progress:
                // An equal revision is taken, too; only an older one is dropped.
                if (progress.ServerRevision >= Progress.ServerRevision) Progress = progress;
                return;
            case MessageReceivedEvent received:
                if (!Receive(received)) return;
                break;
            case CalibrationTaskChangedEvent changed: Apply(changed.State); break;
            case MessageDeliveryResultEvent receipt:
                if (receipt.Stage == MessageDeliveryStage.ServerAccepted) ServerAcceptedCount++;
                if (receipt.Stage == MessageDeliveryStage.ClientReceived) ClientReceivedCount++;
                if (receipt.Stage == MessageDeliveryStage.Rejected) RejectedCount++;
                LastAction = $"{receipt.ReasonCode} · {receipt.Stage}";
                break;
            case DiagnosticResultEvent diagnostic:
                DiagnosticCount++;
                // Kept only for the task now running, not older than its state, and before it
                // expires. With the state at revision 9, a diagnostic of revision 7 is counted and
                // shown in `LastAction`, but not stored.
                if (diagnostic.Accepted && diagnostic.TaskId == TaskState.TaskId && diagnostic.ServerRevision >= taskStateRevision
                    && IsActive(TaskState) && App.Clock.UtcMs < diagnostic.ExpiresAtUnixMs) PrivateDiagnostic = diagnostic;
                LastAction = diagnostic.Accepted ? "Private diagnostic authorization received" : diagnostic.ReasonCode;
                break;
            case CalibrationResultEvent result: LastAction = $"{result.Action} · {result.ReasonCode}"; break;
            case CalibrationAssignmentEvent assignment: LastAction = $"Assigned {assignment.Role}"; break;
        }
        PermittedEvent?.Invoke(message);
    }

    /// Says whether it is news. The server hears of repeated and late ones, too: else it would wait for them.
    bool Receive(MessageReceivedEvent message)
    {
        if (message.RecipientHobrinId != Self) return false;
        acknowledge.Send(acknowledge.Begin().MaybeText(message.MessageId).MaybeText(message.MatchId));
        if (!seen.Add(message.MessageId)) return false;
        seenOrder.Enqueue(message.MessageId);
        // The 257th id pushes out the oldest, which would count as new if it came again.
        if (seenOrder.Count > MostRemembered) seen.Remove(seenOrder.Dequeue());
        var now = App.Clock.UtcMs;
        // An expired message has been acknowledged and remembered by now, but enters neither the
        // inbox nor the counters.
        if (now >= message.ExpiresAtUnixMs) return false;
        MessageCount++;
        Inbox.Enqueue(message);
        if (Inbox.Count > MostInInbox) Inbox.Dequeue();
        (LastMessageId, LastMessageSender, LastMessageTask) = (message.MessageId, message.SenderHobrinId, message.TaskId);
        // Server and client clocks may differ: a message stamped 200 ms ahead counts as 0, and
        // none adds more than five minutes to the mean.
        latencyTotal += Math.Clamp(now - message.ServerUnixMs, 0, LongestLatencyMs);
        LastAction = "Message from " + DisplayName(message.SenderHobrinId);
        return true;
    }

    /// Who takes no part gets an empty state, without a revision of its own.
    void Apply(CalibrationTaskStateObservation state)
    {
        // An empty state is ranked by the progress seen so far. With progress at 12 and the last
        // state at 10, an empty state of revision 0 counts as 12: it is taken, and a late state of
        // revision 11 is then dropped.
        var revision = state.TaskId.Length > 0 ? state.ServerRevision : Math.Max(state.ServerRevision, Progress.ServerRevision);
        if (revision < taskStateRevision) return;
        (TaskState, taskStateRevision) = (state, revision);
        if (!IsActive(state)) PrivateDiagnostic = null;
    }

    static bool IsActive(CalibrationTaskStateObservation state) => state.Status is CalibrationStatus.AwaitingDiagnostic or CalibrationStatus.AwaitingAuthorization;

    /// <summary>
    /// Counters and the `Last…` texts survive. The revision has to return to 0, or the low
    /// revisions of a next match would be refused as old.
    /// </summary>
    void Forget()
    {
        PrivateDiagnostic = null;
        Inbox.Clear();
        seen.Clear();
        seenOrder.Clear();
        taskStateRevision = 0;
        (Peers, TaskState, Progress) = (new(), new(), new());
    }
}
