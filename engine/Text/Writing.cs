using System.Globalization;

namespace Pelmora.Engine.Text;

/// Tells scripts apart: each run that the shaper gets has one direction and one way of joining letters, and for most there is a family of their own.
static class Writing
{
    /// Blanks, digits and punctuation go with whatever stands before them.
    public const string Neutral = "";

    /// Latin, Greek and Cyrillic letters, which every family has, and all that needs no care.
    const string Plain = "Plain";

    /// Where each script begins. It is called as its family of Noto Sans; `forge.csproj` packs those that `./setup` installs.
    static readonly (char First, string Script)[] scripts =
    [
        ('\0', Plain), ('\u0530', "Armenian"), ('\u0590', "Hebrew"), ('\u0600', "Arabic"), ('\u0900', "Devanagari"), ('\u0980', "Bengali"), ('\u0A00', "Gurmukhi"),
        ('\u0A80', "Gujarati"), ('\u0B00', "Oriya"), ('\u0B80', "Tamil"), ('\u0C00', "Telugu"), ('\u0C80', "Kannada"), ('\u0D00', "Malayalam"), ('\u0D80', "Sinhala"),
        ('\u0E00', "Thai"), ('\u0E80', "Lao"), ('\u0F00', "Tibetan"), ('\u1000', "Myanmar"), ('\u10A0', "Georgian"), ('\u1100', "CJK"), ('\u1200', "Ethiopic"),
        ('\u13A0', Plain), ('\u1780', "Khmer"), ('\u1800', Plain), ('\u2E80', "CJK"), ('\uD800', Plain), ('\uFB1D', "Hebrew"), ('\uFB50', "Arabic"), ('\uFE00', Plain),
        ('\uFE70', "Arabic"), ('\uFEFD', Plain),
    ];

    public static string Of(string text, int index)
    {
        var sign = text[index];
        return char.IsLetter(sign) || char.IsSurrogate(sign) || IsMark(sign) ? ScriptOf(sign) : Neutral;
    }

    /// Which family of Noto has this sign, if any has.
    public static string Family(int sign) => sign <= char.MaxValue && ScriptOf((char)sign) is var script && script != Plain ? $"Noto Sans {script}" : "Noto Sans";

    static string ScriptOf(char sign)
    {
        var i = sign < scripts[1].First ? 0 : scripts.Length - 1;
        while (sign < scripts[i].First) i--;
        return scripts[i].Script;
    }

    public static bool RunsLeft(string text, int index) => Of(text, index) is "Hebrew" or "Arabic";

    static bool IsMark(char sign) => char.GetUnicodeCategory(sign) is UnicodeCategory.NonSpacingMark or UnicodeCategory.SpacingCombiningMark;
}
