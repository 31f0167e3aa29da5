using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// Checks whether this device draws the interface as it should: a card of glass over a chequered ground, first plain, then blurred.
/// It leaves two pictures and its verdict in a folder and ends the program, with 0 when all is well.
public sealed class UICompatibilityProbe : Component
{
    const int SettlingFrames = 30, Frames = 90;
    const float CameraSize = 3, SquarePixels = 12.5f, GlassBlur = 8;

    /// The part of the glass card that bears no text, in pixels from the top left.
    const int Left = 60, Right = 300, Top = 260, Bottom = 450;

    /// The fields are the keys, in this order.
    public sealed class Result
    {
        public string schema = "hobrin.ui-compatibility.v1";
        public string scope = "Rendered standalone probe of the retained UI toolkit in screen-overlay mode over the 2D render pipeline; no multiplayer or human-input acceptance.";
        public bool passed, native_backdrop_supported, translucent_fallback_rendered;
        public string engine_version = "", graphics = "", pipeline = "", renderer = "", failure = "";
        public int width, height, baseline_frames, blur_frames;
        public float baseline_edge_energy, blur_edge_energy, baseline_frame_ms_mean, blur_frame_ms_mean;
    }

    readonly Result result = new();
    readonly List<float> baselineFrames = [], blurFrames = [];
    readonly List<LogKind> errors = [];
    string directory = "";

    /// The folder that the program was asked to leave its verdict in. While one is named, nothing else of the game shows itself.
    public static string? Argument() => App.Current.Arguments.Value("--ui-compat-probe") is { Length: > 0 } folder ? folder : null;

    public static void Bootstrap(App app) => app.AfterFirstScene += () =>
    {
        if (Argument() is { } folder)
            app.Scenes.Lasting.Create("Offline UI Compatibility Probe").Add<UICompatibilityProbe>(probe => probe.directory = Path.GetFullPath(folder));
    };

    protected override void OnStart() => StartRoutine(Run());
    protected override void OnDestroy() => App.Log.Written -= Note;

    IEnumerator<IWait> Run()
    {
        App.Log.Written += Note;
        (App.Frame.TargetRate, App.Frame.VerticalSync) = (60, true);
        Silence<LobbyMenuView>();
        Silence<LobbyMenuController>();

        var graphics = App.Graphics;
        (result.engine_version, result.graphics, result.pipeline) = (App.Facts.EngineVersion, graphics.Api, graphics.Pipeline);
        (result.width, result.height) = (App.Window.Width, App.Window.Height);
        if (graphics.Api == "Null")
        {
            Finish("graphics_device_missing");
            yield break;
        }
        Element glass;
        try { glass = Build(); }
        catch (Exception error)
        {
            Finish("setup_" + error.GetType().Name);
            yield break;
        }

        yield return StartRoutine(Sample(baselineFrames));
        result.baseline_edge_energy = Capture("tinted-fallback.png");
        glass.Style.BackdropBlur = GlassBlur;
        yield return StartRoutine(Sample(blurFrames));
        result.blur_edge_energy = Capture("native-blur.png");

        (result.baseline_frames, result.blur_frames) = (baselineFrames.Count, blurFrames.Count);
        (result.baseline_frame_ms_mean, result.blur_frame_ms_mean) = (baselineFrames.Average(), blurFrames.Average());
        result.translucent_fallback_rendered = result.baseline_edge_energy > 0.01f;
        result.native_backdrop_supported = result.translucent_fallback_rendered && result.blur_edge_energy < 0.8f * result.baseline_edge_energy;
        result.passed = result.translucent_fallback_rendered && errors.Count == 0;
        Finish(errors.Count == 0 ? "" : "logged_errors");
    }

    void Silence<T>() where T : Component
    {
        foreach (var each in App.Scenes.All<T>()) each.Enabled = false;
    }

    void Note(LogEntry entry)
    {
        if (entry.Kind is LogKind.Error or LogKind.Exception) errors.Add(entry.Kind);
    }

    /// Ends when the last of these frames has been drawn.
    IEnumerator<IWait> Sample(List<float> frames)
    {
        for (var i = 0; i < SettlingFrames; i++) yield return Wait.Frame;
        while (frames.Count < Frames)
        {
            yield return Wait.Frame;
            frames.Add((float)(App.Clock.Delta * 1000));
        }
        yield return Wait.EndOfFrame;
    }

    Element Build()
    {
        var eye = Camera.Main ?? SceneObject.Scene.Create("Probe Camera").Add<Camera>();
        (eye.Orthographic, eye.Size, eye.SceneObject.Position) = (true, CameraSize, new(0, 0, -10));
        result.renderer = App.Graphics.RendererName;
        SceneObject.Scene.Create("Probe Backdrop").Add<SpriteRenderer>().Sprite = Chequers(App.Window.Width, App.Window.Height);

        var settings = App.Resources.Load<PanelSettings>("UI/PelmoraPanelSettings") ?? throw new InvalidOperationException("Prepare runtime UI resources before building.");
        var panel = SceneObject.Scene.Create("Probe UI").Add<UiPanel>();
        (panel.Scale, panel.StyleSheet) = (settings.Scale, App.Resources.Load<StyleSheet>("UI/Compatibility"));
        var glass = Card(panel.Root, 32, new(0.04f, 0.08f, 0.14f, 0.38f), "NATIVE GLASS", "Связь установлена · Ready");
        Card(panel.Root, 432, new(0.04f, 0.08f, 0.14f, 0.88f), "TINTED FALLBACK", "800 × 600 · Local UI");
        return glass;
    }

    /// One pixel for each square. The squares are equally large in every window and fill it, so that the verdict does not depend on its size.
    static Sprite Chequers(int width, int height)
    {
        var (across, up) = (Squares(width), Squares(height));
        var pixels = new byte[across * up * 4];
        for (var at = 0; at < across * up; at++)
        {
            Color32 color = (at % across + at / across) % 2 == 0 ? new Color(0.80f, 0.85f, 0.95f) : new Color(0.08f, 0.13f, 0.23f);
            (pixels[at * 4], pixels[at * 4 + 1], pixels[at * 4 + 2], pixels[at * 4 + 3]) = (color.Red, color.Green, color.Blue, color.Alpha);
        }
        return new(Texture.FromPixels(across, up, pixels), height / (2 * CameraSize * SquarePixels));

        // A multiple of four keeps a light square above and to the right of the middle.
        static int Squares(int length) => ((int)(length / SquarePixels) / 4 + 1) * 4;
    }

    static Element Card(Element root, float x, Color tint, string title, string subtitle)
    {
        var card = new Element();
        var style = card.Style;
        (style.Position, style.Left, style.Top, style.Width, style.Height) = (Position.Absolute, x, 60, 320, 440);
        (style.BackgroundColor, style.BorderRadius, style.PaddingLeft, style.PaddingTop) = (tint, 18, 20, 22);
        var (head, line) = (new Label(title), new Label(subtitle));
        (head.Style.FontSize, head.Style.Color) = (22, Color.White);
        (line.Style.FontSize, line.Style.Color, line.Style.MarginTop) = (16, new(0.8f, 0.9f, 1), 12);
        card.Add(head);
        card.Add(line);
        root.Add(card);
        return card;
    }

    /// Writes the screen, and says how much neighbouring pixels differ behind the glass.
    float Capture(string name)
    {
        var picture = App.Graphics.ReadScreen();
        Write(name, picture.ToPng());
        var (sum, count) = (0.0, 0);
        for (var y = Math.Max(0, picture.Height - Bottom); y < Math.Min(picture.Height - Top, picture.Height - 1); y++)
            for (var x = Left; x < Math.Min(Right, picture.Width - 1); x++, count++)
                sum += Math.Abs(Luminance(picture.At(x, y)) - Luminance(picture.At(x + 1, y)));
        return count == 0 ? 0 : (float)(sum / count);

        static float Luminance(Color color) => 0.299f * color.Red + 0.587f * color.Green + 0.114f * color.Blue;
    }

    /// A file that can't be written is an error like any other: it is logged, and so the probe fails.
    void Write(string name, byte[] bytes)
    {
        try
        {
            Directory.CreateDirectory(directory);
            File.WriteAllBytes(Path.Combine(directory, name), bytes);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException) { App.Log.Error($"{name} can't be written: {error.Message}"); }
    }

    void Finish(string failure)
    {
        result.failure = failure;
        Write("compatibility.json", System.Text.Encoding.UTF8.GetBytes(Json.Write(result, indented: true)));
        App.Quit(result.passed && errors.Count == 0 ? 0 : 1);
    }
}
