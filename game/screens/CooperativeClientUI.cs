/*
 * Shows the sandbox player a status plate, a toolbar, a sheet for terminals and a chat sheet, and
 * opens and closes them by button or key. OnUpdate drives it all: it builds the elements once the
 * UI layers exist, refreshes them from the owner's state, and hears the keys last. The flags
 * choosing, opened and chatOpen say what is open; the toggles go through CloseAll first, so that
 * one thing replaces another. OnDisable takes down what Build has set up, and a later OnUpdate
 * builds it anew.
 */
using System.Numerics;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// What the player of a sandbox match sees of the calibration, what is within reach, and the station's chat.
public sealed partial class CooperativeClientUI : Component
{
    const float FigureHeight = 1.1f;

    NetworkCooperation owner = null!;
    IncidentClientUI investigation = null!;
    NetworkCharacter character = null!;
    CapsuleCollider capsule = null!;
    readonly List<SandboxTerminal> terminals = [];
    Element? hud;
    Element toolbar = null!, sheet = null!, chatSheet = null!;
    Label status = null!, hint = null!;
    TimeLeft left = null!;
    Button interact = null!, messages = null!;
    CommunicationPanel chat = null!;
    /// <summary>
    /// byKey asks for the focus to move into the open sheet; OnUpdate grants it once and clears it.
    /// wasHuman holds the last frame's value, to notice when the human hands over.
    /// </summary>
    bool choosing, chatOpen, wasHuman, byKey;
    (CalibrationProgressObservation, CalibrationTaskStateObservation, CommunicationPeersObservation, string, long, bool) statusSeen;
    /// <summary>
    /// The task status that Announce last heard of. Build sets it to the current one, so a state
    /// that was already there is not announced.
    /// </summary>
    CalibrationStatus announced;
    int shownUnread;

    public string Self => character.AuthoritativeHobrinId;

    /// Where the calibration's plate ends, from above.
    public float PlateEnd => hud?.WorldRect.EndY ?? 0;

    public Vector2 Position => capsule.Bounds.Center;
    public static string Correlation() => Ids.New();

    public bool Near(SandboxTerminal terminal) => terminal.Reaches(Position);
    public bool NearSignal() => SignalConsole.Current is { } console && console.Reaches(Position);

    protected override void OnWake()
    {
        owner = SceneObject.Get<NetworkCooperation>()!;
        investigation = SceneObject.Get<IncidentClientUI>()!;
        character = SceneObject.Get<NetworkCharacter>()!;
        capsule = SceneObject.Get<CapsuleCollider>()!;
    }

    protected override void OnUpdate()
    {
        if (!owner.InSandbox)
        {
            // Before Build has run there are no parts to hide.
            if (hud is not null) foreach (var part in Parts) PelmoraUI.Show(part, false);
            return;
        }
        if (hud is null) Build();
        // Still null while a UI layer is missing; the next frame tries again.
        if (hud is null) return;
        if (terminals.Count == 0) FindTerminals();
        // Walking out of reach closes the terminal's sheet.
        if (opened is not null && !Near(opened)) opened = null;
        // Only in the frame of the change, so a half-typed code does not outlast the human's turn.
        if (!owner.Human && wasHuman)
        {
            CloseAll();
            code = "";
        }
        wasHuman = owner.Human;

        PelmoraUI.Show(hud, true);
        PelmoraUI.KeepInSight(character.PresentationPosition, FigureHeight);
        PelmoraUI.Show(toolbar, owner.Human);
        PelmoraUI.Show(sheet, owner.Human && (choosing || opened is not null));
        PelmoraUI.Show(chatSheet, chatOpen);
        ShowStatus();
        left.Show(owner.TaskActive ? owner.TaskState.ExpiresAtUnixMs : 0);
        chat.Tick(chatOpen, owner.Human, owner.Human);
        if (choosing) ShowChooser();
        else if (opened is not null) ShowTerminal(opened);
        // Whoever opens a sheet by key goes on by key.
        if (byKey) hud.Tree?.MoveFocus(chatOpen ? chat.Composer : content, back: false);
        // Keys are heard below, after this, so a sheet opened by key is shown and filled in the
        // next frame before the focus moves into it.
        byKey = false;
        if (owner.Human && !PelmoraUI.InputCaptured && App.Focused && App.Input.Keyboard is { } keyboard) HearKeys(keyboard);
    }

    protected override void OnDisable()
    {
        // Without a hud nothing was subscribed either.
        if (hud is null) return;
        PelmoraUI.EscapeRequested -= CloseAll;
        owner.PermittedEvent -= Hear;
        chat.Dispose();
        foreach (var part in Parts) part.Remove();
        // This is what makes OnUpdate build again.
        hud = null;
    }

    /// Opens the chat with a private message that only needs to be sent.
    public void PrepareMessage(string recipientHobrin, string text, bool privateContent, string taskScope)
    {
        if (hud is null) Build();
        if (hud is null) return;
        // Must come before chatOpen is set, as it clears that flag too.
        CloseAll();
        chatOpen = true;
        PelmoraUI.Show(chatSheet, true);
        chat.Prepare(recipientHobrin, text, privateContent, taskScope);
    }

    /// Whoever got a private message that quotes this has it on the screen.
    public bool HasArrived(string quoted) => hud is not null && chat.HasArrived(quoted);

    /// <summary>
    /// Valid only while hud is set; Build makes all four together.
    /// </summary>
    Element[] Parts => [hud!, toolbar, sheet, chatSheet];

    void Build()
    {
        // Both layers are checked before anything is made, so a failed try leaves nothing half
        // built.
        if (PelmoraUI.HudLayer is not { } layer || PelmoraUI.ScreenLayer is not { } screens) return;
        hud = PelmoraUI.Panel("Station calibration", "hud", layer);
        left = new(hud);
        hint = PelmoraUI.Text("", "body", hud);
        status = PelmoraUI.Text("", "body muted", hud);
        toolbar = PelmoraUI.Element("hud-actions", layer);
        interact = PelmoraUI.Button("E · Interact", ToggleActions, "primary", toolbar);
        messages = PelmoraUI.Button("T · Messages", ToggleChat, "", toolbar);
        sheet = PelmoraUI.Panel("Station interaction", "action-sheet", screens);
        PelmoraUI.Button("Close", () => (opened, choosing) = (null, false), "quiet", sheet);
        // The new view is empty. That is why shown is reset below: Refill would otherwise skip a
        // state it had already drawn and leave the sheet blank.
        sheet.Add(content = new());
        chatSheet = PelmoraUI.Panel("Station communications", "action-sheet", screens);
        chat = new(owner, chatSheet, socialMode: false);
        (shown, statusSeen, announced, shownUnread) = (default, default, owner.TaskState.Status, 0);
        PelmoraUI.EscapeRequested += CloseAll;
        owner.PermittedEvent += Hear;
    }

    /// The calibration's terminals first.
    void FindTerminals()
    {
        // The order also counts in ShowChooser, which lists the buttons by it and gives terminal i
        // the bit 2 << i: 2 for the first, 4 for the second, while 1 is the signal console.
        terminals.AddRange(App.Scenes.All<CooperativeTerminal2D>());
        terminals.AddRange(App.Scenes.All<IncidentTerminal2D>());
    }

    void ShowStatus()
    {
        // The incident terminal and the signal console have panels of their own, so they are asked
        // as well.
        var interacting = choosing || opened is not null || investigation.TerminalOpen || SignalConsolePanel.Current is { PanelOpen: true };
        // The brass button is the thing to do next.
        interact.Classes.Set("primary", !interacting && SomethingInReach());
        interact.Classes.Set("selected", interacting);
        messages.Classes.Set("selected", chatOpen);
        if (chat.Unread != shownUnread) messages.Text = (shownUnread = chat.Unread) > 0 ? $"T · Messages ({shownUnread})" : "T · Messages";
        // The texts are written again only when something here changes. Whether there is a Secret
        // is included because it can run out by time alone.
        var now = (owner.Progress, owner.TaskState, owner.Peers, owner.LastAction, owner.MessageCount + owner.ClientReceivedCount, Secret is null);
        if (now == statusSeen) return;
        statusSeen = now;
        var part = IsCoordinator ? "Coordinator" : IsTechnician ? "Technician" : "Observer";
        // With no last action the line break at the end is trimmed away.
        status.Text = $"{owner.Progress.Status} · {part}\n{owner.LastAction}".TrimEnd();
        hint.Text = NextStep();
        // Compared before announced is overwritten, since Announce needs both the old and the new
        // status.
        if (owner.TaskState.Status != announced) Announce(announced, owner.TaskState.Status);
        announced = owner.TaskState.Status;
    }

    bool SomethingInReach()
    {
        foreach (var terminal in terminals)
            if (Near(terminal)) return true;
        return NearSignal();
    }

    /// <summary>
    /// With E and T in the same frame the chat wins, because ToggleChat closes the chooser again.
    /// Closing by key leaves byKey false, so no focus moves.
    /// </summary>
    void HearKeys(Keyboard keyboard)
    {
        if (keyboard.Pressed(Key.E))
        {
            ToggleActions();
            byKey = choosing;
        }
        if (keyboard.Pressed(Key.T))
        {
            ToggleChat();
            byKey = chatOpen;
        }
        if (keyboard.Pressed(Key.Escape) && !PelmoraUI.EscapeTaken) CloseAll();
    }

    public void ToggleActions()
    {
        // Read before CloseAll clears it. While a terminal's sheet is open choosing is false, so E
        // leads from there back to the chooser, and a second E closes it.
        var open = !choosing;
        CloseAll();
        choosing = open;
    }

    void ToggleChat()
    {
        var open = !chatOpen;
        CloseAll();
        chatOpen = open;
    }

    /// <summary>
    /// Also closes the panels that other components own. The typed code stays, so a sheet that is
    /// opened again for the same task still has it.
    /// </summary>
    void CloseAll()
    {
        (opened, choosing, chatOpen) = (null, false, false);
        investigation.CloseTerminal();
        SignalConsolePanel.Current?.CloseFromFocus();
    }
}
