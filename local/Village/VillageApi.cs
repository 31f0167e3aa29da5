/*
 * Maps the village's HTTP addresses onto VillageRooms and VillageServers. Players use one group
 * and room servers the other, which also passes on the key from the request's header. Each call
 * hands over the servers' current time, so rooms keep no clock of their own. Grants from joining
 * and resuming pass through Secured here, while Create does that itself.
 */
using Microsoft.AspNetCore.Mvc;

namespace Pelmora.Local;

/// The village's addresses: for players, and for its room servers. Errors are one sentence for the player.
static class VillageApi
{
    const string Players = "/quarn-api", Workers = "/quarn-worker";

    /// <summary>
    /// Whole segments count, in any case: "/quarn-api/rooms" is owned, "/quarn-apis" is not.
    /// </summary>
    public static bool Owns(PathString path) => path.StartsWithSegments(Players) || path.StartsWithSegments(Workers);

    public static void MapVillage(this IEndpointRouteBuilder routes, VillageServers servers)
    {
        var rooms = servers.Rooms;
        var players = routes.MapGroup(Players + "/rooms");
        players.MapGet("", () => rooms.List(servers.Now));
        // The new room server reports back to the port this request came in on.
        players.MapPost("", (HttpContext call, [FromBody] VillageRequest wish) => servers.Create(wish, $"http://127.0.0.1:{call.Connection.LocalPort}"));
        players.MapGet("/{code}", (string code) => rooms.Get(code, servers.Now));
        players.MapPost("/{code}/join", (string code, [FromBody] VillageRequest wish) => servers.Secured(rooms.Join(code, wish, servers.Now)));
        players.MapPost("/{code}/resume", (string code, [FromBody] VillageRequest wish) => servers.Secured(rooms.Resume(code, wish, servers.Now)));
        players.MapPost("/{code}/leave", (string code, [FromBody] VillageRequest wish) => rooms.Leave(code, wish, servers.Now));

        var workers = routes.MapGroup(Workers + "/{code}");
        workers.MapPost("/redeem", (string code, HttpContext call, [FromBody] VillageRequest wish) => rooms.Redeem(code, Key(call), wish, servers.Now));
        workers.MapPost("/beat", (string code, HttpContext call, [FromBody] VillageBeat beat) => rooms.Beat(code, Key(call), beat, servers.Now));
    }

    /// <summary>
    /// Null without the exact prefix "Bearer "; no room's key matches that, so the caller is
    /// refused.
    /// </summary>
    static string? Key(HttpContext call) =>
        call.Request.Headers.Authorization.ToString() is var header && header.StartsWith("Bearer ", StringComparison.Ordinal) ? header["Bearer ".Length..] : null;
}
