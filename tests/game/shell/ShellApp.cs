/*
 * Runs the program with its start scenes for a test, on a moved clock and in a temporary folder
 * that holds the given preferences. The constructor only builds it; Started also adds
 * --no-graphics, starts a scene and ticks once, so that the controls can be used. Press and Click
 * feed the input devices and tick by themselves, while Find and All search the panel's tree.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

/// A program with an interface but no window, on a clock that the test moves, with preferences of its own.
sealed class ShellApp : IDisposable
{
    readonly StringWriter output = new();
    /// <summary>
    /// Created right away, because the constructor writes the preferences into it before the
    /// program exists.
    /// </summary>
    readonly string data = Directory.CreateTempSubdirectory("pelmora-shell-").FullName;

    public ShellApp(string preferences = "{}", params string[] arguments)
    {
        File.WriteAllText(Path.Combine(data, "preferences.json"), preferences);
        // The service address is on the local machine, so the lobby asks no service elsewhere. The
        // caller's arguments come last.
        App = new(new() { Arguments = ["--data", data, "--api-url", "http://127.0.0.1:1", .. arguments], Environment = new Dictionary<string, string>(), Time = Time, Output = output });
        Match.StartScenes.Register(App);
        App.Scenes.Register("Empty", _ => { });
    }

    public MovedTime Time { get; } = new();
    public App App { get; }
    public string Log => output.ToString();
    /// <summary>
    /// Read from the disk at each call, so it shows what has been saved and not what the program
    /// merely holds.
    /// </summary>
    public string Stored => File.ReadAllText(Path.Combine(data, "preferences.json"));

    public UiPanel Panel => App.Scenes.First<UiPanel>()!;

    public static ShellApp Started(string preferences = "{}", string scene = "Empty", params string[] arguments)
    {
        var test = new ShellApp(preferences, ["--no-graphics", .. arguments]);
        test.App.Start(scene);
        test.Tick();
        return test;
    }

    public void Tick(double seconds = 0.02)
    {
        Time.Move(seconds);
        App.Tick();
    }

    /// <summary>
    /// All the keys are down together for a whole tick, which makes several of them a chord, and a
    /// second tick lets the program see them released.
    /// </summary>
    public void Press(params Key[] keys)
    {
        foreach (var key in keys) App.Input.Keyboard!.Press(key);
        Tick();
        foreach (var key in keys) App.Input.Keyboard!.Release(key);
        Tick();
    }

    public void Click(Element element)
    {
        // Panel units times the scale give pixels, and the mouse counts its height from the
        // bottom. At scale 1 in a window 720 high, a middle at (100, 50) becomes (100, 670).
        var middle = element.WorldRect.Center * Panel.Scale;
        App.Input.Mouse!.Move(new Vector2(middle.X, App.Window.Height - middle.Y));
        App.Input.Mouse.Press();
        App.Input.Mouse.Release();
        Tick();
    }

    /// The first control of this kind that says this.
    public T Find<T>(string text) where T : Element =>
        All<T>(Panel.Root).First(each => each is Label label ? label.Text == text : each.Children.OfType<Label>().Any(label => label.Text == text));

    /// <summary>
    /// Parents come before their children, and the search goes on below elements of other kinds.
    /// </summary>
    public static IEnumerable<T> All<T>(Element top) where T : Element =>
        top.Children.SelectMany(All<T>).Prepend(top).OfType<T>();

    public void Dispose()
    {
        App.Dispose();
        Directory.Delete(data, recursive: true);
    }
}
