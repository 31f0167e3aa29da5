using System.Diagnostics;
using System.Security.Cryptography;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Hamlet;

namespace Pelmora.Bench;

/// What the hamlet costs: its building, its frames beside the least that a picture can cost, and their memory.
static class Hamlet
{
    const int Width = 1280, Height = 720, Builds = 9, Frames = 500;

    static readonly byte[] block = new byte[20 << 20];

    public static void Run(Report report)
    {
        Build(report);

        using var app = Open("-screen-width", $"{Width}", "-screen-height", $"{Height}");
        app.Frame.VerticalSync = false;
        using (var floor = new Floor(Width, Height))
        {
            var (still, ratio) = floor.Measure(app.Tick);
            report.Add("frame", still, "ms", ratio);
            // Round and round, past all eight paintings of every house.
            app.Input.Keyboard!.Press(Key.E);
            var (turning, more) = floor.Measure(app.Tick);
            report.Add("frame-turning", turning, "ms", more);
        }

        // Still turning, and walking in a circle by it.
        app.Input.Keyboard.Press(Key.W);
        for (var i = 0; i < 100; i++) app.Tick();
        var before = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < Frames; i++) app.Tick();
        report.Add("allocation", (GC.GetAllocatedBytesForCurrentThread() - before) / (double)Frames, "bytes a frame");
    }

    /// Against hashing 20 MB, a work of known size: machines differ.
    static void Build(Report report)
    {
        var (times, ratios) = (new List<double>(), new List<double>());
        for (var round = 0; round < Builds; round++)
        {
            var time = Time(static () => Open("--batch", "--no-graphics").Dispose());
            times.Add(time);
            ratios.Add(time / Time(static () => SHA256.HashData(block)));
        }
        report.Add("build", Middle(times), "ms", Middle(ratios));
    }

    static App Open(params string[] arguments)
    {
        var app = new App(new() { Arguments = arguments });
        StartScenes.Register(app);
        app.Start("QuarnOrbit");
        app.Tick();
        return app.Scenes.First<QuarnOrbitWorld>() is { Cels.Count: > 0 } ? app : throw new InvalidOperationException("Without a hamlet there is nothing to measure.");
    }

    static double Time(Action work)
    {
        var watch = Stopwatch.StartNew();
        work();
        return watch.Elapsed.TotalMilliseconds;
    }

    static double Middle(List<double> values) => values.Order().ElementAt(values.Count / 2);
}
