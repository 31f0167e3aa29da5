using System.Numerics;
using Pelmora.Engine.Input;
using SDL;
using static SDL.SDL3;

namespace Pelmora.Engine.Platform.Sdl;

/// Puts SDL's events into the words of this engine.
sealed unsafe class SdlEvents(App app, SdlWindow window)
{
    const float Notch = 120;

    /// Nobody clicks again so soon, in nanoseconds: under X some window managers hand the tap on a touchpad on twice.
    const ulong Echo = 20_000_000;

    SDL_Gamepad* gamepad;
    (byte Button, ulong At) released;

    /// Buttons that were down when the window lost the focus. SDL may believe that they still are: then it tells only of the end of the next press.
    SDL_MouseButtonFlags lost;

    public void Pump()
    {
        SDL_Event happened;
        while (SDL_PollEvent(&happened)) Take(happened);
    }

    void Take(in SDL_Event happened)
    {
        var (keyboard, mouse) = (app.Input.Keyboard, app.Input.Mouse);
        switch (happened.Type)
        {
            case SDL_EventType.SDL_EVENT_QUIT or SDL_EventType.SDL_EVENT_WINDOW_CLOSE_REQUESTED: app.Quit(); break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_GAINED:
                lost &= SDL_GetMouseState(null, null);
                app.SetFocus(true);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST:
                lost = SDL_GetMouseState(null, null);
                mouse?.Cancel();
                app.SetFocus(false);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED or SDL_EventType.SDL_EVENT_WINDOW_ENTER_FULLSCREEN or SDL_EventType.SDL_EVENT_WINDOW_LEAVE_FULLSCREEN:
                window.Measure();
                break;
            case SDL_EventType.SDL_EVENT_KEY_DOWN or SDL_EventType.SDL_EVENT_KEY_UP:
                keyboard?.Add(new(happened.key.down ? InputKind.KeyDown : InputKind.KeyUp)
                {
                    Key = (Key)happened.key.scancode, Letter = LetterOf(happened.key.key), Repeat = happened.key.repeat,
                });
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT: keyboard?.Write(happened.text.GetText() ?? ""); break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING:
                var text = happened.edit.GetText() ?? "";
                // An input method that does not say where its caret is writes at the end.
                keyboard?.Compose(text, happened.edit.start > 0 ? happened.edit.start : text.Length);
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_MOTION: mouse?.Move(Pixels(happened.motion.x, happened.motion.y)); break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP when happened.button.button is >= 1 and <= 3:
                var click = happened.button;
                if (click.down && click.button == released.Button && click.timestamp - released.At < Echo) break;
                mouse?.Move(Pixels(click.x, click.y));
                var button = (SDL_MouseButtonFlags)(1 << click.button - 1);
                if (click.down || app.Focused && (lost & button) != 0) mouse?.Press(click.button - 1, click.clicks);
                if (!click.down) mouse?.Release(click.button - 1);
                lost &= ~button;
                if (!click.down) released = (click.button, click.timestamp);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_MOUSE_LEAVE: mouse?.Leave(); break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL: mouse?.Turn(happened.wheel.y * Notch); break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_ADDED when gamepad is null: gamepad = SDL_OpenGamepad(happened.gdevice.which); break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_REMOVED when gamepad is not null && SDL_GetGamepadID(gamepad) == happened.gdevice.which:
                SDL_CloseGamepad(gamepad);
                gamepad = AnyGamepad();
                app.Input.Stick = Stick();
                break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_AXIS_MOTION when gamepad is not null: app.Input.Stick = Stick(); break;
        }
    }

    /// Screen pixels, y from the bottom.
    Vector2 Pixels(float x, float y) => new(x * window.Density, app.Window.Height - y * window.Density);

    /// The key codes of letters are Latin, also where the keys write Cyrillic.
    static char LetterOf(SDL_Keycode code) => (uint)code is >= 'a' and <= 'z' ? (char)code : '\0';

    /// One that was plugged in beside another and not listened to.
    static SDL_Gamepad* AnyGamepad()
    {
        int count;
        var all = SDL_GetGamepads(&count);
        var found = count > 0 ? SDL_OpenGamepad(all[0]) : null;
        SDL_free(all);
        return found;
    }

    Vector2 Stick()
    {
        const float rest = 0.15f;
        if (gamepad is null) return default;
        var stick = new Vector2(
            SDL_GetGamepadAxis(gamepad, SDL_GamepadAxis.SDL_GAMEPAD_AXIS_LEFTX), -SDL_GetGamepadAxis(gamepad, SDL_GamepadAxis.SDL_GAMEPAD_AXIS_LEFTY)) / short.MaxValue;
        var length = stick.Length();
        return length <= rest ? default : stick / length * Math.Min(1, (length - rest) / (1 - rest));
    }
}
