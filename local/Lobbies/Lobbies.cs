using System.Security.Cryptography;
using System.Text;
using Hobrin;
using Pelmora.Rules;

namespace Pelmora.Local;

/// All rooms of this machine: who may open, enter and see them, and what their servers report.
/// Requests come from many threads; every method leaves the rooms whole.
sealed class Lobbies(Settings settings, Log log, RunGame run)
{
    const int LongestRoomName = 48, LongestVersion = 32;

    /// Players don't wait for an answer for longer than ten seconds.
    static readonly TimeSpan StartWait = TimeSpan.FromSeconds(3);

    readonly Lock gate = new();
    readonly Dictionary<string, Lobby> rooms = new(StringComparer.OrdinalIgnoreCase);
    int servers;

    /// The newest room first. One whose server didn't start is only told to who asks for it.
    public LobbyList List()
    {
        lock (gate) return new([.. rooms.Values.Where(room => room.Status != LobbyStatus.Failed).Select(room => room.Info).OrderByDescending(info => info.CreatedAt, StringComparer.Ordinal)]);
    }

    /// Somebody is in a match, or may still come back.
    public bool ArePlayed
    {
        get { lock (gate) return rooms.Values.Any(room => room.CurrentPlayers > 0); }
    }

    /// Waits a while for a room that is starting: players come in as soon as they can, and need not ask again and again.
    public async Task<LobbyInfo> Get(string code, CancellationToken gone)
    {
        Task started;
        lock (gate) started = Find(code).Started;
        await Task.WhenAny(started, Task.Delay(StartWait, settings.Time, gone));
        lock (gate) return Find(code).Info;
    }

    /// Begins to start a match server, which will report to `service`.
    public LobbyInfo Create(CreateLobbyBody wish, string service)
    {
        wish = Checked(wish);
        lock (gate)
        {
            if (servers == settings.Servers) throw new Refusal(503, "server_capacity_reached", "All game servers are busy. Please join a room or try again in a moment.");
            var room = new Lobby(RoomCodes.New(rooms.ContainsKey), wish);
            rooms.Add(room.RoomCode, room);
            servers++;
            _ = Task.Run(() => Serve(room, service));
            return room.Info;
        }
    }

    public JoinInfo Join(string code, JoinLobbyBody body)
    {
        lock (gate)
        {
            var room = Open(code, body.GameVersion, body.ProtocolVersion);
            if (!JoinTicketCodec.IsPlayerNameValid(body.PlayerName))
                throw new Refusal(400, "invalid_player_name", "Use 2–24 letters, numbers, spaces, dots, underscores or hyphens for your name.");
            if (room.CurrentPlayers >= room.MaxPlayers) throw new Refusal(409, "room_full", "The room is full.");
            room.Names.Add(body.PlayerName);
            return Admission.Join(room, body.PlayerName);
        }
    }

    public JoinInfo Resume(string code, ResumeLobbyBody body)
    {
        lock (gate)
        {
            var room = Open(code, body.GameVersion, body.ProtocolVersion);
            if (!ResumeCredentialCodec.TryVerify(body.ResumeCredential, room.Secret, out var payload)
                || TicketClaims.Read<ResumeCredentialClaims>(payload) is not { } claims
                // Whether it still counts the match's server says: this machine's clock may have been set since.
                || !ResumeCredentialCodec.ClaimsMatch(claims, room.Id, room.GameVersion, room.ProtocolVersion, now: claims.expiresAt - 1))
                throw new Refusal(403, "resume_refused", "Your place in this match can't be taken back any more.");
            if (room.ConnectedHobrinIds.Contains(claims.hobrinId, StringComparer.OrdinalIgnoreCase))
                throw new Refusal(409, "resume_busy", "Your old connection is still closing. Please try again in a few seconds.");
            return Admission.Resume(room, claims);
        }
    }

    public ObserverInfo Watch(string code)
    {
        lock (gate)
        {
            var room = Open(code);
            return room.GameMode == GameMode.SocialDeduction ? Admission.Watch(room) : throw new Refusal(409, "not_watchable", "Only social deduction can be watched.");
        }
    }

    /// Names a crew of agents, as nobody else in the room is called while there are such names.
    public CrewInfo BringCrew(string code)
    {
        lock (gate)
        {
            var room = Find(code);
            if (room.GameMode != GameMode.SocialDeduction) throw new Refusal(409, "no_agents", "The agents play social deduction only.");
            var free = room.MaxPlayers - room.CurrentPlayers;
            if (free < Crew.Size) throw new Refusal(409, "room_full", $"Room {room.RoomCode} has {free} free places, and the agents are {Crew.Size}.");
            string[] names = [.. Crew.Names.Shuffle().OrderBy(room.Names.Contains).Take(Crew.Size)];
            room.Names.UnionWith(names);
            return new(room.RoomCode, names);
        }
    }

    public void Ready(string id, string? secret)
    {
        lock (gate) Reporting(id, secret).Status = LobbyStatus.Ready;
    }

    public void Beat(string id, string? secret, Heartbeat heartbeat)
    {
        lock (gate)
        {
            var room = Reporting(id, secret);
            room.Status = heartbeat.ServerState == nameof(LobbyStatus.Running) ? LobbyStatus.Running : LobbyStatus.Ready;
            room.CurrentPlayers = heartbeat.CurrentPlayers;
            room.ConnectedHobrinIds = heartbeat.ConnectedHobrinIds ?? [];
        }
    }

    public void Finished(string id, string? secret)
    {
        lock (gate) rooms.Remove(Reporting(id, secret).RoomCode);
    }

    /// From the first start of a match's server until nothing is left of the room.
    async Task Serve(Lobby room, string service)
    {
        await new MatchServer(room, settings, log, run).Run(service);
        lock (gate)
        {
            servers--;
            if (room.WasReady)
            {
                rooms.Remove(room.RoomCode);
                return;
            }
            room.Status = LobbyStatus.Failed;
        }
        // Whoever waits for the room learns of it.
        await Task.Delay(TimeSpan.FromMinutes(1), settings.Time);
        lock (gate) rooms.Remove(room.RoomCode);
    }

    Lobby Find(string code) => rooms.GetValueOrDefault(code) ?? throw new Refusal(404, "room_not_found", "There is no room with this code. It may have ended.");

    /// A room whose server lets people in.
    Lobby Open(string code)
    {
        var room = Find(code);
        return room.Status switch
        {
            LobbyStatus.Starting => throw new Refusal(409, "room_starting", "The room is still starting. Please try again in a moment."),
            LobbyStatus.Failed => throw new Refusal(409, "room_failed", "The room's game server could not start. Please create another room."),
            _ => room,
        };
    }

    Lobby Open(string code, string gameVersion, string protocolVersion)
    {
        var room = Find(code);
        if (gameVersion != room.GameVersion || protocolVersion != room.ProtocolVersion)
            throw new Refusal(409, "version_mismatch", $"This room plays version {room.GameVersion} (protocol {room.ProtocolVersion}), your game is version {gameVersion} (protocol {protocolVersion}).");
        return Open(code);
    }

    /// The room of the server that reports, and nobody else's.
    Lobby Reporting(string id, string? secret)
    {
        var room = rooms.Values.FirstOrDefault(room => room.Id == id) ?? throw new Refusal(404, "match_not_found", "There is no such match.");
        if (!CryptographicOperations.FixedTimeEquals(Encoding.UTF8.GetBytes(secret ?? ""), Encoding.UTF8.GetBytes(Convert.ToBase64String(room.Secret))))
            throw new Refusal(403, "wrong_secret", "Only the match's own server may report.");
        room.LastHeard = settings.Time.GetTimestamp();
        return room;
    }

    CreateLobbyBody Checked(CreateLobbyBody wish)
    {
        var name = wish.DisplayName.Trim();
        if (name.Length is 0 or > LongestRoomName || name.Any(char.IsControl))
            throw new Refusal(400, "invalid_room_name", $"Give the room a name of 1 to {LongestRoomName} letters.");
        if (!IsVersion(wish.GameVersion) || !IsVersion(wish.ProtocolVersion))
            throw new Refusal(400, "invalid_version", "The game did not say which version it is.");
        var mode = GameMode.Find(wish.GameMode) ?? throw new Refusal(400, "invalid_game_mode", "This game mode is unknown.");
        if (wish.MaxPlayers < mode.LeastPlayers || wish.MaxPlayers > mode.MostPlayers)
            throw new Refusal(400, "invalid_max_players", $"Such a room has {mode.LeastPlayers} to {mode.MostPlayers} places.");
        return wish with { DisplayName = name };
    }

    /// Versions go on to a command line, where none may pass for an option.
    static bool IsVersion(string text) =>
        text.Length is > 0 and <= LongestVersion && char.IsAsciiLetterOrDigit(text[0]) && text.All(letter => char.IsAsciiLetterOrDigit(letter) || letter is '.' or '-' or '+' or '_');
}
