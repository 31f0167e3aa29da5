using SDL;
using static SDL.SDL3;

namespace Pelmora.Bench;

/// The least that a picture costs: clear the window, lay one sharp picture over all of it, hand it over.
/// A frame is compared with it by the processor time of all threads, which stays the same on a busy machine.
sealed unsafe class Floor : IDisposable
{
    const int Warm = 3, Rounds = 15, Frames = 10;

    readonly PlainWindow plain;
    readonly int side;
    readonly SDL_Window* window;
    readonly SDL_GLContextState* context;

    /// Made while the measured program's own window is the one that is drawn on.
    public Floor(int width, int height)
    {
        window = SDL_GL_GetCurrentWindow();
        context = SDL_GL_GetCurrentContext();
        side = Math.Max(width, height);
        var pixels = new byte[side * side * 4];
        for (var i = 0; i < pixels.Length; i++) pixels[i] = i % 4 == 3 ? (byte)255 : (byte)(i / 4 % side ^ i / 4 / side);
        plain = new(width, height);
        plain.Sprites(1, pixels, side);
        Own();
    }

    /// Milliseconds of processor time for one frame, and how many floors that is. What happens `before` each frame does not count.
    public (double Milliseconds, double Ratio) Measure(Action frame, Action? before = null)
    {
        var (times, ratios) = (new List<double>(), new List<double>());
        for (var round = 0; round < Warm + Rounds; round++)
        {
            Own();
            var time = Time(frame, before);
            plain.Use();
            var least = Time(() =>
            {
                plain.DrawWorld(static _ => default, side);
                plain.Show();
            });
            if (round < Warm) continue;
            times.Add(time);
            ratios.Add(time / least);
        }
        Own();
        return (Middle(times), Middle(ratios));
    }

    public void Dispose()
    {
        plain.Dispose();
        Own();
    }

    void Own() => SDL_GL_MakeCurrent(window, context);

    /// Without the waiting at the end, what is still being drawn would count for the other side.
    double Time(Action frame, Action? before = null)
    {
        plain.Gl.Finish();
        var effort = TimeSpan.Zero;
        var from = Environment.CpuUsage.TotalTime;
        for (var i = 0; i < Frames; i++)
        {
            if (before is not null)
            {
                plain.Gl.Finish();
                effort += Environment.CpuUsage.TotalTime - from;
                before();
                from = Environment.CpuUsage.TotalTime;
            }
            frame();
        }
        plain.Gl.Finish();
        return (effort + Environment.CpuUsage.TotalTime - from).TotalMilliseconds / Frames;
    }

    static double Middle(List<double> values) => values.Order().ElementAt(values.Count / 2);
}
