using Pelmora.Engine.Text;
using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// Finding the system's fonts and loading what draws them takes as long as opening a window. Another thread does it meanwhile.
static class FirstPicture
{
    public static void Prepare() => ThreadPool.UnsafeQueueUserWorkItem(static _ =>
    {
        using var surface = SKSurface.Create(new SKImageInfo(64, 32));
        using var paint = new SKPaint { IsAntialias = true };
        surface.Canvas.DrawRoundRect(0, 0, 64, 32, 4, 4, paint);
        new Fonts().Line("Pelmora", 14).Draw(surface.Canvas, 0, 20, paint);
    }, null);
}
