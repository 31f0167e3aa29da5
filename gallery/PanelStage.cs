/*
 * Puts an interface into an empty scene and sets its scale before every frame, so that it follows
 * the window.
 */
using Pelmora.Engine.Ui;

namespace Pelmora;

/// An interface without a game behind it.
sealed class PanelStage : AppStage
{
    const int Height = 720;

    readonly float scale;
    readonly UiPanel panel;

    public PanelStage(Look look, Action<Element> build) : base(look, static app => app.Scenes.Register("Empty", static _ => { }), "Empty")
    {
        scale = look.Scale;
        panel = App.Scenes.Active!.Create("Interface").Add<UiPanel>();
        panel.StyleSheet = Controls.Sheet;
        build(panel.Root);
    }

    public override void Tick(double seconds)
    {
        // A window 1440 high doubles the look's scale; one below 720 leaves it as it is.
        panel.Scale = scale * Math.Max(1, App.Window.Height / (float)Height);
        base.Tick(seconds);
    }
}
