using SkiaSharp;

namespace Pelmora.Engine.Text;

/// A text without line breaks whose signs have found their faces and places, for a size of 1.
sealed class Shaped
{
    readonly float[] edges;

    public Shaped(string text, GlyphRun[] runs)
    {
        Text = text;
        Runs = runs;
        edges = new float[text.Length + 1];
        Array.Fill(edges, -1);
        foreach (var run in runs)
            for (var i = 0; i < run.Glyphs.Length; i++)
            {
                var before = run.Leftwards ? run.Edges[i + 1] : run.Edges[i];
                if (edges[run.Clusters[i]] < 0 || run.Leftwards) edges[run.Clusters[i]] = before;
            }
        Width = runs.Length == 0 ? 0 : runs[^1].Edges[^1];
        // Where the last letter ends, which need not be the end of the line.
        var last = Array.Find(runs, run => run.To == text.Length);
        edges[text.Length] = last is { Leftwards: true } ? last.X : last?.Edges[^1] ?? 0;
        SpreadClusters();
    }

    public string Text { get; }
    public GlyphRun[] Runs { get; }
    public float Width { get; }

    /// Where the caret stands before the sign at `index`.
    public float Edge(int index) => edges[index];

    /// The left end of text[from..to].
    public float Left(int from, int to)
    {
        var left = float.PositiveInfinity;
        foreach (var run in Runs)
            for (var i = 0; i < run.Glyphs.Length; i++)
                if (run.Clusters[i] >= from && run.Clusters[i] < to) left = Math.Min(left, run.Edges[i]);
        return float.IsFinite(left) ? left : Edge(from);
    }

    /// The width of text[from..to]; in a run that is written leftwards the end lies left of the start.
    public float WidthOf(int from, int to)
    {
        var width = 0f;
        foreach (var run in Runs)
        {
            if (run.To <= from || run.From >= to) continue;
            if (run.From >= from && run.To <= to) { width += run.Edges[^1] - run.X; continue; }
            for (var i = 0; i < run.Glyphs.Length; i++)
                if (run.Clusters[i] >= from && run.Clusters[i] < to) width += run.Edges[i + 1] - run.Edges[i];
        }
        return width;
    }

    /// Letters for drawing, their left end at 0 and the baseline at 0.
    public SKTextBlob? Draw(int from, int to, float size)
    {
        using var builder = new SKTextBlobBuilder();
        var (x, any) = (0f, false);
        Span<SKPoint> points = stackalloc SKPoint[64];
        Span<ushort> glyphs = stackalloc ushort[64];
        foreach (var run in Runs)
        {
            if (run.To <= from || run.From >= to) continue;
            using var font = run.Face.At(size);
            var count = 0;
            for (var i = 0; i < run.Glyphs.Length; i++)
            {
                if (run.Clusters[i] < from || run.Clusters[i] >= to) continue;
                if (count == points.Length) Flush(builder, font, glyphs, points, ref count);
                glyphs[count] = run.Glyphs[i];
                points[count++] = new((x + run.Points[i].X - run.Edges[i]) * size, run.Points[i].Y * size);
                x += run.Edges[i + 1] - run.Edges[i];
                any = true;
            }
            Flush(builder, font, glyphs, points, ref count);
        }
        return any ? builder.Build() : null;

        static void Flush(SKTextBlobBuilder builder, SKFont font, Span<ushort> glyphs, Span<SKPoint> points, ref int count)
        {
            if (count > 0) builder.AddPositionedRun(glyphs[..count], font, points[..count]);
            count = 0;
        }
    }

    /// Signs that share a glyph share its width: "fi" as one letter still has a caret in the middle.
    void SpreadClusters()
    {
        for (var from = 0; from < Text.Length;)
        {
            var to = from + 1;
            while (edges[to] < 0) to++;
            for (var i = from + 1; i < to; i++) edges[i] = edges[from] + (edges[to] - edges[from]) * (i - from) / (to - from);
            from = to;
        }
    }
}
