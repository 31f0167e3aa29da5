using Pelmora.Engine.Platform;
using SkiaSharp;

namespace Pelmora.Engine.Drawing.Gl;

/// Skia's canvas on the screen, made anew whenever the screen has another size.
sealed class GlCanvas(IWindowSurface surface) : IDisposable
{
    /// So often it is looked for what has not been drawn for so many milliseconds.
    const int Frames = 60, Unused = 3000;

    GRContext? context;
    GRBackendRenderTarget? target;
    SKSurface? screen;
    (int, int) size;
    int drawn;

    public SKCanvas Begin(int width, int height)
    {
        if (context is null)
        {
            // Asked for functions of EGL beside those of GLX, Skia would call the wrong ones and crash.
            using var functions = GRGlInterface.CreateOpenGl(name => name.StartsWith("egl", StringComparison.Ordinal) ? 0 : surface.FindFunction(name));
            context = GRContext.CreateGl(functions) ?? throw new InvalidOperationException("Skia cannot draw with this OpenGL.");
        }
        // Skia must not believe what it remembers of the context, or letters become solid blocks.
        context.ResetContext();
        if (screen is null || size != (width, height))
        {
            Release();
            size = (width, height);
            target = new(width, height, 0, 8, new GRGlFramebufferInfo(0, SKColorType.Rgba8888.ToGlSizedFormat()));
            screen = SKSurface.Create(context, target, GRSurfaceOrigin.BottomLeft, SKColorType.Rgba8888)
                ?? throw new InvalidOperationException($"Skia cannot draw on {width} x {height} pixels.");
        }
        return screen.Canvas;
    }

    public void End()
    {
        screen!.Canvas.Flush();
        context!.Flush();
        // The pictures of a lobby would stay for the whole match.
        if (++drawn % Frames == 0) context.PurgeUnusedResources(Unused);
    }

    public void Dispose()
    {
        Release();
        context?.Dispose();
    }

    void Release()
    {
        screen?.Dispose();
        target?.Dispose();
        (screen, target) = (null, null);
    }
}
