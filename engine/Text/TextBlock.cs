using System.Globalization;
using SkiaSharp;

namespace Pelmora.Engine.Text;

/// Text of any number of lines in one style, broken to the width it is given. Line feeds always break.
public sealed class TextBlock
{
    /// Words longer than this many letter heights can be broken, else a single id would keep a whole column wide.
    const float LongestWhole = 9;
    const float Slack = 0.01f;

    readonly Fonts fonts;
    readonly Font font;
    readonly bool bold, ellipsis;
    readonly (Shaped Letters, int Start)[] paragraphs;
    readonly List<Row> rows = [];
    float fitted = float.NaN;
    bool shortened;

    public TextBlock(Fonts fonts, string text, Font font, float size, bool bold, float lineHeight, bool wraps, bool ellipsis = false)
    {
        (this.fonts, this.font, this.bold, this.ellipsis) = (fonts, font, bold, ellipsis);
        (Text, Size, LineHeight, Wraps) = (text, size, lineHeight, wraps);
        var parts = text.Split('\n');
        paragraphs = new (Shaped, int)[parts.Length];
        var start = 0;
        for (var i = 0; i < parts.Length; i++)
        {
            paragraphs[i] = (fonts.Shape(parts[i], font, bold), start);
            start += parts[i].Length + 1;
            NaturalWidth = Math.Max(NaturalWidth, paragraphs[i].Letters.Width * size);
        }
        Baseline = (lineHeight + (font.Regular.Ascent - font.Regular.Descent) * size) / 2;
    }

    public string Text { get; }
    public float Size { get; }
    public float LineHeight { get; }
    public bool Wraps { get; }
    public float NaturalWidth { get; }

    /// From the top of a line to where its letters stand.
    public float Baseline { get; }

    public float LeastWidth()
    {
        if (!Wraps) return ellipsis ? 0 : NaturalWidth;
        var least = 0f;
        foreach (var (letters, _) in paragraphs)
            for (int from = 0, to; from < letters.Text.Length; from = to)
            {
                to = NextBreak(letters.Text, from);
                least = Math.Max(least, letters.WidthOf(from, End(letters.Text, from, to)) * Size);
            }
        return Math.Min(least, LongestWhole * Size);
    }

    /// Whether something had to be left out.
    public bool ShortenedAt(float width)
    {
        Fit(width);
        return shortened;
    }

    public int LinesAt(float width)
    {
        Fit(width);
        return rows.Count;
    }

    public void Draw(SKCanvas canvas, float x, float y, float width, float align, SKPaint paint)
    {
        Fit(width);
        for (var i = 0; i < rows.Count; i++)
        {
            var row = rows[i];
            if (row.Letters is not null) canvas.DrawText(row.Letters, x + (width - row.Width) * align, y + i * LineHeight + Baseline, paint);
        }
    }

    /// The line that holds the place before the sign at `index`, the later one where a line was broken.
    public int LineOf(int index, float width)
    {
        Fit(width);
        var line = rows.Count - 1;
        while (line > 0 && index < rows[line].Start + rows[line].From) line--;
        return line;
    }

    /// First and last place in the text of a line.
    public (int From, int To) Line(int line, float width)
    {
        Fit(width);
        var row = rows[line];
        return (row.Start + row.From, row.Start + row.To);
    }

    /// Where the caret stands in a line before the sign at `index`.
    public float X(int line, int index, float width)
    {
        Fit(width);
        var row = rows[line];
        return (row.Shaped.Edge(Math.Clamp(index - row.Start, row.From, row.To)) - row.Shaped.Left(row.From, row.To)) * Size;
    }

    /// The place in a line that is nearest to `x`.
    public int IndexAt(int line, float x, float width)
    {
        Fit(width);
        var row = rows[Math.Clamp(line, 0, rows.Count - 1)];
        var last = EndOf(row);
        var left = row.Shaped.Left(row.From, row.To);
        var (best, distance) = (row.From, float.PositiveInfinity);
        for (var i = row.From; ; i += StringInfo.GetNextTextElementLength(row.Shaped.Text, i))
        {
            var away = Math.Abs((row.Shaped.Edge(i) - left) * Size - x);
            if (away < distance) (best, distance) = (i, away);
            if (i >= last) return row.Start + best;
        }
    }

    /// The last place in a line where the caret can stand.
    public int EndOf(int line, float width)
    {
        Fit(width);
        return rows[line].Start + EndOf(rows[line]);
    }

    /// Behind the last blank of a broken line the caret would already stand in the next one.
    static int EndOf(in Row row) => row.To < row.Shaped.Text.Length ? End(row.Shaped.Text, row.From, row.To) : row.To;

    void Fit(float width)
    {
        if (width == fitted) return;
        (fitted, shortened) = (width, false);
        rows.Clear();
        foreach (var (letters, start) in paragraphs)
        {
            if (letters.Width * Size <= width + Slack) Add(letters, start, 0, letters.Text.Length);
            else if (Wraps) Break(letters, start, width);
            else if (ellipsis) rows.Add(Shorten(letters, start, 0, letters.Text.Length, width));
            else Add(letters, start, 0, letters.Text.Length);
        }
    }

    void Add(Shaped letters, int start, int from, int to) =>
        rows.Add(new(letters, start, from, to, letters.WidthOf(from, End(letters.Text, from, to)) * Size, letters.Draw(from, to, Size)));

    void Break(Shaped letters, int start, float width)
    {
        var text = letters.Text;
        for (int from = 0, to; from < text.Length; from = to)
        {
            to = NextBreak(text, from);
            while (to < text.Length)
            {
                var further = NextBreak(text, to);
                if (letters.WidthOf(from, End(text, from, further)) * Size > width + Slack) break;
                to = further;
            }
            var overlong = letters.WidthOf(from, End(text, from, to)) * Size > width + Slack;
            if (overlong && ellipsis)
            {
                rows.Add(Shorten(letters, start, from, to, width));
                continue;
            }
            if (overlong) to = Cut(letters, from, to, width);
            Add(letters, start, from, to);
        }
    }

    /// As much of an overlong word as fits, one sign at least.
    int Cut(Shaped letters, int from, int to, float width)
    {
        var end = from + StringInfo.GetNextTextElementLength(letters.Text, from);
        while (end < to)
        {
            var next = end + StringInfo.GetNextTextElementLength(letters.Text, end);
            if (letters.WidthOf(from, next) * Size > width + Slack) break;
            end = next;
        }
        return end;
    }

    Row Shorten(Shaped letters, int start, int from, int to, float width)
    {
        shortened = true;
        var dots = fonts.Shape("…", font, bold);
        var end = Cut(letters, from, to, width - dots.Width * Size);
        var cut = fonts.Shape(letters.Text[from..End(letters.Text, from, end)] + "…", font, bold);
        return new(cut, start + from, 0, cut.Text.Length, cut.Width * Size, cut.Draw(0, cut.Text.Length, Size));
    }

    /// The end of the word that begins at `from`, with the blanks that follow it.
    static int NextBreak(string text, int from)
    {
        for (var i = from + 1; i < text.Length; i++)
        {
            if (text[i - 1] == ' ' && text[i] != ' ') return i;
            if (text[i - 1] is '-' or '–' or '—' or '/' && char.IsLetter(text[i])) return i;
            if (IsWhole(text[i - 1]) || IsWhole(text[i]) && text[i - 1] != ' ') return i;
        }
        return text.Length;

        static bool IsWhole(char sign) => sign is >= '\u3040' and <= '\u30FF' or >= '\u4E00' and <= '\u9FFF';
    }

    /// Without the blanks at the end of a line: they take no room.
    static int End(string text, int from, int to)
    {
        while (to > from && text[to - 1] == ' ') to--;
        return to;
    }

    /// A line: text[From..To] of a paragraph that begins at `Start`.
    readonly record struct Row(Shaped Shaped, int Start, int From, int To, float Width, SKTextBlob? Letters);
}
