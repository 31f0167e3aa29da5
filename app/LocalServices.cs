using System.ComponentModel;
using System.Diagnostics;
using System.Net.Sockets;
using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora;

/// The lobby service beside this program, for players who name no other.
static class LocalServices
{
    static readonly TimeSpan Look = TimeSpan.FromSeconds(5);

    /// Sees to it, beside the game, that something answers at the usual address.
    public static void Keep(App app)
    {
        if (!string.IsNullOrEmpty(app.Arguments.Value("--api-url"))) return;
        var address = new Uri(app.State<LobbyClientSettings>().apiBaseUrl);
        _ = Task.Run(async () =>
        {
            while (Answers(address) || Start(address.Port, app)) await Task.Delay(Look);
        });
    }

    static bool Answers(Uri address)
    {
        using var socket = new TcpClient();
        try { socket.Connect(address.Host, address.Port); }
        catch (SocketException) { return false; }
        return true;
    }

    /// It serves others, too, and so outlives this program.
    static bool Start(int port, App app)
    {
        var ending = OperatingSystem.IsWindows() ? ".exe" : "";
        var here = AppContext.BaseDirectory;
        var start = new ProcessStartInfo(Path.Combine(here, "local", "pelmora-local" + ending),
            ["--port", port.ToString(), "--game", Path.Combine(here, "pelmora" + ending), "--log", Path.Combine(app.DataFolder, "local.log")])
        { CreateNoWindow = true, RedirectStandardInput = true, RedirectStandardOutput = true, RedirectStandardError = true };
        // A token is for the agent of this game, who may be somebody else's.
        foreach (var name in (string[])["HOBRIN_BRIDGE_TOKEN", "HOBRIN_OBSERVER_TICKET", "HOBRIN_OBSERVER_ADMISSION"]) start.Environment.Remove(name);
        try
        {
            Process.Start(start)?.Dispose();
            return true;
        }
        catch (Win32Exception error)
        {
            app.Log.Warning($"There are no rooms to join: the lobby service can't be started. {error.Message}");
            return false;
        }
    }
}
