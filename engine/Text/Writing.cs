using System.Globalization;

namespace Pelmora.Engine.Text;

/// Tells scripts apart as far as the shaper must: each run it gets has one direction and one way of joining letters.
static class Writing
{
    /// Blanks, digits and punctuation go with whatever stands before them.
    public const int Neutral = 0;
    const int Plain = 1, Hebrew = 2, Arabic = 3, EastAsian = 4, FirstIndic = 16;

    public static int Of(string text, int index)
    {
        var sign = text[index];
        if (!char.IsLetter(sign) && !char.IsSurrogate(sign) && !IsMark(sign)) return Neutral;
        return sign switch
        {
            < '\u0590' => Plain,
            <= '\u05FF' or (>= '\uFB1D' and <= '\uFB4F') => Hebrew,
            <= '\u08FF' or (>= '\uFB50' and <= '\uFDFF') or (>= '\uFE70' and <= '\uFEFC') => Arabic,
            <= '\u109F' => FirstIndic + (sign - '\u0900') / 0x80,
            (>= '\u1100' and <= '\u11FF') or (>= '\u2E80' and <= '\uD7FF') => EastAsian,
            _ => Plain,
        };
    }

    public static bool RunsLeft(string text, int index) => Of(text, index) is Hebrew or Arabic;

    static bool IsMark(char sign) => char.GetUnicodeCategory(sign) is UnicodeCategory.NonSpacingMark or UnicodeCategory.SpacingCombiningMark;
}
