/*
 * Signs token payloads, verifies them, and checks the claims of join tickets. Sign and TryVerify
 * work on plain text and share Encode and Decode; they know nothing of the claims inside.
 * Admission therefore takes two steps: TryVerify proves the signature and returns the payload, and
 * ClaimsMatch judges the claims read from it.
 */
using System.Buffers;
using System.Diagnostics.CodeAnalysis;
using System.Security.Cryptography;
using System.Text;

namespace Hobrin;

/// Tickets with which the lobby service admits a player to a match server, and the form that all tokens share:
/// base64url claims, a full stop, and the base64url of their HMAC-SHA256.
public static class JoinTicketCodec
{
    internal const int MaximumTokenLength = 1024;
    internal const int MinimumKeyLength = 32;
    const int MaximumLifetimeSeconds = 300;

    /// <summary>
    /// Throws on invalid bytes, where the usual decoder would put in replacement characters.
    /// </summary>
    static readonly UTF8Encoding StrictUtf8 = new(encoderShouldEmitUTF8Identifier: false, throwOnInvalidBytes: true);
    static readonly SearchValues<char> Alphabet =
        SearchValues.Create("0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-_");

    /// <summary>
    /// The HMAC covers the encoded claims, not the payload, so the verifier can check the text as
    /// it arrived before decoding it.
    /// </summary>
    public static string Sign(string payload, byte[] key)
    {
        ArgumentNullException.ThrowIfNull(payload);
        ArgumentNullException.ThrowIfNull(key);
        var claims = Encode(Encoding.UTF8.GetBytes(payload));
        return $"{claims}.{Encode(HMACSHA256.HashData(key, Encoding.ASCII.GetBytes(claims)))}";
    }

    public static bool TryVerify(string? ticket, byte[]? secret, [NotNullWhen(true)] out string? payload)
    {
        payload = null;
        if (string.IsNullOrEmpty(ticket) || ticket.Length > MaximumTokenLength) return false;
        if (secret is null || secret.Length < MinimumKeyLength) return false;
        // Exactly two parts; a token with no full stop or with several fails.
        if (ticket.Split('.') is not [var claims, var signature]) return false;
        try
        {
            var given = Decode(signature);
            // The last character carries spare bits. They must be zero, or one ticket would have several spellings.
            if (Encode(given) != signature) return false;
            // The claims are decoded only after this check. The comparison takes the same time
            // wherever the bytes differ, and a signature of another length is unequal.
            if (!CryptographicOperations.FixedTimeEquals(given, HMACSHA256.HashData(secret, Encoding.ASCII.GetBytes(claims)))) return false;
            payload = StrictUtf8.GetString(Decode(claims));
            return true;
        }
        catch (Exception bad) when (bad is FormatException or ArgumentException) { return false; }
    }

    /// <summary>
    /// Checks the form but not the signature, so the payload proves nothing about who wrote it.
    /// </summary>
    internal static bool TryReadUnverified(string token, [NotNullWhen(true)] out string? payload)
    {
        payload = null;
        if (token.Split('.') is not [var claims, _]) return false;
        try { payload = StrictUtf8.GetString(Decode(claims)); }
        catch (Exception bad) when (bad is FormatException or ArgumentException) { return false; }
        return true;
    }

    public static bool ClaimsMatch(JoinTicketClaims? claims, string lobbyId, string gameVersion, string protocolVersion, long now)
    {
        if (claims is null) return false;
        if (claims.lobbyId != lobbyId || claims.gameVersion != gameVersion || claims.protocolVersion != protocolVersion) return false;
        // The expiry must lie after now and at most 300 seconds ahead: with now at 1000, 1001 to
        // 1300 pass.
        if (now >= claims.expiresAt || claims.expiresAt > now + MaximumLifetimeSeconds) return false;
        if (!IsPlayerNameValid(claims.playerName) || !IsId(claims.nonce)) return false;
        if (protocolVersion != "4") return true;
        if (!IsId(claims.hobrinId)) return false;
        // A resuming player must name a nonzero generation and a credential; a first join must
        // have connection generation 1 and leave both resume fields unset.
        return claims.resume
            ? claims.resumeGeneration != 0 && IsId(claims.resumeCredentialId)
            : claims.connectionGeneration == 1 && claims.resumeGeneration == 0 && string.IsNullOrEmpty(claims.resumeCredentialId);
    }

    /// The rule for player names everywhere: 2 to 24 letters, digits, spaces, "-", "." and "_", no space at either end.
    public static bool IsPlayerNameValid([NotNullWhen(true)] string? name)
    {
        if (name is not { Length: >= 2 and <= 24 } || name.Trim() != name) return false;
        foreach (var unit in name)
            if (!char.IsLetterOrDigit(unit) && unit is not (' ' or '-' or '.' or '_')) return false;
        return true;
    }

    /// 32 hexadecimal digits. The GUID parser would also take white space around them.
    internal static bool IsId([NotNullWhen(true)] string? text)
    {
        if (text is not { Length: 32 }) return false;
        foreach (var digit in text) if (!char.IsAsciiHexDigit(digit)) return false;
        return true;
    }

    static string Encode(byte[] bytes) => Convert.ToBase64String(bytes).TrimEnd('=').Replace('+', '-').Replace('/', '_');

    static byte[] Decode(string text)
    {
        // The platform's decoder would accept white space and the standard alphabet, giving one
        // token several spellings.
        if (text.AsSpan().ContainsAnyExcept(Alphabet)) throw new FormatException("Invalid base64url.");
        // Rounds the length up to a multiple of four: the 43 characters of a 32-byte signature get
        // one "=". An impossible length, such as 5, gets three and fails with a FormatException.
        var padded = text.Replace('-', '+').Replace('_', '/').PadRight((text.Length + 3) / 4 * 4, '=');
        return Convert.FromBase64String(padded);
    }
}
