using SkiaSharp;

namespace Pelmora.Engine.Text;

/// Neighbouring signs drawn with one face, placed for a size of 1. Glyphs stand in the order they are seen.
sealed class GlyphRun(Face face, int from, int to, float x, int count, bool leftwards)
{
    public readonly Face Face = face;
    public readonly int From = from, To = to;
    public readonly float X = x;
    public readonly bool Leftwards = leftwards;
    public readonly ushort[] Glyphs = new ushort[count];

    /// For each glyph the place in the text where its letters begin.
    public readonly int[] Clusters = new int[count];
    public readonly SKPoint[] Points = new SKPoint[count];

    /// Where each glyph begins, and where the last one ends.
    public readonly float[] Edges = new float[count + 1];
}
