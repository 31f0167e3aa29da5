namespace Pelmora.Match;

// The lobby service's JSON: the fields are the keys, in this order.

public sealed class CreateLobbyBody
{
    public string displayName = "", gameVersion = "", protocolVersion = "", gameMode = Rules.GameMode.SandboxName;
    public int maxPlayers = 8;
}

public sealed class JoinLobbyBody
{
    public string playerName = "", gameVersion = "", protocolVersion = "";
}

public sealed class ResumeLobbyBody
{
    public string resumeCredential = "", gameVersion = "", protocolVersion = "";

    public override string ToString() => "ResumeLobbyBody [private]";
}

public sealed class LobbyInfo
{
    public string lobbyId = "", roomCode = "", displayName = "", status = "", createdAt = "";
    public string gameVersion = "", protocolVersion = "", publicHost = "", gameMode = "";
    public int gamePort, currentPlayers, maxPlayers;
}

public sealed class LobbyList
{
    public LobbyInfo[] lobbies = [];
}

/// An admission: which match server to go to, and the ticket that opens its door.
public sealed class JoinInfo
{
    public string lobbyId = "", roomCode = "", host = "", joinTicket = "", expiresAt = "", gameMode = "";
    public int port;
    public bool resume;

    public override string ToString() => "JoinInfo [private]";
}

public sealed class ErrorEnvelope
{
    public ApiError? error;
}

public sealed class ApiError
{
    public string code = "", message = "";
}
