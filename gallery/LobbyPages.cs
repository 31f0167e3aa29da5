/*
 * Makes the pages of the lobby by driving a client against a station whose web answers are fixed
 * here. Each page opens a LobbyStage with its rooms, runs its own step on it and then waits half a
 * second. The stage's constructor returns only when the view shows as many rooms as were given, so
 * a step can click and set things at once.
 */
using Pelmora.Engine;
using Pelmora.Engine.Ui;
using Pelmora.Game;
using Pelmora.Match;

namespace Pelmora;

/// Before a match.
static class LobbyPages
{
    /// <summary>
    /// Must stay above All: static fields are set in the order of the text, and All hands this
    /// array to its pages while it is being built.
    /// </summary>
    static readonly LobbyInfo[] rooms =
    [
        Room("K7Q2MD", "New expedition", "Ready", 3, 6), Room("B4XZ90", "Night watch", "Running", 5, 6),
        Room("M2HD7T", "Calibration evening with Maximiliana and friends", "Starting", 0, 8, MatchSession.Sandbox), Room("R2D7TT", "Ночная смена", "Ready", 1, 6),
    ];

    public static readonly Page[] All =
    [
        Lobby("lobby-empty", []),
        Lobby("lobby-rooms", rooms),
        Lobby("lobby-connecting", rooms, stage => Say(stage, () => (stage.View.Busy, stage.View.Status) = (true, "Connecting to K7Q2MD…"))),
        Lobby("lobby-failed", rooms, stage => { stage.View.DirectRoomCode = "ABCDEF"; stage.Wait(0.1); stage.Click("Join by code"); }),
        Lobby("lobby-interrupted", rooms, stage => Say(stage, () =>
            (stage.View.ResumeAvailable, stage.View.ResumeCredentialSeconds, stage.View.Status) = (true, 87, "The connection to the match was lost."))),
        Lobby("lobby-modes", rooms, stage => stage.App.Do(stage.Find<DropDown>("Mode")!.Open)),
        Lobby("lobby-settings", rooms, stage => stage.Click("Settings")),
        Lobby("lobby-how-to-play", rooms, stage => stage.Click("How to play")),
    ];

    static Page Lobby(string name, LobbyInfo[] rooms, Action<LobbyStage>? then = null) => new(name, look =>
    {
        var stage = new LobbyStage(look, rooms);
        then?.Invoke(stage);
        stage.Wait(0.5);
        return stage;
    });

    /// What only lasts a moment stays, since nobody is there to end it.
    static void Say(LobbyStage stage, Action state) => stage.App.Do(() =>
    {
        // The controller is stopped before the state is set, in the same call, so that no update
        // of it comes in between.
        stage.App.Scenes.First<LobbyMenuController>()!.Enabled = false;
        state();
    });

    static LobbyInfo Room(string code, string name, string status, int players, int places, string mode = MatchSession.Social) =>
        new() { roomCode = code, displayName = name, status = status, currentPlayers = players, maxPlayers = places, gameMode = mode };
}

/// A program in the lobby, and a service that knows these rooms.
sealed class LobbyStage : Hands, IStage
{
    readonly Station station = new(start: false);

    public LobbyStage(Look look, LobbyInfo[] rooms)
    {
        // Only a GET of the list succeeds. Anything else gets a 404, and that is how lobby-failed
        // comes by its error when it joins with the code ABCDEF.
        station.Web.Answer = request => request is { Method: "GET", Path: "/api/v1/lobbies" } ? (200, Json.Write(new LobbyList { lobbies = rooms }))
            : (404, """{"error":{"code":"room_unknown","message":"There is no room ABCDEF."}}""");
        Player = station.Client(look);
        // For lobby-empty the count could match before any answer came, so the status must have
        // left Fetching as well.
        station.Until(() => View.Rooms.Length == rooms.Length && !View.Status.StartsWith("Fetching"));
        Wait(0.1);
    }

    public override Side Player { get; }
    public LobbyMenuView View => App.Scenes.First<LobbyMenuView>()!;

    public void Tick(double seconds) => station.Tick(1, seconds);

    /// <summary>
    /// Waiting for 0.5 seconds makes about 30 frames with a millisecond of sleep after each;
    /// without the sleep the frames could be used up before an answer arrives.
    /// </summary>
    public override void Wait(double seconds)
    {
        // Answers of the service come in real time.
        for (var left = seconds; left > 0; left -= 1 / 60.0, Thread.Sleep(1)) Tick(1 / 60.0);
    }

    public void Dispose() => station.Dispose();
}
