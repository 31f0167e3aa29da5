using System.Globalization;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Platform;

namespace Pelmora.Engine;

/// The screen of this program. Where no window is open it has a size all the same: views are computed from it.
public sealed class Window
{
    public const int SmallestSide = 64, LargestSide = 16_384;

    bool fullScreen;
    Rect safeArea;
    string title = "Pelmora";

    internal Window(Arguments arguments)
    {
        Width = Number(arguments, "-screen-width", 1280);
        Height = Number(arguments, "-screen-height", 720);
        fullScreen = arguments.Value("-screen-fullscreen") == "1";
        InPixels = arguments.Has("-screen-width") || arguments.Has("-screen-height");
    }

    /// In pixels.
    public int Width { get; private set; }
    public int Height { get; private set; }

    /// What no notch and no round corner takes, from the bottom left; all of the screen until somebody knows better.
    public Rect SafeArea { get => safeArea is { Width: > 0, Height: > 0 } ? safeArea : new(0, 0, Width, Height); set => safeArea = value; }

    /// What the system writes on its frame.
    public string Title
    {
        get => title;
        set
        {
            title = value;
            Surface?.SetTitle(value);
        }
    }

    /// Borderless and as large as the display. Says what the window really is: a display can refuse.
    public bool FullScreen
    {
        get => fullScreen;
        set
        {
            if (Surface is null) fullScreen = value;
            else Surface.SetFullScreen(value);
        }
    }

    /// A size in pixels that keeps the mode; a window in full screen takes it on when it leaves that mode.
    public void Resize(int width, int height)
    {
        if (width is < SmallestSide or > LargestSide || height is < SmallestSide or > LargestSide)
            throw new ArgumentOutOfRangeException(nameof(width), $"No window can have {width} x {height} pixels.");
        if (Surface is null) (Width, Height, InPixels) = (width, height, true);
        else Surface.Resize(width, height);
    }

    internal IWindowSurface? Surface { get; set; }

    /// Somebody has asked for this size. Until then the window looks as large on a display with tiny pixels as on any other.
    internal bool InPixels { get; private set; }

    internal void Became(int width, int height, bool full) => (Width, Height, fullScreen) = (width, height, full);

    static int Number(Arguments arguments, string name, int usual) =>
        int.TryParse(arguments.Value(name), NumberStyles.None, CultureInfo.InvariantCulture, out var value) && value is >= SmallestSide and <= LargestSide ? value : usual;
}
