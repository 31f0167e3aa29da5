using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// The own duty in a sandbox match, and the two terminals at which an incident is repaired and cleared up.
public sealed partial class IncidentClientUI : Component
{
    /// Beneath the calibration.
    const float Top = 220, Gap = 8;

    /// In a lower panel it moves up, and the code of the last answer makes way: a notice has said it in words.
    const float Roomy = 560;

    NetworkInvestigation owner = null!;
    NetworkCooperation talk = null!;
    CooperativeClientUI communications = null!;
    Element? hud;
    bool byKey;
    Element panel = null!;
    Label state = null!, action = null!, hint = null!;
    TimeLeft left = null!;
    readonly List<(CrewRole Role, Button Button)> duties = [];
    (OwnRoleObservation, DutyRosterObservation, CoolingStateObservation, bool, string, long) stateSeen;
    IncidentStatus announced;

    /// The keyboard belongs to a field.
    public static bool TextFieldFocused => PelmoraUI.InputCaptured;
    public bool TerminalOpen => opened is not null;

    static string Correlation() => CooperativeClientUI.Correlation();

    protected override void OnWake()
    {
        owner = SceneObject.Get<NetworkInvestigation>()!;
        talk = SceneObject.Get<NetworkCooperation>()!;
        communications = SceneObject.Get<CooperativeClientUI>()!;
    }

    public void ShowTerminal(IncidentTerminal2D terminal) => (opened, shown, byKey) = (terminal, default, hud?.Tree is { ByKey: true });

    public void CloseTerminal()
    {
        opened = null;
        if (hud is not null) PelmoraUI.Show(panel, false);
    }

    protected override void OnUpdate()
    {
        if (!owner.InSandbox)
        {
            if (hud is null) return;
            PelmoraUI.Show(hud, false);
            PelmoraUI.Show(panel, false);
            return;
        }
        if (hud is null) Build();
        if (hud is null) return;
        PelmoraUI.Show(hud, true);
        ShowState();
        left.Show(Active ? owner.Cooling.ExpiresAtUnixMs : 0);
        PlaceIn(hud.Parent!.WorldRect.Height);
        if (opened is not null && !communications.Near(opened)) opened = null;
        PelmoraUI.Show(panel, opened is not null && owner.Human);
        if (opened is null || !owner.Human) return;
        FillTerminal(opened);
        if (byKey) content.Tree?.MoveFocus(content, back: false);
        byKey = false;
    }

    protected override void OnDisable()
    {
        if (hud is null) return;
        owner.PermittedEvent -= Hear;
        hud.Remove();
        panel.Remove();
        hud = null;
    }

    void Build()
    {
        if (PelmoraUI.HudLayer is not { } layer || PelmoraUI.ScreenLayer is not { } screens) return;
        hud = PelmoraUI.Panel("Station duty", "hud legacy-duty", layer);
        left = new(hud);
        hint = PelmoraUI.Text("", "body", hud);
        state = PelmoraUI.Text("", "body muted", hud);
        action = PelmoraUI.Text("", "muted", hud);
        var row = PelmoraUI.Element("row wrap", hud);
        duties.Clear();
        foreach (var role in Enum.GetValues<CrewRole>().Where(static role => role != CrewRole.Unspecified))
            duties.Add((role, PelmoraUI.Button(role.ToString(), () => Submit(new SelectRoleCommand { Role = role, CorrelationId = Correlation(), MatchId = owner.Role.MatchId }), "grow", row)));
        panel = PelmoraUI.Panel("Investigation terminal", "action-sheet closes", screens);
        PelmoraUI.Button("Close terminal", CloseTerminal, "quiet", panel);
        panel.Add(content = new());
        owner.PermittedEvent += Hear;
        (shown, stateSeen, announced) = (default, default, owner.Cooling.IncidentStatus);
    }

    void PlaceIn(float height)
    {
        var roomy = height >= Roomy;
        hud!.Style.Top = Math.Max(communications.PlateEnd + Gap, roomy ? Top : 0);
        PelmoraUI.Show(action, roomy && owner.LastAction.Length > 0);
    }

    void ShowState()
    {
        foreach (var (role, button) in duties)
        {
            button.Enabled = owner is { Human: true, HasOwnState: true } && !owner.Role.SelectionLocked;
            button.Classes.Set("selected", role == owner.Role.Role);
        }
        var cooling = owner.Cooling;
        var now = (owner.Role, owner.Roster, cooling, owner.HasEvidence, owner.LastAction, talk.MessageCount + talk.ClientReceivedCount);
        if (now == stateSeen) return;
        stateSeen = now;
        state.Text = $"{owner.Role.Role} · {cooling.CoolingStatus} / {cooling.IncidentStatus}{(cooling.ReportValidated ? " · Report validated" : "")}";
        action.Text = owner.LastAction;
        hint.Text = NextStep();
        if (cooling.IncidentStatus != announced) Announce(announced, cooling.IncidentStatus);
        announced = cooling.IncidentStatus;
    }

    /// Whoever pressed a button reads what came of it, unless the screen shows it by itself.
    void Hear(IMessage message)
    {
        if (!owner.Human || message is IncidentStartedEvent or IncidentChangedEvent) return;
        var words = message is IncidentActionResultEvent { Accepted: true, Action: IncidentAction.MaintenanceOverride }
            ? "Circuit adjusted. The station has recorded it."
            : SandboxReasons.Feedback(owner.LastAction);
        if (words.Length > 0) PelmoraUI.Toast(words);
    }

    /// Nobody looks at a plate in the corner when the alarm goes, or when it is over.
    void Announce(IncidentStatus before, IncidentStatus now)
    {
        var (sound, words) = now switch
        {
            IncidentStatus.Active => (PelmoraAudio.Cue.Emergency, "Alarm in engineering!"),
            _ when before != IncidentStatus.Active => default,
            IncidentStatus.Resolved => (PelmoraAudio.Cue.TaskCompleted, "Well done!"),
            _ => (PelmoraAudio.Cue.GameOver, "The incident has ended."),
        };
        if (words is null) return;
        PelmoraAudio.PlayUI(sound);
        PelmoraUI.Toast(words);
    }

    void Submit(IMessage command) => owner.Submit(command);
}
