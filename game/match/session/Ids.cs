namespace Pelmora.Match;

/// Ids made by the system: 32 hexadecimal digits, written in lower case, read in either.
static class Ids
{
    public static string New() => Guid.NewGuid().ToString("N");

    /// The length counts, too: the parser alone accepts white space around the digits.
    public static bool Valid(string? text) => text is { Length: 32 } && Guid.TryParseExact(text, "N", out _);
}
