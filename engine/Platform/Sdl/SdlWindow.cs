using System.Diagnostics;
using System.Numerics;
using SDL;
using static SDL.SDL3;

namespace Pelmora.Engine.Platform.Sdl;

/// The one window of this process, or what is drawn on where nobody sees it. All calls come from one thread.
sealed unsafe class SdlWindow : IWindowSurface
{
    static int taken;

    /// What the last App has left open.
    static SDL_Window* left;

    readonly App app;
    readonly SdlEvents events;
    readonly SDL_Window* window;
    readonly SDL_GLContextState* context;

    /// A display waits until a picture is drawn. Without one the next would begin at once, and each on its way keeps its memory.
    readonly delegate* unmanaged<void> finish;
    (int Width, int Height)? sizeForLater;
    bool? synced;
    bool takesText;
    long shownAt;

    SdlWindow(App app)
    {
        this.app = app;
        events = new(app, this);
        // The App itself ends in order on a signal; and composed text is drawn in the field, not in a window of its own.
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1"u8);
        SDL_SetHint(SDL_HINT_IME_IMPLEMENTED_UI, "composition"u8);
        // The click that brings the window forward presses what it meets, too.
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"u8);
        // Windows can't draw without a window: there is one that nobody sees.
        var hidden = app.Offscreen && OperatingSystem.IsWindows();
        if (app.Offscreen && !hidden) SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen"u8);
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO)) throw Failed("There is no display");
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_STENCIL_SIZE, 8);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_DEPTH_SIZE, 24);
        var flags = SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_RESIZABLE | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY;
        if (hidden) flags |= SDL_WindowFlags.SDL_WINDOW_HIDDEN;
        if (app.Window.FullScreen) flags |= SDL_WindowFlags.SDL_WINDOW_FULLSCREEN;
        var (width, height) = (app.Window.Width, app.Window.Height);
        var display = SDL_GetDesktopDisplayMode(SDL_GetPrimaryDisplay());
        if (app.Window.InPixels && display is not null && display->pixel_density > 0)
            (width, height) = ((int)MathF.Round(width / display->pixel_density), (int)MathF.Round(height / display->pixel_density));
        window = left is not null ? left : SDL_CreateWindow(app.Window.Title, width, height, flags);
        if (window is null) throw Failed("No window could be opened");
        if (window == left) Resize(app.Window.Width, app.Window.Height);
        left = null;
        context = SDL_GL_CreateContext(window);
        if (context is null) throw Failed("There is no OpenGL 3.3");
        if (hidden || SDL_GetCurrentVideoDriver() == "offscreen") finish = (delegate* unmanaged<void>)FindFunction("glFinish");
        SDL_SetWindowMinimumSize(window, Window.SmallestSide, Window.SmallestSide);
        app.Input.Shared = (static () => SDL_GetClipboardText() ?? "", static text => SDL_SetClipboardText(text));
        Measure();
    }

    /// Pixels for each unit that the window system counts in.
    internal float Density => SDL_GetWindowPixelDensity(window) is > 0 and var density ? density : 1;

    public bool Minimized => (SDL_GetWindowFlags(window) & SDL_WindowFlags.SDL_WINDOW_MINIMIZED) != 0;

    /// None when another App of this process has the window.
    public static SdlWindow? Open(App app)
    {
        if (Interlocked.Exchange(ref taken, 1) != 0) return null;
        try { return new(app); }
        catch
        {
            SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
            taken = 0;
            throw;
        }
    }

    public void Resize(int width, int height)
    {
        // SDL forgets a size that is asked for in full screen.
        sizeForLater = app.Window.FullScreen ? (width, height) : null;
        if (sizeForLater is not null) return;
        var density = Density;
        SDL_SetWindowSize(window, (int)MathF.Round(width / density), (int)MathF.Round(height / density));
        SDL_SyncWindow(window);
        Measure();
    }

    public void SetTitle(string title) => SDL_SetWindowTitle(window, title);

    public void SetFullScreen(bool full)
    {
        SDL_SetWindowFullscreen(window, full);
        SDL_SyncWindow(window);
        Measure();
        if (sizeForLater is var (width, height) && !app.Window.FullScreen) Resize(width, height);
    }

    public void Pump()
    {
        events.Pump();
        ListenForText();
    }

    public nint FindFunction(string name) => SDL_GL_GetProcAddress(name);

    public void Show(bool verticalSync)
    {
        if (synced != verticalSync)
        {
            SDL_GL_SetSwapInterval(verticalSync ? 1 : 0);
            synced = verticalSync;
        }
        SDL_GL_SwapWindow(window);
        if (finish is not null) finish();
        if (shownAt == 0)
        {
            SetIcon();
            // It takes as long as several pictures to look for gamepads, and nobody needs one.
            SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_GAMEPAD);
        }
        if (verticalSync) WaitForDisplay();
        shownAt = Stopwatch.GetTimestamp();
    }

    public void Dispose()
    {
        app.Input.Shared = null;
        SDL_GL_DestroyContext(context);
        if (app.LeavesWindow) left = window;
        else
        {
            SDL_DestroyWindow(window);
            SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
        }
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_GAMEPAD);
        taken = 0;
    }

    internal void Measure()
    {
        int width, height;
        SDL_GetWindowSizeInPixels(window, &width, &height);
        app.Window.Became(width, height, (SDL_GetWindowFlags(window) & SDL_WindowFlags.SDL_WINDOW_FULLSCREEN) != 0);
    }

    void SetIcon()
    {
        if (app.Batch || app.Resources.Load<Drawing.Texture>("Icon") is not { } icon) return;
        var rows = new byte[icon.Width * icon.Height * 4];
        Drawing.Picture.Flip(icon.ReadPixels(), rows, icon.Width * 4, icon.Height);
        fixed (byte* first = rows)
        {
            var surface = SDL_CreateSurfaceFrom(icon.Width, icon.Height, SDL_PixelFormat.SDL_PIXELFORMAT_ABGR8888, (nint)first, icon.Width * 4);
            SDL_SetWindowIcon(window, surface);
            SDL_DestroySurface(surface);
        }
    }

    /// Seconds. A display that was waited for comes no earlier than this.
    const double Early = 0.0015;

    /// Some drivers do not wait for the display though they said so; without a wait of ours the loop would run hot.
    void WaitForDisplay()
    {
        var mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window));
        var picture = 1 / (mode is not null && mode->refresh_rate > 0 ? mode->refresh_rate : 60.0);
        var passed = Stopwatch.GetElapsedTime(shownAt).TotalSeconds;
        if (picture - passed > Early) Thread.Sleep(TimeSpan.FromSeconds(picture - passed));
    }

    /// Input methods work only while somebody writes: else they would swallow the keys of a walk.
    void ListenForText()
    {
        var keyboard = app.Input.Keyboard;
        var wanted = keyboard is { WantsText: true };
        if (wanted && keyboard!.Caret is { } caret)
        {
            var density = Density;
            var area = new SDL_Rect
            {
                x = (int)(caret.X / density), y = (int)((app.Window.Height - caret.EndY) / density),
                w = (int)MathF.Ceiling(caret.Width / density), h = (int)MathF.Ceiling(caret.Height / density),
            };
            SDL_SetTextInputArea(window, &area, 0);
        }
        if (wanted == takesText) return;
        takesText = wanted;
        if (wanted) SDL_StartTextInput(window);
        else SDL_StopTextInput(window);
    }

    static InvalidOperationException Failed(string what) => new($"{what}: {SDL_GetError()}");
}
