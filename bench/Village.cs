/*
 * Measures how long a village takes to build, what its frames cost with and without graphics, and
 * how much managed memory they take. Run uses one server without graphics for the first rows and
 * one app with a picture for the rest; since that app is shared, a comparison has to clear away
 * what it sets up before the next begins. Compare gives a median time and a ratio of processor
 * time, against hashing a fixed block or against the same village in a quieter state. The weather
 * rows take their ratio from Floor instead.
 */
using System.Diagnostics;
using System.Numerics;
using System.Security.Cryptography;
using Hobrin.Presentation;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Village;

namespace Pelmora.Bench;

/// What the village costs: its building, its frames with and without a picture, and their memory.
/// Ratios compare with work of a known size in the same run, since machines differ and are busy.
static class Village
{
    const int Rounds = 15, Frames = 20, Width = 1920, Height = 1080;

    /// <summary>
    /// One MiB for Hash, so that the yardstick is the same amount of work in each run.
    /// </summary>
    static readonly byte[] block = new byte[1 << 20];

    public static void Run(Report report)
    {
        Room.Run(report);
        Compare(report, "build", () => Open("--quarn-server", "--batch", "--no-graphics").Dispose(), Hash, 1);
        using (var server = Open("--quarn-server", "--batch", "--no-graphics"))
        {
            Compare(report, "server-frame", server.Tick, Hash, 200);
            // The watch stays on while the next line counts memory. The server is disposed right
            // after, so nothing calms it.
            Alarm(server.Scenes.First<QuarnVillage>()!, server.Scenes.First<QuarnVillage>()!.Cast.residents[0]);
            report.Add("watch-server-frame-allocation", Allocated(server.Tick), "bytes a frame");
        }
        using var app = Open("-screen-width", $"{Width}", "-screen-height", $"{Height}");
        app.Frame.VerticalSync = false;
        CompareWeather(report, app);
        CompareWatch(report, "watch-frame", app, Frames);
        CompareCouncil(report, app);
        CompareBench(report, app);
        // An animal that appears brings memory with it; the median tells what every frame takes.
        var taken = new long[500];
        // The first 100 frames are let pass unmeasured, so that one-time allocations stay out of
        // the mean.
        for (var i = -100; i < taken.Length; i++)
        {
            var before = GC.GetAllocatedBytesForCurrentThread();
            app.Tick();
            if (i >= 0) taken[i] = GC.GetAllocatedBytesForCurrentThread() - before;
        }
        report.Add("allocation-mean", taken.Average(), "bytes a frame");
        Array.Sort(taken);
        report.Add("allocation", taken[taken.Length / 2], "bytes a frame");
    }

    /// The whole picture by day, in each night's weather and while the view turns, beside the least that a picture can cost.
    static void CompareWeather(Report report, App app)
    {
        var village = app.Scenes.First<QuarnVillage>()!;
        using var floor = new Floor(Width, Height);
        Add("frame", 0.5, NightWeather.Rain);
        foreach (var weather in Enum.GetValues<NightWeather>()) Add("frame-" + weather.ToString().ToLowerInvariant(), 0.9, weather);
        Add("frame-turning", 0.5, NightWeather.Rain, turning: true);

        void Add(string name, double hour, NightWeather weather, bool turning = false)
        {
            // Hour and weather are set before each frame, so that whatever a tick changes in them
            // does not add up over a measurement.
            void Draw()
            {
                (village.Clock.timeOfDay, village.Sky.nightWeather) = (hour, weather);
                // Asks for the next turn as soon as the last has ended, so the view keeps turning
                // for as long as it is measured.
                if (turning && !village.View.Turning) village.FlatView.RequestTurn(1);
                app.Tick();
            }
            // The weather of the row before has to go first.
            for (var i = 0; i < 200; i++) Draw();
            var (time, ratio) = floor.Measure(Draw);
            report.Add(name, time, "ms", ratio);
        }
    }

    /// A night of the watch, with a hunting beast and with tracks, snares and flour about, against the same night without one.
    static void CompareWatch(Report report, string name, App app, int count)
    {
        var village = app.Scenes.First<QuarnVillage>()!;
        var hunter = village.Cast.residents[0];
        var frames = 0;
        void Draw()
        {
            Night(village);
            app.Tick();
            // The last frame of a round waits until everything is drawn, so that no round pays for another.
            if (app.HasGraphics && ++frames % count == 0) app.Do(app.Graphics.ReadScreen);
        }
        // Work and yardstick are the same drawing; only Alarm or Calm before each half makes the
        // difference. A ratio of 1.2 thus means that the watch takes a fifth more processor time.
        Compare(report, name, Draw, Draw, count, () => Alarm(village, hunter), () => Calm(village));

        Alarm(village, hunter);
        report.Add(name + "-allocation", Allocated(() => { Night(village); app.Tick(); }), "bytes a frame");
        Calm(village);
    }

    /// What most frames take in memory.
    static long Allocated(Action frame)
    {
        // One figure for each of 500 frames after 100 for warming up. The median drops the odd
        // frame that allocates more, and the counter sees only the thread that calls.
        var taken = new long[500];
        for (var i = -100; i < taken.Length; i++)
        {
            var before = GC.GetAllocatedBytesForCurrentThread();
            frame();
            if (i >= 0) taken[i] = GC.GetAllocatedBytesForCurrentThread() - before;
        }
        Array.Sort(taken);
        return taken[taken.Length / 2];
    }

    /// The mill at work, with its board over the village, against the same place with the bench closed.
    static void CompareBench(Report report, App app)
    {
        var village = app.Scenes.First<QuarnVillage>()!;
        var (who, benches) = (village.Cast.Acting, village.Benches);
        // The acting person is lent to the mill, so trade and place are kept and put back at the
        // end.
        var (trade, feet) = (who.profession, who.feet);
        var mill = benches.worksites.Find(site => site.trade == 3)!;
        (who.profession, who.feet) = (mill.trade, mill.door);
        var frames = 0;
        void Draw()
        {
            village.Clock.timeOfDay = 0.5;
            // Held at 0 like the hour above, so that each frame starts from the same point of the
            // work.
            benches.work.grist = 0;
            app.Tick();
            if (++frames % Frames == 0) app.Do(app.Graphics.ReadScreen);
        }
        void Open() => BenchPuzzles.BeginWork(benches.work, mill, village.Dice.workRandom);
        Compare(report, "bench-frame", Draw, Draw, Frames, Open, benches.LeaveBench);
        Open();
        report.Add("bench-frame-allocation", Allocated(Draw), "bytes a frame");
        // With the bench closed, both halves would have drawn the same thing and the rows would
        // mean nothing.
        if (!benches.CraftOpen) throw new InvalidOperationException("The bench has closed while it was measured.");
        benches.LeaveBench();
        (who.profession, who.feet) = (trade, feet);
    }

    /// Everybody at the fire, three of them speaking, against the same place and hour without a council.
    static void CompareCouncil(Report report, App app)
    {
        var village = app.Scenes.First<QuarnVillage>()!;
        var (who, council) = (village.Cast.Acting, village.Council);
        var feet = who.feet;
        var frames = 0;
        void Draw()
        {
            (village.Clock.timeOfDay, village.Sky.nightWeather) = (0.82, NightWeather.Rain);
            // Draw serves both halves, and only a discussion needs holding: its time stays at 10,
            // and three seats get their speech prolonged by a second each frame, so it neither
            // runs out nor falls silent.
            if (council.councilPhase == CouncilPhase.Discussion)
            {
                council.councilTime = 10;
                for (var i = 0; i < 3; i++) council.CouncilSeats[i].speechUntil = village.Clock.Now + 1;
            }
            app.Tick();
            if (++frames % Frames == 0) app.Do(app.Graphics.ReadScreen);
        }
        void Gather()
        {
            (village.Watch.vigil, village.Watch.watchDay) = (Vigil.OnWatch, 1);
            village.Clock.timeOfDay = 0.66;
            who.feet = village.Benches.CouncilBellDoor;
            if (!council.TryRingCouncil()) throw new InvalidOperationException("The council's bell is silent.");
            // Nobody waits for the people to gather: with the phase's time at its full length, the
            // next tick can move the council on. The check at the end makes sure that it has
            // reached the discussion.
            council.councilTime = council.CouncilPhaseLength;
            app.Tick();
            for (var i = 0; i < 3; i++) council.CouncilSeats[i].spoken = "Я видел оборотня у мельницы";
            Draw();
            if (council.councilPhase != CouncilPhase.Discussion) throw new InvalidOperationException("Nobody came to the fire.");
        }
        void Part()
        {
            // Part also runs before the first Gather, when there is no council to end.
            if (council.CouncilActive) council.EndGathering();
            council.ResetCouncil();
            village.Watch.vigil = Vigil.Free;
            // Person and camera go to one spot beside the fire, so that the frames without a
            // council show the same place.
            who.feet = who.previousFeet = village.View.cameraFocus = VillageTables.councilFireAt + new Vector2(0, 45);
            Draw();
        }
        // Gives the first round the same start as the later ones, whose Gather follows a Part.
        Part();
        Compare(report, "council-frame", Draw, Draw, Frames, Gather, Part);
        Gather();
        report.Add("council-frame-allocation", Allocated(Draw), "bytes a frame");
        Part();
        who.feet = who.previousFeet = village.View.cameraFocus = feet;
    }

    static void Night(QuarnVillage village) => (village.Clock.timeOfDay, village.Sky.nightWeather) = (0.9, NightWeather.Rain);

    internal static void Alarm(QuarnVillage village, Resident hunter)
    {
        // Clears first, so that repeated calls end in the same state instead of heaping up marks,
        // snares and flour.
        Calm(village);
        village.Watch.vigil = Vigil.OnWatch;
        village.Watch.vampireNight = false;
        village.Hunter.Begin(hunter);
        village.Hunter.hunterRunes = 3;
        var (now, me, at) = (village.Clock.Now, village.Cast.Acting.localResident, village.FlatView.startAt);
        foreach (var person in village.Cast.residents)
            if (person != me) village.Effects.PlaceMark(person, me, QuarnItem.WispSalt, now, 27);
        // Four snares and four patches of flour in two rows, at -60, -20, 20 and 60 across from
        // the starting place.
        for (var i = 0; i < 4; i++)
        {
            village.Effects.LayWatchSnare(at + new Vector2(40 * i - 60, -30), me, now);
            village.Effects.SprinkleFlour(at + new Vector2(40 * i - 60, 30), me, now);
        }
    }

    /// <summary>
    /// The counterpart of Alarm, and also called when nothing is going on. Whatever Alarm comes to
    /// set has to be cleared here too, or it would carry over into the quiet half of a comparison.
    /// </summary>
    internal static void Calm(QuarnVillage village)
    {
        village.Watch.vigil = Vigil.Free;
        village.Hunter.TurnBack(village.Clock.Now);
        village.Cast.watchHunter = null;
        village.Effects.ClearHearthEffects();
        foreach (var person in village.Cast.residents)
        {
            village.Conditions.ClearWound(person);
            village.Satchels.Owner(person).markEnd = 0;
        }
    }

    static App Open(params string[] arguments)
    {
        // A room server without a room to report to.
        var lease = new Dictionary<string, string> { ["QUARN_WORKER_KEY"] = "key", ["QUARN_CALLBACK"] = "http://127.0.0.1:9" };
        var app = new App(new() { Arguments = [.. arguments, "--quarn-code", "ABC234", "--quarn-capacity", "8", "--quarn-port", "0"], Environment = lease });
        StartScenes.Register(app);
        app.Start(StartScenes.Flat);
        // This tick comes before the check for a built village, and so belongs to what the "build"
        // row times.
        app.Tick();
        return app.Scenes.First<QuarnVillage>() is { Built: true } ? app : throw new InvalidOperationException("Without a village there is nothing to measure.");
    }

    static void Hash() => SHA256.HashData(block);

    /// Both in turns. The ratio counts processor time: that stays the same on a busy machine.
    static void Compare(Report report, string name, Action work, Action yardstick, int count, Action? beforeWork = null, Action? beforeYardstick = null)
    {
        var (times, ratios) = (new List<double>(), new List<double>());
        for (var round = 0; round < Rounds; round++)
        {
            // The preparations stand outside Time, so their cost enters neither half.
            beforeWork?.Invoke();
            var (time, effort) = Time(work, count);
            beforeYardstick?.Invoke();
            // Without a preparation the yardstick is the hash, run 20 times. With one it is the
            // same drawing, which has to run as often as the work: Draw reads the screen every so
            // many frames, and the last frame of each half must be such a one.
            var (_, other) = Time(yardstick, beforeYardstick is null ? 20 : count);
            // Three of the 15 rounds are for warming up. Of the 12 left, index 6 after sorting is
            // the upper of the two middle values.
            if (round < 3) continue;
            times.Add(time);
            ratios.Add(effort / other);
        }
        times.Sort();
        ratios.Sort();
        // Time and ratio are sorted apart, so the two medians may come from different rounds.
        report.Add(name, times[times.Count / 2], "ms", ratios[ratios.Count / 2]);
    }

    static (double Milliseconds, double Effort) Time(Action work, int count)
    {
        // The processor time is that of the whole process with all its threads, so the effort can
        // exceed the time on the clock. Both are divided by the count: 100 ms for 20 frames are 5
        // for one.
        var (watch, before) = (Stopwatch.StartNew(), Environment.CpuUsage.TotalTime);
        for (var i = 0; i < count; i++) work();
        return (watch.Elapsed.TotalMilliseconds / count, (Environment.CpuUsage.TotalTime - before).TotalMilliseconds / count);
    }
}
