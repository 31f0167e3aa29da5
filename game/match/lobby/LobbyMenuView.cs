/*
 * Holds the lobby state that others write and the events through which the player's wishes leave.
 * Each update builds the widgets if they are missing, then shows either the menu or the connection
 * bar and brings the visible one up to date. A disabled view takes its widgets down, and the next
 * update builds them again.
 */
using Pelmora.Engine;
using Pelmora.Shell;

namespace Pelmora.Match;

/// What the lobby shows and what the player asks for. The controller writes the state; the screen draws it every frame.
public sealed partial class LobbyMenuView : Component
{
    public string PlayerName = "Player";
    public string NewRoomName = "New expedition";
    public string GameMode = MatchSession.Social;
    public string DirectRoomCode = "";
    public string Status = FetchingRooms;
    public string ConnectedRoom = "";
    public bool ResumeAvailable, ResumeBusy;
    public long ResumeCredentialSeconds;
    public bool Busy;
    public bool Visible = true;
    public LobbyInfo[] Rooms = [];

    internal const string FetchingRooms = "Fetching rooms…";

    MatchSession? session;
    bool tutorialOffered;

    public event Action? RefreshRequested, CreateRequested, DisconnectRequested, FreshRoundRequested, ResumeRequested;
    public event Action<string>? JoinRequested;

    public void Leave() => DisconnectRequested?.Invoke();
    public void RequestFreshRound() => FreshRoundRequested?.Invoke();

    protected override void OnWake() => session = SceneObject.Get<MatchSession>();

    protected override void OnUpdate()
    {
        if (!Built && !Build()) return;
        // With the menu hidden, a missing session still counts as playing; a broadcast observer
        // gets no bar and no tutorial.
        var playing = !Visible && session is not { IsBroadcastObserver: true };
        PelmoraUI.Show(root, Visible);
        PelmoraUI.Show(connection, playing);
        if (Visible) FollowMenu();
        if (!playing) return;
        FollowMatch();
        if (tutorialOffered || PelmoraUI.TutorialSeen) return;
        // Not reset on disable, so one view offers it at most once.
        tutorialOffered = true;
        PelmoraUI.Tutorial();
    }

    protected override void OnDisable() => TakeDown();
}
