using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora;

/// An interface without a game behind it.
sealed class PanelStage : IStage
{
    const int Height = 720;

    readonly MovedTime time = new();
    readonly float scale;
    readonly UiPanel panel;

    public PanelStage(Look look, Action<Element> build)
    {
        scale = look.Scale;
        App = new(new()
        {
            Arguments = look.Arguments, Environment = new Dictionary<string, string>(), Time = time, Output = TextWriter.Null, Offscreen = !look.InWindow, LeavesWindow = look.InWindow,
        });
        App.Scenes.Register("Empty", static _ => { });
        App.Start("Empty");
        panel = App.Scenes.Active!.Create("Interface").Add<UiPanel>();
        panel.StyleSheet = Controls.Sheet;
        build(panel.Root);
        Tick(0);
        Tick(0.1);
    }

    public App App { get; }

    public void Tick(double seconds)
    {
        panel.Scale = scale * Math.Max(1, App.Window.Height / (float)Height);
        time.Move(seconds);
        App.Tick();
    }

    public void Dispose() => App.Dispose();
}
