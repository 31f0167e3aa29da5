/*
 * Builds the menu shown before a match and keeps it in step with the public state of the
 * component. Build makes the whole widget tree, the connection bar included, and setting root is
 * what marks it as built. FollowMenu then copies state to widgets in each visible frame, while the
 * widgets' callbacks write state or raise request events. FollowMenu also guards the keyboard
 * focus around the steps that disable controls or replace room buttons. TakeDown forgets the tree,
 * so a later Build can start afresh.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;
using Pelmora.Shell;

namespace Pelmora.Match;

// The menu before a match.
public partial class LobbyMenuView
{
    const string SocialChoice = "Social Deduction · 4–6", SandboxChoice = "Sandbox / Investigation";
    const int CodeLength = 6, MostNameLetters = 24, MostRoomNameLetters = 48;

    static readonly Color teal = new Color32(6, 42, 36);

    Element? root;
    Element roomList = null!, recovery = null!;
    Label status = null!;
    TextField name = null!, roomName = null!, roomCode = null!;
    Button create = null!, join = null!, refresh = null!, resume = null!;
    DropDown mode = null!;
    (bool Busy, long Seconds) resumeShown;

    /// Where the keyboard is. A control that a request switches off gets it back afterwards.
    Element? focused;

    bool Built => root is not null;

    /// Says whether there is anything to build on.
    bool Build()
    {
        if (PelmoraUI.ScreenLayer is not { } screens) return false;
        root = PelmoraUI.Element("lobby-backdrop", screens);
        var shell = PelmoraUI.Element("lobby-shell", root);
        BuildMast(PelmoraUI.Element("observatory-mast", shell));
        var scroll = new ScrollView();
        shell.Add(scroll);
        var columns = PelmoraUI.Element("lobby-columns", scroll);
        BuildExpeditions(PelmoraUI.Element("lobby-column", columns));
        BuildManifest(PelmoraUI.Element("lobby-column", columns));
        // It hangs on the shell and not in the scroll view, so it stays in view while the columns
        // scroll.
        status = PelmoraUI.Text(Status, "muted", shell);
        BuildConnection();
        return true;
    }

    void BuildMast(Element mast)
    {
        var print = PelmoraUI.Element("observatory-print", mast);
        print.Picking = false;
        print.Style.BackgroundImage = App.Resources.Load<Sprite>("UI/Observatory");
        var edge = PelmoraUI.Element("observatory-print-edge", print);
        edge.Picking = false;
        edge.Paint = static painter => painter.Quad(new(0, 0, painter.Width, painter.Height), teal, teal with { Alpha = 0 }, teal with { Alpha = 0 }, teal);
        var caption = PelmoraUI.Element("observatory-caption", mast);
        PelmoraUI.Text("Pelmora", "observatory-title", caption);
        PelmoraUI.Text("Social deduction aboard an orbital observatory.", "observatory-subtitle", caption);
    }

    void BuildExpeditions(Element column)
    {
        var top = PelmoraUI.Element("row spaced", column);
        PelmoraUI.Text("Expeditions", "heading grow", top);
        refresh = PelmoraUI.Button("Refresh", () => RefreshRequested?.Invoke(), "quiet", top);

        recovery = PelmoraUI.Element("participant", column);
        PelmoraUI.Text("Connection interrupted", "body", recovery);
        PelmoraUI.Text("Try reconnecting promptly. The server checks the grace period and your original identity.", "muted", recovery);
        resume = PelmoraUI.Button("Reconnect", () => ResumeRequested?.Invoke(), "primary", recovery);

        var rooms = new ScrollView("room-list");
        column.Add(rooms);
        // Cards go into the content, so clearing roomList removes them and leaves the scroll view
        // itself in place.
        roomList = rooms.Content;
        // Typing abc123 stores ABC123, and FollowMenu puts the stored form back into the field.
        roomCode = PelmoraUI.Field("Room code", DirectRoomCode, text => DirectRoomCode = text.ToUpperInvariant(), CodeLength, column);
        join = PelmoraUI.Button("Join by code", () => JoinRequested?.Invoke(DirectRoomCode), "", column);
    }

    void BuildManifest(Element column)
    {
        PelmoraUI.Text("Crew manifest", "heading", column);
        name = PelmoraUI.Field("Player name", PlayerName, text => PlayerName = text, MostNameLetters, column);
        roomName = PelmoraUI.Field("Room name", NewRoomName, text => NewRoomName = text, MostRoomNameLetters, column);
        mode = new("Mode", [SocialChoice, SandboxChoice], ModeChoice);
        mode.Classes.Add("vertical-field");
        mode.Changed += choice => GameMode = choice == SocialChoice ? MatchSession.Social : MatchSession.Sandbox;
        column.Add(mode);
        create = PelmoraUI.Button("Create room", () => CreateRequested?.Invoke(), "primary", column);
        var more = PelmoraUI.Element("row", column);
        PelmoraUI.Button("How to play", PelmoraUI.Tutorial, "quiet grow gap", more);
        PelmoraUI.Button("Settings", PelmoraUI.Settings, "quiet grow", more);
    }

    /// <summary>
    /// Any mode other than social reads as the sandbox choice, the reverse of the mapping in
    /// BuildManifest.
    /// </summary>
    string ModeChoice => GameMode == MatchSession.Social ? SocialChoice : SandboxChoice;

    /// Brings the widgets in line with the state. What is as it should be costs nothing, and a caret stays where it is.
    void FollowMenu()
    {
        status.Text = Status;
        name.SetSilently(PlayerName);
        roomName.SetSilently(NewRoomName);
        roomCode.SetSilently(DirectRoomCode);
        mode.SetSilently(ModeChoice);
        FollowResume();

        var free = !Busy && !ResumeBusy;
        // Must come before the Enabled lines: it notes who has the keyboard while that control
        // still has it. The second call, after FollowRooms, hands it back.
        KeepFocus();
        resume.Enabled = free && ResumeAvailable;
        create.Enabled = name.Enabled = roomName.Enabled = roomCode.Enabled = mode.Enabled = free;
        join.Enabled = free && DirectRoomCode.Length == CodeLength;
        refresh.Enabled = !Busy;
        FollowRooms(free);
        KeepFocus();
    }

    void FollowResume()
    {
        PelmoraUI.Show(recovery, ResumeAvailable || ResumeBusy);
        // After a build the remembered pair is (false, 0), so the button keeps the text Reconnect
        // until either value differs. At 45 seconds and no running attempt it reads Try reconnect
        // · credential 45s.
        if (resumeShown == (ResumeBusy, ResumeCredentialSeconds)) return;
        resumeShown = (ResumeBusy, ResumeCredentialSeconds);
        resume.Text = ResumeBusy ? "Reconnecting…" : $"Try reconnect · credential {ResumeCredentialSeconds}s";
    }

    void KeepFocus()
    {
        if (root!.Tree is not { } tree) return;
        // Focus outside the menu clears the memory, so it is not pulled back from there. With no
        // focus anywhere, the remembered control gets it if it is attached and enabled, and
        // otherwise stays remembered.
        if (tree.Focused is { } now) focused = root.Contains(now) ? now : null;
        else if (focused is { EnabledInTree: true, Attached: true }) focused.Focus();
    }

    void TakeDown()
    {
        root?.Remove();
        connection?.Remove();
        root = connection = focused = null;
        // The noted rooms hold buttons of the removed tree; null makes FollowRooms fill the next
        // list even if the rooms are the same.
        shownRooms = null;
        resumeShown = default;
    }
}
