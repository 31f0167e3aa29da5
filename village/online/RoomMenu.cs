/*
 * Draws and serves the panel where a player names himself, opens a room, joins one by list or
 * code, and starts or leaves. HandleOnlineMenu takes a frame's input and hands it to UseOpenMenu,
 * which splits between the form and the room or pending connection; DrawOnlineMenu makes the same
 * split from the same session. Both take their rectangles from Layout, so what is drawn is what
 * can be hit. Letters from keyboard, clipboard and phone all pass through TypeLobbyCharacter,
 * which keeps the limits.
 */
using System.Globalization;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public enum LobbyField { None, Name, Room, Code }

/// The panel in which a player opens a room, joins a friend's or leaves.
public sealed class RoomMenu(QuarnVillage village, VillageOnline online)
{
    const int LongestName = 18, LongestRoom = 32, CodeLength = 6;

    /// <summary>
    /// The player's name lives in this application state and not in the menu, so it is still there
    /// when the scene is reloaded and a new menu is built.
    /// </summary>
    readonly CarryOver kept = village.App.State<CarryOver>();
    string newRoomName = "Вечер у кварна", joinCode = "";
    int lobbyCapacity = 8, lobbyPage;
    /// <summary>
    /// Both hold last frame's answer, so that HandleOnlineMenu can act on the change alone: the
    /// round starting, or the list coming into view.
    /// </summary>
    bool begun, choosing;
    /// <summary>
    /// The subscription to typed letters. EditLobbyField disposes it before it takes another, or
    /// each letter would arrive twice.
    /// </summary>
    IDisposable? lobbyKeyboard;

    public LobbyField writingField { get; private set; }
    public bool OnlineMenuOpen { get; private set; }

    HudKit Kit => village.Hud.Kit;
    string Name => kept.lobbyName.Trim();

    LobbyLayout Layout(float w, float h) => LobbyLayout.LobbyPage(w, h, Kit.MobileTouchActive);
    PhoneKeyboard Phone => village.Hud.Writing;

    /// <summary>
    /// NetGuest already demands a received state, so a guest who is still waiting for the village
    /// can't start. UseOpenMenu and DrawRoom both ask here, which keeps the button's look and its
    /// effect alike.
    /// </summary>
    bool MayStart(QuarnNetSession s) =>
        online.NetGuest && s.IsClientReady && s.Peers.Count > 1 && s.LocalPeer == s.OwnerPeer && !village.Watch.WatchRunning;

    static bool MayEnter(QuarnLobbyInfo room) => room.ready && !room.started && room.players < room.capacity;

    public void Show() => OnlineMenuOpen = true;

    public void Close()
    {
        EditLobbyField(LobbyField.None);
        OnlineMenuOpen = false;
    }

    /// <summary>
    /// Unlike Close, this also notes the frame of closing in the HUD. It serves closings that come
    /// from this frame's input or from the start of the round.
    /// </summary>
    public void CloseOnlineMenu()
    {
        Close();
        village.Hud.hudClosedOn = village.Clock.Frame;
    }

    /// One frame; true when the input was for the menu.
    public bool HandleOnlineMenu(QuarnNetSession? s, VillageHud hud, Keyboard? k, Mouse? m, float w, float h)
    {
        // The authority has no menu, and without a session there is nothing to choose.
        if (s is null || s.IsAuthority) return false;
        // Whoever still waits here is out in the village when the watch begins.
        if (OnlineMenuOpen && s.RoundStarted && !begun) CloseOnlineMenu();
        // Kept even while the menu is shut. A player can therefore reopen it during a running
        // round without being thrown out again on the next frame.
        begun = s.RoundStarted;
        // Whenever the list appears anew it is asked for: rooms come and go.
        var chooses = OnlineMenuOpen && s.RoomCode.Length == 0 && !s.Busy;
        // Asked once as the list comes into view, not in each frame that shows it.
        if (chooses && !choosing) s.RefreshRooms();
        choosing = chooses;
        if (OnlineMenuOpen && Phone.PollPhoneKeyboard(council: false, out var ended, out var text))
        {
            // Polled ahead of the clicks and keys: while the phone's keyboard is at work the frame
            // belongs to it, and only its end hands over a text.
            if (ended) ApplyPhoneLobbyText(text);
            return true;
        }
        var click = m is { Pressed: true };
        // Binds as waiting, or else neither council nor open bench. It limits the click on the
        // tab; the key toggles the menu without it.
        var mayOpen = online.WaitingForOnlineWorld || !village.Council.CouncilActive && !village.Benches.CraftOpen;
        if (k?.Pressed(Keys.Rooms) == true || !OnlineMenuOpen && click && hud.Points(LobbyTab()) && mayOpen)
        {
            if (OnlineMenuOpen) CloseOnlineMenu();
            else Open(hud);
            return true;
        }
        if (!OnlineMenuOpen) return false;
        UseOpenMenu(s, hud, k, click, Layout(w, h));
        return true;
    }

    void UseOpenMenu(QuarnNetSession s, VillageHud hud, Keyboard? k, bool click, LobbyLayout layout)
    {
        if (k?.Pressed(Key.Escape) == true || Hit(layout.Close))
        {
            CloseOnlineMenu();
            return;
        }
        // Keys are handled before the click, so a paste still lands in the old field when the same
        // frame's click moves to another one.
        if (k is not null && writingField != LobbyField.None) EditKeys(k);
        if (s.RoomCode.Length == 0 && !s.Busy)
        {
            if (click) ChooseRoom(s, layout, Hit);
            return;
        }
        // In a room or while connecting the form is not shown, so a field left open has to be
        // ended here, along with its keyboard.
        if (writingField != LobbyField.None) EditLobbyField(LobbyField.None);
        if (s.RoomCode.Length > 0 && Hit(layout.Invite)) village.App.Input.Clipboard = s.RoomCode;
        if (s.RoomCode.Length > 0 && Hit(layout.Start) && MayStart(s))
        {
            online.NetSendCommand(NetStart, []);
            CloseOnlineMenu();
        }
        // The same rectangle serves two buttons: leaving the room, and cancelling a connection
        // that has no room code yet.
        if (Hit(layout.Leave))
        {
            s.LeaveRoom();
            lobbyPage = 0;
        }

        bool Hit(Rect area) => click && hud.Points(area);
    }

    void Open(VillageHud hud)
    {
        village.Council.CloseCouncilDraft();
        hud.hudHelp = false;
        OnlineMenuOpen = true;
    }

    void ChooseRoom(QuarnNetSession s, LobbyLayout layout, Func<Rect, bool> hit)
    {
        // Runs on a click only. A click beside the three fields therefore gives None and ends the
        // writing.
        EditLobbyField(hit(layout.Name) ? LobbyField.Name : hit(layout.Room) ? LobbyField.Room : hit(layout.Code) ? LobbyField.Code : LobbyField.None);
        // Counts up and wraps within 2 to 8: 7 becomes 8, and 8 becomes 2.
        if (hit(layout.Seats)) lobbyCapacity = lobbyCapacity >= 8 ? 2 : lobbyCapacity + 1;
        if (hit(layout.Create) && Name.Length > 0 && newRoomName.Trim().Length > 0) s.CreateRoom(newRoomName.Trim(), Name, lobbyCapacity);
        if (hit(layout.Join) && Name.Length > 0 && joinCode.Length == CodeLength) s.JoinRoom(joinCode, Name);
        if (hit(layout.Refresh)) s.AskAnew();
        var (each, rooms) = (layout.Count, s.Rooms);
        // The list may have shrunk since the page was turned. With 8 rows, page 2 begins at index
        // 16, so 16 rooms or fewer lead back to page 0.
        if (each * lobbyPage >= rooms.Count) lobbyPage = 0;
        for (var i = 0; i < each && i + each * lobbyPage < rooms.Count; i++)
            if (hit(layout.RoomAt(i)) && MayEnter(rooms[i + each * lobbyPage]) && Name.Length > 0) s.JoinRoom(rooms[i + each * lobbyPage].code, Name);
        // The divisor is the number of pages, rounded up: 17 rooms at 8 rows give (17 + 7) / 8 =
        // 3, so page 2 is followed by 0.
        if (rooms.Count > each && hit(layout.Next)) lobbyPage = (lobbyPage + 1) % ((rooms.Count + each - 1) / each);
    }

    void EditKeys(Keyboard k)
    {
        // With Control or Command held, A empties the field at once, as there is no selection. V
        // adds at most 64 characters of the clipboard, each checked like a typed one; what doesn't
        // fit is dropped.
        if ((k.Modifiers & (Modifiers.Control | Modifiers.Command)) != 0)
        {
            if (k.Pressed(Key.A)) Value(writingField) = "";
            if (!k.Pressed(Key.V)) return;
            foreach (var letter in village.App.Input.Clipboard.Take(64)) TypeLobbyCharacter(letter);
        }
        else if (k.Pressed(Key.Backspace) && Value(writingField) is { Length: > 0 } text) Value(writingField) = text[..^1];
        else if (k.Pressed(Key.Enter) || k.Pressed(Key.KeypadEnter)) EditLobbyField(LobbyField.None);
    }

    /// <summary>
    /// The one place where writingField changes. It first takes down the letter subscription and
    /// the phone's keyboard, then sets up the new field, so at most one source writes at a time.
    /// None only takes down.
    /// </summary>
    public void EditLobbyField(LobbyField field)
    {
        lobbyKeyboard?.Dispose();
        lobbyKeyboard = null;
        Phone.ClosePhoneKeyboard(council: false);
        writingField = field;
        if (field == LobbyField.None) return;
        var (prompt, limit) = field switch { LobbyField.Name => ("Имя путника", LongestName), LobbyField.Room => ("Название комнаты", LongestRoom), _ => ("Код комнаты", CodeLength) };
        // Letters from the ordinary keyboard are subscribed to only when no phone keyboard opened;
        // otherwise the text comes back through HandleOnlineMenu.
        if (!Phone.OpenPhoneKeyboard(Value(field), prompt, limit, code: field == LobbyField.Code)) lobbyKeyboard = village.App.Input.Keyboard?.Type(TypeLobbyCharacter);
    }

    /// What the phone's keyboard has written goes the same way as typed letters; without a text the field stays as it was.
    void ApplyPhoneLobbyText(string? text)
    {
        // Emptied first, because the phone hands back the whole text and not just what was added.
        // An empty text thus clears the field, while null leaves it.
        if (text is not null) Value(writingField) = "";
        foreach (var letter in text ?? "") TypeLobbyCharacter(letter);
        EditLobbyField(LobbyField.None);
    }

    public void TypeLobbyCharacter(char letter)
    {
        // Control characters such as a pasted line break are dropped here, for every source of
        // letters.
        if (writingField == LobbyField.None || char.IsControl(letter)) return;
        ref var value = ref Value(writingField);
        if (writingField == LobbyField.Code)
        {
            // The letter is raised to upper case and mapped by Latin before the test, so the range
            // check sees the final character. 0 and 1 are refused, and a full code takes nothing
            // more.
            letter = Keyboard.Latin(char.ToUpperInvariant(letter));
            if (value.Length < CodeLength && letter is >= 'A' and <= 'Z' or >= '2' and <= '9') value += letter;
        }
        else if (value.Length < (writingField == LobbyField.Name ? LongestName : LongestRoom) && Kit.Knows(letter)) value += letter;
    }

    /// <summary>
    /// Returns a reference, so callers can assign through it to the field behind. Whatever is
    /// neither Name nor Room gives the join code, None included.
    /// </summary>
    public ref string Value(LobbyField field)
    {
        if (field == LobbyField.Name) return ref kept.lobbyName;
        if (field == LobbyField.Room) return ref newRoomName;
        return ref joinCode;
    }

    public void DrawOnlineMenu(QuarnNetSession? s, VillageHud hud, float w, float h)
    {
        if (s is null) return;
        var layout = Layout(w, h);
        var p = layout.p;
        Kit.HudPanel(p);
        Kit.HudText(p.X + 13, p.Y + 9, "Комнаты дозора", HudGold);
        LobbyButton(layout.Close, "×", true);
        if (s.RoomCode.Length > 0) DrawRoom(s, p, layout);
        else if (s.Busy) LobbyButton(layout.Leave, "Отменить подключение", true);
        else DrawForm(s, hud, layout);
        if (s.Status.Length > 0) Kit.HudText(p.X + 12, p.Y + p.Height - 22, Kit.FitInk(s.Status, p.Width - 24), HudMuted);
    }

    void DrawRoom(QuarnNetSession s, Rect p, LobbyLayout layout)
    {
        Kit.HudText(p.X + 13, p.Y + 35, "Код для друзей", HudMuted);
        LobbyButton(layout.Invite, s.RoomCode + "   ·   Копировать", true);
        for (var i = 0; i < s.Peers.Count; i++)
        {
            var name = Kit.FitInk(s.GetName(s.Peers[i]), p.Width / 2 - 22);
            // Two columns of four: the sixth peer (i = 5) stands in the right column on row 1, 20
            // below the first. The local player is set apart by colour.
            Kit.HudText(i < 4 ? p.X + 16 : p.X + p.Width / 2 + 4, p.Y + (layout.Touch ? 101 : 84) + 20 * (i % 4), name, s.Peers[i] == s.LocalPeer ? HudJade : HudPaper);
        }
        // The first reason that applies is shown, so the order matters: a guest who is not the
        // owner reads about the owner even when he is alone. Whether the button is active is
        // MayStart's decision.
        var start = village.Watch.WatchRunning ? "Дозор идёт"
            : s.LocalPeer != s.OwnerPeer ? "Дозор созывает хозяин"
            : s.Peers.Count < 2 ? "Ждём второго путника"
            : "Начать дозор";
        LobbyButton(layout.Start, start, MayStart(s));
        LobbyButton(layout.Leave, "Покинуть комнату", true);
    }

    void DrawForm(QuarnNetSession s, VillageHud hud, LobbyLayout layout)
    {
        foreach (var (field, caption, area) in new[] { (LobbyField.Name, "Имя", layout.Name), (LobbyField.Room, "Комната", layout.Room), (LobbyField.Code, "Код", layout.Code) })
        {
            var label = layout.Label(field);
            Kit.HudText(label.X, label.Y, caption, HudMuted);
            LobbyEntry(area, field);
        }
        LobbyButton(layout.Seats, (layout.Touch ? "Мест: " : "") + lobbyCapacity.ToString(CultureInfo.InvariantCulture), true);
        if (hud.Points(layout.Seats)) hud.Hover("Мест в комнате", "Щелчок меняет вместимость · от 2 до 8");
        LobbyButton(layout.Create, "Создать", Name.Length > 0 && newRoomName.Trim().Length > 0);
        LobbyButton(layout.Join, "Войти", joinCode.Length == CodeLength && Name.Length > 0);
        Kit.HudText(layout.Header.X, layout.Header.Y + 3, "Открытые комнаты", HudGold);
        LobbyButton(layout.Refresh, "Обновить", true);
        if (s.Rooms.Count == 0) Kit.HudText(layout.Header.X, layout.EmptyLine, s.NoRooms, HudMuted);
        var each = layout.Count;
        // A page beyond the end is drawn as the first one. Drawing leaves lobbyPage alone;
        // ChooseRoom puts it right on the next click.
        var first = each * lobbyPage < s.Rooms.Count ? each * lobbyPage : 0;
        for (var i = 0; i < each && first + i < s.Rooms.Count; i++) DrawListed(hud, s.Rooms[first + i], layout.RoomAt(i));
        if (s.Rooms.Count > each) LobbyButton(layout.Next, "Дальше", true);
    }

    void DrawListed(VillageHud hud, QuarnLobbyInfo room, Rect row)
    {
        // The reasons are tested in order, so a started room that is also full is called started.
        if (hud.Points(row)) hud.Hover(room.name, room.started ? "Дозор уже идёт" : room.players >= room.capacity ? "В деревне нет мест" : room.ready ? "Войти" : "Деревня ещё просыпается");
        var line = Line(row);
        Kit.HudFill(row, HudSocket);
        Kit.HudText(row.X + 5, line, Kit.FitInk(room.name, row.Width - 107), HudPaper);
        Kit.HudText(row.X + row.Width - 100, line, room.code, HudMuted);
        Kit.HudText(row.X + row.Width - 38, line, string.Create(CultureInfo.InvariantCulture, $"{room.players}/{room.capacity}"), room.started ? HudMuted : HudJade);
    }

    /// <summary>
    /// Only paints. The active flag changes the colours, while the click is checked separately
    /// where input is handled.
    /// </summary>
    public void LobbyButton(Rect r, string words, bool active)
    {
        Kit.HudFill(r, active ? HudLeather : HudSocket);
        Kit.HudCenter(r.X + r.Width / 2, Line(r), Kit.FitInk(words, r.Width - 4), active ? HudPaper : HudMuted);
    }

    void LobbyEntry(Rect r, LobbyField field)
    {
        var (edited, text) = (field == writingField, Value(field));
        Kit.HudFill(r, HudSocket);
        Kit.Bar(r.X + 1, r.Y + r.Height - 2, r.Width - 2, 1, edited ? HudGold : HudRim);
        // Whoever types wants to see the end.
        while (text.Length > 0 && Kit.HudMeasure(text) > r.Width - 14) text = text[1..];
        Kit.HudText(r.X + 4, Line(r), text, HudPaper);
        // The caret blinks on unscaled time, half a second on and half off: at 0.3 s (int)0.6 is 0
        // and it shows, at 0.7 s (int)1.4 is 1 and it doesn't. It follows the shortened text.
        if (edited && (int)(2 * village.Clock.Unscaled) % 2 == 0) Kit.Bar(r.X + 5 + Kit.HudMeasure(text), r.Y + 4, 1, 12, HudGold);
    }

    float Line(Rect r) => LobbyLayout.Line(r, Kit.MobileTouchActive);

    /// <summary>
    /// Shared by the drawing and by the click test in HandleOnlineMenu, so the tab can move aside
    /// for a second traveller and still be hit.
    /// </summary>
    Rect LobbyTab() => new(village.Cast.secondTraveller is null ? 57 : 89, 8, 59, Kit.MobileTouchActive ? 35 : 22);

    public void DrawLobbyTab(VillageHud hud)
    {
        var tab = LobbyTab();
        Kit.HudPanel(tab);
        if (Kit.MobileTouchActive)
        {
            Kit.HudCenter(tab.Center.X, tab.Center.Y - 8, "Сеть", HudPaper);
            return;
        }
        Kit.HudText(tab.X + 4, tab.Y + 2, "Сеть", HudPaper);
        Kit.KeyCap(tab.X + tab.Width - 12, tab.Y + 4, Keys.Cap(Keys.Rooms));
    }
}
