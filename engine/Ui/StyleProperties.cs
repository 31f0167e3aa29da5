/*
 * Answers what is fixed for each style property: its keyword enum, its initial value, whether it
 * moves things and whether children inherit it. Initial is built once from Keywords and the list
 * in MakeInitial, and Style.Get falls back to it.
 */
using Pelmora.Engine.Drawing;

namespace Pelmora.Engine.Ui;

/// What holds for a property when nobody sets it, and which of them children take over.
public static class StyleProperties
{
    /// <summary>
    /// Serves as the length of arrays indexed by property, so the enum must run from 0 without
    /// gaps. It has to stand above Initial: static fields are set in the order of the text, and
    /// MakeInitial reads it.
    /// </summary>
    public static readonly int Count = Enum.GetValues<StyleProperty>().Length;

    /// The keywords of a property, in a sheet written with hyphens; none for lengths, numbers and colours.
    public static Type? Keywords(StyleProperty property) => property switch
    {
        StyleProperty.Display => typeof(Display),
        StyleProperty.Visibility => typeof(Visibility),
        StyleProperty.Position => typeof(Position),
        StyleProperty.FlexDirection => typeof(FlexDirection),
        StyleProperty.FlexWrap => typeof(FlexWrap),
        StyleProperty.JustifyContent => typeof(Justify),
        StyleProperty.AlignItems or StyleProperty.AlignSelf => typeof(Align),
        StyleProperty.Overflow => typeof(Overflow),
        StyleProperty.WhiteSpace => typeof(WhiteSpace),
        StyleProperty.TextOverflow => typeof(TextOverflow),
        StyleProperty.TextAlign => typeof(TextAlign),
        StyleProperty.BackgroundSize => typeof(ImageFit),
        _ => null,
    };

    /// <summary>
    /// One array shared by all styles; a write to a slot would change that property wherever it is
    /// unset.
    /// </summary>
    internal static readonly StyleValue[] Initial = MakeInitial();

    /// <summary>
    /// Rests on the order of the enum: TextOverflow, just before BackgroundColor, gives true, while
    /// Opacity and TranslateY give false. A new property must be put on the right side.
    /// </summary>
    internal static bool MovesThings(StyleProperty property) => property < StyleProperty.BackgroundColor;

    internal static bool Inherited(StyleProperty property) => property
        is StyleProperty.Font or StyleProperty.FontSize or StyleProperty.FontWeight or StyleProperty.LineHeight or StyleProperty.WhiteSpace
        or StyleProperty.Visibility or StyleProperty.Color or StyleProperty.TextAlign or StyleProperty.TextOutlineWidth or StyleProperty.TextOutlineColor;

    static StyleValue[] MakeInitial()
    {
        var values = new StyleValue[Count];
        // The keyword arm comes first, so a new keyword property needs its entry in Keywords;
        // without one it would fall through to 0 pixels.
        foreach (var property in Enum.GetValues<StyleProperty>())
            values[(int)property] = property switch
            {
                _ when Keywords(property) is not null => StyleValue.Word(0),
                StyleProperty.Left or StyleProperty.Top or StyleProperty.Right or StyleProperty.Bottom or StyleProperty.Width or StyleProperty.Height
                    or StyleProperty.MinWidth or StyleProperty.MinHeight or StyleProperty.MaxWidth or StyleProperty.MaxHeight
                    or StyleProperty.FlexBasis or StyleProperty.LineHeight => StyleValue.Auto,
                StyleProperty.FlexGrow => StyleValue.Of(0f),
                StyleProperty.FlexShrink or StyleProperty.Opacity => StyleValue.Of(1f),
                StyleProperty.FontWeight => StyleValue.Of(400f),
                StyleProperty.FontSize => StyleValue.Pixels(14),
                StyleProperty.Font or StyleProperty.BackgroundImage => StyleValue.Of((object?)null),
                StyleProperty.Color or StyleProperty.BackgroundTint => StyleValue.Of((Color32)Color.White),
                StyleProperty.BackgroundColor or StyleProperty.BorderColor or StyleProperty.TextOutlineColor or StyleProperty.OutlineColor => StyleValue.Of(default(Color32)),
                _ => StyleValue.Pixels(0),
            };
        // Must follow the loop, which has given this keyword 0 like the others.
        values[(int)StyleProperty.AlignItems] = StyleValue.Word((int)Align.Stretch);
        return values;
    }
}
