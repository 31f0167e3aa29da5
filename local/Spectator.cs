using System.Runtime.InteropServices;
using System.Security.Cryptography;

namespace Pelmora.Local;

/// Opens a match for a spectator: gets a ticket from the running service and starts the game with it. Whoever brings no agent to turn the
/// camera gets the director.
static class Spectator
{
    public const string Path = "/internal/observers/";

    const string BridgeToken = "HOBRIN_BRIDGE_TOKEN", Endpoint = "--hobrin-endpoint";

    /// Gives the exit code of the spectator's game.
    public static async Task<int> Watch(Settings settings, string room)
    {
        var service = await RunningService.Find(settings.Port);
        try
        {
            var ticket = await service.Ask<ObserverInfo>(HttpMethod.Post, Path, room);
            var token = Environment.GetEnvironmentVariable(BridgeToken) ?? "";
            var bringsNone = token.Length == 0 && !settings.GameOptions.Contains(Endpoint);
            // The game wants one in any case.
            if (token.Length == 0) token = RandomNumberGenerator.GetHexString(64, lowercase: true);
            (WebApplication? host, string? address) = bringsNone ? await AgentRuntime.Start(new(token, Director.Play)) : default;
            await using var runtime = host;
            string[] directed = address is null ? [] : [Endpoint, address];
            using var end = new CancellationTokenSource();
            using var terminated = PosixSignalRegistration.Create(PosixSignal.SIGTERM, End);
            using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, End);
            return await GameProgram.At(settings.Game)(
                ["--broadcast-observer", "--auto-room", ticket.RoomCode, "--api-url", service.Address, .. directed, .. settings.GameOptions],
                new Dictionary<string, string> { ["HOBRIN_OBSERVER_TICKET"] = ticket.ObserverTicket, [BridgeToken] = token }, Console.WriteLine, end.Token);

            void End(PosixSignalContext signal)
            {
                signal.Cancel = true;
                end.Cancel();
            }
        }
        catch (InvalidOperationException refusal)
        {
            Console.Error.WriteLine(refusal.Message);
            return 1;
        }
    }
}
