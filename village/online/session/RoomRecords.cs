namespace Pelmora.Village;

// The JSON between players, room servers and the room service. Public fields are the keys.

/// One seat of a room, and which of its holders is meant.
public class Receipt
{
    public int peer, generation;
}

/// Who sits there. What counts its messages is nobody else's business.
public sealed class Member : Receipt
{
    public string name = "";

    internal double since = double.NegativeInfinity;
    internal int movements, commands;
}

/// Everybody in the room, as the room server tells its guests.
sealed class Roster
{
    public bool started;
    public Member[]? seats;
    public int owner;
}

sealed class Request
{
    public int protocol = QuarnNetSession.RoomProtocol, capacity;
    public string name = "", playerName = "", resumeToken = "", ticket = "";
}

/// What lets a player in: where the room server is, and the secrets to enter and to come back.
sealed class Admission
{
    public string code = "", host = "", ticket = "", resumeToken = "", serverName = "";
    public int peer, port, protocol;
    public bool ready, secure;
}

/// One room of the list.
public sealed class QuarnLobbyInfo
{
    public string code = "", name = "";
    public int players, capacity;
    public bool ready, started;
}

sealed class Listings
{
    public QuarnLobbyInfo[] rooms = [];
}

sealed class Problem
{
    public string error = "";
}

sealed class Heartbeat
{
    public bool started;
    public Member[] seats = [];
    public Receipt[] ack = [];
}

sealed class BeatResult
{
    public Receipt[] expired = [];
}
