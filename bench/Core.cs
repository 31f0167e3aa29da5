using System.Diagnostics;
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;

namespace Pelmora.Bench;

/// What the engine costs without a picture.
static class Core
{
    public static void Run(Report report)
    {
        LineCasts(report);
        FrameAllocation(report);
        Idle(report);
    }

    /// The fog of sight looks in 193 directions. The floor asks every wall by the shortest test there is for upright boxes.
    static void LineCasts(Report report)
    {
        const int rays = 193, walls = 200;
        var random = new SeededRandom(3);
        using var app = Quiet();
        var world = app.Collision;
        var plain = new Area[walls];
        for (var i = 0; i < walls; i++)
        {
            var wall = app.Scenes.Active!.Create("Wall");
            wall.Position = new((float)random.NextDouble() * 25 - 12.5f, (float)random.NextDouble() * 14 - 7, 0);
            plain[i] = wall.Add<BoxCollider>(box => box.Size = i % 2 == 0 ? new(1.14f, 0.3f) : new(0.3f, 1.14f)).Bounds;
        }
        var ends = new Vector2[rays];
        for (var i = 0; i < rays; i++)
        {
            var (sin, cos) = MathF.SinCos(MathF.Tau * i / (rays - 1));
            ends[i] = new Vector2(cos, sin) * 4.5f;
        }
        var hits = new Hit[128];
        var eye = new Vector2(0.1f, 0.2f);
        var (asked, floor) = (0, 0);
        for (var i = 0; i < rays; i++)
        {
            asked += world.LineCast(eye, eye + ends[i], hits);
            floor += Plain(plain, eye, eye + ends[i]);
        }
        if (asked != floor) throw new InvalidOperationException($"The world met {asked} walls, the loop {floor}.");

        // Both go on counting, or the compiler would leave out work that nobody looks at.
        var own = double.PositiveInfinity;
        var other = double.PositiveInfinity;
        for (var round = 0; round < 300; round++)
        {
            own = Math.Min(own, Microseconds(() => { foreach (var end in ends) asked += world.LineCast(eye, eye + end, hits); }));
            other = Math.Min(other, Microseconds(() => { foreach (var end in ends) floor += Plain(plain, eye, eye + end); }));
        }
        if (asked != floor) throw new InvalidOperationException("The answers changed.");
        report.Add("line-casts", own, "us", own / other);
    }

    static int Plain(Area[] walls, Vector2 from, Vector2 to)
    {
        var count = 0;
        var way = Vector2.One / (to - from);
        foreach (var wall in walls)
        {
            var (one, other) = ((wall.Min - from) * way, (wall.Max - from) * way);
            var (first, last) = (Vector2.Min(one, other), Vector2.Max(one, other));
            if (Math.Max(Math.Max(first.X, first.Y), 0) <= Math.Min(Math.Min(last.X, last.Y), 1)) count++;
        }
        return count;
    }

    sealed class Walker : Component
    {
        protected override void OnUpdate() => SceneObject.LocalPosition += Vector3.UnitX * (float)App.Clock.Delta;
        protected override void OnLateUpdate() => SceneObject.LocalRotation = Quaternion.Identity;
        public IEnumerator<IWait> Wander() { while (true) yield return Wait.Frame; }
    }

    static void FrameAllocation(Report report)
    {
        var time = new MovedTime();
        using var app = Quiet(time);
        for (var i = 0; i < 500; i++)
        {
            var walker = app.Scenes.Active!.Create("Walker").Add<Walker>();
            if (i % 10 == 0) walker.StartRoutine(walker.Wander());
            if (i % 5 == 0) walker.SceneObject.Add<CapsuleCollider>();
        }
        void Frames(int count)
        {
            for (var i = 0; i < count; i++)
            {
                time.Move(1 / 60.0);
                app.Tick();
            }
        }
        Frames(200);
        const int frames = 500;
        var before = GC.GetAllocatedBytesForCurrentThread();
        Frames(frames);
        report.Add("frame-allocation", (GC.GetAllocatedBytesForCurrentThread() - before) / (double)frames, "bytes");
    }

    /// The real program, waiting for something to happen.
    static void Idle(Report report)
    {
        var program = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "..", "..", "app", Path.GetFileName(Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory)), "pelmora"));
        using var process = Process.Start(program, ["--scene", "Empty", "--batch", "--no-graphics"]);
        try
        {
            Thread.Sleep(3000);
            process.Refresh();
            var (before, time) = (process.TotalProcessorTime, Stopwatch.StartNew());
            Thread.Sleep(10_000);
            process.Refresh();
            report.Add("idle", 100 * (process.TotalProcessorTime - before) / time.Elapsed, "% of a core");
        }
        finally { process.Kill(); }
    }

    static App Quiet(TimeSource? time = null)
    {
        var app = new App(new() { Arguments = ["--batch", "--no-graphics"], Time = time ?? new MachineTime() });
        app.Scenes.Register("Empty", static _ => { });
        app.Start("Empty");
        return app;
    }

    static double Microseconds(Action work)
    {
        var start = Stopwatch.GetTimestamp();
        work();
        return Stopwatch.GetElapsedTime(start).TotalMicroseconds;
    }
}
