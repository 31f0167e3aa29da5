using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// What a player sees of the signal console: its panel, and the notice that somebody sent. It sits beside the console.
public sealed class SignalConsolePanel : Component
{
    readonly ThingName name = new(160);
    SignalConsole console = null!;
    Element? panel, notice;
    Label noticeTitle = null!, noticeBody = null!, actionStatus = null!;
    Button routine = null!, urgent = null!;
    bool opened, byKey;
    double localReadyAt;

    /// That of the console in use.
    public static SignalConsolePanel? Current => SignalConsole.Current?.SceneObject.Get<SignalConsolePanel>();

    public bool PanelOpen => opened;

    /// For whoever chooses among all things nearby.
    public void OpenFromFocus() => (opened, byKey) = (true, panel?.Tree is { ByKey: true });
    public void CloseFromFocus() => opened = false;

    static NetworkStationSignals? Owner => NetworkStationSignals.LocalOwner;

    bool NearHuman => Owner is { IsHumanOwner: true } owner && console.Reaches(owner.InteractionPosition);

    protected override void OnWake() => console = SceneObject.Get<SignalConsole>()!;

    protected override void OnUpdate()
    {
        if (!NearHuman) opened = false;
        else if (NetworkCooperation.LocalOwner is null && !PelmoraUI.InputCaptured && App.Focused && App.Input.Keyboard?.Pressed(Key.E) == true) opened = !opened;
    }

    protected override void OnLateUpdate()
    {
        if (Owner is not { InSandbox: true } owner)
        {
            PelmoraUI.Show(panel, false);
            PelmoraUI.Show(notice, false);
            name.Hide();
            return;
        }
        if (panel is null) BuildPanel();
        if (panel is null) return;
        name.Show("Signal Console", SceneObject);
        PelmoraUI.Show(panel, opened && NearHuman);
        routine.Enabled = urgent.Enabled = App.Clock.RealTime >= localReadyAt;
        if (byKey) panel.Tree?.MoveFocus(routine, back: false);
        byKey = false;
        actionStatus.Text = owner.InteractionStatus;
        var signal = console.Notice;
        PelmoraUI.Show(notice, signal is not null);
        if (signal is null || notice is null) return;
        PelmoraUI.PlaceNotice(notice);
        noticeTitle.Text = signal.SignalKind == StationSignalKind.UrgentRecall ? "Station · urgent recall" : "Station · routine notice";
        noticeBody.Text = signal.Message;
    }

    void BuildPanel()
    {
        if (PelmoraUI.ScreenLayer is not { } screens) return;
        panel = PelmoraUI.Panel("Signal Console · training", "action-sheet signal", screens);
        PelmoraUI.Button("Close", CloseFromFocus, "quiet", panel);
        PelmoraUI.Text("Broadcast to all connected station personnel. No emergency is simulated.", "body", panel);
        routine = PelmoraUI.Button("Routine notice", () => Send(StationSignalKind.RoutineNotice), "primary", panel);
        urgent = PelmoraUI.Button("Urgent recall", () => Send(StationSignalKind.UrgentRecall), "", panel);
        actionStatus = PelmoraUI.Text("", "muted", panel);
        notice = PelmoraUI.Panel("", "death notice", screens);
        notice.Picking = false;
        noticeTitle = PelmoraUI.Text("", "heading", notice);
        noticeBody = PelmoraUI.Text("", "body", notice);
    }

    void Send(StationSignalKind kind)
    {
        Owner?.Request(kind);
        localReadyAt = App.Clock.RealTime + StationSignalRules.PlayerCooldownSeconds;
    }

    protected override void OnDisable()
    {
        panel?.Remove();
        notice?.Remove();
        name.Remove();
        panel = notice = null;
    }
}
