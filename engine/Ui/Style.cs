/*
 * Keeps style values in one array with a slot for each StyleProperty and offers them as typed
 * properties. Getters go through Get, which falls back to StyleProperties.Initial for an unset
 * slot. Setters pack their value into a StyleValue and end in the one private Set, which refuses a
 * style without an owner, skips what is unchanged and tells the owner. Values hands out the array
 * itself, past those checks.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;
using P = Pelmora.Engine.Ui.StyleProperty;

namespace Pelmora.Engine.Ui;

/// The style properties of an element. Through `Element.Style` code sets values of its own, which win over the style sheet
/// and read back at once; `Element.Resolved` holds what is in force and can only be read.
public sealed class Style
{
    /// <summary>
    /// Null makes the style read only: Set throws, while Get, Has and Values go on working.
    /// </summary>
    readonly Element? owner;
    /// <summary>
    /// Null until the first Set, so an element without values of its own needs no array. The index
    /// is the number of the StyleProperty, and a slot left at its default has the unit Unset.
    /// </summary>
    StyleValue[]? values;

    internal Style(Element? owner) => this.owner = owner;

    /// <summary>
    /// Keywords are kept as the number of their enum member, so the cast back must name the same
    /// enum as the setter and as StyleProperties.Keywords. Unset, they read as member 0, save
    /// AlignItems, which reads as Stretch.
    /// </summary>
    public Display Display { get => (Display)Get(P.Display).Bits; set => Set(P.Display, StyleValue.Word((int)value)); }
    public Visibility Visibility { get => (Visibility)Get(P.Visibility).Bits; set => Set(P.Visibility, StyleValue.Word((int)value)); }
    public Position Position { get => (Position)Get(P.Position).Bits; set => Set(P.Position, StyleValue.Word((int)value)); }
    public FlexDirection FlexDirection { get => (FlexDirection)Get(P.FlexDirection).Bits; set => Set(P.FlexDirection, StyleValue.Word((int)value)); }
    public FlexWrap FlexWrap { get => (FlexWrap)Get(P.FlexWrap).Bits; set => Set(P.FlexWrap, StyleValue.Word((int)value)); }
    public Justify JustifyContent { get => (Justify)Get(P.JustifyContent).Bits; set => Set(P.JustifyContent, StyleValue.Word((int)value)); }
    public Align AlignItems { get => (Align)Get(P.AlignItems).Bits; set => Set(P.AlignItems, StyleValue.Word((int)value)); }
    public Align AlignSelf { get => (Align)Get(P.AlignSelf).Bits; set => Set(P.AlignSelf, StyleValue.Word((int)value)); }
    public Overflow Overflow { get => (Overflow)Get(P.Overflow).Bits; set => Set(P.Overflow, StyleValue.Word((int)value)); }
    public WhiteSpace WhiteSpace { get => (WhiteSpace)Get(P.WhiteSpace).Bits; set => Set(P.WhiteSpace, StyleValue.Word((int)value)); }
    public TextOverflow TextOverflow { get => (TextOverflow)Get(P.TextOverflow).Bits; set => Set(P.TextOverflow, StyleValue.Word((int)value)); }
    public TextAlign TextAlign { get => (TextAlign)Get(P.TextAlign).Bits; set => Set(P.TextAlign, StyleValue.Word((int)value)); }
    public ImageFit BackgroundSize { get => (ImageFit)Get(P.BackgroundSize).Bits; set => Set(P.BackgroundSize, StyleValue.Word((int)value)); }

    /// <summary>
    /// A Length brings its own unit, so these slots can hold automatic sizes and percentages as
    /// well as pixels. Unset, they read as Auto.
    /// </summary>
    public Length Left { get => Length(P.Left); set => Set(P.Left, value); }
    public Length Top { get => Length(P.Top); set => Set(P.Top, value); }
    public Length Right { get => Length(P.Right); set => Set(P.Right, value); }
    public Length Bottom { get => Length(P.Bottom); set => Set(P.Bottom, value); }
    public Length Width { get => Length(P.Width); set => Set(P.Width, value); }
    public Length Height { get => Length(P.Height); set => Set(P.Height, value); }
    public Length MinWidth { get => Length(P.MinWidth); set => Set(P.MinWidth, value); }
    public Length MinHeight { get => Length(P.MinHeight); set => Set(P.MinHeight, value); }
    public Length MaxWidth { get => Length(P.MaxWidth); set => Set(P.MaxWidth, value); }
    public Length MaxHeight { get => Length(P.MaxHeight); set => Set(P.MaxHeight, value); }
    public Length FlexBasis { get => Length(P.FlexBasis); set => Set(P.FlexBasis, value); }
    public Length LineHeight { get => Length(P.LineHeight); set => Set(P.LineHeight, value); }

    /// <summary>
    /// The setters write pixels and the getters return the bare number without its unit. Unset,
    /// these read as 0, but FontSize as 14.
    /// </summary>
    public float RowGap { get => Get(P.RowGap).Number; set => Set(P.RowGap, StyleValue.Pixels(value)); }
    public float ColumnGap { get => Get(P.ColumnGap).Number; set => Set(P.ColumnGap, StyleValue.Pixels(value)); }
    public float MarginLeft { get => Get(P.MarginLeft).Number; set => Set(P.MarginLeft, StyleValue.Pixels(value)); }
    public float MarginTop { get => Get(P.MarginTop).Number; set => Set(P.MarginTop, StyleValue.Pixels(value)); }
    public float MarginRight { get => Get(P.MarginRight).Number; set => Set(P.MarginRight, StyleValue.Pixels(value)); }
    public float MarginBottom { get => Get(P.MarginBottom).Number; set => Set(P.MarginBottom, StyleValue.Pixels(value)); }
    public float PaddingLeft { get => Get(P.PaddingLeft).Number; set => Set(P.PaddingLeft, StyleValue.Pixels(value)); }
    public float PaddingTop { get => Get(P.PaddingTop).Number; set => Set(P.PaddingTop, StyleValue.Pixels(value)); }
    public float PaddingRight { get => Get(P.PaddingRight).Number; set => Set(P.PaddingRight, StyleValue.Pixels(value)); }
    public float PaddingBottom { get => Get(P.PaddingBottom).Number; set => Set(P.PaddingBottom, StyleValue.Pixels(value)); }
    public float BorderLeftWidth { get => Get(P.BorderLeftWidth).Number; set => Set(P.BorderLeftWidth, StyleValue.Pixels(value)); }
    public float BorderTopWidth { get => Get(P.BorderTopWidth).Number; set => Set(P.BorderTopWidth, StyleValue.Pixels(value)); }
    public float BorderRightWidth { get => Get(P.BorderRightWidth).Number; set => Set(P.BorderRightWidth, StyleValue.Pixels(value)); }
    public float BorderBottomWidth { get => Get(P.BorderBottomWidth).Number; set => Set(P.BorderBottomWidth, StyleValue.Pixels(value)); }
    public float BorderTopLeftRadius { get => Get(P.BorderTopLeftRadius).Number; set => Set(P.BorderTopLeftRadius, StyleValue.Pixels(value)); }
    public float BorderTopRightRadius { get => Get(P.BorderTopRightRadius).Number; set => Set(P.BorderTopRightRadius, StyleValue.Pixels(value)); }
    public float BorderBottomRightRadius { get => Get(P.BorderBottomRightRadius).Number; set => Set(P.BorderBottomRightRadius, StyleValue.Pixels(value)); }
    public float BorderBottomLeftRadius { get => Get(P.BorderBottomLeftRadius).Number; set => Set(P.BorderBottomLeftRadius, StyleValue.Pixels(value)); }
    public float FontSize { get => Get(P.FontSize).Number; set => Set(P.FontSize, StyleValue.Pixels(value)); }
    public float TranslateX { get => Get(P.TranslateX).Number; set => Set(P.TranslateX, StyleValue.Pixels(value)); }
    public float TranslateY { get => Get(P.TranslateY).Number; set => Set(P.TranslateY, StyleValue.Pixels(value)); }
    public float OutlineWidth { get => Get(P.OutlineWidth).Number; set => Set(P.OutlineWidth, StyleValue.Pixels(value)); }
    public float TextOutlineWidth { get => Get(P.TextOutlineWidth).Number; set => Set(P.TextOutlineWidth, StyleValue.Pixels(value)); }
    public float BackdropBlur { get => Get(P.BackdropBlur).Number; set => Set(P.BackdropBlur, StyleValue.Pixels(value)); }

    /// <summary>
    /// Plain factors, not pixels; the unit is part of the comparison in Set, so 1 as a number and 1
    /// pixel are different values. Unset, FlexGrow reads as 0, FlexShrink and Opacity as 1.
    /// </summary>
    public float FlexGrow { get => Get(P.FlexGrow).Number; set => Set(P.FlexGrow, StyleValue.Of(value)); }
    public float FlexShrink { get => Get(P.FlexShrink).Number; set => Set(P.FlexShrink, StyleValue.Of(value)); }
    public float Opacity { get => Get(P.Opacity).Number; set => Set(P.Opacity, StyleValue.Of(value)); }
    /// <summary>
    /// The slot holds a weight, of which only the side of 600 is told here. Writing back what was
    /// read can change it: a weight of 600 reads as true and is then stored as 700.
    /// </summary>
    public bool Bold { get => Get(P.FontWeight).Number >= 600; set => Set(P.FontWeight, StyleValue.Of(value ? 700f : 400f)); }

    /// <summary>
    /// The getters unpack one byte for each channel from Bits. Unset, BackgroundTint and Color read
    /// as white, the others as a colour with alpha 0.
    /// </summary>
    public Color BackgroundColor { get => Get(P.BackgroundColor).Color; set => Set(P.BackgroundColor, StyleValue.Of(value)); }
    public Color BackgroundTint { get => Get(P.BackgroundTint).Color; set => Set(P.BackgroundTint, StyleValue.Of(value)); }
    public Color BorderColor { get => Get(P.BorderColor).Color; set => Set(P.BorderColor, StyleValue.Of(value)); }
    public Color Color { get => Get(P.Color).Color; set => Set(P.Color, StyleValue.Of(value)); }
    public Color OutlineColor { get => Get(P.OutlineColor).Color; set => Set(P.OutlineColor, StyleValue.Of(value)); }
    public Color TextOutlineColor { get => Get(P.TextOutlineColor).Color; set => Set(P.TextOutlineColor, StyleValue.Of(value)); }

    /// A whole texture or a sprite; `BackgroundTint` is multiplied with it.
    public Sprite? BackgroundImage { get => Get(P.BackgroundImage).Thing as Sprite; set => Set(P.BackgroundImage, StyleValue.Of(value)); }

    /// None means the App's default font.
    public Font? Font { get => Get(P.Font).Thing as Font; set => Set(P.Font, StyleValue.Of(value)); }

    /// <summary>
    /// Can only be set, since the four sides may differ and have no single value to return. It
    /// fills four slots, so a side set afterwards wins over it, and one set before is lost.
    /// </summary>
    public float Margin { set => (MarginLeft, MarginTop, MarginRight, MarginBottom) = (value, value, value, value); }
    public float BorderRadius { set => (BorderTopLeftRadius, BorderTopRightRadius, BorderBottomRightRadius, BorderBottomLeftRadius) = (value, value, value, value); }

    /// Gives a property back to the style sheet.
    public void Clear(StyleProperty property) => Set(property, default(StyleValue));

    /// <summary>
    /// Looks no further than this array and the initial values: what a parent has is not asked
    /// here. An unset slot is never returned as such, so callers get a value that they can read
    /// without a check.
    /// </summary>
    internal StyleValue Get(StyleProperty property) =>
        values is not null && values[(int)property] is { IsSet: true } value ? value : StyleProperties.Initial[(int)property];

    /// <summary>
    /// Tells a value that was set from an initial one that looks the same. A BackgroundImage set to
    /// null counts as set, because its unit is Thing; Clear empties the slot.
    /// </summary>
    internal bool Has(StyleProperty property) => values is not null && values[(int)property].IsSet;

    /// <summary>
    /// The array itself, not a copy, and the only way to fill a style without an owner. Whoever
    /// writes here gets no MarkStyle, and the array must have StyleProperties.Count slots.
    /// </summary>
    internal StyleValue[]? Values { get => values; set => values = value; }

    /// <summary>
    /// The bits of the float are stored unchanged, so Number gives back exactly what was set.
    /// </summary>
    void Set(StyleProperty property, Length value) => Set(property, new StyleValue(value.Unit, BitConverter.SingleToInt32Bits(value.Value)));

    /// <summary>
    /// The pattern matches whatever Get returns and only gives it a name, so that one lookup serves
    /// both number and unit; the default is never reached.
    /// </summary>
    Length Length(StyleProperty property) => Get(property) is var value ? new(value.Number, value.Unit) : default;

    void Set(StyleProperty property, StyleValue value)
    {
        if (owner is null) throw new InvalidOperationException("Resolved styles are read only: set Element.Style.");
        values ??= new StyleValue[StyleProperties.Count];
        // Compares unit, bits and thing, so code may set the same value again and again without
        // causing a restyle. 10 percent after 10 pixels does count as a change, though the bits
        // are equal.
        if (values[(int)property] == value) return;
        values[(int)property] = value;
        // Comes after the store, so that whatever reads the style from here on finds the new
        // value.
        owner.MarkStyle();
    }
}
