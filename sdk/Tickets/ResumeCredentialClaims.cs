namespace Hobrin;

/// What a resume credential says of the participant who may come back. The field names are the JSON keys.
public sealed record ResumeCredentialClaims
{
    public string matchId = "";
    public string hobrinId = "";
    public string playerName = "";
    public string gameVersion = "";
    public string protocolVersion = "";
    public string credentialId = "";
    public ulong generation;
    public long expiresAt;

    public override string ToString() => "ResumeCredentialClaims [private]";
}
