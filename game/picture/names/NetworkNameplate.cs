using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// A character's name above its head. The first nameplate of a frame lays out all of them together.
public sealed class NetworkNameplate : Component
{
    sealed class Plates
    {
        public readonly List<NetworkNameplate> Active = new(NameplateLayoutRules.Capacity);
        public readonly Nameplate.Layout Layout = new();
        public int LayoutFrame = -1;
    }

    NetworkCharacter? character;
    Nameplate? plate;

    protected override void OnWake() => character = SceneObject.Get<NetworkCharacter>();
    protected override void OnEnable() => App.State<Plates>().Active.Add(this);

    protected override void OnDisable()
    {
        App.State<Plates>().Active.Remove(this);
        plate?.Label.Remove();
        plate = null;
    }

    protected override void OnLateUpdate()
    {
        var plates = App.State<Plates>();
        if (plates.LayoutFrame == App.Clock.FrameNumber || PelmoraUI.WorldLayer is not { Attached: true } layer) return;
        plates.LayoutFrame = App.Clock.FrameNumber;
        foreach (var each in plates.Active)
            if (each.ActiveAndEnabled) each.Join(plates.Layout, layer);
        plates.Layout.Arrange(layer);
    }

    /// Brings the name to its own place, and has it laid out if it is to be seen there.
    void Join(Nameplate.Layout layout, Element layer)
    {
        // Names lie above the fog: one may not stay behind when its figure has gone into the dark.
        if (character is not { IsSpawned: true, PlayerName.Length: > 0, Visual.ActiveInTree: true } || !character.IsOwner && !PresentationSight.Sees(character.ShownMiddle))
        {
            plate?.Hide();
            return;
        }
        if (plate?.Label.Parent != layer)
        {
            plate?.Label.Remove();
            plate = new(layer);
        }
        plate.Text = character.PlayerName;
        PelmoraUI.WorldLabel(plate.Label, character.PresentationPosition + Nameplate.AboveHead, NameplateLayoutRules.Width, movable: true);
        var place = plate.Label.Style;
        if (place.Display != Display.None) layout.Add(plate, character.Object.Id, place.Left.Value, place.Top.Value);
    }
}
