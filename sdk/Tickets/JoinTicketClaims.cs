namespace Hobrin;

/// What a join ticket says of the player it admits. The field names are the JSON keys.
public sealed record JoinTicketClaims
{
    public string lobbyId = "";
    public string playerName = "";
    public string gameVersion = "";
    public string protocolVersion = "";
    public long expiresAt;
    public string nonce = "";
    public string hobrinId = "";
    public ulong connectionGeneration;
    public bool resume;
    public ulong resumeGeneration;
    public string resumeCredentialId = "";

    public override string ToString() => "JoinTicketClaims [private]";
}
