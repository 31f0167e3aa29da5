namespace Pelmora.Engine.Text;

/// In which order the parts of a line are seen when some of them run to the left. Each sign gets a level: what has an odd one
/// runs to the left, and what has a higher one is a part of what is around it. A short form of the rules that hold for all scripts.
static class ReadingOrder
{
    enum Way { Either, Right, Left, Number }

    /// None where all runs to the right.
    public static byte[]? Levels(string text)
    {
        var ways = new Way[text.Length];
        for (var i = 0; i < ways.Length; i++) ways[i] = Writing.RunsLeft(text, i) ? Way.Left : char.IsDigit(text[i]) ? Way.Number : char.IsLetter(text[i]) ? Way.Right : Way.Either;
        if (!ways.Contains(Way.Left)) return null;

        // The first letter decides how the line runs as a whole.
        var whole = ways.First(static way => way is Way.Left or Way.Right);
        var levels = new byte[text.Length];
        var before = whole;
        for (int i = 0, next; i < text.Length; i = next)
        {
            next = i + 1;
            if (ways[i] is Way.Number) levels[i] = before is Way.Left ? (byte)2 : Level(Way.Right);
            else if (ways[i] is not Way.Either) levels[i] = Level(before = ways[i]);
            else
            {
                while (next < text.Length && ways[next] is Way.Either) next++;
                var after = next == text.Length ? whole : ways[next] is Way.Number ? before : ways[next];
                var withinNumber = next == i + 1 && text[i] != ' ' && i > 0 && ways[i - 1] is Way.Number && next < text.Length && ways[next] is Way.Number;
                levels.AsSpan(i..next).Fill(withinNumber ? levels[i - 1] : Level(before == after ? before : whole));
            }
        }
        return levels;

        byte Level(Way way) => way is Way.Left ? (byte)1 : whole is Way.Left ? (byte)2 : (byte)0;
    }

    /// Brings the parts of a line from the order in which they are written to that in which they are seen.
    public static void Sort<T>(List<T> parts, Func<T, int> level)
    {
        for (var least = 2; least > 0; least--)
            for (int from = 0, to; from < parts.Count; from = to + 1)
            {
                for (to = from; to < parts.Count && level(parts[to]) >= least;) to++;
                parts.Reverse(from, to - from);
            }
    }
}
