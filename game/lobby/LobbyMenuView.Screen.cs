/*
 * Builds and drives the lobby screen shown before a match and the small connection bar shown
 * during one. OnUpdate builds both trees once the screen and HUD layers exist, then copies the
 * public state of the component into the widgets through ShowLobby or ShowBar. Buttons and fields
 * go the other way: they write that state or raise its request events, and a later frame shows the
 * result. KeepFocus runs on both sides of ShowLobby, because disabling controls and rebuilding the
 * room list can take the keyboard away. OnDisable drops both trees, and the next update builds
 * them anew.
 */
using System.Numerics;
using System.Text;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.Net;

namespace Pelmora.Game;

// The screen before a match, and the small bar during one. Both follow the state above in every frame.
public sealed partial class LobbyMenuView
{
    internal const int CodeLength = 6;

    static readonly Color mast = new Color32(6, 42, 36);

    MatchSession? session;
    Sprite? observatory;
    Element? root, connection;
    Element? focused;
    Element recovery = null!;
    ScrollView roomList = null!;
    Label status = null!, connected = null!;
    TextField name = null!, roomName = null!, roomCode = null!;
    Button create = null!, join = null!, refresh = null!, resume = null!;
    DropDown mode = null!;
    (LobbyInfo[]? Rooms, bool Busy, bool ResumeBusy) listed;
    (string Room, string Player) named;
    string roomSignature = "";
    bool tutorialOffered, kept;
    Task? unpacking;

    protected override void OnWake()
    {
        session = SceneObject.Get<MatchSession>();
        observatory = App.Resources.Load<Sprite>("UI/Observatory");
        KeepPicture();
    }

    /// The picture is large: while the window opens it can be unpacked, and in a match nobody needs it.
    void KeepPicture()
    {
        // Does nothing while the picture already matches Visible, is missing, or has no window to
        // appear in. A running unpack also blocks it, so Dispose does not meet a texture that is
        // still being read; kept stays unchanged then, and OnUpdate tries again next frame.
        if (kept == Visible || observatory is null || !App.HasWindow || unpacking is { IsCompleted: false }) return;
        kept = Visible;
        if (kept) unpacking = Task.Run(() => observatory?.Texture.Image);
        else observatory.Texture.Dispose();
    }

    protected override void OnUpdate()
    {
        if (root is null)
        {
            // Both layers must be there before either tree is built. BuildLobby sets root, so
            // building it alone would end the retries and leave the bar out.
            if (PelmoraUI.ScreenLayer is not { } screens || PelmoraUI.HudLayer is not { } hud) return;
            BuildLobby(screens);
            BuildBar(hud);
        }
        var watching = session is { IsBroadcastObserver: true };
        // And binds tighter than or: with Visible and Over set the graphics are calm even while
        // Busy is true; otherwise both busy flags must be off.
        App.Graphics.Calm = Visible && (Over || !Busy && !ResumeBusy);
        KeepPicture();
        PelmoraUI.Show(root, Visible);
        PelmoraUI.Show(connection, !Visible && !watching);
        if (Visible)
        {
            KeepFocus();
            ShowLobby();
            KeepFocus();
        }
        else if (!watching) ShowBar();
    }

    /// What a request switches off, or a new list replaces, gets the keyboard back afterwards.
    void KeepFocus()
    {
        // Focus outside root clears the memory, so the lobby does not pull the keyboard back from
        // there. With no focus at all, the remembered control gets it once it is attached and
        // enabled; until then it stays remembered for later frames.
        if (root?.Tree?.Focused is { } now) focused = root.Contains(now) ? now : null;
        else if (focused is { Attached: true, EnabledInTree: true }) focused.Focus();
    }

    protected override void OnDisable()
    {
        root?.Remove();
        connection?.Remove();
        root = connection = focused = null;
        App.Graphics.Calm = false;
    }

    void BuildLobby(Element screens)
    {
        root = PelmoraUI.Element("lobby-backdrop", screens);
        // Ornaments can wait until the first frame is out.
        root.After(1, () => root.Paint = StarChart.Paint);
        var shell = PelmoraUI.Element("lobby-shell", root);
        BuildMast(PelmoraUI.Element("observatory-mast", shell));

        var page = new ScrollView();
        shell.Add(page);
        var columns = PelmoraUI.Element("lobby-columns", page);
        BuildExpeditions(PelmoraUI.Element("lobby-column", columns));
        BuildManifest(PelmoraUI.Element("lobby-column", columns));
        status = PelmoraUI.Text(Status, "muted", shell);
    }

    /// The strip at the top: a picture that comes out of the dark to the right of the name.
    void BuildMast(Element strip)
    {
        var print = PelmoraUI.Element("observatory-print", strip);
        print.Picking = false;
        print.Style.BackgroundImage = observatory;
        print.Animate(PelmoraUI.ReducedMotion ? 1 : 500, share => print.Style.Opacity = share);
        var edge = PelmoraUI.Element("observatory-print-edge", print);
        edge.Picking = false;
        edge.Paint = static painter =>
            painter.Quad(new(0, 0, painter.Width, painter.Height), mast, mast.WithAlpha(0), mast.WithAlpha(0), mast);

        var caption = PelmoraUI.Element("observatory-caption", strip);
        PelmoraUI.Text("Pelmora", "observatory-title", caption);
        PelmoraUI.Text("Social deduction aboard an orbital observatory.", "observatory-subtitle", caption);
    }

    void BuildExpeditions(Element column)
    {
        var head = PelmoraUI.Element("row spaced", column);
        PelmoraUI.Text("Expeditions", "heading grow", head);
        refresh = PelmoraUI.Button("Refresh", Refresh, "quiet", head);

        recovery = PelmoraUI.Element("participant", column);
        PelmoraUI.Text("Connection interrupted", "body", recovery);
        PelmoraUI.Text("Try reconnecting promptly. The server checks the grace period and your original identity.", "muted", recovery);
        resume = PelmoraUI.Button("Reconnect", Resume, "primary", recovery);

        // A new list has no cards, so both memories of the last drawing are reset below; left
        // alone they could match the current rooms, and ShowLobby would leave the list empty.
        roomList = new("room-list");
        column.Add(roomList);
        (listed, roomSignature) = (default, "");
        column.Add(roomCode = new("Room code", DirectRoomCode, CodeLength) { SelectsAll = true, TrimsPasted = true });
        // Typed or pasted text is trimmed, put in capitals and passed letter by letter through
        // Keyboard.Latin. ShowLobby writes the result back into the field, so the field shows what
        // Join will send.
        roomCode.Changed += text => DirectRoomCode = string.Concat(text.Trim().ToUpperInvariant().Select(Keyboard.Latin));
        roomCode.On<KeyDownEvent>(key =>
        {
            // Enter obeys the same rule as the button: with join disabled the key is not stopped
            // here and no request goes out.
            if (key.Key is not (Key.Enter or Key.KeypadEnter) || !join.Enabled) return;
            key.Stop();
            Join(DirectRoomCode);
        });
        join = PelmoraUI.Button("Join by code", () => Join(DirectRoomCode), "", column);
    }

    void BuildManifest(Element column)
    {
        PelmoraUI.Text("Crew manifest", "heading", column);
        name = PelmoraUI.Field("Player name", PlayerName, text => PlayerName = text, 24, column);
        roomName = PelmoraUI.Field("Room name", NewRoomName, text => NewRoomName = text, 48, column);
        mode = new DropDown("Mode", [.. Rules.GameMode.All.Select(each => each.Title)], ModeText);
        mode.Classes.Add("vertical-field");
        // The list shows titles but GameMode holds the name, so titles must differ from each
        // other: First takes the first match.
        mode.Changed += text => GameMode = Rules.GameMode.All.First(each => each.Title == text).Name;
        column.Add(mode);
        create = PelmoraUI.Button("Create room", Create, "primary", column);

        var row = PelmoraUI.Element("row", column);
        PelmoraUI.Button("How to play", PelmoraUI.Tutorial, "quiet grow gap", row);
        PelmoraUI.Button("Settings", PelmoraUI.Settings, "quiet grow", row);
    }

    void BuildBar(Element hud)
    {
        connection = PelmoraUI.Element("connection-bar", hud);
        connected = PelmoraUI.Text("", "eyebrow", connection);
        // The label starts blank, and the default pair holds nulls, so ShowBar writes the text on
        // its first run.
        named = default;
        var tools = PelmoraUI.Element("connection-tools", connection);
        PelmoraUI.Button("Help", PelmoraUI.Tutorial, "quiet", tools);
        PelmoraUI.Button("Menu", OpenMenu, "quiet", tools);
    }

    public void OpenMenu()
    {
        if (PelmoraUI.OpenModal("Expedition menu") is not { } card) return;
        PelmoraUI.Text($"Room {ConnectedRoom} · {NameAboard}", "body", card);
        PelmoraUI.Button("Settings", PelmoraUI.Settings, "", card);
        PelmoraUI.Button("How to play", PelmoraUI.Tutorial, "", card);
        PelmoraUI.Button("Leave room", () =>
        {
            PelmoraUI.CloseModal();
            Leave();
        }, "danger", card);
    }

    /// <summary>
    /// A name that Find does not know is shown as the sandbox title; GameMode itself keeps its
    /// value until the player picks another entry.
    /// </summary>
    string ModeText => (Rules.GameMode.Find(GameMode) ?? Rules.GameMode.Sandbox).Title;

    void ShowLobby()
    {
        status.Text = Status;
        status.Classes.Set("failed", Status == Failure);
        name.SetSilently(PlayerName);
        roomName.SetSilently(NewRoomName);
        roomCode.SetSilently(DirectRoomCode);
        mode.SetSilently(ModeText);

        var free = !Busy && !ResumeBusy;
        root!.Classes.Set("working", !free);
        refresh.Enabled = !Busy;
        create.Enabled = name.Enabled = roomName.Enabled = roomCode.Enabled = mode.Enabled = free;
        join.Enabled = free && DirectRoomCode.Length == CodeLength;

        var interrupted = ResumeAvailable || ResumeBusy;
        root.Classes.Set("interrupted", interrupted);
        PelmoraUI.Show(recovery, interrupted);
        resume.Enabled = free && ResumeAvailable;
        if (interrupted) resume.Text = ResumeBusy ? "Reconnecting…" : $"Try reconnect · credential {ResumeCredentialSeconds}s";

        // Arrays compare by reference, so a changed list must arrive as a new array to be noticed.
        // Only then is the signature built, which spares the cards when a refresh brought the same
        // rooms.
        if (listed == (Rooms, Busy, ResumeBusy)) return;
        listed = (Rooms, Busy, ResumeBusy);
        if (Signature() is var signature && signature == roomSignature) return;
        roomSignature = signature;
        ListRooms(free);
    }

    /// Whoever comes back keeps the name that he had, whatever the field says by now.
    string NameAboard => SceneObject.Get<Network>()?.LocalPlayerObject?.SceneObject.Get<NetworkCharacter>() is { PlayerName.Length: > 0 } own ? own.PlayerName : PlayerName;

    void ShowBar()
    {
        if (named != (ConnectedRoom, NameAboard))
        {
            named = (ConnectedRoom, NameAboard);
            connected.Text = $"ROOM {ConnectedRoom}  ·  {named.Player}";
        }
        // It explains the social match. Who lets an agent play reads it when he takes the character himself.
        if (tutorialOffered || PelmoraUI.TutorialWasSeen || session is { IsSocial: false } || App.Scenes.First<HobrinControlController>() is { Mode: HobrinControlMode.Runtime }) return;
        // Set before the call, so this view offers the tutorial once. Until then the conditions
        // are tested again in each frame that shows the bar, and a missing session does not hold
        // it back.
        tutorialOffered = true;
        PelmoraUI.Tutorial();
    }

    /// What of the rooms is to be seen.
    string Signature()
    {
        // The busy flags are part of it because ListRooms sets the Join buttons by them. An idle
        // lobby with one room ABC123, Ready, two players, named Dawn gives
        // False|False|ABC123Ready2Dawn.
        var text = new StringBuilder().Append(Busy).Append('|').Append(ResumeBusy);
        foreach (var room in Rooms) text.Append('|').Append(room.roomCode).Append(room.status).Append(room.currentPlayers).Append(room.displayName);
        return text.ToString();
    }

    void ListRooms(bool free)
    {
        // Whoever stands on a room's button with the keyboard stays there.
        var chosen = roomList.Contains(focused) ? focused!.Name : "";
        roomList.Clear();
        if (Rooms.Length == 0) PelmoraUI.Text("No open expeditions.", "muted", roomList);
        foreach (var room in Rooms)
        {
            var card = PelmoraUI.Element("room-card row", roomList);
            var text = PelmoraUI.Element("grow", card);
            PelmoraUI.Text(room.displayName, "room-name", text);
            var kind = (Rules.GameMode.Find(room.gameMode) ?? Rules.GameMode.Sandbox).Kind;
            PelmoraUI.Text($"{room.roomCode} · {kind} · {room.currentPlayers}/{room.maxPlayers} · {room.status}", "muted", text);
            var enter = PelmoraUI.Button("Join", () => Join(room.roomCode), "", card);
            enter.Name = room.roomCode;
            // The or belongs to the pattern, so free is required for Running just as for Ready.
            enter.Enabled = free && room.status is "Ready" or "Running";
            // Only the memory is changed here; the KeepFocus after ShowLobby gives the new button
            // the keyboard if it is enabled.
            if (chosen.Length > 0 && room.roomCode == chosen) focused = enter;
        }
    }
}
