namespace Pelmora.Match;

/// Ids made by the system: 32 hexadecimal digits, written in lower case, read in either.
public static class Ids
{
    public static string New() => Guid.NewGuid().ToString("N");

    /// The length counts, too: the parser alone accepts white space around the digits.
    public static bool Valid(string? text) => text is { Length: 32 } && Guid.TryParseExact(text, "N", out _);

    /// The first one among other words; empty when there is none.
    public static ReadOnlySpan<char> In(string text)
    {
        for (int i = 0, digits = 0; i < text.Length; i++)
        {
            digits = char.IsAsciiHexDigit(text[i]) ? digits + 1 : 0;
            if (digits == 32) return text.AsSpan(i - 31, 32);
        }
        return default;
    }
}
