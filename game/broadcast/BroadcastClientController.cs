using System.Diagnostics.CodeAnalysis;
using System.Text;
using Hobrin;
using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Game;

/// Makes this program a spectator of one social match: it brings him in, and keeps a bridge of its own to an agent that may direct the camera.
public sealed class BroadcastClientController : Component
{
    const double SessionSeconds = 10, LongestRetryWait = 10;
    const int LongestAdmission = 4096, LongestHost = 253, LowestPort = 1024, MostRetries = 4;

    MatchSession? match;
    BroadcastSession? session;
    HobrinBridgeClient? bridge;
    BroadcastGameAdapter? adapter;
    BridgeEndpoint? endpoint;
    double retryAt;
    int retries;
    bool entered;

    /// An admission by hand, instead of asking the lobby. Its fields are the keys of the JSON text.
    public sealed record ObserverAdmission
    {
        public string lobbyId = "", roomCode = "", host = "", joinTicket = "", expiresAt = "", gameMode = "", broadcastSessionId = "", observerId = "";
        public int port;
        public ulong connectionGeneration;

        public override string ToString() => "ObserverAdmission [private]";
    }

    public static void Bootstrap(App app) => app.AfterFirstScene += () =>
    {
        if (app.Scenes.First<LobbyMenuView>() is not null && app.Arguments.Has("--broadcast-observer"))
            app.Scenes.Lasting.Create("HOBRIN Broadcast Observer").Add<BroadcastClientController>();
    };

    /// Makes the way to the agent runtime, anew for each attempt.
    public Func<IHobrinTransport> Transport { get; set; } = static () => new GrpcHobrinTransport();

    public static bool ValidRoomCode(string? code) => code is { Length: 6 } && code.All(static letter => letter is >= 'A' and <= 'Z' or >= '0' and <= '9');

    protected override void OnStart() => StartRoutine(Watch());

    protected override void OnUpdate()
    {
        if (session?.ExpectedScope is null || endpoint is null || match is not { IsConnected: true }) return;
        if (bridge is null)
        {
            adapter = new(session, App.Facts.Version);
            bridge = new(adapter, () => Transport(), new() { ObservationRateHz = 10 });
            bridge.GameFailed += App.Log.Exception;
            _ = bridge.StartAsync(endpoint);
        }
        var now = App.Clock.RealTime;
        bridge.Pump(now);
        if (bridge.State != HobrinConnectionState.Error || !bridge.CanRetry || retries == MostRetries || now < retryAt) return;
        retryAt = now + Math.Min(LongestRetryWait, 1 << retries++);
        bridge.Abort();
        _ = bridge.StartAsync(endpoint);
    }

    protected override void OnDestroy()
    {
        if (match is not null) match.Disconnected -= Return;
        bridge?.Abort();
        bridge?.Dispose();
        adapter?.Dispose();
    }

    IEnumerator<IWait> Watch()
    {
        Say("Connecting…");
        House.Expect(App, House.Social);
        yield return StartRoutine(Enter());
        if (!entered) Say("This match can't be watched. You can close this window.", over: true);
    }

    /// The lobby's own words are for players, who can come back.
    void Return(string reason) =>
        Say((match?.SceneObject.Get<Network>()?.DisconnectReason is { Length: > 0 } told ? told : "The connection was lost.") + " You can close this window.", over: true);

    /// This program only watches, so the lobby offers nothing but news.
    void Say(string news, bool over = false)
    {
        if (App.Scenes.First<LobbyMenuView>() is { } lobby) (lobby.Busy, lobby.Status, lobby.Over) = (true, news, over);
    }

    IEnumerator<IWait> Enter()
    {
        var deadline = App.Clock.RealTime + SessionSeconds;
        while ((match = App.Scenes.First<MatchSession>()) is null && App.Clock.RealTime < deadline) yield return Wait.Frame;
        if (match is null || match.SceneObject.Get<Network>() is not { } network) yield break;

        var code = App.Arguments.Value("--auto-room");
        var (ticket, text) = (App.Environment.Take("HOBRIN_OBSERVER_TICKET"), App.Environment.Take("HOBRIN_OBSERVER_ADMISSION"));
        ObserverAdmission? admission = null;
        if (!string.IsNullOrEmpty(text))
        {
            if (!TryRead(text, code, out admission))
            {
                Refuse();
                yield break;
            }
            (code, ticket) = (admission.roomCode, admission.joinTicket);
        }
        if (ObserverTicketCodec.ReadUnverified(ticket) is not { } claims || Endpoint() is not { } runtime)
        {
            Refuse();
            yield break;
        }
        endpoint = runtime;
        if (!ValidRoomCode(code)) yield break;

        LobbyInfo? room = null;
        if (admission is null) yield return StartRoutine(new LobbyApiClient(match.ClientSettings).Get(code!, info => room = info, static _ => { }));
        else if (Belongs(admission, claims))
            room = new() { lobbyId = admission.lobbyId, roomCode = admission.roomCode, publicHost = admission.host, gamePort = admission.port, gameMode = admission.gameMode };
        var settings = match.ClientSettings;
        if (room?.gameMode != MatchSession.Social
            || !ObserverTicketCodec.ClaimsMatch(claims, room.lobbyId, settings.gameVersion, settings.protocolVersion, App.Clock.UtcMs / 1000)) yield break;

        session = BroadcastSession.Ensure(network);
        match.Disconnected += Return;
        match.ConnectObserver(new()
        {
            lobbyId = room.lobbyId, roomCode = room.roomCode, gameMode = room.gameMode, host = room.publicHost, port = room.gamePort, joinTicket = ticket!,
        }, claims);
        if (session.SceneObject.Get<BroadcastViewPresenter>() is null) session.SceneObject.Add<BroadcastViewPresenter>();
        entered = true;
    }

    /// An admission for another room than the one asked for is refused.
    static bool TryRead(string text, string? room, [NotNullWhen(true)] out ObserverAdmission? admission)
    {
        admission = null;
        return Encoding.UTF8.GetByteCount(text) <= LongestAdmission && Json.TryRead<ObserverAdmission>(text, out admission) && (room is null || room == admission.roomCode);
    }

    static bool Belongs(ObserverAdmission admission, ObserverTicketClaims claims) =>
        admission.broadcastSessionId == claims.broadcastSessionId && admission.observerId == claims.observerId
        && admission.connectionGeneration == claims.connectionGeneration && admission.lobbyId == claims.lobbyId
        && admission.port is >= LowestPort and <= ushort.MaxValue && !string.IsNullOrWhiteSpace(admission.host) && admission.host.Length <= LongestHost;

    BridgeEndpoint? Endpoint()
    {
        try { return HobrinControlController.RuntimeOf(App); }
        catch (Exception error) when (error is ArgumentException or FormatException) { return null; }
    }

    void Refuse() => App.Log.Warning("HOBRIN_BROADCAST admission_or_local_bridge_unavailable");
}
