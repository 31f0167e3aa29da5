namespace Pelmora.Engine.Ui;

/// Every property that a style sheet and code can set. A sheet writes the names with hyphens: "flex-grow".
public enum StyleProperty : byte
{
    // These change where things are; the ones after BackgroundColor only how they look.
    Display, Position, Left, Top, Right, Bottom, Width, Height, MinWidth, MinHeight, MaxWidth, MaxHeight,
    FlexDirection, FlexWrap, FlexGrow, FlexShrink, FlexBasis, JustifyContent, AlignItems, AlignSelf, RowGap, ColumnGap,
    MarginLeft, MarginTop, MarginRight, MarginBottom, PaddingLeft, PaddingTop, PaddingRight, PaddingBottom,
    BorderLeftWidth, BorderTopWidth, BorderRightWidth, BorderBottomWidth, Overflow,
    Font, FontSize, FontWeight, LineHeight, WhiteSpace, TextOverflow,

    BackgroundColor, BackgroundImage, BackgroundTint, BackgroundSize, BackdropBlur, BorderColor, OutlineWidth, OutlineColor,
    BorderTopLeftRadius, BorderTopRightRadius, BorderBottomRightRadius, BorderBottomLeftRadius,
    Visibility, Opacity, TranslateX, TranslateY, Color, TextAlign, TextOutlineWidth, TextOutlineColor,
}
