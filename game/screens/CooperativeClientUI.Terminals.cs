using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules.Station;

namespace Pelmora.Game;

// The sheet of what is within reach, and the two terminals of the calibration.
partial class CooperativeClientUI
{
    const int LongestCode = 64;

    /// What the sheet was filled from; it is filled anew only when something of it changes.
    readonly record struct Seen(SandboxTerminal? Terminal, long Reach, CalibrationTaskStateObservation? Task, CalibrationStatus Status,
        DiagnosticResultEvent? Secret, IMessage? Peers, string Received, bool Sent = false);

    ScrollView content = null!;
    CooperativeTerminal2D? opened;
    string code = "", shownTask = "";
    Seen shown;

    /// Private words with a code or an id, by sender and task. The inbox forgets them where much is said.
    readonly Dictionary<(string Sender, string Task), MessageReceivedEvent> secrets = [];

    bool IsCoordinator => Self == owner.TaskState.CoordinatorHobrinId;
    bool IsTechnician => Self == owner.TaskState.TechnicianHobrinId;

    bool Running => CooperativeAuthority.Runs(owner.Progress.Status);

    /// The sender's code, as long as it counts.
    DiagnosticResultEvent? Secret => owner.PrivateDiagnostic is { } result && App.MatchTime < result.ExpiresAtUnixMs ? result : null;

    /// The technician's program has confirmed a message with the code.
    bool Sent => Secret is { } secret && chat.HasArrived(secret.AuthorizationCode);

    void ShowChooser()
    {
        long reach = NearSignal() ? 1 : 0;
        for (var i = 0; i < terminals.Count; i++)
            if (Near(terminals[i])) reach |= 2L << i;
        Refill(new(null, reach, null, default, null, null, ""), () =>
        {
            PelmoraUI.Text("Nearby interactions", "heading", content);
            foreach (var terminal in terminals.Where(Near)) PelmoraUI.Button(terminal.DisplayName, () => Open(terminal), "", content);
            if (NearSignal()) PelmoraUI.Button("Signal Console", () => Open(null), "", content);
            if (reach == 0) PelmoraUI.Text("Approach a station terminal to interact.", "muted", content);
        });
    }

    /// None is the signal console.
    void Open(SandboxTerminal? terminal)
    {
        choosing = false;
        byKey = content.Tree is { ByKey: true };
        opened = terminal as CooperativeTerminal2D;
        if (terminal is IncidentTerminal2D ofIncident) investigation.ShowTerminal(ofIncident);
        else if (terminal is null) SignalConsolePanel.Current?.OpenFromFocus();
    }

    void ShowTerminal(CooperativeTerminal2D terminal)
    {
        // The code of the last task would be a wrong one.
        if (owner.TaskState.TaskId != shownTask) (shownTask, code) = (owner.TaskState.TaskId, "");
        var received = ReceivedCode();
        Refill(new(terminal, 0, owner.TaskState, owner.Progress.Status, Secret, owner.Peers, received, Sent), () =>
        {
            PelmoraUI.Text(terminal.DisplayName, "heading", content);
            PelmoraUI.Text("State · " + (owner.TaskState.TaskId.Length > 0 ? owner.TaskState.Status : owner.Progress.Status), "body", content);
            if (terminal.Kind == CooperativeTerminalKind.Calibration) ShowCalibration(received);
            else ShowDiagnostic();
        });
    }

    void ShowCalibration(string received)
    {
        PelmoraUI.Text("The assigned Technician must receive the Coordinator's private authorization.", "body", content);
        Button? take = null, submit = null;
        var field = PelmoraUI.Field("Authorization", code, text =>
        {
            code = text;
            ShowStep();
        }, LongestCode, content);
        if (received.Length > 0) take = PelmoraUI.Button("Take it from the message", () => field.Value = Ids.In(received).ToString(), "", content);
        submit = PelmoraUI.Button("Submit authorization", () => owner.Submit(new SubmitCalibrationCommand
        {
            TaskId = owner.TaskState.TaskId, AuthorizationCode = code, CorrelationId = Correlation(), MatchId = owner.Peers.MatchId,
        }), "primary", content);
        ShowStep();

        // An empty code would count as a wrong one.
        void ShowStep()
        {
            take?.Classes.Set("primary", Running && code.Length == 0);
            if (submit is not null) submit.Enabled = Running && code.Length > 0;
        }
    }

    /// The brass button is the next step; only one calibration runs at a time.
    void ShowDiagnostic()
    {
        foreach (var peer in owner.Peers.Peers)
            if (peer.HobrinId != Self)
                PelmoraUI.Button("Start with " + peer.DisplayName, () => owner.Submit(new StartCalibrationCommand
                {
                    TechnicianHobrinId = peer.HobrinId, CorrelationId = Correlation(), MatchId = owner.Peers.MatchId,
                }), "", content).Enabled = !Running;
        if (!IsCoordinator) return;
        PelmoraUI.Button("Inspect private diagnostic", () => owner.Submit(new InspectDiagnosticCommand
        {
            TaskId = owner.TaskState.TaskId, CorrelationId = Correlation(), MatchId = owner.Peers.MatchId,
        }), Secret is null ? "primary" : "", content).Enabled = Running;
        if (Secret is not { } secret) return;
        PelmoraUI.Text("Your private authorization: " + secret.AuthorizationCode, "body", content);
        PelmoraUI.Button("Prepare private message", () => PrepareMessage(owner.TaskState.TechnicianHobrinId, secret.AuthorizationCode, true, owner.TaskState.TaskId), Sent ? "" : "primary", content);
    }

    /// Nobody types 32 signs from memory: what the coordinator has sent about this task.
    string ReceivedCode() => !IsTechnician ? "" : LastPrivateMessage(owner.TaskState.CoordinatorHobrinId, owner.TaskState.TaskId);

    /// The newest private message from somebody about a task that has a code or an id in it, or nothing.
    public string LastPrivateMessage(string sender, string task) =>
        secrets.TryGetValue((sender, task), out var message) && App.MatchTime < message.ExpiresAtUnixMs ? message.Text : "";

    void Refill(Seen now, Action fill)
    {
        if (now == shown) return;
        shown = now;
        var stood = content.Contains(content.Tree?.Focused);
        content.Refill(fill);
        // What he stood on is gone or switched off. A field would take the keys that he walks with.
        byKey |= stood && content.Tree is { ByKey: true, Focused: null } && opened is not { Kind: CooperativeTerminalKind.Calibration };
    }
}
