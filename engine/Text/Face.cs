using HarfBuzzSharp;
using SkiaSharp;
using SkiaSharp.HarfBuzz;

namespace Pelmora.Engine.Text;

/// One weight of a family: Skia draws it, HarfBuzz places its glyphs. Everything is measured for a size of 1.
sealed class Face
{
    /// None on a machine without any letters: there texts are measured as if they stood in columns, and nothing is seen.
    readonly HarfBuzzSharp.Font? shaper;
    readonly float unit;
    readonly SKFont font;

    public Face(SKTypeface typeface)
    {
        Typeface = typeface;
        font = At(1000);
        font.GetFontMetrics(out var metrics);
        (Ascent, Descent) = (-metrics.Ascent / 1000, metrics.Descent / 1000);
        // What HarfBuzz reads is the stream's own memory: the blob closes it with the last letter.
        if (typeface.OpenStream(out var index) is not { } stream)
        {
            (Ascent, Descent) = (0.95f, 0.25f);
            return;
        }
        using var blob = stream.ToHarfBuzzBlob();
        using var face = new HarfBuzzSharp.Face(blob, index) { Index = index };
        unit = 1f / face.UnitsPerEm;
        shaper = new(face);
        shaper.SetScale(face.UnitsPerEm, face.UnitsPerEm);
        shaper.SetFunctionsOpenType();
    }

    public SKTypeface Typeface { get; }

    /// Texts that begin with this face, as they were shaped lately.
    public Recent<string, Shaped> Texts { get; } = new(512);

    /// Who draws the signs that this face lacks; none when nobody can.
    public Dictionary<int, Face?> Others { get; } = [];
    public float Ascent { get; }
    public float Descent { get; }

    public bool Has(int sign) => font.GetGlyph(sign) != 0;

    /// Without hinting and with fractions of pixels, so that text measured once fits at every scale.
    public SKFont At(float size) => new(Typeface, size) { Subpixel = true, LinearMetrics = true, Hinting = SKFontHinting.None, Edging = SKFontEdging.Antialias };

    /// Places the glyphs of text[from..to], which is in one script.
    public GlyphRun Shape(string text, int from, int to, float x, bool leftwards)
    {
        if (shaper is null) return Columns(from, to, x);
        using var buffer = new HarfBuzzSharp.Buffer();
        buffer.AddUtf16(text, from, to - from);
        buffer.Direction = leftwards ? Direction.RightToLeft : Direction.LeftToRight;
        buffer.GuessSegmentProperties();
        shaper.Shape(buffer);
        var infos = buffer.GetGlyphInfoSpan();
        var places = buffer.GetGlyphPositionSpan();
        var run = new GlyphRun(this, from, to, x, infos.Length, leftwards);
        for (var i = 0; i < infos.Length; i++)
        {
            run.Glyphs[i] = (ushort)infos[i].Codepoint;
            run.Clusters[i] = (int)infos[i].Cluster;
            run.Points[i] = new(x + places[i].XOffset * unit, -places[i].YOffset * unit);
            run.Edges[i] = x;
            x += places[i].XAdvance * unit;
        }
        run.Edges[infos.Length] = x;
        return run;
    }

    GlyphRun Columns(int from, int to, float x)
    {
        var run = new GlyphRun(this, from, to, x, to - from, false);
        for (var i = 0; i <= to - from; i++)
        {
            run.Edges[i] = x + 0.6f * i;
            if (i < to - from) (run.Clusters[i], run.Points[i]) = (from + i, new(run.Edges[i], 0));
        }
        return run;
    }
}
