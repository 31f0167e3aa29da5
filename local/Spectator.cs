using System.Globalization;
using System.Net.Http.Json;
using System.Security.Cryptography;
using System.Text.Json;

namespace Pelmora.Local;

/// Opens a match for a spectator: gets a ticket from the running service and starts the game with it.
static class Spectator
{
    public const string Path = "/internal/observers/";

    const string BridgeToken = "HOBRIN_BRIDGE_TOKEN";

    /// Gives the exit code of the spectator's game.
    public static async Task<int> Watch(Settings settings, string room)
    {
        var service = $"http://{Lobby.Host}:{settings.Port.ToString(CultureInfo.InvariantCulture)}";
        try
        {
            var ticket = await Ticket(service, room);
            using var game = GameProgram.Start(settings.Game,
                ["--broadcast-observer", "--auto-room", ticket.RoomCode, "--api-url", service, .. settings.GameOptions],
                new Dictionary<string, string>
                {
                    ["HOBRIN_OBSERVER_TICKET"] = ticket.ObserverTicket,
                    // It wants one even when no agent watches.
                    [BridgeToken] = Environment.GetEnvironmentVariable(BridgeToken) is { Length: > 0 } own ? own : RandomNumberGenerator.GetHexString(64, lowercase: true),
                }, redirect: false);
            await game.WaitForExitAsync();
            return game.ExitCode;
        }
        catch (InvalidOperationException refusal)
        {
            Console.Error.WriteLine(refusal.Message);
            return 1;
        }
    }

    static async Task<ObserverInfo> Ticket(string service, string room)
    {
        using var web = new HttpClient(new SocketsHttpHandler { UseProxy = false, AllowAutoRedirect = false }) { Timeout = TimeSpan.FromSeconds(10) };
        Exception? fault = null;
        try
        {
            using var answer = await web.PostAsync(service + Path + Uri.EscapeDataString(room), null);
            if (!answer.IsSuccessStatusCode)
            {
                if (await answer.Content.ReadFromJsonAsync<ErrorEnvelope>() is { Error.Message: { } message }) throw new InvalidOperationException(message);
            }
            else if (await answer.Content.ReadFromJsonAsync<ObserverInfo>() is { ObserverTicket: not null, RoomCode: not null } ticket) return ticket;
        }
        catch (Exception error) when (error is HttpRequestException or OperationCanceledException or JsonException) { fault = error; }
        throw new InvalidOperationException($"No lobby service answers at {service}.", fault);
    }
}
