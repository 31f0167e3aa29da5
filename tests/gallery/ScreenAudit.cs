using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;

namespace Pelmora;

/// Looks at an interface as somebody does who wants to read all of it, and names what he can't.
sealed class ScreenAudit
{
    /// What lies over another thing by less than this is not noticed.
    const float Touch = 1.5f;

    /// Letters behind a panel that lets less than this through can't be read.
    const float Opaque = 0.7f;

    readonly record struct Seen(Element Element, Rect Area);

    readonly List<Seen> texts = [], buttons = [];
    readonly List<string> faults = [];
    readonly Rect window;

    ScreenAudit(ElementTree tree) => window = tree.Root.WorldRect;

    public static List<string> Of(ElementTree tree)
    {
        var audit = new ScreenAudit(tree);
        audit.Look(tree.Root, audit.window, 1, scrolls: false);
        audit.Compare(audit.texts);
        audit.Compare(audit.buttons);
        if (audit.texts.Count == 0) audit.faults.Add("nothing can be read");
        return audit.faults;
    }

    /// In the order in which it is drawn: what comes later lies over it.
    void Look(Element element, Rect clip, float opacity, bool scrolls)
    {
        var style = element.Resolved;
        if (!element.Displayed || (opacity *= style.Opacity) <= 0.05f) return;
        var area = element.WorldRect;
        if (element.Classes.Has("modal-shade")) Forget(static _ => true);
        // What is there for a moment lies over the rest.
        else if (element.Classes.Has(DropDown.ListClass) || element.Classes.Has("notice")) Forget(seen => Deep(area.And(seen.Area)));
        else if (style.BackgroundColor.Alpha * opacity > Opaque || style.BackdropBlur > 0) Cover(element, area.And(clip));
        if (element is Label { Text.Length: > 0 } label) Read(label, clip, scrolls);
        if (element is Button && area.And(clip) is { Width: > 0, Height: > 0 } there) buttons.Add(new(element, there));
        if (style.Overflow == Overflow.Hidden) clip = clip.And(area);
        foreach (var child in element.Children) Look(child, clip, opacity, scrolls || element is ScrollView);
    }

    void Read(Label label, Rect clip, bool scrolls)
    {
        var (area, content) = (label.WorldRect, label.ContentRect);
        var size = label.Measure(content.Width);
        if (size.Y > content.Height + 1) faults.Add($"{Name(label)} is cut off");
        if (label.Shortened && !Explained(label) && !Walks(label)) faults.Add($"{Name(label)} is shortened, and nothing tells the rest");
        var share = label.Resolved.TextAlign switch { TextAlign.Center => 0.5f, TextAlign.Right => 1, _ => 0 };
        Rect text = new(area.X + content.X + (content.Width - size.X) * share, area.Y + content.Y + (label is Button ? (content.Height - size.Y) / 2 : 0), size.X, size.Y);
        var seen = text.And(clip);
        if (!scrolls && (seen.Width < text.Width - Touch || seen.Height < text.Height - Touch)) faults.Add($"{Name(label)} lies outside");
        if (seen is { Width: > 0, Height: > 0 }) texts.Add(new(label, seen));
    }

    /// The name over somebody's head: it has one size, comes beneath panels with its figure, and makes room for its like alone.
    static bool Walks(Element element) => element.Classes.Has("player-nameplate");

    /// What can be pointed at tells all of it, and a list does when it opens.
    static bool Explained(Element element)
    {
        if (element.Picking) return true;
        for (var at = element; at is not null; at = at.Parent)
            if (at.Tooltip.Length > 0 || at is DropDown) return true;
        return false;
    }

    void Cover(Element cover, Rect area)
    {
        foreach (var (element, text) in texts)
            if (Deep(area.And(text)) && !Within(text, area) && !Walks(element)) faults.Add($"{Name(element)} is half covered by {Name(cover)}");
        Forget(seen => Deep(area.And(seen.Area)));
    }

    void Forget(Predicate<Seen> gone)
    {
        texts.RemoveAll(gone);
        buttons.RemoveAll(gone);
    }

    void Compare(List<Seen> things)
    {
        for (var i = 0; i < things.Count; i++)
            for (var j = 0; j < i; j++)
                if (Deep(things[i].Area.And(things[j].Area)) && !things[j].Element.Contains(things[i].Element) && Walks(things[i].Element) == Walks(things[j].Element)) faults.Add($"{Name(things[i].Element)} lies over {Name(things[j].Element)}");
    }

    static bool Deep(Rect common) => common.Width > Touch && common.Height > Touch;
    static bool Within(Rect inner, Rect outer) => inner.X >= outer.X - Touch && inner.Y >= outer.Y - Touch && inner.EndX <= outer.EndX + Touch && inner.EndY <= outer.EndY + Touch;
    static string Name(Element element) => element is Label { Text.Length: > 0 } label ? $"\"{label.Text}\"" : $"{element.Kind}.{string.Join('.', element.Classes)}";
}
