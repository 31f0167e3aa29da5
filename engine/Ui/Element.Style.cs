using System.Buffers;

namespace Pelmora.Engine.Ui;

public partial class Element
{
    readonly Style resolved = new(null) { Values = new StyleValue[StyleProperties.Count] };
    ElementState state;
    bool styleOld = true, stylesBelowOld;

    /// What code sets for this element; it wins over the style sheet and reads back at once.
    public Style Style { get; }

    /// What is in force, from code, style sheet and parents. It is up to date whenever it is asked for.
    public Style Resolved
    {
        get { Settle(); return resolved; }
    }

    public ElementState State => state;

    /// Shown as far as it and everything above it goes: attached and nowhere switched to "none".
    public bool Displayed
    {
        get
        {
            if (Tree is null) return false;
            for (var up = this; up is not null; up = up.Parent)
                if (up.Resolved.Display == Display.None) return false;
            return true;
        }
    }

    /// As of the last refresh, without looking further.
    internal Style Now => resolved;

    /// Puts it into a state that the style sheet can ask for, or takes it out.
    public void SetState(ElementState which, bool on)
    {
        var next = on ? state | which : state & ~which;
        if (next == state) return;
        state = next;
        MarkStyle(withChildren: Tree is { StyleSheet.StatesAbove: var above } && (above & which) != 0);
    }

    void SetStateBelow()
    {
        SetState(ElementState.Disabled, !enabled || Parent is { EnabledInTree: false });
        for (var i = 0; i < children.Count; i++) children[i].SetStateBelow();
        if (!EnabledInTree) Tree?.DropFocus(this);
    }

    internal void MarkStyle(bool withChildren = false)
    {
        styleOld = true;
        if (withChildren)
            for (var i = 0; i < children.Count; i++) children[i].MarkStyle(true);
        for (var up = Parent; up is { stylesBelowOld: false }; up = up.Parent) up.stylesBelowOld = true;
    }

    internal void RefreshStyles()
    {
        if (styleOld) Restyle();
        if (!stylesBelowOld) return;
        stylesBelowOld = false;
        for (var i = 0; i < children.Count; i++) children[i].RefreshStyles();
    }

    void Settle()
    {
        Parent?.Settle();
        if (styleOld) Restyle();
    }

    void Restyle()
    {
        styleOld = false;
        var (now, next, above) = (resolved.Values!, ArrayPool<StyleValue>.Shared.Rent(StyleProperties.Count), Parent?.resolved.Values);
        for (var i = 0; i < now.Length; i++)
            next[i] = above is not null && StyleProperties.Inherited((StyleProperty)i) ? above[i] : StyleProperties.Initial[i];
        Tree?.StyleSheet?.Apply(this, next, Tree.Rules);
        if (Style.Values is { } own)
            for (var i = 0; i < now.Length; i++)
                if (own[i].IsSet) next[i] = own[i];
        var (moves, hands) = (false, false);
        for (var i = 0; i < now.Length; i++)
        {
            if (next[i] == now[i]) continue;
            now[i] = next[i];
            moves |= StyleProperties.MovesThings((StyleProperty)i);
            hands |= StyleProperties.Inherited((StyleProperty)i);
        }
        ArrayPool<StyleValue>.Shared.Return(next);
        if (hands)
            for (var i = 0; i < children.Count; i++) children[i].MarkStyle();
        if (moves) InvalidateLayout();
        OnRestyled();
    }

    /// The element has a new look; what was prepared for the old one is of no use any more.
    protected virtual void OnRestyled() { }
}
