/*
 * Builds claims for players and observers and signs them with the lobby's secret. Join and Resume
 * say who comes, and Sign adds what both share before it makes the ticket. Watch fills and signs
 * its own claims, because observers have another claims type and codec.
 */
using System.Globalization;
using Hobrin;

namespace Pelmora.Local;

/// Makes the tickets that open a match server's door.
static class Admission
{
    const int LifetimeSeconds = 60;

    /// Every join is a new participant: who was in the match before comes back by resuming.
    public static JoinInfo Join(Lobby lobby, string playerName) => Sign(lobby, new()
    {
        playerName = playerName,
        hobrinId = NewId(),
        connectionGeneration = 1,
    });

    /// <summary>
    /// Keeps the credential's hobrinId, so the same participant returns. Its generation goes
    /// unchanged into both fields: 3 gives 3 and 3.
    /// </summary>
    public static JoinInfo Resume(Lobby lobby, ResumeCredentialClaims credential) => Sign(lobby, new()
    {
        playerName = credential.playerName,
        hobrinId = credential.hobrinId,
        connectionGeneration = credential.generation,
        resume = true,
        resumeGeneration = credential.generation,
        resumeCredentialId = credential.credentialId,
    });

    public static ObserverInfo Watch(Lobby lobby) => new(lobby.RoomCode, ObserverTicketCodec.Sign(TicketClaims.Write(new ObserverTicketClaims
    {
        audience = ObserverTicketCodec.Audience,
        lobbyId = lobby.Id,
        broadcastSessionId = NewId(),
        observerId = NewId(),
        gameVersion = lobby.GameVersion,
        protocolVersion = lobby.ProtocolVersion,
        expiresAt = Expiry(),
        nonce = NewId(),
        connectionGeneration = 1,
    }), lobby.Secret));

    static JoinInfo Sign(Lobby lobby, JoinTicketClaims claims)
    {
        // All claims must be set before Write, since the signature covers only what is written
        // then.
        claims.lobbyId = lobby.Id;
        claims.gameVersion = lobby.GameVersion;
        claims.protocolVersion = lobby.ProtocolVersion;
        claims.expiresAt = Expiry();
        claims.nonce = NewId();
        var ticket = JoinTicketCodec.Sign(TicketClaims.Write(claims), lobby.Secret);
        // Taken from the signed expiry, not from a second look at the clock, so the text and the
        // ticket agree: 60 becomes 1970-01-01T00:01:00.0000000+00:00.
        var expires = DateTimeOffset.FromUnixTimeSeconds(claims.expiresAt).ToString("o", CultureInfo.InvariantCulture);
        return new(lobby.Id, lobby.RoomCode, Lobby.Host, ticket, expires, lobby.GameMode, lobby.Port, claims.resume);
    }

    static long Expiry() => DateTimeOffset.UtcNow.ToUnixTimeSeconds() + LifetimeSeconds;

    static string NewId() => Guid.NewGuid().ToString("N");
}
