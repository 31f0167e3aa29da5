using System.Runtime.InteropServices;
using System.Security.Cryptography;

namespace Pelmora.Local;

/// Opens a match for a spectator: gets a ticket from the running service and starts the game with it.
static class Spectator
{
    public const string Path = "/internal/observers/";

    const string BridgeToken = "HOBRIN_BRIDGE_TOKEN";
    const int Termination = 15;
    static readonly TimeSpan Patience = TimeSpan.FromSeconds(5);

    /// Gives the exit code of the spectator's game.
    public static async Task<int> Watch(Settings settings, string room)
    {
        var service = await RunningService.Find(settings.Port);
        try
        {
            var ticket = await service.Ask<ObserverInfo>(HttpMethod.Post, Path, room);
            using var game = GameProgram.Start(settings.Game,
                ["--broadcast-observer", "--auto-room", ticket.RoomCode, "--api-url", service.Address, .. settings.GameOptions],
                new Dictionary<string, string>
                {
                    ["HOBRIN_OBSERVER_TICKET"] = ticket.ObserverTicket,
                    // It wants one even when no agent watches.
                    [BridgeToken] = Environment.GetEnvironmentVariable(BridgeToken) is { Length: > 0 } own ? own : RandomNumberGenerator.GetHexString(64, lowercase: true),
                }, redirect: false);
            // Ctrl+C reaches the game, too; a termination signal only this program.
            using var late = new CancellationTokenSource();
            using var ending = PosixSignalRegistration.Create(PosixSignal.SIGTERM, signal =>
            {
                signal.Cancel = true;
                if (!OperatingSystem.IsWindows()) _ = Signal(game.Id, Termination);
                late.CancelAfter(Patience);
            });
            try { await game.WaitForExitAsync(late.Token); }
            catch (OperationCanceledException)
            {
                game.Kill();
                await game.WaitForExitAsync();
            }
            return game.ExitCode;
        }
        catch (InvalidOperationException refusal)
        {
            Console.Error.WriteLine(refusal.Message);
            return 1;
        }
    }

    [DllImport("libc", EntryPoint = "kill")]
    static extern int Signal(int process, int signal);
}
