using Pelmora.Engine;

namespace Pelmora.Game;

/// What the lobby shows and what the player asks for. The controller writes the state; the screen draws it every frame.
public sealed partial class LobbyMenuView : Component
{
    public string PlayerName = "Player";
    public string NewRoomName = "New expedition";

    /// Of a room to create.
    public string GameMode = MatchSession.Social;

    public string DirectRoomCode = "";
    public string Status = FetchingRooms;

    /// The last status that said what went wrong.
    public string Failure = "";
    public string ConnectedRoom = "";
    public bool ResumeAvailable, ResumeBusy;
    public long ResumeCredentialSeconds;
    public bool Busy;

    /// What it says stays: no answer is awaited any more.
    public bool Over;
    public bool Visible = true;
    public LobbyInfo[] Rooms = [];

    internal const string FetchingRooms = "Fetching rooms…";

    public event Action? RefreshRequested, CreateRequested, DisconnectRequested, FreshRoundRequested, ResumeRequested;
    public event Action<string>? JoinRequested;

    public void Leave() => DisconnectRequested?.Invoke();
    public void RequestFreshRound() => FreshRoundRequested?.Invoke();

    void Refresh() => RefreshRequested?.Invoke();
    void Create() => CreateRequested?.Invoke();
    void Join(string roomCode) => JoinRequested?.Invoke(roomCode);
    void Resume() => ResumeRequested?.Invoke();
}
