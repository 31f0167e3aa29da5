using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Lights up a console: its rim while the player can do something there, all of it while he works at it.
public sealed class ConsoleLight : Component
{
    const float Pace = 9, Faintest = 0.01f;

    SpriteRenderer? light;
    float near, works;

    /// The terminal that this console stands for.
    public string Terminal = "";

    protected override void OnWake()
    {
        if (!App.HasWindow || App.Resources.Load<Material>("Art/ConsoleLight") is not { Supported: true } material)
        {
            Enabled = false;
            return;
        }
        light = Scene.Create("Light", SceneObject).Add<SpriteRenderer>(drawn => (drawn.Sprite, drawn.Material, drawn.Enabled) = (SceneObject.Get<SpriteRenderer>()!.Sprite, material, false));
    }

    protected override void OnLateUpdate()
    {
        var screens = NetworkSocialMatch.LocalOwner?.SceneObject.Get<SocialClientUI>();
        var offers = screens?.OffersAt(Terminal) == true;
        var step = PelmoraUI.ReducedMotion ? 1 : 1 - MathF.Exp(-Pace * (float)App.Clock.Delta);
        near += ((offers ? 1 : 0) - near) * step;
        works += ((offers && screens!.Works ? 1 : 0) - works) * step;
        light!.Enabled = near > Faintest;
        light.Color = new(near, works, 0);
    }
}
