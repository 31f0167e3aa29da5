/*
 * Runs a whole program with the shell for a test, on a clock that moves only when told and with a
 * data folder of its own. The constructor registers an empty scene with a camera, sets up the
 * shell, stores preferences and starts. Tests then act through App.Do, Press and Tick, and look
 * controls up by their text.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.Match;

namespace Pelmora.Game;

/// A program with the shell and no device behind it, on a moved clock, with preferences of its own.
sealed class Screen : IDisposable
{
    readonly StringWriter output = new();
    /// <summary>
    /// Only a name so far: nothing here creates the folder, which is why Dispose asks whether it
    /// exists.
    /// </summary>
    readonly string folder = Path.Combine(Path.GetTempPath(), "pelmora-shell-" + Guid.NewGuid().ToString("N"));

    public Screen(params string[] arguments) : this(_ => { }, ["--no-graphics", .. arguments]) { }

    /// <summary>
    /// Arguments are taken as they are, so a caller who wants no graphics has to say so. The
    /// preferences are stored before Start, for the start to find them.
    /// </summary>
    public Screen(Action<Preferences> stored, params string[] arguments)
    {
        App = new(new() { Arguments = ["--data", folder, .. arguments], Environment = new Dictionary<string, string>(), Time = Time, Output = output });
        App.Scenes.Register("Empty", scene => scene.Create("Camera").Add<Camera>(camera => (camera.IsMain, camera.Size) = (true, 1)).SceneObject.Position = new(0, 0, -10));
        AtmosphericArtCatalog.Register(App);
        PelmoraUI.Bootstrap(App);
        stored(App.Preferences);
        App.Start("Empty");
    }

    public MovedTime Time { get; } = new();
    public App App { get; }
    public string Log => output.ToString();
    public UiPanel Panel => App.Scenes.First<UiPanel>()!;
    public bool Captured => App.Do(() => PelmoraUI.InputCaptured);

    public void Tick(double seconds = 0.02)
    {
        Time.Move(seconds);
        App.Tick();
    }

    /// <summary>
    /// The key goes down and up before the one Tick, so the program has to notice a press that is
    /// over by the time it looks.
    /// </summary>
    public void Press(Key key, bool shift = false)
    {
        var keyboard = App.Input.Keyboard!;
        if (shift) keyboard.Press(Key.LeftShift);
        keyboard.Press(key);
        keyboard.Release(key);
        if (shift) keyboard.Release(Key.LeftShift);
        Tick();
    }

    public T Find<T>(string text) where T : Element => Find<T>(Panel.Root, text) ?? throw new InvalidOperationException($"Nothing shows \"{text}\".");

    static T? Find<T>(Element element, string text) where T : Element
    {
        // A label matches by its own text, another control by that of its first child if this is a
        // label. An element is tried before its children, so the outermost match wins.
        if (element is T found && (element is Label label && label.Text == text || element.Children is [Label caption, ..] && caption.Text == text)) return found;
        return element.Children.Select(child => Find<T>(child, text)).FirstOrDefault(each => each is not null);
    }

    public void Dispose()
    {
        // The program is closed first, since it may still use its folder.
        App.Dispose();
        if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
    }
}
