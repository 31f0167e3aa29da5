/*
 * Takes a player or observer from a lobby admission into a match and back again. Connect starts
 * the network and WatchConnection, which gives up after a deadline; EnterMatch completes the way
 * in. A lost line, a missed deadline and a wanted Disconnect all end in ReturnToLobby, which
 * closes the network, unloads the match and raises Disconnected. connectionAttempt and
 * IsReturningToLobby keep these routines from acting twice or on an older connection.
 */
using System.Globalization;
using System.Text;
using Hobrin;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// The client's side: in with an admission from the lobby, back to the lobby whatever ends the match.
partial class MatchSession
{
    const double ClientConnectionDeadlineSeconds = 20;
    const double LeaveSeconds = 1;

    /// Each attempt has its number; a watch of an older one ends by itself.
    int connectionAttempt;

    public bool IsReturningToLobby { get; private set; }
    public bool IsConnected => network.IsConnectedClient;

    public event Action? Connected;

    /// This program is about to watch these views.
    public event Action<BroadcastScope>? Observing;

    /// Why the player is (still) in the lobby.
    public event Action<string>? Disconnected;

    /// Hands the admission to the network, or raises an error and leaves everything as it was.
    public void Connect(JoinInfo admission)
    {
        if (fault is not null) throw new InvalidOperationException(fault);
        if (IsBroadcastObserver && !admission.joinTicket.StartsWith(ObserverTicketCodec.WirePrefix, StringComparison.Ordinal))
            throw new InvalidOperationException("An observer cannot use player admission.");
        // Resume catches this type of exception and asks the player to retry shortly; other types
        // it logs as errors.
        if (network.IsListening || IsReturningToLobby)
            throw new InvalidOperationException("A network session is already active or closing.");
        // The port's range also makes the cast to ushort below lossless.
        if (admission.joinTicket.Length == 0 || admission.host.Length == 0 || admission.port is < 1 or > ushort.MaxValue)
            throw new ArgumentException("The admission names no ticket or no match server.");

        // A fresh admission may lead to another server, so the old credential and match time go. A
        // resume returns to the same match and needs both.
        if (!admission.resume)
        {
            ForgetResume();
            App.ForgetMatchTime();
        }
        Diagnostic("admission-received", $"host={DiagnosticHost(admission.host)} port={admission.port}");
        // CanResume compares these two with the room and match for which the credential was given.
        RoomCode = admission.roomCode;
        MatchId = admission.lobbyId;
        GameMode = Rules.GameMode.Find(admission.gameMode)?.Name ?? Sandbox;

        var (host, port) = ProbeProxyPort() is { } proxy ? ("127.0.0.1", proxy) : (admission.host, (ushort)admission.port);
        var started = network.StartClient(host, port, Encoding.UTF8.GetBytes(admission.joinTicket));
        Diagnostic("client-start", $"started={started} listening={network.IsListening}");
        // The raised number ends the watch of any earlier attempt at its next check.
        if (started) StartRoutine(WatchConnection(++connectionAttempt));
        else StayInLobby("Could not start the network connection.");
    }

    public void ConnectObserver(JoinInfo admission, ObserverTicketClaims? identity)
    {
        if (identity is null || admission.gameMode != Social || identity.lobbyId != admission.lobbyId)
            throw new ArgumentException("Observer admission does not match this Social match.");
        // Set before Connect, which from then on accepts only a ticket with the observer prefix.
        IsBroadcastObserver = true;
        Observing?.Invoke(ScopeOf(identity));
        Connect(admission);
    }

    /// <summary>
    /// The credential goes first, so a match left on purpose can't be resumed. If a return is
    /// already under way, nothing more is started.
    /// </summary>
    public void Disconnect()
    {
        ForgetResume();
        if (!IsReturningToLobby) StartRoutine(Leave());
    }

    /// <summary>
    /// The client uses it for Observing and the server for Admit, so both derive the same scope
    /// from the same claims.
    /// </summary>
    static BroadcastScope ScopeOf(ObserverTicketClaims identity) => new()
    {
        BroadcastSessionId = identity.broadcastSessionId,
        MatchId = identity.lobbyId,
        ObserverId = identity.observerId,
        ConnectionGeneration = identity.connectionGeneration,
        ViewEpoch = 1,
    };

    /// The resume audit cuts its own traffic and needs a way round for that.
    ushort? ProbeProxyPort() =>
        ResumeAudit && IsSocial && ushort.TryParse(App.Arguments.Value("--resume-probe-proxy-port"), CultureInfo.InvariantCulture, out var port) && port >= 1024
            ? port : null;

    /// <summary>
    /// Takes both batch mode and the report option, so the proxy port and the resume probe have no
    /// effect in ordinary play.
    /// </summary>
    bool ResumeAudit => App.Batch && App.Arguments.Value("--social-resume-report") is not null;

    IEnumerator<IWait> WatchConnection(int attempt)
    {
        var deadline = App.Clock.RealTime + ClientConnectionDeadlineSeconds;
        while (Waiting() && network.IsListening && App.Clock.RealTime < deadline) yield return Wait.Frame;
        // Connected, replaced by a newer attempt or already returning: another routine has taken
        // over, and this one ends silently.
        if (!Waiting()) yield break;
        // A network that still listens has run out of time; one that doesn't has stopped by
        // itself.
        Diagnostic(network.IsListening ? "client-connection-deadline" : "client-connection-stopped", "");
        StartRoutine(ReturnToLobby("The game server did not complete the connection. Please try again."));

        bool Waiting() => attempt == connectionAttempt && !IsReturningToLobby && !IsConnected;
    }

    void EnterMatch(ulong client)
    {
        Diagnostic("layer-connected", $"client={client} players={approvals.Count}");
        if (client != network.LocalClientId) return;
        // Until here a resume counts as under way, which keeps CanResume false while the
        // connection is being made.
        IsResuming = false;
        if (LobbyCamera is not null) LobbyCamera.Active = false;
        Connected?.Invoke();
    }

    void LoseMatch(ulong client)
    {
        Diagnostic("layer-disconnected", $"client={client} event={network.LastDisconnect}");
        // ReturnToLobby closes the network itself, and the loss that follows from that must not
        // start a second return.
        if (client != network.LocalClientId || IsReturningToLobby) return;
        CountDownResume();
        // Somebody whose line is lost hears no reason: with one the match itself has ended, and no place is left.
        if (network is { LastDisconnect: LinkEnd.Kicked, DisconnectReason.Length: > 0 }) ForgetResume();
        StartRoutine(ReturnToLobby(network.DisconnectReason is { Length: > 0 } reason ? reason : "Connection was lost. You can reconnect from the lobby."));
    }

    IEnumerator<IWait> Leave()
    {
        // The server keeps a social player's place after a drop, so a wanted leave is announced
        // first. It waits one second at most for the answer and then goes anyway.
        if (IsConnected && IsSocial && LocalChannel is { } channel)
        {
            var deadline = App.Clock.RealTime + LeaveSeconds;
            channel.RequestExplicitLeave();
            while (IsConnected && !channel.ExplicitLeaveAcknowledged && App.Clock.RealTime < deadline) yield return Wait.Frame;
        }
        yield return StartRoutine(ReturnToLobby("Disconnected from the room."));
    }

    IEnumerator<IWait> ReturnToLobby(string reason)
    {
        // Nothing yields between this test and the flag below, so of two calls only the first gets
        // through.
        if (IsReturningToLobby) yield break;
        // Ends the running WatchConnection, which would otherwise report a failure of its own.
        connectionAttempt++;
        Diagnostic("return-to-lobby", $"connected={IsConnected} listening={network.IsListening}");
        IsResuming = false;
        IsReturningToLobby = true;
        network.Shutdown();
        yield return Wait.Frame;
        while (network.ShutdownInProgress) yield return Wait.Frame;

        if (App.Scenes.Open.FirstOrDefault(scene => scene.Name == GameplayScene) is { } match)
        {
            App.Scenes.Unload(match);
            while (match.Loaded) yield return Wait.Frame;
        }
        if (LobbyCamera is not null) LobbyCamera.Active = true;
        // Cleared before Disconnected is raised, because Connect throws and CanResume is false
        // while it is set.
        IsReturningToLobby = false;
        Diagnostic("lobby-restored", "");
        Disconnected?.Invoke(reason);
    }

    /// <summary>
    /// For attempts that never got a network session: there is nothing to close or unload, only the
    /// reason to tell.
    /// </summary>
    void StayInLobby(string reason)
    {
        IsResuming = false;
        Disconnected?.Invoke(reason);
    }
}
