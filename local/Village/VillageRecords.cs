/*
 * Holds the messages that VillageApi reads and that the rooms answer with. Requests and beats have
 * defaults, so a field left out arrives as zero, empty, false or null and is judged by the rooms.
 */
namespace Pelmora.Local;

// The JSON between the village's players and room servers and this service. Keys are the names in camel case.

public sealed record VillageRequest(int Protocol = 0, int Capacity = 0, string Name = "", string PlayerName = "", string ResumeToken = "", string Ticket = "")
{
    /// <summary>
    /// A record would otherwise print its tokens wherever it is logged.
    /// </summary>
    public override string ToString() => "VillageRequest [private]";
}

public sealed record VillageGrant(string Code, string Host, string Ticket, string ResumeToken, string ServerName, int Peer, int Port, int Protocol, bool Ready, bool Secure)
{
    public override string ToString() => "VillageGrant [private]";
}

/// <summary>
/// Players counts expired seats too, until they are free again.
/// </summary>
public sealed record VillageRoomInfo(string Code, string Name, int Players, int Capacity, bool Ready, bool Started);

public sealed record VillageRoomList(IReadOnlyList<VillageRoomInfo> Rooms);

public sealed record VillageMember(int Peer = 0, int Generation = 0, string Name = "");

public sealed record VillageReceipt(int Peer = 0, int Generation = 0);

/// <summary>
/// Null lists are read as empty, but a beat without Started sets the room back to not started.
/// </summary>
public sealed record VillageBeat(bool Started = false, IReadOnlyList<VillageMember>? Seats = null, IReadOnlyList<VillageReceipt>? Ack = null);

/// <summary>
/// Each answer repeats an expired seat until an Ack names its peer and generation.
/// </summary>
public sealed record VillageBeatResult(IReadOnlyList<VillageReceipt> Expired);

public sealed record VillageProblem(string Error);
