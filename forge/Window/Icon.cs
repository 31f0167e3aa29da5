using System.Globalization;
using SkiaSharp;

namespace Pelmora.Forge.Window;

/// The ringed planet that stands for the program on the desktop.
sealed class Icon : Product
{
    const int Size = 256;
    const string Table = "assets/icon.txt";

    public override IEnumerable<string> Inputs => [Table];

    public override void Make(Output output)
    {
        using var surface = SKSurface.Create(new SKImageInfo(Size, Size));
        surface.Canvas.Scale(Size / 64f);
        foreach (var line in Source.Lines(Table))
        {
            if (line.StartsWith('#')) continue;
            var words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            float Number(int at) => float.Parse(words[at], CultureInfo.InvariantCulture);
            if (words is ["ball", ..]) Ball(surface.Canvas, Colour(words[1]), Colour(words[2]), new(Number(3), Number(4)), Number(5));
            else if (words is ["arc", ..]) Arc(surface.Canvas, Colour(words[1]), new(Number(2), Number(3)), new(Number(4), Number(5)), Number(6), Number(7), Number(8), Number(9));
            else throw new FormatException($"{Table}: \"{line}\" is neither a ball nor an arc.");
        }
        output.Picture("Icon.png", surface);
    }

    /// Lit from the upper left, like everything on the station.
    static void Ball(SKCanvas canvas, SKColor lit, SKColor shade, SKPoint at, float radius)
    {
        using var paint = new SKPaint { IsAntialias = true };
        paint.Shader = SKShader.CreateRadialGradient(new(at.X - 0.4f * radius, at.Y - 0.5f * radius), 1.7f * radius, [lit, shade], SKShaderTileMode.Clamp);
        canvas.DrawCircle(at, radius, paint);
    }

    static void Arc(SKCanvas canvas, SKColor colour, SKPoint at, SKSize half, float turn, float from, float sweep, float width)
    {
        using var paint = new SKPaint { IsAntialias = true, Color = colour, IsStroke = true, StrokeWidth = width };
        canvas.Save();
        canvas.RotateDegrees(turn, at.X, at.Y);
        canvas.DrawArc(new(at.X - half.Width, at.Y - half.Height, at.X + half.Width, at.Y + half.Height), from, sweep, false, paint);
        canvas.Restore();
    }

    static SKColor Colour(string digits) => SKColor.Parse(digits);
}
