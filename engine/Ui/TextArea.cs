/*
 * Lays out, scrolls and draws the text of a TextEditor and translates between points and text
 * indexes. Changes in the editor must be reported: TextChanged drops the cached block, and like
 * CaretMoved it asks for a reveal and restarts the blinking. The next Draw or CaretArea then
 * scrolls the caret into view. Indexes are looked up through Block with Room as the width, so
 * single and wrapped lines share one path.
 */
using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

/// The part of a text field that shows the text, with selection, caret and what an input method is composing.
sealed class TextArea(TextEditor editor) : Element("field-input")
{
    internal const double Blink = 0.53;
    const float CaretWidth = 1.5f, Endless = 1e6f;

    TextBlock? block;
    /// <summary>
    /// How far the text is shifted against the content; X is negative when a short line is aligned
    /// away from the left.
    /// </summary>
    Vector2 scrolled;
    int composedCaret;
    double movedAt;
    bool reveal;

    public string Composition { get; private set; } = "";

    /// Without wrapping there is one endless line.
    float Room => editor.ManyLines ? ContentRect.Width : Endless;

    /// A line in which nobody types shows its beginning.
    int ShownCaret => Composition.Length > 0 ? editor.From + composedCaret : editor.ManyLines || Parent is { HasFocus: true } ? editor.Caret : 0;

    public Rect CaretArea
    {
        get
        {
            var (world, content, at) = (WorldRect, ContentRect, Place(ShownCaret));
            // Reveal changes only the scroll offset, so the place worked out above still holds.
            if (reveal) Reveal(content);
            return new(world.X + content.X + at.X - scrolled.X, world.Y + content.Y + at.Y - scrolled.Y, CaretWidth, Block().LineHeight);
        }
    }

    public void TextChanged()
    {
        block = null;
        CaretMoved();
        // Only with many lines does the height depend on the text; see HeightAt.
        if (editor.ManyLines) InvalidateLayout();
    }

    public void CaretMoved()
    {
        reveal = true;
        movedAt = Tree?.Time ?? 0;
    }

    public void Compose(string text, int caret)
    {
        if (text == Composition && caret == composedCaret) return;
        (Composition, composedCaret) = (text, Math.Clamp(caret, 0, text.Length));
        TextChanged();
    }

    public int IndexAt(Vector2 panelPoint)
    {
        var point = ToLocal(panelPoint) - new Vector2(ContentRect.X, ContentRect.Y) + scrolled;
        // The block also contains the composition, so an index in it can lie beyond the editor's
        // text.
        return Math.Min(Block().IndexAt((int)MathF.Floor(point.Y / Block().LineHeight), point.X, Room), editor.Text.Length);
    }

    public int LineStart(int index) => Block().Line(Block().LineOf(index, Room), Room).From;
    public int LineEnd(int index) => Block().EndOf(Block().LineOf(index, Room), Room);

    /// The place in the line above or below it, at the same distance from the left.
    public int Above(int index, int lines)
    {
        var line = Block().LineOf(index, Room);
        // Going up from the first line leads to the start of the text, going down from the last to
        // its end.
        if (line + lines < 0) return 0;
        return line + lines >= Block().LinesAt(Room) ? editor.Text.Length : Block().IndexAt(line + lines, Block().X(line, index, Room), Room);
    }

    /// False when there is nothing more that way.
    public bool Scroll(float by)
    {
        var before = scrolled.Y;
        // Ten lines of 20 in a height of 150 can scroll by 200 - 150 = 50 at most.
        scrolled.Y = Math.Clamp(scrolled.Y + by, 0, Math.Max(0, Block().LinesAt(Room) * Block().LineHeight - ContentRect.Height));
        return scrolled.Y != before;
    }

    /// <summary>
    /// The block was made with the old resolved style.
    /// </summary>
    protected override void OnRestyled() => block = null;
    protected internal override void OnPlaced() => reveal = true;

    protected internal override float HeightAt(float width) => Block().LineHeight * (editor.ManyLines ? Block().LinesAt(width) : 1);

    internal override void Draw(UiPainter painter, Rect content)
    {
        var text = Block();
        if (reveal) Reveal(content);
        painter.Clip(content);
        var area = new Rect(content.X - scrolled.X, content.Y - scrolled.Y, Room, 0);
        var focused = Parent is { HasFocus: true };
        // Painted before the text, so that it lies beneath. While composing there is none, because
        // the composition stands in the selection's place.
        if (focused && editor.From < editor.To && Composition.Length == 0) Mark(painter, area, editor.From, editor.To, 0, text.LineHeight, Now.Color with { Alpha = 0.25f });
        if (Composition.Length > 0) Mark(painter, area, editor.From, editor.From + Composition.Length, text.LineHeight - 2, 1, Now.Color);
        painter.Text(text, area, Now, 0);
        // The caret shows in the first half of each period since it last moved: at 0.3 seconds
        // yes, at 0.7 no, at 1.1 again.
        if (focused && (Tree!.Time - movedAt) % (2 * Blink) < Blink)
        {
            var caret = Place(ShownCaret);
            painter.Rectangle(new(area.X + caret.X - CaretWidth / 2, area.Y + caret.Y + 1, CaretWidth, text.LineHeight - 2), Now.Color);
        }
        painter.EndClip();
    }

    /// <summary>
    /// Paints one rectangle for each line that the range touches. Left and right may come in either
    /// order, and a width of at least 3 keeps an empty line visible.
    /// </summary>
    void Mark(UiPainter painter, Rect area, int from, int to, float top, float height, Color color)
    {
        var text = Block();
        for (var line = text.LineOf(from, Room); line < text.LinesAt(Room); line++)
        {
            var (start, end) = text.Line(line, Room);
            if (start >= to) return;
            var (left, right) = (text.X(line, Math.Max(start, from), Room), text.X(line, Math.Min(end, to), Room));
            painter.Rectangle(new(area.X + Math.Min(left, right), area.Y + line * text.LineHeight + top, Math.Max(Math.Abs(right - left), 3), height), color);
        }
    }

    /// Moves the text so that the caret can be seen, and no further.
    void Reveal(Rect content)
    {
        reveal = false;
        var (at, text) = (Place(ShownCaret), Block());
        // A line that fits is aligned by a negative scroll: with a width of 100, text of 38 and a
        // share of 0.5 it is -30, which moves the text 30 to the right.
        if (!editor.ManyLines && text.NaturalWidth + 2 <= content.Width) scrolled.X = -(content.Width - text.NaturalWidth - 2) * Lettering.Share(Now.TextAlign);
        else if (!editor.ManyLines)
            scrolled.X = Between(at.X + 2 - content.Width, Math.Min(at.X - 2, text.NaturalWidth + 2 - content.Width), scrolled.X);
        else
        {
            // With the caret's line at 100, lines of 20 and a height of 50, a scroll of 0 becomes
            // 70, and the next step rounds it up to the full line at 80.
            scrolled.Y = Between(at.Y + text.LineHeight - content.Height, at.Y, scrolled.Y);
            // No line is cut at the upper edge.
            scrolled.Y = Math.Min(at.Y, MathF.Ceiling(scrolled.Y / text.LineHeight - 0.01f) * text.LineHeight);
        }

        // A field can be smaller than its caret; then the lower end counts.
        static float Between(float least, float most, float value) => Math.Max(0, Math.Max(least, Math.Min(most, value)));
    }

    Vector2 Place(int index)
    {
        var line = Block().LineOf(index, Room);
        return new(Block().X(line, index, Room), line * Block().LineHeight);
    }

    /// <summary>
    /// The composition replaces the selection only in this copy, not in the editor: "abcd" with
    /// "bc" selected and "x" composed shows "axd". It is kept until TextChanged or OnRestyled drops
    /// it.
    /// </summary>
    TextBlock Block() => block ??= Lettering.Block(this, Composition.Length == 0 ? editor.Text : editor.Text[..editor.From] + Composition + editor.Text[editor.To..], Resolved, editor.ManyLines);
}
