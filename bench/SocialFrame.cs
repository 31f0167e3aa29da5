using System.Numerics;
using Pelmora.Engine;
using Pelmora.Game;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Bench;

/// What a player's screen costs in a social match, all of it drawn.
static class SocialFrame
{
    const int Width = 1920, Height = 1080, Rebuilds = 2000, Frames = 50;

    public static void Run(Report report)
    {
        using var stage = new SocialStage(drawn: true, guests: 0, "-screen-width", $"{Width}", "-screen-height", $"{Height}");
        stage.State = new()
        {
            MatchId = Station.MatchId, Phase = SocialPhase.Exploration, TaskThreshold = 8, CrewTasksCompleted = 3, VisibilityRadius = 3.5f,
            // Just above a whole second, so that no text changes in the next one.
            PhaseEndsAtUnixMs = stage.Now + 120_190,
        };
        stage.Own.Assigned = true;
        stage.Own.Alignment = SocialAlignment.Crew;
        stage.Tell();
        stage.Wait(9);
        var app = stage.Player.App;
        app.Frame.VerticalSync = false;

        Fog(report, app);
        HudAllocation(report, stage, app);
        using var floor = new Floor(Width, Height);
        var (time, ratio) = floor.Measure(app.Tick);
        report.Add("match-frame", time, "ms", ratio);
    }

    /// One rebuild for an eye that is somewhere else each time.
    static void Fog(Report report, App app) => app.Do(() =>
    {
        var fog = app.Scenes.First<SocialFogRenderer>()!;
        var times = new double[Rebuilds];
        var before = 0L;
        for (var i = -100; i < Rebuilds; i++)
        {
            if (i == 0) before = GC.GetAllocatedBytesForCurrentThread();
            var (sine, cosine) = MathF.SinCos(i * 0.02f);
            var start = System.Diagnostics.Stopwatch.GetTimestamp();
            fog.Follow(true, new Vector2(0, -1) + new Vector2(cosine, sine), 3.5f, 1, observer: false);
            if (i >= 0) times[i] = System.Diagnostics.Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        }
        var allocated = GC.GetAllocatedBytesForCurrentThread() - before;
        Array.Sort(times);
        report.Add("fog", times[Rebuilds / 2], "ms");
        report.Add("fog-allocation", allocated / (double)Rebuilds, "bytes a rebuild");
    });

    /// A second in which nothing new comes and no text changes.
    static void HudAllocation(Report report, SocialStage stage, App app)
    {
        // Its character sends its steps, and the network in memory copies what is sent.
        app.Do(() => stage.Player.Own!.Enabled = false);
        for (var i = 0; i < 3; i++) app.Tick();
        var before = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < Frames; i++)
        {
            stage.Time.Move(0.9 / Frames);
            app.Tick();
        }
        report.Add("hud-allocation", GC.GetAllocatedBytesForCurrentThread() - before, "bytes a second");
        app.Do(() => stage.Player.Own!.Enabled = true);
    }
}
