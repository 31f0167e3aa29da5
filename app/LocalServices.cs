using System.ComponentModel;
using System.Diagnostics;
using System.Globalization;
using Pelmora.Engine;
using Pelmora.Game;
using Pelmora.Local;
using Pelmora.Match;
using Pelmora.Village;

namespace Pelmora;

/// The services beside this program, for players who name no others: lobbies, and the village's rooms.
static class LocalServices
{
    static readonly TimeSpan Look = TimeSpan.FromSeconds(5);
    static readonly string folder = Path.Combine(AppContext.BaseDirectory, "local");

    /// Sees to it, beside the game, that this build's own service answers, and tells the game where.
    public static void Keep(App app, string scene)
    {
        if (scene == Pelmora.Game.StartScenes.Lobby) KeepLobby(app);
        else if (scene == Pelmora.Village.StartScenes.Flat) KeepVillage(app);
    }

    static void KeepLobby(App app)
    {
        if (!string.IsNullOrEmpty(app.Arguments.Value("--api-url")) || app.Do(UICompatibilityProbe.Argument) is not null) return;
        var lobby = app.State<LobbyClientSettings>();
        var usual = new Uri(lobby.apiBaseUrl);
        var there = new TaskCompletionSource();
        _ = Task.Run(() => Keep(usual.Port, app, port =>
        {
            // An address without a port of its own keeps the very text that the menu shows.
            if (port != new Uri(lobby.apiBaseUrl).Port) lobby.apiBaseUrl = new UriBuilder(usual) { Port = port }.Uri.ToString().TrimEnd('/');
            there.TrySetResult();
        }));
        app.AfterFirstScene += () =>
        {
            if (!there.Task.IsCompleted && app.Scenes.First<LobbyMenuController>() is { } menu) menu.StartRoutine(Refresh(menu, there.Task));
        };
    }

    static void KeepVillage(App app)
    {
        if (app.Arguments.Has("--quarn-server") || !string.IsNullOrEmpty(app.Arguments.Value("--quarn-api"))) return;
        var rooms = app.State<RoomService>();
        (rooms.BaseUrl, rooms.Starting) = (Address(About.UsualPort), true);
        _ = Task.Run(async () =>
        {
            try { await Keep(About.UsualPort, app, port => (rooms.BaseUrl, rooms.Starting) = (Address(port), false)); }
            finally { rooms.Starting = false; }
        });

        static string Address(int port) => $"http://127.0.0.1:{port}/quarn-api";
    }

    /// Says `there` with the port each time it has looked.
    static async Task Keep(int usual, App app, Action<int> there)
    {
        using var web = About.Web(TimeSpan.FromSeconds(2));
        var known = 0;
        while (true)
        {
            var (ours, free) = await Find(known);
            if (ours == 0)
            {
                if (!Start(free, app)) return;
                for (var watch = Stopwatch.StartNew(); watch.Elapsed < Look && ours == 0; (ours, _) = await Find(free)) await Task.Delay(20);
            }
            there(known = ours == 0 ? free : ours);
            await Task.Delay(Look);
        }

        // Looked at afresh: it may have been built again beside a game that plays.
        Task<(int Port, int Free)> Find(int known) => About.In(folder).Find(web, usual, known);
    }

    /// The menu's own first look at the rooms may have come too early.
    static IEnumerator<IWait> Refresh(LobbyMenuController menu, Task there)
    {
        yield return Wait.Until(() => there.IsCompleted);
        menu.Refresh();
    }

    /// It serves others, too, and so outlives this program.
    static bool Start(int port, App app)
    {
        var game = Path.Combine(AppContext.BaseDirectory, OperatingSystem.IsWindows() ? "pelmora.exe" : "pelmora");
        var start = new ProcessStartInfo(Path.Combine(folder, OperatingSystem.IsWindows() ? "pelmora-local.exe" : "pelmora-local"),
            ["--port", port.ToString(CultureInfo.InvariantCulture), "--game", game, "--log", Path.Combine(app.DataFolder, "local.log")])
        { CreateNoWindow = true, RedirectStandardInput = true, RedirectStandardOutput = true, RedirectStandardError = true };
        // What is for this game's agent or spectator is for nobody else.
        foreach (var name in About.PrivateVariables) start.Environment.Remove(name);
        try
        {
            Process.Start(start)?.Dispose();
            return true;
        }
        catch (Win32Exception error)
        {
            app.Log.Warning($"There are no rooms to join: the local service can't be started. {error.Message}");
            return false;
        }
    }
}
