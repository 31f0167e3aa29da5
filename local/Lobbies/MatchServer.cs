/*
 * Runs the game program as a dedicated server for one room and watches over it until it has ended.
 * Run starts it up to five times, and Start handles one attempt and returns its exit code. The two
 * share the room with Lobbies, whose report methods set its status and LastHeard while Start
 * waits.
 */
using System.Globalization;

namespace Pelmora.Local;

/// The process that serves one match.
sealed class MatchServer(Lobby room, Settings settings, Log log, RunGame run)
{
    const int PortTaken = 3;
    const int MostPorts = 5;

    /// It gives up by itself before these have passed, unless it hangs.
    static readonly TimeSpan StartLimit = TimeSpan.FromSeconds(60), ReportLimit = TimeSpan.FromSeconds(30);
    static readonly TimeSpan Look = TimeSpan.FromSeconds(1);

    /// Until it has ended for good.
    public async Task Run(string service)
    {
        try
        {
            for (var port = 1; port <= MostPorts; port++)
            {
                var code = await Start(service);
                log.Write($"{room}: its server has ended with code {code}.");
                // Only code 3 before the room was ever ready earns another try on a fresh port; a
                // match that people could already enter isn't started anew.
                if (code != PortTaken || room.WasReady) return;
                room.Port = GameProgram.FreeUdpPort();
            }
        }
        catch (Exception error) { log.Write($"{room}: {error.Message}"); }
    }

    async Task<int> Start(string service)
    {
        // Each attempt gets the full start limit, since time spent on an earlier one would
        // otherwise count as silence.
        room.LastHeard = settings.Time.GetTimestamp();
        using var end = new CancellationTokenSource();
        var ended = run(
            [
                "--dedicated-server", "--batch", "--no-graphics",
                "--match-id", room.Id, "--room-code", room.RoomCode,
                "--game-version", room.GameVersion, "--protocol-version", room.ProtocolVersion, "--game-mode", room.GameMode,
                "--port", room.Port.ToString(CultureInfo.InvariantCulture), "--max-players", room.MaxPlayers.ToString(CultureInfo.InvariantCulture),
                .. settings.GameOptions,
            ],
            new Dictionary<string, string> { ["HOBRIN_INTERNAL_API_URL"] = service, ["HOBRIN_MATCH_SECRET"] = Convert.ToBase64String(room.Secret) },
            line => log.Write($"{room}: {line}"), end.Token);
        // The limit is chosen anew each second: 40 seconds of silence are allowed while starting,
        // but end a server that was ready.
        while (settings.Time.GetElapsedTime(room.LastHeard) < (room.WasReady ? ReportLimit : StartLimit))
            if (await Task.WhenAny(ended, Task.Delay(Look, settings.Time)) == ended) return await ended;
        log.Write($"{room}: its server says nothing any more and is ended.");
        end.Cancel();
        // Lobbies frees the server's place only after Run returns, so the cancelled run is awaited
        // first.
        return await ended;
    }
}
