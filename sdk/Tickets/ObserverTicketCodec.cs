/*
 * Wraps the join ticket codec for observers: Sign derives a key from the caller's secret, has
 * JoinTicketCodec sign the payload with it and puts WirePrefix in front. TryVerify takes the same
 * steps back and hands out the payload text, but doesn't look into it. Lobby, versions, ids and
 * expiry are checked by ClaimsMatch, so admission needs both. No state is kept between calls.
 */
using System.Diagnostics.CodeAnalysis;
using System.Security.Cryptography;
using System.Text;

namespace Hobrin;

/// Tickets that admit a spectator to a match, signed with a key of their own so that no join ticket passes for one.
public static class ObserverTicketCodec
{
    public const string Audience = "hobrin.pelmora.broadcast.observer.ticket";
    public const string WirePrefix = "observer-v1.";
    public const int MaximumLifetimeSeconds = 60;
    public const ulong MaximumConnectionGeneration = 1_000_000;
    /// <summary>
    /// Counted in UTF-8 bytes, not characters: 400 Cyrillic letters take 800 bytes and are refused.
    /// </summary>
    const int MaximumPayloadBytes = 700;

    public static string Sign(string payload, byte[] secret)
    {
        if (secret is null || secret.Length < JoinTicketCodec.MinimumKeyLength)
            throw new ArgumentException("Invalid observer signing key.");
        if (string.IsNullOrEmpty(payload) || Encoding.UTF8.GetByteCount(payload) > MaximumPayloadBytes)
            throw new ArgumentException("Invalid observer admission payload.");
        // The derived key is a fresh array, wiped even when signing throws. The caller's secret is
        // left as it is.
        var key = Derive(secret);
        try { return WirePrefix + JoinTicketCodec.Sign(payload, key); }
        finally { CryptographicOperations.ZeroMemory(key); }
    }

    public static bool TryVerify(string? ticket, byte[]? secret, [NotNullWhen(true)] out string? payload)
    {
        payload = null;
        // Length and prefix are tested before the key is derived, so an oversized or foreign
        // ticket costs no hashing.
        if (ticket is null || ticket.Length > WirePrefix.Length + JoinTicketCodec.MaximumTokenLength) return false;
        if (!ticket.StartsWith(WirePrefix, StringComparison.Ordinal)) return false;
        if (secret is null || secret.Length < JoinTicketCodec.MinimumKeyLength) return false;
        var key = Derive(secret);
        try { return JoinTicketCodec.TryVerify(ticket[WirePrefix.Length..], key, out payload); }
        finally { CryptographicOperations.ZeroMemory(key); }
    }

    /// What a ticket says of itself, for the spectator who holds it: only the match server can check its signature.
    public static ObserverTicketClaims? ReadUnverified(string? ticket) =>
        ticket is not null && ticket.Length <= WirePrefix.Length + JoinTicketCodec.MaximumTokenLength && ticket.StartsWith(WirePrefix, StringComparison.Ordinal)
        && JoinTicketCodec.TryReadUnverified(ticket[WirePrefix.Length..], out var payload) ? TicketClaims.Read<ObserverTicketClaims>(payload) : null;

    /// <summary>
    /// With now = 1000, an expiresAt of 1001 to 1060 passes, while 1000 has expired and 1061 lives
    /// too long. As now is at least 0 and below expiresAt, the subtraction can't overflow.
    /// </summary>
    public static bool ClaimsMatch(ObserverTicketClaims? claims, string lobbyId, string gameVersion, string protocolVersion, long now) =>
        claims is not null && now >= 0 && claims.audience == Audience
        && claims.lobbyId == lobbyId && JoinTicketCodec.IsId(claims.lobbyId)
        && claims.gameVersion == gameVersion && claims.protocolVersion == protocolVersion
        && now < claims.expiresAt && claims.expiresAt - now <= MaximumLifetimeSeconds
        && JoinTicketCodec.IsId(claims.broadcastSessionId) && JoinTicketCodec.IsId(claims.observerId) && JoinTicketCodec.IsId(claims.nonce)
        && claims.connectionGeneration is >= 1 and <= MaximumConnectionGeneration;

    /// <summary>
    /// Audience is the hashed message as well as a claim, so changing it invalidates tickets
    /// already handed out.
    /// </summary>
    static byte[] Derive(byte[] secret) => HMACSHA256.HashData(secret, Encoding.UTF8.GetBytes(Audience));
}
