/*
 * Signs resume credentials through JoinTicketCodec under a key derived from the secret and Domain,
 * and marks them with a prefix of their own. TryVerify checks form and signature and gives back
 * the payload; ClaimsMatch then holds its claims against the match, the versions and the clock. A
 * credential counts only when both agree.
 */
using System.Diagnostics.CodeAnalysis;
using System.Security.Cryptography;
using System.Text;

namespace Hobrin;

/// Credentials that a match server hands to its players, so that one who dropped can come back through the lobby service.
public static class ResumeCredentialCodec
{
    public const int MaximumLength = 2048;
    const string WirePrefix = "ar1.";
    const int KeyLength = 32;
    const int MaximumPayloadBytes = 700;
    const int MaximumLifetimeSeconds = 180;

    public static ReadOnlySpan<byte> Domain => "hobrin-resume-1"u8;

    public static string Sign(string payload, byte[] secret)
    {
        // The secret must have exactly KeyLength bytes, not merely enough of them. Sign throws on
        // bad input, where TryVerify answers false.
        if (payload is null || Encoding.UTF8.GetByteCount(payload) > MaximumPayloadBytes || secret is not { Length: KeyLength })
            throw new ArgumentException("Invalid bounded resume credential input.");
        return WirePrefix + JoinTicketCodec.Sign(payload, HMACSHA256.HashData(secret, Domain));
    }

    public static bool TryVerify(string? credential, byte[]? secret, [NotNullWhen(true)] out string? payload)
    {
        payload = null;
        if (credential is null || credential.Length > MaximumLength || !credential.StartsWith(WirePrefix, StringComparison.Ordinal)) return false;
        if (secret is not { Length: KeyLength }) return false;
        return JoinTicketCodec.TryVerify(credential[WirePrefix.Length..], HMACSHA256.HashData(secret, Domain), out payload);
    }

    /// <summary>
    /// With now = 1000, an expiresAt of 1001 to 1180 passes. Generation stays below the greatest
    /// ulong, so one more can be added without wrapping to 0.
    /// </summary>
    public static bool ClaimsMatch(ResumeCredentialClaims? claims, string matchId, string gameVersion, string protocolVersion, long now) =>
        claims is not null
        && claims.matchId == matchId && claims.gameVersion == gameVersion && claims.protocolVersion == protocolVersion
        && JoinTicketCodec.IsId(claims.matchId) && JoinTicketCodec.IsId(claims.hobrinId) && JoinTicketCodec.IsId(claims.credentialId)
        && JoinTicketCodec.IsPlayerNameValid(claims.playerName)
        && claims.generation is >= 1 and < ulong.MaxValue
        && now < claims.expiresAt && claims.expiresAt <= now + MaximumLifetimeSeconds;
}
