using System.Numerics;
using Pelmora.Engine.Drawing;

namespace Pelmora.Engine.Ui;

public partial class Element
{
    /// What `Flex` remembers of this element: its place in the parent, and answers that hold until something in it changes.
    internal readonly Box Box = new();

    /// In the panel's coordinates, as of the last layout; empty while it is not shown.
    public Rect WorldRect
    {
        get
        {
            if (!Displayed) return default;
            var (x, y) = (0f, 0f);
            for (var up = this; up is not null; up = up.Parent)
                (x, y) = (x + up.Box.X + up.resolved.TranslateX, y + up.Box.Y + up.resolved.TranslateY);
            return new(x, y, Box.Width, Box.Height);
        }
    }

    /// The part inside border and padding, counted from the element's own corner.
    public Rect ContentRect
    {
        get
        {
            var style = Resolved;
            var (left, top) = (style.BorderLeftWidth + style.PaddingLeft, style.BorderTopWidth + style.PaddingTop);
            return new(left, top, Math.Max(0, Box.Width - left - style.PaddingRight - style.BorderRightWidth), Math.Max(0, Box.Height - top - style.PaddingBottom - style.BorderBottomWidth));
        }
    }

    /// A point of the panel, seen from this element's corner.
    public Vector2 ToLocal(Vector2 panelPoint)
    {
        for (var up = this; up is not null; up = up.Parent)
            panelPoint -= new Vector2(up.Box.X + up.resolved.TranslateX, up.Box.Y + up.resolved.TranslateY);
        return panelPoint;
    }

    /// Sizes in it may have changed: the next layout measures again.
    protected internal void InvalidateLayout()
    {
        for (var up = this; up is not null; up = up.Parent) up.Box.Forget();
    }

    /// The width it would like for what it shows by itself, beside its children.
    protected internal virtual float NaturalWidth() => 0;

    /// The width below which what it shows would be cut.
    protected internal virtual float LeastWidth() => 0;
    protected internal virtual float HeightAt(float width) => 0;

    /// The element and everything in it has a new size or place.
    protected internal virtual void OnPlaced() { }
}
