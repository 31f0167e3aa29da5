using System.Numerics;

namespace Pelmora.Engine.Ui;

public sealed partial class ElementTree
{
    const double TipDelay = 0.5;
    const float TipGap = 6;

    readonly Label tip = new(classes: "tooltip") { Picking = false };
    Element? tipped;
    double tippedAt;

    /// It spoke when it was clicked, and the pointer has not left it since: the answer may stand where its words were.
    Element? clicked;

    /// Shows what an element has to say beside its text, once the pointer rests on it or the keyboard has come to it.
    void ShowTooltip(double now)
    {
        var speaking = Speaking();
        var words = speaking is null ? "" : Words(speaking);
        if (speaking != tipped || tip.Attached && tip.Text != words)
        {
            (tipped, tippedAt) = (speaking, now);
            tip.Remove();
        }
        if (tipped is null || tip.Attached || now < tippedAt + TipDelay || Says(tipped, words)) return;
        tip.Text = words;
        (tip.Style.Position, tip.Style.Left, tip.Style.Top) = (Position.Absolute, 0, 0);
        Root.Add(tip);
        Settle();
        var (area, room, own) = (tipped.WorldRect, Size / scale, new Vector2(tip.Box.Width, tip.Box.Height));
        var below = area.EndY + TipGap;
        tip.Style.Left = Math.Clamp(area.X + (area.Width - own.X) / 2, 0, Math.Max(0, room.X - own.X));
        tip.Style.Top = below + own.Y <= room.Y ? below : Math.Max(0, area.Y - TipGap - own.Y);
        Settle();
    }

    Element? Speaking()
    {
        if (clicked is not null && !hovered.Contains(clicked)) clicked = null;
        if (pressed is not null) return null;
        if (clicked is null && Pointed() is { } pointed) return pointed;
        return Focused is { } focused && focused != clicked && Words(focused).Length > 0 && (focused.State & ElementState.FocusVisible) != 0 ? focused : null;
    }

    Element? Pointed() => hovered.Find(static element => Words(element).Length > 0);

    /// A text that has no room for all of it tells the rest this way by itself.
    static string Words(Element element) => element.Tooltip.Length == 0 && element is Label { Shortened: true } label ? label.Text : element.Tooltip;

    /// The text can be read there in full already.
    static bool Says(Element element, string text)
    {
        if (element is Label label && label.Text == text && !label.Shortened) return true;
        for (var i = 0; i < element.Children.Count; i++)
            if (Says(element.Children[i], text)) return true;
        return false;
    }
}
