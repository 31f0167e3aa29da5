using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// The name of a thing in the world, written above it. Without an interface there is none.
sealed class ThingName(float width)
{
    const float Gap = 10, Line = 15;
    static readonly Vector3 above = new(0, 0.55f, 0);

    Label? label;
    float lift;

    /// Call it in every frame: the view moves.
    public void Show(string text, SceneObject thing)
    {
        if (label is null && PelmoraUI.WorldLayer is { } layer) label = PelmoraUI.Text(text, "world-label", layer);
        PelmoraUI.WorldLabel(label, thing.Position + above, width, lift: lift);
        if (label is not { Displayed: true }) return;
        lift = Meets(label) ? Line : 0;
        Nameplate.LetPass(label, 1);
    }

    /// Names of neighbours are not to be read as one: the later one stands a line higher.
    bool Meets(Label own)
    {
        var others = own.Parent!.Children;
        for (var i = 0; others[i] != own; i++)
            if (others[i] is Label { Displayed: true } other && !other.Classes.Has("player-nameplate")
                && Math.Abs(Middle(other) - Middle(own)) < (other.TextWidth + own.TextWidth) / 2 + Gap
                && Math.Abs(other.Style.Top.Value - own.Style.Top.Value - lift) < Line) return true;
        return false;
    }

    static float Middle(Label label) => label.Style.Left.Value + label.Style.Width.Value / 2;

    public void Hide() => PelmoraUI.Show(label, false);

    public void Remove()
    {
        label?.Remove();
        label = null;
    }
}
