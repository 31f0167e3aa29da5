/*
 * Builds the connection bar and the expedition menu that its Menu button opens. BuildConnection
 * runs with each build of the screen, FollowMatch rewrites the label when the room or player name
 * changes, and Leave passes the wish to go on to the event's listeners.
 */
using Pelmora.Engine.Ui;
using Pelmora.Shell;

namespace Pelmora.Match;

// The small bar during a match, and the menu behind it.
public partial class LobbyMenuView
{
    Element? connection;
    Label connected = null!;
    (string Room, string Name) connectedShown;

    void BuildConnection()
    {
        connection = PelmoraUI.Element("connection-bar", PelmoraUI.HudLayer);
        connected = PelmoraUI.Text("", "eyebrow", connection);
        // The default pair holds nulls, so the first FollowMatch after a build fills the blank
        // label.
        connectedShown = default;
        var tools = PelmoraUI.Element("connection-tools", connection);
        PelmoraUI.Button("Help", PelmoraUI.Tutorial, "quiet", tools);
        PelmoraUI.Button("Menu", OpenMenu, "quiet", tools);
    }

    void FollowMatch()
    {
        if (connectedShown == (ConnectedRoom, PlayerName)) return;
        connectedShown = (ConnectedRoom, PlayerName);
        connected.Text = $"ROOM {ConnectedRoom}  ·  {PlayerName}";
    }

    void OpenMenu()
    {
        if (PelmoraUI.OpenModal("Expedition menu") is not { } card) return;
        PelmoraUI.Text($"Room {ConnectedRoom} · {PlayerName}", "body", card);
        PelmoraUI.Button("Settings", PelmoraUI.Settings, "", card);
        PelmoraUI.Button("How to play", PelmoraUI.Tutorial, "", card);
        PelmoraUI.Button("Leave room", () =>
        {
            PelmoraUI.CloseModal();
            Leave();
        }, "danger", card);
    }
}
