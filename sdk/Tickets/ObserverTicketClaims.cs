namespace Hobrin;

/// What an observer ticket says of the spectator it admits. The field names are the JSON keys.
public sealed record ObserverTicketClaims
{
    public string audience = "";
    public string lobbyId = "";
    public string broadcastSessionId = "";
    public string observerId = "";
    public string gameVersion = "";
    public string protocolVersion = "";
    public long expiresAt;
    public string nonce = "";
    public ulong connectionGeneration;

    public override string ToString() => "ObserverTicketClaims [private]";
}
