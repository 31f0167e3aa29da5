using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// The name of a thing in the world, written above it. Without an interface there is none.
sealed class ThingName(float width)
{
    static readonly Vector3 above = new(0, 0.55f, 0);

    Label? label;

    /// Call it in every frame: the view moves.
    public void Show(string text, SceneObject thing)
    {
        if (label is null && PelmoraUI.WorldLayer is { } layer) label = PelmoraUI.Text(text, "world-label", layer);
        PelmoraUI.WorldLabel(label, thing.Position + above, width);
    }

    public void Hide() => PelmoraUI.Show(label, false);

    public void Remove()
    {
        label?.Remove();
        label = null;
    }
}
