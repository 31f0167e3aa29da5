/*
 * Draws one picture twice, through the engine and by hand with a PlainWindow, and reports the
 * engine's cost as a ratio to the other. Build describes the picture to the engine, while At, Text
 * and Draw give the same places, words and colours to the hand-drawn side, so a change to one
 * needs the like in the other. Both windows live in one process, and the right graphics context
 * must be current before either draws. First frames are timed from outside: UntilShown starts a
 * process that runs First and waits for its word.
 */
using System.Diagnostics;
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;
using Pelmora.Game;
using Pelmora.Match;
using SDL;
using SkiaSharp;
using static SDL.SDL3;

namespace Pelmora.Bench;

/// What a frame, its memory and the first frame cost beside the same picture drawn by hand.
static class Picture
{
    const int Width = 1280, Height = 720, Sprites = 500, Columns = 12, Rows = 10, Side = 32;
    const float Cell = 96, Line = 60, Font = 14;

    /// <summary>
    /// Four bytes a pixel. The first grows by 8 with each column and the second by 8 with each row:
    /// pixel 33 lies at (1, 1) and is 8, 8, 90, 220.
    /// </summary>
    static readonly byte[] pixels = [.. Enumerable.Range(0, Side * Side).SelectMany(i => new[] { (byte)(i % Side * 8), (byte)(i / Side * 8), (byte)90, (byte)220 })];

    public static void Run(Report report)
    {
        Frames(report);
        SocialFrame.Run(report);
        FirstFrames(report);
    }

    /// For a process of its own, which says when its first frame has been shown.
    public static int First(string what)
    {
        if (what == "plain")
        {
            var window = new PlainWindow(Width, Height);
            window.DrawWorld(_ => default, 0);
            using var font = new SKFont(SKTypeface.FromFamilyName("Noto Sans"), 24);
            window.DrawInterface((canvas, paint) =>
            {
                paint.Color = SKColors.White;
                canvas.DrawText("Pelmora", 100, 100, SKTextAlign.Left, font, paint);
            });
            window.Show();
        }
        else
        {
            var app = new App();
            StartScenes.Register(app);
            app.Start(StartScenes.Lobby);
            app.Tick();
        }
        // The word that UntilShown waits for. It may come only after the frame, and nothing may be
        // printed before it.
        Console.WriteLine("shown");
        return 0;
    }

    static unsafe void Frames(Report report)
    {
        using var app = new App();
        app.Scenes.Register("Picture", Build);
        app.Start("Picture");
        app.Tick();
        app.Frame.VerticalSync = false;
        // Read while the engine's context is still the current one; the PlainWindow below brings
        // its own.
        var (ownWindow, ownContext) = ((nint)SDL_GL_GetCurrentWindow(), (nint)SDL_GL_GetCurrentContext());

        using var plain = new PlainWindow(Width, Height);
        plain.Sprites(Sprites, pixels, Side);
        using var font = new SKFont(SKTypeface.FromFamilyName("Noto Sans"), Font) { Subpixel = true };
        // Every second box has words. They are laid out once here, ahead of the timing, and null
        // marks a box without any.
        var texts = Enumerable.Range(0, Columns * Rows).Select(i => i % 2 == 0 ? SKTextBlob.Create(Text(i), font) : null).ToArray();

        var (engine, hand) = (new List<double>(), new List<double>());
        for (var round = 0; round < 42; round++)
        {
            // The round before left the plain window's context current, and the engine would draw
            // into that.
            SDL_GL_MakeCurrent((SDL_Window*)ownWindow, (SDL_GLContextState*)ownContext);
            engine.Add(Time(app.Tick));
            plain.Use();
            hand.Add(Time(() =>
            {
                // At counts in units of the world and the plain window in pixels, 32 to a unit.
                plain.DrawWorld(static i => (At(i).X * Side, At(i).Y * Side), Side);
                plain.DrawInterface((canvas, paint) => Draw(canvas, paint, texts));
                plain.Show();
            }));
        }
        // The first rounds only warm up; each later one gives a ratio of its own, so that a busy machine weighs on both sides.
        report.Add("ui-frame", Middle(engine), "ms", Middle([.. engine.Zip(hand, (one, other) => one / other).Skip(12)]));

        // The last round ended with the other context.
        SDL_GL_MakeCurrent((SDL_Window*)ownWindow, (SDL_GLContextState*)ownContext);
        var before = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < 200; i++) app.Tick();
        report.Add("allocation", (GC.GetAllocatedBytesForCurrentThread() - before) / 200.0, "bytes a frame");

        double Time(Action frame)
        {
            const int frames = 10;
            // Waits for what is still under way, so that it does not count here; the second call
            // makes the frames pay for their own commands. Both act on whichever context is
            // current.
            plain.Gl.Finish();
            // Processor time of the whole process, not time on the clock, so waiting that uses no
            // processor costs nothing.
            var before = Environment.CpuUsage.TotalTime;
            for (var i = 0; i < frames; i++) frame();
            plain.Gl.Finish();
            return (Environment.CpuUsage.TotalTime - before).TotalMilliseconds / frames;
        }
    }

    static void Build(Scene scene)
    {
        // Half the height in units, 720 / 2 / 32 = 11.25, which makes a unit 32 pixels as on the
        // hand-drawn side.
        scene.Create("Camera").Add<Camera>(camera => (camera.Size, camera.Background) = (Height / 2f / Side, new(0.1f, 0.15f, 0.2f)));
        var sprite = new Sprite(Texture.FromPixels(Side, Side, pixels), Side);
        for (var i = 0; i < Sprites; i++)
        {
            var thing = scene.Create("Thing");
            thing.Position = new(At(i), 0);
            thing.Add<SpriteRenderer>(renderer => renderer.Sprite = sprite);
        }
        var panel = scene.Create("Interface").Add<UiPanel>();
        // Twelve boxes to a row: box 13 is the second of the second row, at 156 from the left and
        // 120 from the top, 88 wide and 52 high.
        for (var i = 0; i < Columns * Rows; i++)
        {
            var element = new Element();
            var style = element.Style;
            (style.Position, style.Left, style.Top) = (Position.Absolute, i % Columns * Cell + 60, i / Columns * Line + 60);
            (style.Width, style.Height, style.BackgroundColor, style.BorderRadius) = (Cell - 8, Line - 8, new(0.05f, 0.08f, 0.12f, 0.8f), 8);
            if (i % 2 == 0)
            {
                var label = new Label(Text(i));
                (label.Style.FontSize, label.Style.Color, label.Style.MarginLeft, label.Style.MarginTop) = (Font, Color.White, 8, 8);
                element.Add(label);
            }
            panel.Root.Add(element);
        }
    }

    static void Draw(SKCanvas canvas, SKPaint paint, SKTextBlob?[] texts)
    {
        for (var i = 0; i < texts.Length; i++)
        {
            var (x, y) = (i % Columns * Cell + 60, i / Columns * Line + 60);
            // The colour from Build in bytes: 0.05, 0.08, 0.12 and 0.8 times 255, rounded.
            paint.Color = new(13, 20, 31, 204);
            canvas.DrawRoundRect(x, y, Cell - 8, Line - 8, 8, 8, paint);
            if (texts[i] is not { } text) continue;
            paint.Color = SKColors.White;
            // Skia places text by its baseline, so the 23 holds the label's margin of 8 and the
            // way down to the baseline.
            canvas.DrawText(text, x + 8, y + 23, paint);
        }
    }

    /// <summary>
    /// Rows of 25, from -18 to 18 across and -9.5 to 9.5 upwards for 500 sprites. Number 26 lies at
    /// (-16.5, -8.5).
    /// </summary>
    static Vector2 At(int i) => new(i % 25 * 1.5f - 18, i / 25 - 9.5f);
    static string Text(int i) => $"Отсек {i}";

    static void FirstFrames(Report report)
    {
        var (engine, plain) = (new List<double>(), new List<double>());
        // The two take turns, and each pair gives one ratio, so a slow spell of the machine falls
        // on both.
        for (var round = 0; round < 9; round++)
        {
            engine.Add(UntilShown("engine"));
            plain.Add(UntilShown("plain"));
        }
        report.Add("first-frame", Middle(engine), "ms", Middle([.. engine.Zip(plain, (one, other) => one / other)]));
    }

    /// The build leaves this program compiled ahead in a folder of its own.
    public static string Ahead => Path.Combine(AppContext.BaseDirectory, "../../../publish/bench/release", OperatingSystem.IsWindows() ? "bench.exe" : "bench");

    /// <summary>
    /// Counts from before the process starts, so loading the program is part of it. Needs the
    /// compiled program at Ahead.
    /// </summary>
    public static double UntilShown(string what)
    {
        var watch = Stopwatch.StartNew();
        using var process = Process.Start(new ProcessStartInfo(Ahead, ["first-frame", what]) { RedirectStandardOutput = true })!;
        // A process that ends without the word gives null here and fails the run.
        if (process.StandardOutput.ReadLine() != "shown") throw new InvalidOperationException("The first frame was never shown.");
        // Taken before the wait, so that closing down does not count.
        var time = watch.Elapsed.TotalMilliseconds;
        process.WaitForExit();
        return time;
    }

    /// <summary>
    /// The value in the middle after sorting; of an even count the upper of the two, index 21 of
    /// 42. An empty list throws.
    /// </summary>
    static double Middle(List<double> values) => values.Order().ElementAt(values.Count / 2);
}
