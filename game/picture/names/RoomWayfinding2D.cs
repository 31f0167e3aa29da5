using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// Writes the names of rooms onto their floors: faintly where it is dark, and nowhere a part of one.
public sealed class RoomWayfinding2D : Component
{
    const float LabelWidth = 156, InTheDark = 0.5f;

    public readonly record struct Marker(Vector2 World, string Text);

    Marker[] markers = [];
    Label?[] labels = [];

    public void Configure(params Marker[] values)
    {
        Forget();
        markers = [.. values];
        labels = new Label?[markers.Length];
    }

    protected override void OnLateUpdate()
    {
        if (markers.Length == 0 || PelmoraUI.WorldLayer is not { } layer) return;
        // A spectator without a view has a black picture, and nothing to name in it.
        var blind = PresentationSight.Observer && !PresentationSight.TryGet(out _, out _, out _, strict: false);
        for (var i = 0; i < markers.Length; i++)
        {
            var label = labels[i] ??= PelmoraUI.Text("", "world-label", null);
            label.Picking = false;
            if (label.Parent != layer) layer.Add(label);
            label.Text = markers[i].Text;
            PelmoraUI.WorldLabel(label, new(markers[i].World, 0), LabelWidth);
            if (blind) PelmoraUI.Show(label, false);
            if (!label.Displayed) continue;
            Nameplate.LetPass(label, PresentationSight.Sees(markers[i].World) ? 1 : InTheDark);
        }
    }

    protected override void OnDisable() => Forget();

    void Forget()
    {
        for (var i = 0; i < labels.Length; i++)
        {
            labels[i]?.Remove();
            labels[i] = null;
        }
    }
}
