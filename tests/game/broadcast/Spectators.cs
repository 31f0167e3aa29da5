/*
 * Builds what a spectator needs to be let in and starts one against a Station. Watch is the way
 * through: Identity makes the claims, Admission signs them, and the client gets the result in its
 * environment and runs until its view is fresh. Tests that need a flawed admission call Identity
 * and Admission themselves.
 */
using Hobrin;
using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora.Game;

/// Programs that watch a match of a `Station`.
static class Spectators
{
    public static BroadcastSession Broadcast(this Side side) => side.Network.SceneObject.Get<BroadcastSession>()!;

    /// <summary>
    /// The letter, repeated 32 times, serves as both session and observer id, so one name always
    /// means the same spectator. The nonce is new at each call and the ticket lasts 60 seconds of
    /// station time.
    /// </summary>
    public static ObserverTicketClaims Identity(this Station station, char name, ulong generation = 1) => new()
    {
        audience = ObserverTicketCodec.Audience, lobbyId = Station.MatchId, broadcastSessionId = new(name, 32), observerId = new(name, 32),
        gameVersion = Station.Version, protocolVersion = Station.Protocol, expiresAt = station.Time.UtcMs / 1000 + 60, nonce = Guid.NewGuid().ToString("N"), connectionGeneration = generation,
    };

    /// <summary>
    /// Signs the claims as they are at this moment; a later change to the identity doesn't reach
    /// the ticket.
    /// </summary>
    public static BroadcastClientController.ObserverAdmission Admission(ObserverTicketClaims identity) => new()
    {
        lobbyId = identity.lobbyId, roomCode = "K7Q2MD", host = "127.0.0.1", port = Station.Port, gameMode = MatchSession.Social,
        joinTicket = ObserverTicketCodec.Sign(TicketClaims.Write(identity), Station.Secret),
        broadcastSessionId = identity.broadcastSessionId, observerId = identity.observerId, connectionGeneration = identity.connectionGeneration,
    };

    /// Starts a spectator as a person does, with a ticket in its environment, and waits for the first view. Without other options it has no screen.
    public static Side Watch(this Station station, char name, ulong generation = 1, Action<Side>? prepare = null, Look? look = null, params string[] options)
    {
        // Giving a look also drops the batch options, even when no options are named.
        var watcher = station.Client(new()
        {
            ["HOBRIN_BRIDGE_TOKEN"] = new('t', 32), ["HOBRIN_OBSERVER_ADMISSION"] = Json.Write(Admission(station.Identity(name, generation))),
        }, look, ["--broadcast-observer", .. options.Length > 0 || look is not null ? options : ["--batch", "--no-graphics"]]);
        // Runs before station time moves on, so a test can replace a transport before the wait for
        // the first view.
        prepare?.Invoke(watcher);
        station.Until(() => watcher.Broadcast() is { Fresh: true }, 10);
        return watcher;
    }
}
