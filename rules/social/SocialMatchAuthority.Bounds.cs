/*
 * Checks ids and poses against fixed limits, shortens texts and measures distances, all from the
 * arguments alone: no other match state is read or changed.
 */
namespace Pelmora.Rules.Social;

// What is taken for an id, a name and a place.
public sealed partial class SocialMatchAuthority
{
    const int MaxIdentifier = 64, MaxHobrin = 128;
    const double FarthestCoordinate = 10_000, HighestSpeed = 1_000;

    static bool Identifier(string? text) => IsPlain(text, MaxIdentifier);

    static bool HobrinIdentifier(string? text) => IsPlain(text, MaxHobrin);

    /// <summary>
    /// Letters of any script pass, but a character made of two UTF-16 units fails, as neither half
    /// counts as a letter.
    /// </summary>
    static bool IsPlain(string? text, int most)
    {
        if (text is null || text.Length == 0 || text.Length > most) return false;
        foreach (var unit in text)
            if (!char.IsLetterOrDigit(unit) && unit is not ('-' or '_' or '.')) return false;
        return true;
    }

    /// For the few things that a match has of anything.
    static bool AreDistinct<T>(T[] few, Func<T, string> id)
    {
        // Compares each pair once, so 6 entries take at most 15 comparisons; none or one is
        // distinct without any.
        for (var i = 1; i < few.Length; i++)
            for (var j = 0; j < i; j++)
                if (id(few[i]) == id(few[j])) return false;
        return true;
    }

    static string Cut(string text, int most) => text.Length <= most ? text : text[..most];

    /// <summary>
    /// NaN fails too, since no comparison with it holds.
    /// </summary>
    static bool Coordinate(double value) => Math.Abs(value) <= FarthestCoordinate;

    static bool Fresh(Participant pose) =>
        pose.PoseFresh && Coordinate(pose.X) && Coordinate(pose.Y)
        && Math.Abs(pose.VelocityX) <= HighestSpeed && Math.Abs(pose.VelocityY) <= HighestSpeed;

    static double Distance(Participant from, double x, double y)
    {
        var (dx, dy) = (x - from.X, y - from.Y);
        return Math.Sqrt(dx * dx + dy * dy);
    }
}
