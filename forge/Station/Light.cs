using SkiaSharp;

namespace Pelmora.Forge.Station;


/// Light falls on the house alone: it is multiplied over floors and walls before anybody stands on them.
static class Light
{
    public readonly record struct Lamp(float X, float Y, float Reach);

    public static void Fall(SKCanvas canvas, IEnumerable<Lamp> lamps, Mood mood)
    {
        using var multiply = new SKPaint { BlendMode = SKBlendMode.Multiply };
        canvas.SaveLayer(multiply);
        canvas.Clear(mood.Air);
        foreach (var lamp in lamps) Pool(canvas, lamp, mood.Flame);
        canvas.Restore();
    }

    public static void Pool(SKCanvas canvas, Lamp lamp, SKColor flame)
    {
        canvas.Save();
        canvas.Translate(lamp.X, lamp.Y);
        canvas.Scale(lamp.Reach, lamp.Reach * .8f);
        using var paint = new SKPaint
        {
            BlendMode = SKBlendMode.Screen, IsAntialias = true,
            Shader = SKShader.CreateRadialGradient(default, 1, [flame, flame.Fade(.72f), flame.Fade(.36f), flame.Fade(.11f), flame.Fade(0)], [0, .22f, .48f, .76f, 1], SKShaderTileMode.Clamp),
        };
        canvas.DrawCircle(0, 0, 1, paint);
        canvas.Restore();
    }
}
