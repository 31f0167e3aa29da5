using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

/// Plain text: signs of a markup show as they are, line feeds break the line.
public class Label : Element
{
    string text = "";
    TextBlock? block;

    /// What the lines of the block depend on.
    (Font?, bool, Length, WhiteSpace, TextOverflow) shape;

    public Label(string text = "", string classes = "") : base(classes) => this.text = text;

    public override string Kind => "label";

    public string Text
    {
        get => text;
        set
        {
            value ??= "";
            if (text == value) return;
            text = value;
            Reshape();
        }
    }

    /// The size that the text takes when it may be this wide, exactly as it is drawn. A label that is shown nowhere has none.
    public Vector2 Measure(float width = float.PositiveInfinity)
    {
        if (Tree is null) return default;
        var block = Block();
        width = Math.Min(width, NaturalWidth());
        return new(width, block.LinesAt(width) * block.LineHeight);
    }

    /// How wide the text is when nothing limits it. Unlike `Measure` it may be asked in every frame.
    public float TextWidth => Tree is null ? 0 : NaturalWidth();

    /// Only a part of the text has room.
    public bool Shortened => Tree is not null && text.Length > 0 && Block().ShortenedAt(ContentRect.Width);

    protected internal override float NaturalWidth() => text.Length == 0 ? 0 : MathF.Ceiling(Block().NaturalWidth - 0.01f);
    protected internal override float LeastWidth() => text.Length == 0 ? 0 : MathF.Ceiling(Block().LeastWidth() - 0.01f);
    protected internal override float HeightAt(float width) => text.Length == 0 ? 0 : Block().LinesAt(width) * Block().LineHeight;

    protected override void OnRestyled()
    {
        if (block is null) return;
        var style = Now;
        if (block.Size != style.FontSize || shape != Shape(style)) Reshape();
    }

    internal override void Draw(UiPainter painter, Rect content)
    {
        if (text.Length == 0) return;
        // Text stands at the top of a label and in the middle of a button.
        var spare = this is Button ? content.Height - Block().LinesAt(content.Width) * Block().LineHeight : 0;
        painter.Text(Block(), content with { Y = content.Y + spare / 2 }, Now, Lettering.Share(Now.TextAlign));
    }

    static (Font?, bool, Length, WhiteSpace, TextOverflow) Shape(Style style) => (style.Font, style.Bold, style.LineHeight, style.WhiteSpace, style.TextOverflow);

    TextBlock Block()
    {
        if (block is not null) return block;
        var style = Resolved;
        shape = Shape(style);
        return block = Lettering.Block(this, text, style, style.WhiteSpace == WhiteSpace.Normal);
    }

    void Reshape()
    {
        block = null;
        InvalidateLayout();
    }
}
