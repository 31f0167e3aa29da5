/*
 * Feeds SDL events, clipboard text and virtual gamepads to an offscreen App and checks what
 * reaches its Input. The constructor opens an empty scene and ticks once, so each test begins with
 * an open window; after that a test pushes something into SDL and ticks to have it heard. The last
 * test uses mouse movement to hold back the making of a shader. SDL's event queue and clipboard
 * belong to the whole process, which is why the class is in a collection whose tests don't run
 * side by side.
 */
using Pelmora.Engine.Drawing;
using SDL;
using static SDL.SDL3;

namespace Pelmora.Engine.Input;

/// What comes from the window system, through the real window in memory.
[Collection("Screen")]
public sealed class WindowTests : IDisposable
{
    readonly App app = new(new() { Offscreen = true, Environment = new Dictionary<string, string>(), Output = TextWriter.Null, Time = new MovedTime() });

    public WindowTests()
    {
        app.Frame.VerticalSync = false;
        app.Scenes.Register("Empty", _ => { });
        app.Start("Empty");
        app.Tick(); // opens it
    }

    public void Dispose() => app.Dispose();

    [Fact]
    public void OtherProgramsShareTheClipboard()
    {
        app.Input.Clipboard = "für alle";
        Assert.Equal("für alle", SDL_GetClipboardText());
        SDL_SetClipboardText("от других");
        // No tick lies between, so the text is read from SDL when asked for and not from a copy
        // made earlier.
        Assert.Equal("от других", app.Input.Clipboard);
    }

    [Fact]
    public void AClickThatIsToldTwiceCountsOnce()
    {
        Push(true, 1.000, clicks: 1);
        Push(false, 1.001, clicks: 1);
        // This press follows the first by 2 ms and the next one by 148 ms. Of the three presses
        // two may count.
        Push(true, 1.002, clicks: 2);
        Push(false, 1.003, clicks: 2);
        Push(true, 1.150, clicks: 2);
        app.Tick();
        Assert.Equal(2, app.Input.Events.Count(happened => happened.Kind == InputKind.PointerDown));
    }

    /// Where it is let go over another window nobody hears of it.
    [Fact]
    public void AMouseButtonIsLetGoWithTheWindow()
    {
        Push(true, 1, clicks: 1);
        app.Tick();
        Assert.True(app.Input.Mouse!.Held);
        Push(new() { window = new() { type = SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST } });
        app.Tick();
        // Released stays false as well, so that losing the focus is not taken for a finished
        // click.
        Assert.False(app.Input.Mouse.Held || app.Input.Mouse.Released);
    }

    [Fact]
    public unsafe void GamepadsAreHeard()
    {
        // SDL tells the layout of this structure by its size, given as the version.
        var kind = new SDL_VirtualJoystickDesc { version = (uint)sizeof(SDL_VirtualJoystickDesc), type = (ushort)SDL_JoystickType.SDL_JOYSTICK_TYPE_GAMEPAD, naxes = 6, nbuttons = 15 };
        var (first, second) = (SDL_AttachVirtualJoystick(&kind), SDL_AttachVirtualJoystick(&kind));
        Push(first);
        Assert.Equal(new(1, 0), app.Input.Stick);
        SDL_DetachVirtualJoystick(first);
        app.Tick();
        // The stick of a pad that was pulled out must not stay at its last value.
        Assert.Equal(default, app.Input.Stick);
        Push(second);
        Assert.Equal(new(1, 0), app.Input.Stick);
        SDL_DetachVirtualJoystick(second);

        // Hides the static Push methods within this test. The first tick lets the app meet the pad
        // before its axis moves; the second brings the full deflection, 32767, to Stick as 1.
        void Push(SDL_JoystickID which)
        {
            var pad = SDL_OpenJoystick(which);
            app.Tick();
            SDL_SetJoystickVirtualAxis(pad, 0, short.MaxValue);
            app.Tick();
        }
    }

    /// One with a fault, since that is told as soon as it is made.
    [Fact]
    public void AnExpectedShaderIsMadeWhileThePlayerRests()
    {
        var faults = new List<string>();
        app.Log.Written += entry => faults.Add(entry.Text);
        // The source is a lone brace, so making the shader leaves a fault in the log, and the
        // fault shows when it was made.
        app.Graphics.Expect(new Material(new("Torn", "}")));
        for (var i = 0; i < 100; i++)
        {
            app.Input.Mouse!.Move(new(i, 0));
            app.Tick();
        }
        Assert.Empty(faults);
        // The mouse now rests. The single entry also proves that the broken shader is not tried
        // again in each frame.
        for (var i = 0; i < 100; i++) app.Tick();
        Assert.Contains("Torn", Assert.Single(faults));
    }

    /// <summary>
    /// SDL counts in nanoseconds: 1.002 seconds become 1,002,000,000.
    /// </summary>
    static void Push(bool down, double seconds, byte clicks) => Push(new()
    {
        button = new() { type = down ? SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP, timestamp = (ulong)(seconds * 1e9), button = 1, down = down, clicks = clicks },
    });

    /// <summary>
    /// SDL copies the event into its queue, so the address of a parameter is good enough.
    /// </summary>
    static unsafe void Push(SDL_Event happened) => SDL_PushEvent(&happened);
}
