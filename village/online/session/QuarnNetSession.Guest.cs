/*
 * Takes a guest into a room and back into it after a lost connection. CreateRoom and JoinRoom lead
 * through BeginAdmission to Admit, which gets a seat from the room service and hands the grant to
 * Connect; LoseServer starts Resume, which asks for new grants and uses the same Connect. Connect
 * returns no result: success shows in IsClientReady, which ReceiveRoster sets when a roster names
 * LocalPeer, and failure leaves its reason in Status. After each wait a sequence must compare its
 * number with epoch before it touches shared state.
 */
using System.Text;
using Pelmora.Net;

namespace Pelmora.Village;

/// The guest's half: rooms, the way into one, and the way back after a lost connection. Each sequence carries the number
/// it began with and stops acting when another has begun.
public sealed partial class QuarnNetSession
{
    /// <summary>
    /// In seconds. Within 28 seconds, a poll every 0.4 gives at most about 70 questions, fewer as
    /// each also waits for its answer.
    /// </summary>
    const double ReadyWithin = 28, ReadyEvery = 0.4, AdmittedWithin = 11, ResumeWithin = 42;

    /// <summary>
    /// The claim to the seat, null without one. LoseServer keeps it for Resume; ResetClient clears
    /// it.
    /// </summary>
    string? resumeToken;
    /// <summary>
    /// Raised by a new admission, a return and LeaveRoom, which begins nothing but has to stop
    /// whatever is running.
    /// </summary>
    int epoch;
    bool refreshing;

    /// An admission or a return is under way.
    public bool Busy { get; private set; }
    public IReadOnlyList<QuarnLobbyInfo> Rooms { get; private set; } = [];

    /// What there is to say while the list is empty.
    public string NoRooms { get; private set; } = "";

    RoomService Service => App.State<RoomService>();
    /// <summary>
    /// The command line goes before the service's own address, and production comes last. Routes
    /// begin with a slash, so one at the end is cut off.
    /// </summary>
    public string BaseUrl => Arg("--quarn-api", Service.BaseUrl ?? QuarnOperator.ProductionUrl).TrimEnd('/');

    string RoomUrl(string code, string route = "") => $"{BaseUrl}/rooms/{Uri.EscapeDataString(code)}{route}";

    public void RefreshRooms()
    {
        if (refreshing || IsAuthority) return;
        (refreshing, NoRooms) = (true, "Ищем комнаты…");
        StartRoutine(Refresh());
    }

    /// The player wants to know how it is now: what was refused before no longer holds.
    public void AskAnew()
    {
        Status = "";
        RefreshRooms();
    }

    public void CreateRoom(string lobbyName, string playerName, int maxPlayers) =>
        BeginAdmission("/rooms", new() { name = lobbyName, playerName = playerName, capacity = maxPlayers });

    public void JoinRoom(string code, string playerName)
    {
        if (string.IsNullOrWhiteSpace(code)) Status = "Введите код комнаты";
        else BeginAdmission($"/rooms/{Uri.EscapeDataString(code.Trim().ToUpperInvariant())}/join", new() { playerName = playerName });
    }

    public void LeaveRoom()
    {
        if (IsAuthority) return;
        // Copied first, because ResetClient clears both and Discard needs them.
        var (code, token) = (RoomCode, resumeToken);
        epoch++;
        ResetClient();
        Status = "";
        // A sequence stopped by the new epoch leaves without clearing Busy, so it is done here.
        Busy = false;
        Discard(code, token);
    }

    IEnumerator<IWait> Refresh()
    {
        yield return ServiceUp();
        var call = new RoomCall(App, BaseUrl + "/rooms");
        yield return call;
        refreshing = false;
        NoRooms = call.Read<Listings>(out var listings) ?? "Пока пусто";
        Rooms = listings.rooms;
    }

    IWait ServiceUp() => Wait.Until(() => !Service.Starting);

    /// Gives a seat back; nobody waits for the answer.
    void Discard(string code, string? token)
    {
        if (code.Length > 0 && !string.IsNullOrEmpty(token)) _ = new RoomCall(App, RoomUrl(code, "/leave"), new Request { resumeToken = token });
    }

    void BeginAdmission(string route, Request request)
    {
        // One seat at a time: a room code alone is enough to refuse, even while the connection is
        // lost.
        if (IsAuthority || IsClientReady || Busy || RoomCode.Length > 0) return;
        StartRoutine(Admit(++epoch, route, request));
    }

    IEnumerator<IWait> Admit(int serial, string route, Request request)
    {
        (Status, Busy) = ("Открываем ворота…", true);
        yield return ServiceUp();
        // No seat has been asked for yet, so there is none to give back.
        if (serial != epoch) yield break;
        var call = new RoomCall(App, BaseUrl + route, request);
        yield return call;
        var error = call.Read<Admission>(out var grant);
        if (serial != epoch)
        {
            // It came too late: nobody will sit there.
            if (error is null) Discard(grant.code, grant.resumeToken);
            yield break;
        }
        if (error is not null)
        {
            (Status, Busy) = (error, false);
            yield break;
        }
        (RoomCode, LocalPeer, resumeToken) = (grant.code, grant.peer, grant.resumeToken);
        yield return StartRoutine(Connect(serial, grant));
        if (serial != epoch) yield break;
        // ResetClient leaves Status alone, so the reason that Connect gave stays readable.
        if (!IsClientReady)
        {
            var (code, token) = (RoomCode, resumeToken);
            ResetClient();
            Discard(code, token);
        }
        // Cleared only now: while Busy is set, LoseServer starts no Resume, and a connection lost
        // during admission is left to the check above.
        Busy = false;
    }

    IEnumerator<IWait> Connect(int serial, Admission grant)
    {
        if (grant.protocol != RoomProtocol)
        {
            Status = "Обновите версию игры";
            yield break;
        }
        // A poll that fails counts as not ready and is simply repeated until the deadline.
        for (var deadline = RealTime + ReadyWithin; serial == epoch && !grant.ready && RealTime < deadline;)
        {
            yield return Wait.Seconds(ReadyEvery);
            if (serial != epoch) yield break;
            var state = new RoomCall(App, RoomUrl(grant.code));
            yield return state;
            if (state.Read<QuarnLobbyInfo>(out var room) is null) grant.ready = room.ready;
        }
        if (serial != epoch) yield break;
        if (!grant.ready)
        {
            Status = "Деревня не ответила";
            yield break;
        }
        // An earlier connection may still be closing, above all on a return; the new client starts
        // only when that is over.
        manager.Shutdown();
        yield return Wait.Until(() => !manager.ShutdownInProgress);
        if (serial != epoch) yield break;
        if (!Secure(grant))
        {
            Status = "Деревня требует защищённого соединения";
            yield break;
        }
        Status = "Входим в деревню…";
        if (!Open(grant))
        {
            Status = "Не удалось открыть соединение";
            yield break;
        }
        RegisterMessages();
        var limit = RealTime + AdmittedWithin;
        // Ends on whichever comes first: another sequence, a stopped network, a roster with this
        // seat, or 11 seconds.
        yield return Wait.Until(() => serial != epoch || !manager.IsListening || IsClientReady || RealTime >= limit);
        // When another sequence has begun, the network is no longer this one's to shut down.
        if (serial != epoch || IsClientReady) yield break;
        Status = string.IsNullOrEmpty(manager.DisconnectReason) ? "Сервер деревни не ответил" : manager.DisconnectReason;
        manager.Shutdown();
    }

    /// Only a room server on this machine may be talked to in the open.
    bool Secure(Admission grant)
    {
        // Cleared so that nothing carries over from an earlier room; Open takes null as the sign
        // to use the grant's server name.
        manager.Settings.Client = null;
        if (!grant.secure) return Uri.TryCreate(BaseUrl, UriKind.Absolute, out var address) && address.IsLoopback;
        if (RoomCall.IsProduction(BaseUrl)) manager.Settings.Client = new() { ServerName = QuarnOperator.RoomServerName, CaPem = QuarnProductionCertificate.CaPem };
        return true;
    }

    bool Open(Admission grant)
    {
        try
        {
            if (grant.secure && manager.Settings.Client is null)
                manager.Settings.Client = new() { ServerName = grant.serverName, CaPem = Arg("--quarn-dtls-ca") is { Length: > 0 } file ? File.ReadAllText(file) : null };
            // The range is checked before the cast, which would otherwise cut 65537 down to port
            // 1.
            return grant.port is > 0 and <= ushort.MaxValue && manager.StartClient(grant.host, (ushort)grant.port, Encoding.ASCII.GetBytes(grant.ticket));
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException)
        {
            App.Log.Warning("The village cannot be entered: " + error.Message);
            return false;
        }
    }

    void LoseServer()
    {
        // Empties the roster but keeps RoomCode, LocalPeer and the token, which the way back
        // needs.
        ResetRoster();
        if (Busy || RoomCode.Length == 0 || string.IsNullOrEmpty(resumeToken)) return;
        StartRoutine(Resume(++epoch));
    }

    IEnumerator<IWait> Resume(int serial)
    {
        (Status, Busy) = ("Возвращаемся в деревню…", true);
        // The deadline is checked only between attempts, so a Connect begun just before 42 seconds
        // may still finish and succeed.
        for (var deadline = RealTime + ResumeWithin; RealTime < deadline && !IsClientReady;)
        {
            yield return Wait.Seconds(1);
            if (serial != epoch) yield break;
            var call = new RoomCall(App, RoomUrl(RoomCode, "/resume"), new Request { resumeToken = resumeToken! });
            yield return call;
            if (serial != epoch) yield break;
            // The grant serves this one connection; LocalPeer and resumeToken stay as Admit set
            // them.
            var error = call.Read<Admission>(out var grant);
            if (error is null) yield return StartRoutine(Connect(serial, grant));
            if (serial != epoch) yield break;
            // Once its server has ended, nobody can come back.
            if (call.Status == 404) break;
        }
        Busy = false;
        if (IsClientReady) yield break;
        // Reached by a 404 as well as by the deadline; the Status set afterwards replaces what the
        // last Connect said.
        ResetClient();
        Status = "Время возвращения истекло";
    }

    void ResetClient()
    {
        (RoomCode, resumeToken, LocalPeer) = ("", null, 0);
        // Before Shutdown, because it clears IsClientReady: a disconnect reported by the shutdown
        // then does not look like a lost server.
        ResetRoster();
        manager.Shutdown();
    }

    void ResetRoster()
    {
        // Kept for the events below, which are raised when Peers and names are already empty, so
        // GetName gives handlers an empty name.
        var before = Peers;
        IsClientReady = false;
        names.Clear();
        (Peers, OwnerPeer, RoundStarted) = ([], 0, false);
        foreach (var peer in before) PeerLeft?.Invoke(peer);
    }

    /// <summary>
    /// Each roster replaces the whole list, and the events come from comparing: if 1 and 2 were
    /// there and 1 and 3 are named, 2 has left and 3 has joined.
    /// </summary>
    void ReceiveRoster(ulong sender, ReadOnlySpan<byte> data)
    {
        if (IsAuthority || sender != 0 || data.Length is 0 or > LargestRoster) return;
        if (!Json.TryRead<Roster>(Utf8(data), out var roster) || roster.seats is null) return;
        var (before, wasReady) = (Peers, IsClientReady);
        names.Clear();
        foreach (var seat in roster.seats) names[seat.peer] = seat.name;
        // RebuildPeers may choose an owner by itself, so the roster's owner is set after it.
        RebuildPeers();
        (OwnerPeer, RoundStarted, IsClientReady) = (roster.owner, roster.started, names.ContainsKey(LocalPeer));
        foreach (var peer in before)
            if (!names.ContainsKey(peer)) PeerLeft?.Invoke(peer);
        foreach (var peer in Peers)
            if (!before.Contains(peer)) PeerJoined?.Invoke(peer, GetName(peer));
        // Only the step from not ready to ready is announced, not each later roster.
        if (wasReady || !IsClientReady) return;
        Status = "В деревне";
        App.Log.Message($"QUARN_ADMITTED seat={LocalPeer} code={RoomCode}");
    }

    void AuthorityMessage(ulong sender, ReadOnlySpan<byte> data, bool motion)
    {
        // Sender 0 is the server. State that comes before a roster has named this seat is dropped.
        if (IsAuthority || sender != 0 || !IsClientReady || data.Length is 0 or > LargestReliable) return;
        (motion ? MoveState : State)?.Invoke(data);
    }
}
