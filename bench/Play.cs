/*
 * Times a player's way from the start of the process through the lobby to the first steps in a
 * match. Run has Round start a child process for each round, which ends up in Once; Once prints
 * its figures as the last line, and Round reads them back. Inside Once the app is driven by hand:
 * Wait and Until both call Frame, which keeps the pace and notes the longest frame.
 */
using System.Diagnostics;
using System.Globalization;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.Game;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Bench;

/// What a player meets on the way into a match: the published program with its own services, drawn without a graphics card.
/// Each round is a process of its own that says how it went; the best of them is the one that nothing else has disturbed.
static class Play
{
    const int Rounds = 5;
    /// <summary>
    /// Seconds on the app's real clock; Patience is the limit for each single Until.
    /// </summary>
    const double Settling = 4, Resting = 10, Patience = 60;

    /// <summary>
    /// The order is that of the numbers Once prints. Round checks how many there are, not which is
    /// which.
    /// </summary>
    static readonly (string Name, string Unit)[] measures = [("lobby", "ms"), ("rest", "% of a core"), ("join", "ms"), ("longest-frame", "ms"), ("memory", "MB")];

    public static void Run(Report report)
    {
        var rounds = Enumerable.Range(0, Rounds).Select(_ => Round()).ToList();
        var window = Enumerable.Range(0, Rounds).Min(_ => Picture.UntilShown("plain"));
        for (var i = 0; i < measures.Length; i++)
        {
            // Each measure takes its own minimum, so the figures may come from different rounds.
            var best = rounds.Min(round => round[i]);
            report.Add(measures[i].Name, best, measures[i].Unit, i == 0 ? best / window : null);
        }
    }

    static double[] Round()
    {
        // The stamp is taken before the child exists, so the lobby's time includes starting the
        // process and its runtime.
        var start = Stopwatch.GetTimestamp();
        using var process = System.Diagnostics.Process.Start(new ProcessStartInfo(Picture.Ahead, ["play-once", start.ToString(CultureInfo.InvariantCulture)]) { RedirectStandardOutput = true })!;
        // Reading comes before waiting: a child that had filled the pipe would otherwise never
        // exit.
        var said = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        var last = said.TrimEnd().Split('\n')[^1].Split(' ');
        return process.ExitCode == 0 && last.Length == measures.Length
            ? [.. last.Select(word => double.Parse(word, CultureInfo.InvariantCulture))]
            : throw new InvalidOperationException($"The player never walked: {said}");
    }

    /// One player, from the start of his program on. It is put together as `app/Program.cs` does it, beside the published program.
    public static int Once(long start)
    {
        // AppContext.BaseDirectory answers with this value from here on, so it is set before the
        // app is built.
        AppContext.SetData("APP_CONTEXT_BASE_DIRECTORY", Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../app/release")) + Path.DirectorySeparatorChar);
        var data = Directory.CreateTempSubdirectory("pelmora-play-");
        using var app = new App(new() { Arguments = ["--data", data.FullName, "-screen-width", "1920", "-screen-height", "1080"] });
        // Who has played before is not shown how.
        app.Preferences.Set("Pelmora.TutorialSeen", 1);
        Games.Register(app);
        LocalServices.Keep(app, StartScenes.Lobby);
        app.Start(StartScenes.Lobby);
        var view = app.Scenes.First<LobbyMenuView>()!;
        var (first, next, longest) = (view.Status, app.Clock.RealTime, 0.0);

        // The lobby counts as ready when its status text has changed from the first one and the
        // button can be pressed.
        Until(() => view.Status != first && Find(app.Scenes.First<UiPanel>()?.Tree.Root, "Create room") is { Enabled: true });
        var lobby = Stopwatch.GetElapsedTime(start).TotalMilliseconds;

        Wait(Settling);
        // Processor time of all threads against real time: 0.5 s of work in 10 s is 5 % of a core.
        var (effort, from) = (Environment.CpuUsage.TotalTime, app.Clock.RealTime);
        Wait(Resting);
        var rest = 100 * (Environment.CpuUsage.TotalTime - effort).TotalSeconds / (app.Clock.RealTime - from);

        view.GameMode = MatchSession.Sandbox;
        app.Do(() => Find(app.Scenes.First<UiPanel>()!.Tree.Root, "Create room")!.Focus());
        // Both are set just before the key press, so frames of the lobby count neither for the
        // join nor for the longest frame.
        from = app.Clock.RealTime;
        longest = 0;
        Press(Key.Enter);
        NetworkCharacter? own = null;
        Until(() => (own = app.Scenes.First<Network>()?.LocalPlayerObject?.SceneObject.Get<NetworkCharacter>()) is not null);
        app.Input.Keyboard!.Press(Key.D);
        // The place is noted before another frame runs, so the first visible movement ends the
        // join.
        var place = own!.PresentationPosition;
        Until(() => own.PresentationPosition != place);
        var join = 1000 * (app.Clock.RealTime - from);
        // What is unpacked late holds up the first steps.
        Wait(1);
        // Taken before the next Wait, whose frames would still raise it.
        var frame = 1000 * longest;
        app.Input.Keyboard.Release(Key.D);
        Wait(Settling);
        using var self = System.Diagnostics.Process.GetCurrentProcess();
        var memory = self.WorkingSet64 / 1e6;
        app.Dispose();
        data.Delete(true);
        Console.WriteLine(string.Join(' ', new[] { lobby, rest, join, frame, memory }.Select(value => value.ToString("0.###", CultureInfo.InvariantCulture))));
        return 0;

        void Press(Key key)
        {
            app.Input.Keyboard!.Press(key);
            app.Input.Keyboard.Release(key);
        }

        void Wait(double seconds)
        {
            var end = app.Clock.RealTime + seconds;
            while (app.Clock.RealTime < end) Frame();
        }

        void Until(Func<bool> done)
        {
            var end = app.Clock.RealTime + Patience;
            // The condition is asked before the first frame, so one that already holds costs no
            // frame.
            while (!app.Do(done))
            {
                if (app.Clock.RealTime > end) throw new TimeoutException($"Nothing more comes. The lobby says: {view.Status}");
                Frame();
            }
        }

        // As `App.Run` does it.
        void Frame()
        {
            var before = app.Clock.RealTime;
            app.Tick();
            longest = Math.Max(longest, app.Clock.RealTime - before);
            if (app.Frame.TargetRate <= 0) return;
            // The schedule may lag by one step at most. After a frame of 100 ms at 60 a second it
            // does not rush through the lost frames to catch up.
            next = Math.Max(next + 1.0 / app.Frame.TargetRate, app.Clock.RealTime - 1.0 / app.Frame.TargetRate);
            if (next > app.Clock.RealTime) Thread.Sleep(TimeSpan.FromSeconds(next - app.Clock.RealTime));
        }
    }

    /// <summary>
    /// Searches depth first and gives the first match. A missing element gives null, so callers may
    /// pass a panel that is not there yet.
    /// </summary>
    static Button? Find(Element? element, string text)
    {
        if (element is Button button && button.Text == text) return button;
        foreach (var child in element?.Children ?? [])
            if (Find(child, text) is { } found) return found;
        return null;
    }
}
