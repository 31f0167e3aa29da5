using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

static class Lettering
{
    /// How much of the free width lies left of the text.
    public static float Share(TextAlign align) => align switch { TextAlign.Center => 0.5f, TextAlign.Right => 1, _ => 0 };

    /// The lines of a text in an element's style.
    public static TextBlock Block(Element element, string text, Style style, bool wraps)
    {
        var fonts = element.Tree!.Fonts;
        var font = style.Font ?? fonts.Default;
        var line = style.LineHeight.Unit switch
        {
            StyleUnit.Pixels => style.LineHeight.Value,
            StyleUnit.Number => style.LineHeight.Value * style.FontSize,
            _ => MathF.Round(font.LineHeight * style.FontSize),
        };
        return new(fonts, text, font, style.FontSize, style.Bold, line, wraps, style.TextOverflow == TextOverflow.Ellipsis);
    }
}
