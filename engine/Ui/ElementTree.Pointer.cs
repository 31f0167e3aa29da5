using System.Numerics;
using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

public sealed partial class ElementTree
{
    List<Element> hovered = [], hoveredNext = [];
    Element? pressed, first;
    Vector2? pointer;

    /// Something was pressed and follows the pointer until it is let go.
    public bool Dragging => pressed is not null;

    /// The element under a point of the panel that takes the pointer, if any.
    public Element? Pick(Vector2 point) => Pick(Root, point);

    static Element? Pick(Element element, Vector2 point)
    {
        var style = element.Now;
        if (style.Display == Display.None || style.Opacity <= 0) return null;
        point -= new Vector2(element.Box.X + style.TranslateX, element.Box.Y + style.TranslateY);
        var inside = point.X >= 0 && point.Y >= 0 && point.X < element.Box.Width && point.Y < element.Box.Height;
        if (!inside && style.Overflow == Overflow.Hidden) return null;
        for (var i = element.Children.Count - 1; i >= 0; i--)
            if (Pick(element.Children[i], point) is { } found) return found;
        return inside && element.Picking && style.Visibility == Visibility.Visible ? element : null;
    }

    /// The pointer's place in the panel's coordinates; none when it left the window.
    public void PointerMove(Vector2? position, Modifiers modifiers = Modifiers.None)
    {
        if (position == pointer) return;
        pointer = position;
        if (pressed is { Attached: false }) pressed = null;
        FollowPointer();
        if (position is { } at && (pressed ?? (hovered.Count > 0 ? hovered[0] : null)) is { } target)
            Send(target, new PointerMoveEvent { Position = at, Modifiers = modifiers });
    }

    /// What a press there is for: the thing itself, or the one that it is a part of.
    static Element? Meant(Element? element)
    {
        while (element is { Focusable: false }) element = element.Parent;
        return element;
    }

    /// True when something of the interface was hit.
    public bool PointerDown(Vector2 position, int button = 0, int clicks = 1, Modifiers modifiers = Modifiers.None)
    {
        PointerMove(position, modifiers);
        ByKey = false;
        var target = Pick(position);
        if (button == 0)
        {
            // A double click is meant for one thing, not for another that has come into its place meanwhile.
            var meant = Meant(target);
            if (clicks > 1 && first is { Attached: false } gone && meant is not null && Plain(meant) != Plain(gone)) return true;
            (first, pressed, clicked) = (meant, target, Pointed());
            for (var up = target; up is not null; up = up.Parent) up.SetState(ElementState.Active, true);
            Focus(meant, visible: false);
            last = target ?? last;
        }
        if (target is null) return false;
        Send(target, new PointerDownEvent { Position = position, Button = button, Clicks = clicks, Modifiers = modifiers });
        return target != Root;
    }

    public void PointerUp(Vector2 position, int button = 0, Modifiers modifiers = Modifiers.None)
    {
        PointerMove(position, modifiers);
        var target = Pick(position);
        var from = button == 0 ? pressed : null;
        if ((from ?? target) is { } told) Send(told, new PointerUpEvent { Position = position, Button = button, Modifiers = modifiers });
        if (from is null) return;
        LetGo();
        while (from is not null && !from.Contains(target)) from = from.Parent;
        if (from is not null && target is not null && from.Tree == this) Send(from, new ClickEvent());
    }

    /// Ends a press without a click.
    public void LetGo()
    {
        for (var up = pressed; up is not null; up = up.Parent) up.SetState(ElementState.Active, false);
        pressed = null;
    }

    /// 120 a notch, above 0 away from the user.
    public void Wheel(Vector2 position, float delta)
    {
        if (Pick(position) is { } target) Send(target, new WheelEvent { Position = position, Delta = delta });
    }

    void FollowPointer()
    {
        hoveredNext.Clear();
        for (var up = pointer is { } at ? Pick(at) : null; up is not null; up = up.Parent) hoveredNext.Add(up);
        (hovered, hoveredNext) = (hoveredNext, hovered);
        var (now, before) = (hovered, hoveredNext);
        if (now.Count == before.Count && (now.Count == 0 || now[0] == before[0])) return;
        for (var i = 0; i < before.Count; i++)
            if (!now.Contains(before[i]))
            {
                before[i].SetState(ElementState.Hover, false);
                if (before[i].Tree == this) Send(before[i], new PointerLeaveEvent { Position = pointer ?? default });
            }
        for (var i = now.Count - 1; i >= 0; i--)
            if (!before.Contains(now[i]))
            {
                now[i].SetState(ElementState.Hover, true);
                Send(now[i], new PointerEnterEvent { Position = pointer ?? default });
            }
    }
}
