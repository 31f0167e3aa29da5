using System.Numerics;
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
    SceneObject? visual;
    Nameplate? plate;

    protected override void OnWake()
    {
        character = SceneObject.Get<NetworkCharacter>();
        visual = SceneObject.Child("Visual");
    }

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
            if (each.ActiveAndEnabled && each.Prepare(layer) is { Style: var place } name) plates.Layout.Add(each.plate!, each.character!.Object.Id, place.Left.Value, place.Top.Value);
        plates.Layout.Arrange(layer);
    }

    /// Names lie above the fog: one may not stay behind when its figure has gone into the dark.
    static bool InSight(NetworkCharacter who) => PresentationSight.Sees(new Vector2(who.PresentationPosition.X, who.PresentationPosition.Y) + HobrinCharacter.CapsuleOffset);

    /// Brings the name to its own place, and gives it if it is to be seen there.
    Label? Prepare(Element layer)
    {
        if (character is not { IsSpawned: true, PlayerName.Length: > 0 } || visual is not { ActiveInTree: true } || !character.IsOwner && !InSight(character))
        {
            plate?.Hide();
            return null;
        }
        if (plate?.Label.Parent != layer)
        {
            plate?.Label.Remove();
            plate = new(layer);
        }
        plate.Text = character.PlayerName;
        PelmoraUI.WorldLabel(plate.Label, character.PresentationPosition + Nameplate.AboveHead, NameplateLayoutRules.Width, movable: true);
        return plate.Label.Style.Display != Display.None ? plate.Label : null;
    }
}
