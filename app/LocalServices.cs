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
        var there = new TaskCompletionSource();
        _ = Task.Run(() => Keep(address, app, there));
        app.AfterFirstScene += () =>
        {
            if (!there.Task.IsCompleted && app.Scenes.First<LobbyMenuController>() is { } menu) menu.StartRoutine(Refresh(menu, there.Task));
        };
    }

    static async Task Keep(Uri address, App app, TaskCompletionSource there)
    {
        while (true)
        {
            if (!Answers(address))
            {
                if (!Start(address.Port, app)) return;
                for (var watch = Stopwatch.StartNew(); watch.Elapsed < Look && !Answers(address);) await Task.Delay(20);
            }
            there.TrySetResult();
            await Task.Delay(Look);
        }
    }

    /// The menu's own first look at the rooms may have come too early.
    static IEnumerator<IWait> Refresh(LobbyMenuController menu, Task there)
    {
        yield return Wait.Until(() => there.IsCompleted);
        menu.Refresh();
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
        // What is for this game's agent or spectator is for nobody else.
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
