using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

/// The style properties of an element. Through `Element.Style` code sets values of its own, which win over the style sheet
/// and read back at once; `Element.Resolved` holds what is in force and can only be read.
public sealed class Style
{
    readonly Element? owner;
    StyleValue[]? values;

    internal Style(Element? owner) => this.owner = owner;

    public Display Display { get => (Display)Get(StyleProperty.Display).Bits; set => Set(StyleProperty.Display, StyleValue.Word((int)value)); }
    public Visibility Visibility { get => (Visibility)Get(StyleProperty.Visibility).Bits; set => Set(StyleProperty.Visibility, StyleValue.Word((int)value)); }
    public Position Position { get => (Position)Get(StyleProperty.Position).Bits; set => Set(StyleProperty.Position, StyleValue.Word((int)value)); }
    public FlexDirection FlexDirection { get => (FlexDirection)Get(StyleProperty.FlexDirection).Bits; set => Set(StyleProperty.FlexDirection, StyleValue.Word((int)value)); }
    public FlexWrap FlexWrap { get => (FlexWrap)Get(StyleProperty.FlexWrap).Bits; set => Set(StyleProperty.FlexWrap, StyleValue.Word((int)value)); }
    public Justify JustifyContent { get => (Justify)Get(StyleProperty.JustifyContent).Bits; set => Set(StyleProperty.JustifyContent, StyleValue.Word((int)value)); }
    public Align AlignItems { get => (Align)Get(StyleProperty.AlignItems).Bits; set => Set(StyleProperty.AlignItems, StyleValue.Word((int)value)); }
    public Align AlignSelf { get => (Align)Get(StyleProperty.AlignSelf).Bits; set => Set(StyleProperty.AlignSelf, StyleValue.Word((int)value)); }
    public Overflow Overflow { get => (Overflow)Get(StyleProperty.Overflow).Bits; set => Set(StyleProperty.Overflow, StyleValue.Word((int)value)); }
    public WhiteSpace WhiteSpace { get => (WhiteSpace)Get(StyleProperty.WhiteSpace).Bits; set => Set(StyleProperty.WhiteSpace, StyleValue.Word((int)value)); }
    public TextOverflow TextOverflow { get => (TextOverflow)Get(StyleProperty.TextOverflow).Bits; set => Set(StyleProperty.TextOverflow, StyleValue.Word((int)value)); }
    public TextAlign TextAlign { get => (TextAlign)Get(StyleProperty.TextAlign).Bits; set => Set(StyleProperty.TextAlign, StyleValue.Word((int)value)); }
    public ImageFit BackgroundSize { get => (ImageFit)Get(StyleProperty.BackgroundSize).Bits; set => Set(StyleProperty.BackgroundSize, StyleValue.Word((int)value)); }

    public Length Left { get => Length(StyleProperty.Left); set => Set(StyleProperty.Left, value); }
    public Length Top { get => Length(StyleProperty.Top); set => Set(StyleProperty.Top, value); }
    public Length Right { get => Length(StyleProperty.Right); set => Set(StyleProperty.Right, value); }
    public Length Bottom { get => Length(StyleProperty.Bottom); set => Set(StyleProperty.Bottom, value); }
    public Length Width { get => Length(StyleProperty.Width); set => Set(StyleProperty.Width, value); }
    public Length Height { get => Length(StyleProperty.Height); set => Set(StyleProperty.Height, value); }
    public Length MinWidth { get => Length(StyleProperty.MinWidth); set => Set(StyleProperty.MinWidth, value); }
    public Length MinHeight { get => Length(StyleProperty.MinHeight); set => Set(StyleProperty.MinHeight, value); }
    public Length MaxWidth { get => Length(StyleProperty.MaxWidth); set => Set(StyleProperty.MaxWidth, value); }
    public Length MaxHeight { get => Length(StyleProperty.MaxHeight); set => Set(StyleProperty.MaxHeight, value); }
    public Length FlexBasis { get => Length(StyleProperty.FlexBasis); set => Set(StyleProperty.FlexBasis, value); }
    public Length LineHeight { get => Length(StyleProperty.LineHeight); set => Set(StyleProperty.LineHeight, value); }

    public float RowGap { get => Get(StyleProperty.RowGap).Number; set => Set(StyleProperty.RowGap, StyleValue.Pixels(value)); }
    public float ColumnGap { get => Get(StyleProperty.ColumnGap).Number; set => Set(StyleProperty.ColumnGap, StyleValue.Pixels(value)); }
    public float MarginLeft { get => Get(StyleProperty.MarginLeft).Number; set => Set(StyleProperty.MarginLeft, StyleValue.Pixels(value)); }
    public float MarginTop { get => Get(StyleProperty.MarginTop).Number; set => Set(StyleProperty.MarginTop, StyleValue.Pixels(value)); }
    public float MarginRight { get => Get(StyleProperty.MarginRight).Number; set => Set(StyleProperty.MarginRight, StyleValue.Pixels(value)); }
    public float MarginBottom { get => Get(StyleProperty.MarginBottom).Number; set => Set(StyleProperty.MarginBottom, StyleValue.Pixels(value)); }
    public float PaddingLeft { get => Get(StyleProperty.PaddingLeft).Number; set => Set(StyleProperty.PaddingLeft, StyleValue.Pixels(value)); }
    public float PaddingTop { get => Get(StyleProperty.PaddingTop).Number; set => Set(StyleProperty.PaddingTop, StyleValue.Pixels(value)); }
    public float PaddingRight { get => Get(StyleProperty.PaddingRight).Number; set => Set(StyleProperty.PaddingRight, StyleValue.Pixels(value)); }
    public float PaddingBottom { get => Get(StyleProperty.PaddingBottom).Number; set => Set(StyleProperty.PaddingBottom, StyleValue.Pixels(value)); }
    public float BorderLeftWidth { get => Get(StyleProperty.BorderLeftWidth).Number; set => Set(StyleProperty.BorderLeftWidth, StyleValue.Pixels(value)); }
    public float BorderTopWidth { get => Get(StyleProperty.BorderTopWidth).Number; set => Set(StyleProperty.BorderTopWidth, StyleValue.Pixels(value)); }
    public float BorderRightWidth { get => Get(StyleProperty.BorderRightWidth).Number; set => Set(StyleProperty.BorderRightWidth, StyleValue.Pixels(value)); }
    public float BorderBottomWidth { get => Get(StyleProperty.BorderBottomWidth).Number; set => Set(StyleProperty.BorderBottomWidth, StyleValue.Pixels(value)); }
    public float BorderTopLeftRadius { get => Get(StyleProperty.BorderTopLeftRadius).Number; set => Set(StyleProperty.BorderTopLeftRadius, StyleValue.Pixels(value)); }
    public float BorderTopRightRadius { get => Get(StyleProperty.BorderTopRightRadius).Number; set => Set(StyleProperty.BorderTopRightRadius, StyleValue.Pixels(value)); }
    public float BorderBottomRightRadius { get => Get(StyleProperty.BorderBottomRightRadius).Number; set => Set(StyleProperty.BorderBottomRightRadius, StyleValue.Pixels(value)); }
    public float BorderBottomLeftRadius { get => Get(StyleProperty.BorderBottomLeftRadius).Number; set => Set(StyleProperty.BorderBottomLeftRadius, StyleValue.Pixels(value)); }
    public float FontSize { get => Get(StyleProperty.FontSize).Number; set => Set(StyleProperty.FontSize, StyleValue.Pixels(value)); }
    public float TranslateX { get => Get(StyleProperty.TranslateX).Number; set => Set(StyleProperty.TranslateX, StyleValue.Pixels(value)); }
    public float TranslateY { get => Get(StyleProperty.TranslateY).Number; set => Set(StyleProperty.TranslateY, StyleValue.Pixels(value)); }
    public float OutlineWidth { get => Get(StyleProperty.OutlineWidth).Number; set => Set(StyleProperty.OutlineWidth, StyleValue.Pixels(value)); }
    public float TextOutlineWidth { get => Get(StyleProperty.TextOutlineWidth).Number; set => Set(StyleProperty.TextOutlineWidth, StyleValue.Pixels(value)); }
    public float BackdropBlur { get => Get(StyleProperty.BackdropBlur).Number; set => Set(StyleProperty.BackdropBlur, StyleValue.Pixels(value)); }

    public float FlexGrow { get => Get(StyleProperty.FlexGrow).Number; set => Set(StyleProperty.FlexGrow, StyleValue.Of(value)); }
    public float FlexShrink { get => Get(StyleProperty.FlexShrink).Number; set => Set(StyleProperty.FlexShrink, StyleValue.Of(value)); }
    public float Opacity { get => Get(StyleProperty.Opacity).Number; set => Set(StyleProperty.Opacity, StyleValue.Of(value)); }
    public bool Bold { get => Get(StyleProperty.FontWeight).Number >= 600; set => Set(StyleProperty.FontWeight, StyleValue.Of(value ? 700f : 400f)); }

    public Color BackgroundColor { get => Get(StyleProperty.BackgroundColor).Color; set => Set(StyleProperty.BackgroundColor, StyleValue.Of(value)); }
    public Color BackgroundTint { get => Get(StyleProperty.BackgroundTint).Color; set => Set(StyleProperty.BackgroundTint, StyleValue.Of(value)); }
    public Color BorderColor { get => Get(StyleProperty.BorderColor).Color; set => Set(StyleProperty.BorderColor, StyleValue.Of(value)); }
    public Color Color { get => Get(StyleProperty.Color).Color; set => Set(StyleProperty.Color, StyleValue.Of(value)); }
    public Color OutlineColor { get => Get(StyleProperty.OutlineColor).Color; set => Set(StyleProperty.OutlineColor, StyleValue.Of(value)); }
    public Color TextOutlineColor { get => Get(StyleProperty.TextOutlineColor).Color; set => Set(StyleProperty.TextOutlineColor, StyleValue.Of(value)); }

    /// A whole texture or a sprite; `BackgroundTint` is multiplied with it.
    public Sprite? BackgroundImage { get => Get(StyleProperty.BackgroundImage).Thing as Sprite; set => Set(StyleProperty.BackgroundImage, StyleValue.Of(value)); }

    /// None means the App's default font.
    public Font? Font { get => Get(StyleProperty.Font).Thing as Font; set => Set(StyleProperty.Font, StyleValue.Of(value)); }

    public float Margin { set => (MarginLeft, MarginTop, MarginRight, MarginBottom) = (value, value, value, value); }
    public float Padding { set => (PaddingLeft, PaddingTop, PaddingRight, PaddingBottom) = (value, value, value, value); }
    public float BorderWidth { set => (BorderLeftWidth, BorderTopWidth, BorderRightWidth, BorderBottomWidth) = (value, value, value, value); }
    public float BorderRadius { set => (BorderTopLeftRadius, BorderTopRightRadius, BorderBottomRightRadius, BorderBottomLeftRadius) = (value, value, value, value); }

    /// Gives a property back to the style sheet.
    public void Clear(StyleProperty property) => Set(property, default(StyleValue));

    internal StyleValue Get(StyleProperty property) =>
        values is not null && values[(int)property] is { IsSet: true } value ? value : StyleProperties.Initial[(int)property];

    internal bool Has(StyleProperty property) => values is not null && values[(int)property].IsSet;

    internal StyleValue[]? Values { get => values; set => values = value; }

    void Set(StyleProperty property, Length value) => Set(property, new StyleValue(value.Unit, BitConverter.SingleToInt32Bits(value.Value)));

    Length Length(StyleProperty property) => Get(property) is var value ? new(value.Number, value.Unit) : default;

    void Set(StyleProperty property, StyleValue value)
    {
        if (owner is null) throw new InvalidOperationException("Resolved styles are read only: set Element.Style.");
        values ??= new StyleValue[StyleProperties.Count];
        if (values[(int)property] == value) return;
        values[(int)property] = value;
        owner.MarkStyle();
    }
}
