using SkiaSharp;
using static System.MathF;

namespace Pelmora.Forge.Station;

/// Calm space: a cool haze and quiet stars.
static class Sky
{
    public static void Draw(SKCanvas canvas, SKRect area, SKColor haze, float grain = 1)
    {
        using var air = new SKPaint
        {
            IsDither = true,
            Shader = SKShader.CreateLinearGradient(new(area.Left, area.Top), new(area.Right, area.Bottom), [Ink.Deep, haze, Ink.Deep], [.1f, .55f, .95f], SKShaderTileMode.Clamp),
        };
        canvas.DrawRect(area, air);
        var random = new Random(11);
        using var star = new SKPaint { IsAntialias = true };
        for (var i = 0; i < area.Width * area.Height * 170 / grain; i++)
        {
            var bright = Pow(random.NextSingle(), 7);
            star.Color = Ink.Birch.Mix(Ink.Lilac, random.NextSingle()).Fade(.25f + .75f * bright);
            canvas.DrawCircle(area.Left + random.NextSingle() * area.Width, area.Top + random.NextSingle() * area.Height, (.0055f + .013f * bright) * grain, star);
        }
    }
}
