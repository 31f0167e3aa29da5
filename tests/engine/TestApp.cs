/*
 * Starts an App in batch mode without graphics, with an empty environment and an empty scene
 * already active, so that a test can use it at once and then drive it by Tick.
 */
namespace Pelmora.Engine;

/// An App without devices, on a clock that the test moves, whose log can be read.
sealed class TestApp : IDisposable
{
    readonly StringWriter output = new();

    public TestApp(params string[] arguments)
    {
        App = new(new()
        {
            Arguments = ["--batch", "--no-graphics", .. arguments],
            Environment = new Dictionary<string, string>(),
            Time = Time,
            Output = output,
        });
        App.Scenes.Register("Empty", _ => { });
        App.Start("Empty");
    }

    public MovedTime Time { get; } = new();
    public App App { get; }
    public string Log => output.ToString();
    public Scene Scene => App.Scenes.Active!;

    /// <summary>
    /// Time moves before the frame runs, so each frame sees delta seconds gone, by default one
    /// fixed step.
    /// </summary>
    public void Tick(int frames = 1, double delta = Clock.FixedStep)
    {
        for (var i = 0; i < frames; i++)
        {
            Time.Move(delta);
            App.Tick();
        }
    }

    public void Dispose() => App.Dispose();
}
