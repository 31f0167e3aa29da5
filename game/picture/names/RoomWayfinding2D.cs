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
        // What a spectator doesn't see is black, and without a view that is all: nothing is named there.
        var watches = PresentationSight.Observer;
        var blind = watches && !PresentationSight.TryGet(out _, out _, out _, strict: false);
        for (var i = 0; i < markers.Length; i++)
        {
            var label = labels[i] ??= PelmoraUI.Text("", "world-label", null);
            label.Picking = false;
            if (label.Parent != layer) layer.Add(label);
            label.Text = markers[i].Text;
            var seen = !blind && PresentationSight.Sees(markers[i].World);
            if (seen || !watches) PelmoraUI.WorldLabel(label, new(markers[i].World, 0), LabelWidth);
            else PelmoraUI.Show(label, false);
            if (label.Displayed) Nameplate.LetPass(label, seen ? 1 : InTheDark);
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
