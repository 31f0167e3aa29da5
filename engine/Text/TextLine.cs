using SkiaSharp;

namespace Pelmora.Engine.Text;

/// One line of text, measured and ready to draw at any scale.
public sealed class TextLine
{
    readonly SKTextBlob? letters;

    internal TextLine(Shaped shaped, float size, Font font)
    {
        letters = shaped.Draw(0, shaped.Text.Length, size);
        Width = shaped.Width * size;
        Ascent = font.Regular.Ascent * size;
        Descent = font.Regular.Descent * size;
    }

    public float Width { get; }

    /// From the top of the line to its baseline, and from there to its bottom.
    public float Ascent { get; }
    public float Descent { get; }
    public float Height => Ascent + Descent;

    /// `x` is the left end, `baseline` where the letters stand.
    public void Draw(SKCanvas canvas, float x, float baseline, SKPaint paint)
    {
        if (letters is not null) canvas.DrawText(letters, x, baseline, paint);
    }
}
