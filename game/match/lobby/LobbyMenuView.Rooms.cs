/*
 * Shows the open rooms as cards with a Join button each. FollowRooms compares the current rooms
 * with the values noted in shownRooms and rebuilds the list when one differs, when the free flag
 * has changed or when nothing was noted yet. It notes the new buttons as it goes and moves the
 * remembered focus to the new button of the same room.
 */
using Pelmora.Engine.Ui;
using Pelmora.Shell;

namespace Pelmora.Match;

// The list of open rooms. It is built anew only when something in it has changed.
public partial class LobbyMenuView
{
    readonly record struct RoomShown(string Code, string Status, int Players, string Name, Button Join);

    /// None while the list has never been filled.
    List<RoomShown>? shownRooms;
    bool shownFree;

    void FollowRooms(bool free)
    {
        if (shownRooms is not null && shownFree == free && ShowsAll()) return;
        var before = shownRooms ?? [];
        (shownRooms, shownFree) = ([], free);
        // It is -1 when the keyboard is on no room button. A room that has gone leaves focused on
        // its detached button, which KeepFocus passes over.
        var kept = before.FindIndex(room => room.Join == focused);
        roomList.Clear();
        if (Rooms.Length == 0) PelmoraUI.Text("No open expeditions.", "muted", roomList);
        foreach (var room in Rooms)
        {
            var join = AddCard(room, free);
            shownRooms.Add(new(room.roomCode, room.status, room.currentPlayers, room.displayName, join));
            if (kept >= 0 && before[kept].Code == room.roomCode) focused = join;
        }
    }

    bool ShowsAll()
    {
        if (shownRooms!.Count != Rooms.Length) return false;
        for (var i = 0; i < Rooms.Length; i++)
        {
            var (room, shown) = (Rooms[i], shownRooms[i]);
            if (room.roomCode != shown.Code || room.status != shown.Status || room.currentPlayers != shown.Players || room.displayName != shown.Name) return false;
        }
        return true;
    }

    Button AddCard(LobbyInfo room, bool free)
    {
        var card = PelmoraUI.Element("room-card row", roomList);
        var text = PelmoraUI.Element("grow", card);
        PelmoraUI.Text(room.displayName, "room-name", text);
        var mode = room.gameMode == MatchSession.Social ? "Social" : "Sandbox";
        PelmoraUI.Text($"{room.roomCode} · {mode} · {room.currentPlayers}/{room.maxPlayers} · {room.status}", "muted", text);
        var join = PelmoraUI.Button("Join", () => JoinRequested?.Invoke(room.roomCode), "", card);
        // The or belongs to the pattern, so free is required for both states.
        join.Enabled = free && room.status is "Ready" or "Running";
        return join;
    }
}
