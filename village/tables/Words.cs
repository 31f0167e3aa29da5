namespace Pelmora.Village;

/// Endings that depend on whom or how many a text speaks of.
public static class Words
{
    public static bool IsWoman(int trade) => Trade.All.ElementAtOrDefault(trade) is { Women: true };

    /// Of a woman "ранен" becomes "ранена".
    public static string Of(int trade, string word) => IsWoman(trade) ? word + "а" : word;

    /// A word after its number: 1 секунда, 2 секунды, 5 секунд.
    public static string Count(int number, string one, string few, string many) =>
        (number % 100 is >= 11 and <= 14 ? 0 : number % 10) switch { 1 => one, >= 2 and <= 4 => few, _ => many };
}
