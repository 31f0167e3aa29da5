namespace Pelmora.Local;

// The JSON of the lobby service and of the match servers' reports. Keys are the names in camel case.

public sealed record CreateLobbyBody(string DisplayName = "", string GameVersion = "", string ProtocolVersion = "", string GameMode = "Sandbox", int MaxPlayers = 8);

public sealed record JoinLobbyBody(string PlayerName = "", string GameVersion = "", string ProtocolVersion = "");

public sealed record ResumeLobbyBody(string ResumeCredential = "", string GameVersion = "", string ProtocolVersion = "")
{
    public override string ToString() => "ResumeLobbyBody [private]";
}

public sealed record LobbyList(IReadOnlyList<LobbyInfo> Lobbies);

public sealed record LobbyInfo(string LobbyId, string RoomCode, string DisplayName, string Status, string CreatedAt, string GameVersion, string ProtocolVersion,
    string PublicHost, string GameMode, int GamePort, int CurrentPlayers, int MaxPlayers);

public sealed record JoinInfo(string LobbyId, string RoomCode, string Host, string JoinTicket, string ExpiresAt, string GameMode, int Port, bool Resume)
{
    public override string ToString() => "JoinInfo [private]";
}

public sealed record ObserverInfo(string RoomCode, string ObserverTicket)
{
    public override string ToString() => "ObserverInfo [private]";
}

/// Agents that may come, by the names that they are to bear.
public sealed record CrewInfo(string RoomCode, IReadOnlyList<string> Names);

public sealed record Heartbeat(int CurrentPlayers = 0, string ServerState = "", IReadOnlyList<string>? ConnectedHobrinIds = null);

public sealed record ErrorEnvelope(ApiError Error);

public sealed record ApiError(string Code, string Message);
