using Microsoft.AspNetCore.Mvc;

namespace Pelmora.Local;

/// The lobby's addresses: for players, for match servers, and for who wants to watch.
static class LobbyApi
{
    public static void MapLobbies(this IEndpointRouteBuilder routes, Lobbies lobbies)
    {
        var players = routes.MapGroup("/api/v1/lobbies");
        players.MapGet("", lobbies.List);
        players.MapPost("", (HttpContext call, [FromBody] CreateLobbyBody body) =>
            lobbies.Get(lobbies.Create(body, $"http://{Lobby.Host}:{call.Connection.LocalPort}").RoomCode, call.RequestAborted));
        players.MapGet("/{code}", (string code, CancellationToken gone) => lobbies.Get(code, gone));
        players.MapPost("/{code}/join", (string code, [FromBody] JoinLobbyBody body) => lobbies.Join(code, body));
        players.MapPost("/{code}/resume", (string code, [FromBody] ResumeLobbyBody body) => lobbies.Resume(code, body));

        // An empty answer is a good one. "{}" would be a refusal: a server that reads it three times ends.
        var servers = routes.MapGroup("/internal/game-servers/{id}");
        servers.MapPost("/ready", (string id, [FromHeader(Name = Secret)] string? secret) => lobbies.Ready(id, secret));
        servers.MapPost("/heartbeat", (string id, [FromHeader(Name = Secret)] string? secret, [FromBody] Heartbeat body) => lobbies.Beat(id, secret, body));
        servers.MapPost("/finished", (string id, [FromHeader(Name = Secret)] string? secret) => lobbies.Finished(id, secret));

        routes.MapPost(Spectator.Path + "{code}", (string code) => lobbies.Watch(code));
    }

    const string Secret = "X-Hobrin-Match-Secret";
}
