namespace Pelmora.Engine.Ui;

/// Places elements as CSS's flexible boxes do. Widths are found first, heights follow from them; sizes include padding and border.
/// Rows can wrap, columns do not. An element is never pressed below what it shows, unless it cuts off what sticks out.
static class Flex
{
    const float Slack = 0.01f;

    /// The width the element takes when nothing limits it.
    public static float Natural(Element e)
    {
        if (!float.IsNaN(e.Box.Natural)) return e.Box.Natural;
        var s = e.Now;
        var wide = s.Width.Unit == StyleUnit.Pixels ? s.Width.Value : Math.Max(e.NaturalWidth(), Across(e, Wish, wraps: false)) + Sides(s);
        return e.Box.Natural = Limit(wide, s.MinWidth, s.MaxWidth);

        static float Wish(Element child) => child.Now.FlexBasis.Unit == StyleUnit.Pixels ? child.Now.FlexBasis.Value : Natural(child);
    }

    /// The width below which something in it would be cut off.
    static float Least(Element e)
    {
        var s = e.Now;
        if (s.MinWidth.Unit == StyleUnit.Pixels) return s.MinWidth.Value;
        if (!float.IsNaN(e.Box.Least)) return e.Box.Least;
        var least = s.Overflow == Overflow.Hidden ? 0 : Math.Max(e.LeastWidth(), Across(e, Least, s.FlexWrap == FlexWrap.Wrap)) + Sides(s);
        return e.Box.Least = s.Width.Unit == StyleUnit.Pixels ? Math.Min(s.Width.Value, least) : least;
    }

    static float Across(Element e, Func<Element, float> width, bool wraps)
    {
        var (sum, most, count) = (0f, 0f, 0);
        foreach (var child in Flowing(e))
        {
            var outer = width(child) + Margins(child);
            (sum, most, count) = (sum + outer, Math.Max(most, outer), count + 1);
        }
        return e.Now.FlexDirection == FlexDirection.Row && !wraps ? sum + Math.Max(0, count - 1) * e.Now.ColumnGap : most;
    }

    /// The height that the element needs at this width.
    public static float HeightAt(Element e, float width)
    {
        if (e.Box.KnowsHeight(width, out var known)) return known;
        var s = e.Now;
        if (s.Height.Unit == StyleUnit.Pixels) return e.Box.RememberHeight(width, Limit(s.Height.Value, s.MinHeight, s.MaxHeight));
        var inner = Math.Max(0, width - Sides(s));
        var height = 0f;
        if (s.FlexDirection == FlexDirection.Row)
            for (int from = 0, to; from < e.Children.Count; from = to)
            {
                to = FitLine(e, from, inner);
                var line = LineHeight(e, from, to);
                height += line + (height > 0 && line > 0 ? s.RowGap : 0);
            }
        else
        {
            var count = 0;
            foreach (var child in Flowing(e)) height += Outer(child, HeightAt(child, AcrossColumn(e, child, inner))) + (count++ > 0 ? s.RowGap : 0);
        }
        return e.Box.RememberHeight(width, Limit(Math.Max(height, e.HeightAt(inner)) + Ends(s), s.MinHeight, s.MaxHeight));
    }

    /// The height below which something in it would be cut off; what scrolls can go down to nothing.
    static float LeastHeight(Element e, float width)
    {
        var s = e.Now;
        if (s.MinHeight.Unit == StyleUnit.Pixels) return s.MinHeight.Value;
        if (s.Overflow == Overflow.Hidden) return 0;
        if (s.Height.Unit == StyleUnit.Pixels || s.FlexDirection == FlexDirection.Row) return HeightAt(e, width);
        var inner = Math.Max(0, width - Sides(s));
        var (height, count) = (0f, 0);
        foreach (var child in Flowing(e))
            height += Outer(child, LeastHeight(child, AcrossColumn(e, child, inner))) + (count++ > 0 ? s.RowGap : 0);
        return Math.Max(height, e.HeightAt(inner)) + Ends(s);
    }

    /// Gives the element its size and everything in it a place.
    public static void Place(Element e, float width, float height)
    {
        var box = e.Box;
        if (box.Placed && box.Width == width && box.Height == height) return;
        (box.Width, box.Height, box.Placed) = (width, height, true);
        if (e.Children.Count > 0) PlaceChildren(e, width, height);
        e.OnPlaced();
    }

    static void PlaceChildren(Element e, float width, float height)
    {
        var s = e.Now;
        var (x, y) = (s.BorderLeftWidth + s.PaddingLeft, s.BorderTopWidth + s.PaddingTop);
        var (innerWidth, innerHeight) = (Math.Max(0, width - Sides(s)), Math.Max(0, height - Ends(s)));
        if (s.FlexDirection == FlexDirection.Row) PlaceRows(e, x, y, innerWidth, innerHeight);
        else PlaceColumn(e, x, y, innerWidth, innerHeight);
        for (var i = 0; i < e.Children.Count; i++)
            if (e.Children[i].Now is { Display: Display.Flex, Position: Position.Absolute }) PlaceFree(e, e.Children[i]);
    }

    static void PlaceRows(Element e, float left, float top, float width, float height)
    {
        var s = e.Now;
        for (int from = 0, to; from < e.Children.Count; from = to)
        {
            to = FitLine(e, from, width);
            var single = from == 0 && to == e.Children.Count;
            var line = single ? height : LineHeight(e, from, to, height);
            var (free, count) = (width, 0);
            for (var i = from; i < to; i++)
            {
                if (!Flows(e.Children[i])) continue;
                free -= e.Children[i].Box.Main + Margins(e.Children[i]);
                if (count++ > 0) free -= s.ColumnGap;
            }
            var (x, between) = Spread(s.JustifyContent, free, count);
            x += left;
            for (var i = from; i < to; i++)
            {
                var child = e.Children[i];
                if (!Flows(child)) continue;
                var c = child.Now;
                var align = c.AlignSelf == Align.Auto ? s.AlignItems : c.AlignSelf;
                var space = line - c.MarginTop - c.MarginBottom;
                var tall = c.Height.Unit == StyleUnit.Percent ? Limit(c.Height.Value / 100 * height, c.MinHeight, c.MaxHeight, height)
                    : align == Align.Stretch && c.Height.Unit == StyleUnit.Auto ? Limit(space, c.MinHeight, c.MaxHeight, height)
                    : HeightAt(child, child.Box.Main);
                child.Box.X = x + c.MarginLeft;
                child.Box.Y = top + c.MarginTop + Shift(align, space - tall);
                x += child.Box.Main + Margins(child) + s.ColumnGap + between;
                Place(child, child.Box.Main, tall);
            }
            top += line + s.RowGap;
        }
    }

    static void PlaceColumn(Element e, float left, float top, float width, float height)
    {
        var s = e.Now;
        var (space, count) = (height, 0);
        foreach (var child in Flowing(e))
        {
            var c = child.Now;
            var wide = AcrossColumn(e, child, width);
            child.Box.Basis = Of(c.FlexBasis, height) ?? Of(c.Height, height) ?? HeightAt(child, wide);
            child.Box.Main = Limit(child.Box.Basis, c.MinHeight, c.MaxHeight, height);
            space -= c.MarginTop + c.MarginBottom + (count++ > 0 ? s.RowGap : 0);
        }
        ShareOut(e, 0, e.Children.Count, space, width, column: true);
        foreach (var child in Flowing(e)) space -= child.Box.Main;
        var (y, between) = Spread(s.JustifyContent, space, count);
        y += top;
        foreach (var child in Flowing(e))
        {
            var c = child.Now;
            var wide = AcrossColumn(e, child, width);
            child.Box.X = left + c.MarginLeft + Shift(c.AlignSelf == Align.Auto ? s.AlignItems : c.AlignSelf, width - wide - Margins(child));
            child.Box.Y = y + c.MarginTop;
            y += Outer(child, child.Box.Main) + s.RowGap + between;
            Place(child, wide, child.Box.Main);
        }
    }

    /// An absolute element: measured from the edges inside its parent's border.
    static void PlaceFree(Element e, Element child)
    {
        var (s, c) = (e.Now, child.Now);
        var (width, height) = (e.Box.Width - s.BorderLeftWidth - s.BorderRightWidth, e.Box.Height - s.BorderTopWidth - s.BorderBottomWidth);
        float? left = Of(c.Left, width), right = Of(c.Right, width), top = Of(c.Top, height), bottom = Of(c.Bottom, height);
        // Held at both edges it is stretched between them.
        var room = Math.Max(0, width - (left ?? 0) - (right ?? 0) - Margins(child));
        var between = left is not null && right is not null ? room : Math.Min(Natural(child), room);
        var wide = Limit(Of(c.Width, width) ?? between, c.MinWidth, c.MaxWidth, width);
        var upright = top is not null && bottom is not null ? Math.Max(0, height - top.Value - bottom.Value - c.MarginTop - c.MarginBottom) : HeightAt(child, wide);
        var tall = Limit(Of(c.Height, height) ?? upright, c.MinHeight, c.MaxHeight, height);
        // With neither edge given it stands where the parent aligns its children.
        var (row, align) = (s.FlexDirection == FlexDirection.Row, c.AlignSelf == Align.Auto ? s.AlignItems : c.AlignSelf);
        var across = s.PaddingLeft + (row ? 0 : Shift(align, width - s.PaddingLeft - s.PaddingRight - wide - Margins(child)));
        var down = s.PaddingTop + (row ? Shift(align, height - s.PaddingTop - s.PaddingBottom - Outer(child, tall)) : 0);
        child.Box.X = s.BorderLeftWidth + c.MarginLeft + (left ?? (right is null ? across : width - right.Value - wide - Margins(child)));
        child.Box.Y = s.BorderTopWidth + c.MarginTop + (top ?? (bottom is null ? down : height - bottom.Value - tall - c.MarginTop - c.MarginBottom));
        Place(child, wide, tall);
    }

    /// Finds the children that make the next line of a row, and their widths. Returns where the line after it begins.
    static int FitLine(Element e, int from, float inner)
    {
        var s = e.Now;
        var (used, space, count, to) = (0f, inner, 0, from);
        for (; to < e.Children.Count; to++)
        {
            var child = e.Children[to];
            if (!Flows(child)) continue;
            var c = child.Now;
            var basis = Of(c.FlexBasis, inner) ?? Of(c.Width, inner) ?? Natural(child);
            var main = Limit(basis, c.MinWidth, c.MaxWidth, inner);
            var beside = Margins(child) + (count > 0 ? s.ColumnGap : 0);
            if (count > 0 && s.FlexWrap == FlexWrap.Wrap && used + main + beside > inner + Slack) break;
            (child.Box.Basis, child.Box.Main) = (basis, main);
            (used, space, count) = (used + main + beside, space - beside, count + 1);
        }
        ShareOut(e, from, to, space, inner, column: false);
        return to;
    }

    /// Lets children grow into free space or give way when there is too little. `across` is the inner width of the parent.
    static void ShareOut(Element e, int from, int to, float space, float across, bool column)
    {
        var total = 0f;
        for (var i = from; i < to; i++)
            if (Flows(e.Children[i])) total += e.Children[i].Box.Main;
        if (Math.Abs(total - space) < Slack) return;
        var grows = total < space;
        for (var i = from; i < to; i++)
        {
            var box = e.Children[i].Box;
            box.Settled = Weight(e.Children[i], grows) == 0 || (grows ? box.Basis > box.Main : box.Basis < box.Main);
        }
        while (true)
        {
            var (free, weights) = (space, 0f);
            for (var i = from; i < to; i++)
            {
                var child = e.Children[i];
                if (!Flows(child)) continue;
                free -= child.Box.Settled ? child.Box.Main : child.Box.Basis;
                if (!child.Box.Settled) weights += Weight(child, grows);
            }
            if (weights <= 0) return;
            var excess = 0f;
            for (var i = from; i < to; i++)
                if (Flows(e.Children[i]) && !e.Children[i].Box.Settled) excess += Try(e.Children[i]) - Wish(e.Children[i]);
            var left = 0;
            for (var i = from; i < to; i++)
            {
                var child = e.Children[i];
                if (!Flows(child) || child.Box.Settled) continue;
                child.Box.Main = Try(child);
                var over = child.Box.Main - Wish(child);
                child.Box.Settled = Math.Abs(excess) < Slack || excess > 0 && over > 0 || excess < 0 && over < 0;
                if (!child.Box.Settled) left++;
            }
            if (left == 0) return;

            float Wish(Element child) => child.Box.Basis + free * Weight(child, grows) / weights;
            float Try(Element child)
            {
                var (c, wish) = (child.Now, Wish(child));
                if (column) return Math.Max(Limit(wish, c.MinHeight, c.MaxHeight, space), grows ? 0 : LeastHeight(child, AcrossColumn(e, child, across)));
                return Math.Max(Limit(wish, c.MinWidth, c.MaxWidth, across), grows ? 0 : Least(child));
            }
        }
    }

    static float Weight(Element child, bool grows) => !Flows(child) ? 0 : grows ? child.Now.FlexGrow : child.Now.FlexShrink * child.Box.Basis;

    /// The width of a column's child.
    static float AcrossColumn(Element e, Element child, float inner)
    {
        var c = child.Now;
        var room = Math.Max(0, inner - Margins(child));
        var align = c.AlignSelf == Align.Auto ? e.Now.AlignItems : c.AlignSelf;
        return Limit(Of(c.Width, inner) ?? (align == Align.Stretch ? room : Math.Min(Natural(child), room)), c.MinWidth, c.MaxWidth, inner);
    }

    /// `whole` is the inner height of the parent, as far as it is known: shares of it count then.
    static float LineHeight(Element e, int from, int to, float whole = float.NaN)
    {
        var height = 0f;
        for (var i = from; i < to; i++)
        {
            var child = e.Children[i];
            if (!Flows(child)) continue;
            var c = child.Now;
            var tall = c.Height.Unit == StyleUnit.Percent && !float.IsNaN(whole) ? Limit(c.Height.Value / 100 * whole, c.MinHeight, c.MaxHeight, whole) : HeightAt(child, child.Box.Main);
            height = Math.Max(height, Outer(child, tall));
        }
        return height;
    }

    static (float Start, float Between) Spread(Justify how, float free, int count) => how switch
    {
        Justify.Center => (free / 2, 0),
        Justify.FlexEnd => (free, 0),
        Justify.SpaceBetween when count > 1 && free > 0 => (0, free / (count - 1)),
        Justify.SpaceAround when count > 0 && free > 0 => (free / count / 2, free / count),
        _ => (0, 0),
    };

    static float Shift(Align align, float free) => align switch { Align.Center => free / 2, Align.FlexEnd => free, _ => 0 };

    static bool Flows(Element child) => child.Now is { Display: Display.Flex, Position: Position.Relative };
    static float Margins(Element child) => child.Now.MarginLeft + child.Now.MarginRight;
    static float Outer(Element child, float height) => height + child.Now.MarginTop + child.Now.MarginBottom;
    static float Sides(Style s) => s.BorderLeftWidth + s.PaddingLeft + s.PaddingRight + s.BorderRightWidth;
    static float Ends(Style s) => s.BorderTopWidth + s.PaddingTop + s.PaddingBottom + s.BorderBottomWidth;

    static float? Of(Length length, float whole) => length.Unit switch
    {
        StyleUnit.Pixels => length.Value,
        StyleUnit.Percent when !float.IsNaN(whole) => length.Value / 100 * whole,
        _ => null,
    };

    static float Limit(float value, Length least, Length most, float whole = float.NaN) => Math.Max(Math.Min(value, Of(most, whole) ?? float.PositiveInfinity), Of(least, whole) ?? 0);

    static FlowingChildren Flowing(Element e) => new(e.Children);

    /// The children that take part in the flow, walked without an allocation.
    struct FlowingChildren(IReadOnlyList<Element> all)
    {
        int at = -1;
        public readonly Element Current => all[at];
        public readonly FlowingChildren GetEnumerator() => this;

        public bool MoveNext()
        {
            while (++at < all.Count)
                if (Flows(all[at])) return true;
            return false;
        }
    }
}
