using Hobrin;
using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Game;

/// The logic of the lobby: keeps the room list fresh, creates and joins rooms, and tells the player what happens.
/// It speaks to the service through `LobbyApiClient`, to the match through `MatchSession`, to the player through the view's state.
public sealed class LobbyMenuController : Component
{
    const string StoredName = "Hobrin.PlayerName";
    const string Welcome = "Choose an expedition or create one. Move with WASD or arrow keys in the game.";
    const string PlaceGone = "Your place in this match can't be taken back any more.";
    const double CapacitySeconds = 75, CapacityRetrySeconds = 8, StartSeconds = 55, LeaveSeconds = 15;

    LobbyMenuView view = null!;
    MatchSession session = null!;
    Network network = null!;
    LobbyApiClient api = null!;
    bool refreshing, rematching, rehearsed;

    /// What the status says of a service that doesn't answer; the next list that comes takes it back.
    string? listFailure;
    int listsMissed;

    protected override void OnWake()
    {
        view = SceneObject.Get<LobbyMenuView>()!;
        session = SceneObject.Get<MatchSession>()!;
        network = SceneObject.Get<Network>()!;
        api = new(session.ClientSettings);
        view.PlayerName = App.Preferences.Has(StoredName) ? App.Preferences.Text(StoredName) : "Player";
        view.RefreshRequested += Refresh;
        view.CreateRequested += Create;
        view.JoinRequested += JoinRoom;
        view.DisconnectRequested += session.Disconnect;
        view.FreshRoundRequested += FreshRound;
        view.ResumeRequested += session.ResumeConnection;
        session.Connected += OnConnected;
        session.Disconnected += OnDisconnected;
    }

    protected override void OnStart() => StartRoutine(KeepRefreshing());

    protected override void OnUpdate()
    {
        if (view is { ResumeAvailable: true, Visible: true, Busy: false } && !session.HasPrivateResumeCredential) view.Failure = view.Status = PlaceGone;
        view.ResumeAvailable = session.CanResume;
        view.ResumeBusy = session.IsResuming;
        view.ResumeCredentialSeconds = Math.Max(0, (session.ResumeExpiresAtUnixMs - App.MatchTime + 999) / 1000);
    }

    protected override void OnDestroy()
    {
        view.RefreshRequested -= Refresh;
        view.CreateRequested -= Create;
        view.JoinRequested -= JoinRoom;
        view.DisconnectRequested -= session.Disconnect;
        view.FreshRoundRequested -= FreshRound;
        view.ResumeRequested -= session.ResumeConnection;
        session.Connected -= OnConnected;
        session.Disconnected -= OnDisconnected;
    }

    public void Refresh()
    {
        if (!refreshing) StartRoutine(FetchRooms(showStatus: true));
    }

    public void Create()
    {
        if (Free && ValidatePlayerName()) StartRoutine(CreateAndJoin(waitForCapacity: false));
    }

    public void JoinRoom(string roomCode)
    {
        if (!Free || !ValidatePlayerName()) return;
        if (roomCode.Trim().Length == LobbyMenuView.CodeLength) StartRoutine(Join(roomCode));
        else view.Failure = view.Status = "Enter a six-character room code.";
    }

    /// Out of a finished match and into a new one.
    public void FreshRound()
    {
        if (!rematching && !session.IsResuming && !session.IsReturningToLobby) StartRoutine(LeaveAndCreate());
    }

    public bool ValidatePlayerName()
    {
        view.PlayerName = view.PlayerName.Trim();
        if (!JoinTicketCodec.IsPlayerNameValid(view.PlayerName))
        {
            view.Failure = view.Status = "Use 2–24 letters, numbers, spaces, dots, underscores or hyphens for your name.";
            return false;
        }
        if (!App.Batch && !App.Arguments.Has("--auto-room"))
        {
            App.Preferences.Set(StoredName, view.PlayerName);
            App.Preferences.Save();
        }
        return true;
    }

    bool Free => !view.Busy && !rematching && !session.IsResuming && !session.IsReturningToLobby;

    void OnConnected()
    {
        view.Busy = false;
        view.Visible = false;
        view.ConnectedRoom = session.RoomCode;
        view.Rooms = [];
    }

    void OnDisconnected(string reason)
    {
        view.Busy = rematching;
        // Whoever has not got into a match reads why. Out of one, its menu has nothing to say here.
        if (view.Visible) view.Failure = reason;
        else PelmoraUI.CloseModal();
        view.Visible = true;
        view.Status = reason;
        if (!refreshing) StartRoutine(FetchRooms(showStatus: false));
    }

    void Fail(string? error)
    {
        view.Busy = false;
        listFailure = error == LobbyApiClient.Unavailable ? error : null;
        view.Failure = view.Status = string.IsNullOrEmpty(error) ? "The request failed. Please try again." : error;
    }

    IEnumerator<IWait> KeepRefreshing()
    {
        while (true)
        {
            if (view.Visible && !view.Busy && !refreshing) StartRoutine(FetchRooms(showStatus: false));
            yield return Wait.Seconds(session.ClientSettings.refreshInterval);
        }
    }

    IEnumerator<IWait> FetchRooms(bool showStatus)
    {
        refreshing = true;
        try
        {
            yield return StartRoutine(api.List(
                list =>
                {
                    view.Rooms = list.lobbies ?? [];
                    if (!view.Busy && (showStatus || view.Status == LobbyMenuView.FetchingRooms || view.Status == listFailure)) view.Status = Welcome;
                    listsMissed = 0;
                    if (!rehearsed && App.HasWindow) StartRoutine(Rehearse());
                },
                failure =>
                {
                    // The very first look can come before the service is up: no reason to frighten anybody.
                    var still = view.Status == LobbyMenuView.FetchingRooms && ++listsMissed > 1;
                    if ((showStatus || still) && !view.Busy) view.Failure = view.Status = listFailure = failure;
                }));
        }
        finally { refreshing = false; }
    }

    /// Makes ready what a click and a match need, once there is nothing left that a player waits for.
    IEnumerator<IWait> Rehearse()
    {
        rehearsed = true;
        Rehearsal.Begin();
        yield return Wait.Seconds(1);
        App.Audio.Open();
    }

    /// The first picture of a match is large; while the room answers it can be unpacked.
    void Expect(string mode)
    {
        if (!App.HasWindow) return;
        House.Expect(App, mode == MatchSession.Social ? House.Social : House.MainHall);
        CharacterPictures.Frames(App);
    }

    IEnumerator<IWait> Join(string code)
    {
        Expect(Array.Find(view.Rooms, room => room.roomCode == code)?.gameMode ?? view.GameMode);
        view.Busy = true;
        view.Status = $"Connecting to {code}…";
        JoinInfo? admission = null;
        var failure = "";
        yield return StartRoutine(api.Join(code, view.PlayerName, info => admission = info, text => failure = text));
        if (admission is null) Fail(failure);
        else Enter(admission);
    }

    /// From here on the session says how it goes on; only a refusal of its own leaves the player here.
    void Enter(JoinInfo admission)
    {
        try { session.Connect(admission); }
        catch (InvalidOperationException refusal) { Fail(refusal.Message); }
        catch (Exception error)
        {
            App.Log.Exception(error);
            Fail(null);
        }
    }

    IEnumerator<IWait> CreateAndJoin(bool waitForCapacity)
    {
        view.Busy = true;
        view.Status = "Creating room…";
        Expect(view.GameMode);
        var capacityDeadline = App.Clock.RealTime + CapacitySeconds;
        LobbyInfo? room;
        string failure, code;
        while (true)
        {
            (room, failure, code) = (null, "", "");
            yield return StartRoutine(api.Create(view.NewRoomName, info => room = info, text => failure = text, view.GameMode, failed => code = failed));
            if (room is not null || !waitForCapacity || code != "server_capacity_reached" || App.Clock.RealTime >= capacityDeadline) break;
            view.Status = "Waiting for a server slot for the next expedition…";
            yield return Wait.Seconds(CapacityRetrySeconds);
        }
        if (room is null) { Fail(failure); yield break; }

        view.DirectRoomCode = room.roomCode;
        var startDeadline = App.Clock.RealTime + StartSeconds;
        while (room.status == "Starting" && App.Clock.RealTime < startDeadline)
        {
            view.Status = $"Room {room.roomCode} is starting…";
            yield return Wait.Seconds(1);
            LobbyInfo? fresh = null;
            yield return StartRoutine(api.Get(room.roomCode, info => fresh = info, text => failure = text));
            if (fresh is null) { Fail(failure); yield break; }
            room = fresh;
        }
        if (room.status is "Ready" or "Running") yield return StartRoutine(Join(room.roomCode));
        else Fail("The game server did not become ready. Please try again.");
    }

    IEnumerator<IWait> LeaveAndCreate()
    {
        rematching = true;
        try
        {
            session.Disconnect();
            view.Status = "Leaving the completed expedition…";
            var deadline = App.Clock.RealTime + LeaveSeconds;
            while (Leaving() && App.Clock.RealTime < deadline) yield return Wait.Frame;
            if (Leaving())
            {
                Fail("Could not finish disconnecting. Return to rooms before creating the next expedition.");
                yield break;
            }
            view.Busy = false;
            view.GameMode = MatchSession.Social;
            view.NewRoomName = "Next expedition";
            yield return StartRoutine(CreateAndJoin(waitForCapacity: true));
        }
        finally
        {
            rematching = false;
            if (!network.IsListening) view.Busy = false;
        }

        bool Leaving() => session.IsReturningToLobby || network.IsListening;
    }
}
