using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules.Station;
using Pelmora.Net;

namespace Pelmora.Match;

// What the owner knows: who can be written to, what was written to him, and how the calibration stands.
partial class NetworkCooperation
{
    const int LongestDelivery = 8192, MostMessages = 64, MostSeen = 256;
    const long LongestLatency = 300_000;

    readonly HashSet<string> seen = new(StringComparer.Ordinal);
    readonly Queue<string> seenOrder = [];
    double latencyTotal;
    readonly Dictionary<string, string> names = [];
    ulong taskStateRevision;

    public CommunicationPeersObservation Peers { get; private set; } = new();
    public CalibrationTaskStateObservation TaskState { get; private set; } = new();
    public CalibrationProgressObservation Progress { get; private set; } = new();

    /// The newest messages, the oldest of them first.
    public Queue<MessageReceivedEvent> Inbox { get; } = [];

    /// The coordinator's secret, for as long as its task runs.
    public DiagnosticResultEvent? PrivateDiagnostic { get; private set; }

    /// How the last thing went, in a few words.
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

    public bool TaskActive => CooperativeAuthority.Runs(TaskState.Status);

    /// Also of those who are no peers any more: what they have said is still read.
    public string DisplayName(string hobrin) => names.GetValueOrDefault(hobrin, hobrin);

    void Forget()
    {
        PrivateDiagnostic = null;
        Inbox.Clear();
        names.Clear();
        seen.Clear();
        seenOrder.Clear();
        taskStateRevision = 0;
        (Peers, TaskState, Progress) = (new(), new(), new());
    }

    void ReceivePermittedRpc(ulong sender, ref NetReader arguments)
    {
        if (!Owned || !arguments.Byte(out var kind) || !arguments.MaybeBytes(out var bytes, LongestDelivery) || bytes is null) return;
        if (deliveries.Read(kind, bytes) is { } message && MessageKinds.MatchOf(message) == Match?.MatchId) Take(message);
    }

    void Take(IMessage message)
    {
        switch (message)
        {
            case CommunicationPeersObservation peers:
                Peers = peers;
                foreach (var peer in peers.Peers) names[peer.HobrinId] = peer.DisplayName;
                return;
            case CalibrationTaskStateObservation state: Apply(state); return;
            case CalibrationProgressObservation progress:
                if (progress.ServerRevision >= Progress.ServerRevision) Progress = progress;
                return;
            case CalibrationTaskChangedEvent changed: Apply(changed.State); break;
            case MessageReceivedEvent received:
                if (!IsNew(received)) return;
                break;
            case MessageDeliveryResultEvent result: Note(result); break;
            case DiagnosticResultEvent diagnostic: Note(diagnostic); break;
            case CalibrationResultEvent result: LastAction = $"{result.Action} · {result.ReasonCode}"; break;
            case CalibrationAssignmentEvent assignment: LastAction = $"Assigned {assignment.Role}"; break;
        }
        PermittedEvent?.Invoke(message);
    }

    /// Whoever stands outside the task gets an empty state; it is as new as the progress that came before it.
    void Apply(CalibrationTaskStateObservation state)
    {
        var revision = state.TaskId.Length > 0 ? state.ServerRevision : Math.Max(state.ServerRevision, Progress.ServerRevision);
        if (revision < taskStateRevision) return;
        (TaskState, taskStateRevision) = (state, revision);
        if (!TaskActive) PrivateDiagnostic = null;
    }

    /// Every copy is acknowledged, or the server would send it again; shown is only the first, and none that came too late.
    bool IsNew(MessageReceivedEvent received)
    {
        if (received.RecipientHobrinId != Self) return false;
        acknowledge.Send(acknowledge.Begin().MaybeText(received.MessageId).MaybeText(received.MatchId));
        if (!seen.Add(received.MessageId)) return false;
        seenOrder.Enqueue(received.MessageId);
        if (seenOrder.Count > MostSeen) seen.Remove(seenOrder.Dequeue());
        var now = App.MatchTime;
        if (now >= received.ExpiresAtUnixMs) return false;

        MessageCount++;
        Inbox.Enqueue(received);
        if (Inbox.Count > MostMessages) Inbox.Dequeue();
        (LastMessageId, LastMessageSender, LastMessageTask) = (received.MessageId, received.SenderHobrinId, received.TaskId);
        latencyTotal += Math.Clamp(now - received.ServerUnixMs, 0, LongestLatency);
        LastAction = "Message from " + DisplayName(received.SenderHobrinId);
        return true;
    }

    void Note(MessageDeliveryResultEvent result)
    {
        if (result.Stage == MessageDeliveryStage.ServerAccepted) ServerAcceptedCount++;
        else if (result.Stage == MessageDeliveryStage.ClientReceived) ClientReceivedCount++;
        else if (result.Stage == MessageDeliveryStage.Rejected) RejectedCount++;
        LastAction = $"{result.ReasonCode} · {result.Stage}";
    }

    void Note(DiagnosticResultEvent diagnostic)
    {
        DiagnosticCount++;
        if (diagnostic.Accepted && diagnostic.TaskId == TaskState.TaskId && diagnostic.ServerRevision >= taskStateRevision
            && TaskActive && App.MatchTime < diagnostic.ExpiresAtUnixMs) PrivateDiagnostic = diagnostic;
        LastAction = diagnostic.Accepted ? "Private diagnostic authorization received" : diagnostic.ReasonCode;
    }
}
