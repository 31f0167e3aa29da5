/*
 * Joins the room named by --auto-room, as a routine that the controller starts when it wakes. It
 * looks four times a second for a lobby that is not busy, fills in name and code and asks to join,
 * until a match is connected, the time or the attempts run out, or the controller shuts down.
 */
using Pelmora.Engine;

namespace Pelmora.Game;

// Joining a room without anybody at the keyboard.
partial class HobrinControlController
{
    const double JoinSeconds = 90;
    const int MostJoins = 8;

    IEnumerator<IWait> JoinByItself()
    {
        // The self-test connects by itself.
        if (App.Arguments.Value("--auto-room") is not { } code || App.Arguments.Has("--probe-role")) yield break;
        var deadline = App.Clock.RealTime + JoinSeconds;
        yield return Wait.Seconds(0.5);
        var (attempts, told) = (0, "");
        for (var next = 0.0; !shuttingDown && App.Clock.RealTime < deadline; )
        {
            if (App.Scenes.First<MatchSession>() is { IsConnected: true }) yield break;
            var (view, lobby) = (App.Scenes.First<LobbyMenuView>(), App.Scenes.First<LobbyMenuController>());
            // Without a window nobody reads the lobby.
            if (view is not null && view.Failure != told) App.Log.Warning(told = view.Failure);
            if (App.Clock.RealTime >= next && view is { Busy: false } && lobby is not null)
            {
                if (attempts == MostJoins) yield break;
                view.PlayerName = App.Arguments.Value("--player-name") ?? (Mode == HobrinControlMode.Runtime ? "Agent Pilot" : "Human Player");
                view.DirectRoomCode = code;
                // The pause doubles from 2.5 seconds to 5, 10 and 20 and stays there, so a slow
                // lobby is not asked again at once.
                next = App.Clock.RealTime + Math.Min(20, 2.5 * (1 << attempts++));
                lobby.JoinRoom(code);
            }
            yield return Wait.Seconds(0.25);
        }
    }
}
