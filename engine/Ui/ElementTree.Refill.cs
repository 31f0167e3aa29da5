/*
 * Carries the focus and a press under way across a refill, although the elements they sat on are
 * replaced by new ones. `Refill` takes a `Sign` of both through `SignOf`, lets the list be emptied
 * and filled, then has `Find` look for their counterparts. Both walks go depth first over
 * focusable elements, so that `Place` counts alike before and after.
 */
namespace Pelmora.Engine.Ui;

public sealed partial class ElementTree
{
    /// What a thing is known by, and which it is among those that are known by the same.
    readonly record struct Sign(Type Kind, string Name, string Text, string Tooltip, int Place);

    /// A list is being filled anew: what gets the focus back need not be scrolled to.
    internal bool Refilling { get; private set; }

    internal void Refill(Element list, Element inside, Action fill)
    {
        // Must come before `Clear`, which drops the focus, and with it `FocusVisible`, and cuts
        // the parent links that `SignOf` climbs.
        var (focus, press) = (SignOf(inside, Focused), SignOf(inside, pressed));
        var visible = focus is not null && (Focused!.State & ElementState.FocusVisible) != 0;
        Refilling = true;
        try
        {
            list.Clear();
            fill();
            if (Find(inside, focus) is { } same) Focus(same, visible);
            if (Find(inside, press) is { EnabledInTree: true } held)
            {
                // The click under way goes on here.
                pressed = held;
                // `Clear` took `Active` from the elements above the old one, and the new ones
                // never had it.
                for (var up = held; up is not null; up = up.Parent) up.SetState(ElementState.Active, true);
            }
        }
        finally { Refilling = false; }
    }

    static Sign? SignOf(Element list, Element? element)
    {
        element = Meant(element);
        if (element is null || element == list || !list.Contains(element)) return null;
        var (sign, place) = (Plain(element), 0);
        Count(list);
        return sign with { Place = place };

        bool Count(Element at)
        {
            if (at == element) return true;
            if (at.Focusable && Plain(at) == sign) place++;
            for (var i = 0; i < at.Children.Count; i++)
                if (Count(at.Children[i])) return true;
            return false;
        }
    }

    /// <summary>
    /// A name stands alone, so a named element is found again even when its text has changed.
    /// </summary>
    static Sign Plain(Element element) => element.Name.Length > 0 ? new(element.GetType(), element.Name, "", "", 0)
        : new(element.GetType(), "", (element as Label)?.Text ?? "", element.Tooltip, 0);

    static Element? Find(Element list, Sign? wanted)
    {
        if (wanted is not { } sign) return null;
        var left = sign.Place;
        return Search(list);

        Element? Search(Element at)
        {
            // `left` goes down only on a match: with `Place` 2, two equals are passed over and the
            // third is taken; with just two there, the result is null.
            if (at.Focusable && Plain(at) == sign with { Place = 0 } && left-- == 0) return at;
            for (var i = 0; i < at.Children.Count; i++)
                if (Search(at.Children[i]) is { } found) return found;
            return null;
        }
    }
}
