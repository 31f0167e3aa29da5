using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// A character's name above its head. The first nameplate of a frame lays out all of them together.
public sealed class NetworkNameplate : Component
{
    /// More letters than these are written smaller, so that first and last name fit.
    public const int LongName = 9;

    /// How soon a name has made room for another.
    const float Pace = 14;

    static readonly Vector3 aboveHead = new(0, 1.1f, 0);

    sealed class Plates
    {
        public readonly List<NetworkNameplate> Active = new(NameplateLayoutRules.Capacity);
        public readonly NameplateLayoutRules.Entry[] Layout = new NameplateLayoutRules.Entry[NameplateLayoutRules.Capacity];
        public int LayoutFrame = -1;
    }

    NetworkCharacter? character;
    SceneObject? visual;
    Label? label;

    /// How far it stands from its own place to make room, none while it is not seen.
    float? moved;

    protected override void OnWake()
    {
        character = SceneObject.Get<NetworkCharacter>();
        visual = SceneObject.Child("Visual");
    }

    protected override void OnEnable() => App.State<Plates>().Active.Add(this);

    protected override void OnDisable()
    {
        App.State<Plates>().Active.Remove(this);
        label?.Remove();
        label = null;
    }

    protected override void OnLateUpdate()
    {
        var plates = App.State<Plates>();
        if (plates.LayoutFrame == App.Clock.FrameNumber || PelmoraUI.WorldLayer is not { Attached: true } layer) return;
        plates.LayoutFrame = App.Clock.FrameNumber;

        var count = 0;
        for (var i = 0; i < plates.Active.Count; i++)
        {
            var plate = plates.Active[i];
            if (!plate.ActiveAndEnabled || !plate.Prepare(layer)) continue;
            if (count == NameplateLayoutRules.Capacity) PelmoraUI.Show(plate.label, false);
            else plates.Layout[count++] = new()
            {
                Id = plate.character!.Object.Id,
                SourceIndex = i,
                X = plate.label!.Style.Left.Value,
                Y = plate.label.Style.Top.Value,
            };
        }
        Array.Clear(plates.Layout, count, plates.Layout.Length - count);
        NameplateLayoutRules.Arrange(plates.Layout, count, layer.ContentRect.Width, layer.ContentRect.Height);
        for (var i = 0; i < count; i++)
        {
            ref var entry = ref plates.Layout[i];
            var plate = plates.Active[entry.SourceIndex];
            var placed = plate.label!;
            if (entry.Placed) (placed.Style.Left, placed.Style.Top) = (entry.X, plate.Glide(entry.Y));
            else PelmoraUI.Show(placed, false);
        }
    }

    /// It makes room softly and follows its figure at once.
    float Glide(float top)
    {
        var (own, share) = (label!.Style.Top.Value, 1 - MathF.Exp(-Pace * (float)App.Clock.Delta));
        var (aim, before) = (top - own, moved ?? top - own);
        moved = PelmoraUI.ReducedMotion || Math.Abs(aim - before) < 0.5f ? aim : before + (aim - before) * share;
        return own + moved.Value;
    }

    /// Names lie above the fog: one may not stay behind when its figure has gone into the dark.
    static bool InSight(NetworkCharacter who) => PresentationSight.Sees(new Vector2(who.PresentationPosition.X, who.PresentationPosition.Y) + HobrinCharacter.CapsuleOffset);

    /// Brings the label to its own place; says whether it is to be seen there.
    bool Prepare(Element layer)
    {
        if (character is not { IsSpawned: true, PlayerName.Length: > 0 } || visual is not { ActiveInTree: true } || !character.IsOwner && !InSight(character))
        {
            PelmoraUI.Show(label, false);
            moved = null;
            return false;
        }
        if (label is null)
        {
            label = PelmoraUI.Text("", "player-nameplate", null);
            label.Picking = false;
        }
        if (label.Parent != layer) layer.Add(label);
        label.Text = character.PlayerName;
        label.Classes.Set("long", character.PlayerName.Length > LongName);
        PelmoraUI.WorldLabel(label, character.PresentationPosition + aboveHead, NameplateLayoutRules.Width);
        return label.Style.Display != Display.None;
    }
}
