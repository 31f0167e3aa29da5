using System.Diagnostics;
using System.Numerics;
using System.Runtime.Intrinsics;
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

    /// The fog of sight looks in 193 directions. The floor asks all walls, eight at a time, by the shortest test there is for upright boxes.
    static void LineCasts(Report report)
    {
        const int rays = 193, walls = 200;
        var random = new SeededRandom(3);
        using var app = Quiet();
        var world = app.Collision;
        var plain = new Eight[walls / 8];
        for (var i = 0; i < walls; i++)
        {
            var wall = app.Scenes.Active!.Create("Wall");
            wall.Position = new((float)random.NextDouble() * 25 - 12.5f, (float)random.NextDouble() * 14 - 7, 0);
            plain[i / 8] = plain[i / 8].With(i % 8, wall.Add<BoxCollider>(box => box.Size = i % 2 == 0 ? new(1.14f, 0.3f) : new(0.3f, 1.14f)).Bounds);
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

    /// The edges of eight walls.
    readonly record struct Eight(Vector256<float> Left, Vector256<float> Bottom, Vector256<float> Right, Vector256<float> Top)
    {
        public Eight With(int number, Area wall) =>
            new(Left.WithElement(number, wall.Min.X), Bottom.WithElement(number, wall.Min.Y), Right.WithElement(number, wall.Max.X), Top.WithElement(number, wall.Max.Y));
    }

    static int Plain(Eight[] walls, Vector2 from, Vector2 to)
    {
        var count = 0;
        var way = Vector2.One / (to - from);
        var (x, y, across, up) = (Vector256.Create(from.X), Vector256.Create(from.Y), Vector256.Create(way.X), Vector256.Create(way.Y));
        foreach (ref readonly var eight in walls.AsSpan())
        {
            var (left, right, bottom, top) = ((eight.Left - x) * across, (eight.Right - x) * across, (eight.Bottom - y) * up, (eight.Top - y) * up);
            var first = Vector256.MaxNative(Vector256.MaxNative(Vector256.MinNative(left, right), Vector256.MinNative(bottom, top)), Vector256<float>.Zero);
            var last = Vector256.MinNative(Vector256.MinNative(Vector256.MaxNative(left, right), Vector256.MaxNative(bottom, top)), Vector256<float>.One);
            count += BitOperations.PopCount(Vector256.LessThanOrEqual(first, last).ExtractMostSignificantBits());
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
        using var process = Process.Start(Server.Program, ["--scene", "Empty", "--batch", "--no-graphics"]);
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
