using System.ComponentModel;
using System.Diagnostics;
using System.Net.Sockets;
using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora;

/// The lobby service beside this program, for players who name no other.
static class LocalServices
{
    /// Starts it unless something answers there already. The game goes on meanwhile.
    public static void StartWhenNeeded(App app)
    {
        if (!string.IsNullOrEmpty(app.Arguments.Value("--api-url"))) return;
        var address = new Uri(app.State<LobbyClientSettings>().apiBaseUrl);
        _ = Task.Run(() => { if (!Answers(address)) Start(address.Port, app); });
    }

    static bool Answers(Uri address)
    {
        using var socket = new TcpClient();
        try { socket.Connect(address.Host, address.Port); }
        catch (SocketException) { return false; }
        return true;
    }

    /// It serves others, too, and so outlives this program.
    static void Start(int port, App app)
    {
        var ending = OperatingSystem.IsWindows() ? ".exe" : "";
        var here = AppContext.BaseDirectory;
        var start = new ProcessStartInfo(Path.Combine(here, "local", "pelmora-local" + ending),
            ["--port", port.ToString(), "--game", Path.Combine(here, "pelmora" + ending), "--log", Path.Combine(app.DataFolder, "local.log")])
        { CreateNoWindow = true, RedirectStandardInput = true, RedirectStandardOutput = true, RedirectStandardError = true };
        try { Process.Start(start)?.Dispose(); }
        catch (Win32Exception error) { app.Log.Warning($"There will be no rooms: the lobby service can't be started. {error.Message}"); }
    }
}
