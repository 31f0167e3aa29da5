using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// A name above a head, for players and spectators alike. It follows its figure at once and makes room for other names softly.
sealed class Nameplate
{
    /// More letters than these are written smaller, so that first and last name fit.
    const int LongName = 9;

    /// How soon a name has made room for another.
    const float Pace = 14;

    public static readonly Vector3 AboveHead = new(0, 1.1f, 0);

    /// How far it stands from its own place to make room, none while it is not seen.
    float? moved;

    public Nameplate(Element layer)
    {
        Label = PelmoraUI.Text("", "world-label player-nameplate", layer);
        (Label.Style.Position, Label.Style.Width) = (Position.Absolute, NameplateLayoutRules.Width);
    }

    public Label Label { get; }

    public string Text
    {
        set
        {
            if (Label.Tooltip == value) return;
            Label.Text = Label.Tooltip = value;
            Label.Classes.Set("long", value.Length > LongName);
            Label.Classes.Set("longest", false);
            if (Label.Measure(NameplateLayoutRules.Width).Y <= NameplateLayoutRules.Height) return;
            // A third line would lie over the hat: the last name gets the second one for itself, and what has no room is left out.
            Label.Classes.Set("longest", true);
            if (value.LastIndexOf(' ') is > 0 and var last) Label.Text = value.Remove(last, 1).Insert(last, "\n");
        }
    }

    public void Hide()
    {
        PelmoraUI.Show(Label, false);
        moved = null;
    }

    void Stand(float left, float top, float own)
    {
        var (aim, before, share) = (top - own, moved ?? top - own, 1 - MathF.Exp(-Pace * (float)App.Current.Clock.Delta));
        moved = PelmoraUI.ReducedMotion || Math.Abs(aim - before) < 0.5f ? aim : before + (aim - before) * share;
        (Label.Style.Left, Label.Style.Top) = (left, own + moved.Value);
        PelmoraUI.Show(Label, true);
    }

    /// The name of a room or a thing has this strength, and fades while somebody's name lies over it.
    public static void LetPass(Label place, float strength)
    {
        const float Fading = 6, Settled = 0.02f;
        var change = (LiesOver(place) ? 0 : strength) - place.Style.Opacity;
        place.Style.Opacity += MathF.Abs(change) < Settled ? change : change * (1 - MathF.Exp(-Fading * (float)App.Current.Clock.Delta));
    }

    static bool LiesOver(Label place)
    {
        var (names, area) = (place.Parent!.Children, place.WorldRect);
        for (var i = 0; i < names.Count; i++)
            if (names[i] is Label { Displayed: true, WorldRect: var name } person && person.Classes.Has("player-nameplate")
                && Math.Abs(name.Center.X - area.Center.X) < (Math.Min(person.TextWidth, name.Width) + place.TextWidth) / 2
                && name.Y < area.EndY && name.EndY > area.Y) return true;
        return false;
    }

    /// All names of one frame, so that none covers another.
    public sealed class Layout
    {
        readonly NameplateLayoutRules.Entry[] labels = new NameplateLayoutRules.Entry[NameplateLayoutRules.Capacity];
        readonly (Nameplate Plate, float Top)[] labelSources = new (Nameplate, float)[NameplateLayoutRules.Capacity];
        int count;

        /// The smaller order chooses its place first.
        public void Add(Nameplate plate, ulong order, float left, float top)
        {
            if (count == labels.Length)
            {
                plate.Hide();
                return;
            }
            labelSources[count] = (plate, top);
            labels[count] = new() { Id = order, SourceIndex = count, X = left, Y = top };
            count++;
        }

        public void Arrange(Element layer)
        {
            NameplateLayoutRules.Arrange(labels, count, layer.ContentRect.Width, layer.ContentRect.Height);
            foreach (ref readonly var entry in labels.AsSpan(0, count))
            {
                var (plate, own) = labelSources[entry.SourceIndex];
                // Making room may have led it behind a plate.
                if (entry.Placed && !PelmoraUI.Covered(entry.X + NameplateLayoutRules.Width / 2, entry.Y, plate.Label.TextWidth / 2)) plate.Stand(entry.X, entry.Y, own);
                else plate.Hide();
            }
            Array.Clear(labelSources, 0, count);
            count = 0;
        }
    }
}
