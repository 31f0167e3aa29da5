/*
 * Drives the keyboard, mouse and stick of a TestApp by hand and checks what the app then shows of
 * them. Keys and buttons given between two frames take effect at the next Tick, so a test gives
 * input, ticks and then asserts. Actions, typed text and the event list are read from the same
 * devices, also when a listener throws or the keyboard is exchanged.
 */
using System.Numerics;
using Pelmora.Engine.Input;
using Xunit;

namespace Pelmora.Engine;

public class DevicesTests
{
    [Fact]
    public void A_key_pressed_and_released_between_two_frames_counts_in_one_frame()
    {
        using var test = new TestApp();
        var keys = test.App.Input.Keyboard!;
        keys.Press(Key.E);
        keys.Release(Key.E);
        // Nothing shows before the tick, so the state of the keys doesn't change in the middle of
        // a frame.
        Assert.False(keys.Pressed(Key.E));
        test.Tick();
        // Both edges fall into one frame while Held already tells the final state. Comparing Held
        // from frame to frame would lose such a short tap.
        Assert.True(keys.Pressed(Key.E) && keys.Released(Key.E) && !keys.Held(Key.E));
        test.Tick();
        Assert.False(keys.Pressed(Key.E) || keys.Released(Key.E));
    }

    [Fact]
    public void A_held_key_that_repeats_is_pressed_once()
    {
        using var test = new TestApp();
        var keys = test.App.Input.Keyboard!;
        keys.Press(Key.W);
        test.Tick();
        keys.Press(Key.W);
        test.Tick();
        // The second Press has no Release before it, as with key repeat, so it makes no new edge.
        Assert.True(keys.Held(Key.W) && !keys.Pressed(Key.W));
    }

    [Fact]
    public void Movement_comes_from_either_hand_or_a_stick_and_only_while_switched_on()
    {
        using var test = new TestApp();
        var devices = test.App.Input;
        using var move = devices.Action("Player/Move");
        devices.Keyboard!.Press(Key.W);
        devices.Keyboard.Press(Key.Up);
        devices.Keyboard.Press(Key.Right);
        test.Tick();
        // An action starts switched off and gives zero although three keys are down.
        Assert.Equal(default, move.Value);
        move.Enabled = true;
        // W and Up both push upwards, yet y is 1 and not 2, and the diagonal is not shortened to
        // length 1. No tick is needed after switching on.
        Assert.Equal(new Vector2(1, 1), move.Value);
        devices.Keyboard = null;
        devices.Stick = new(0.5f, -0.25f);
        Assert.Equal(new Vector2(0.5f, -0.25f), move.Value);
        Assert.Throws<KeyNotFoundException>(() => devices.Action("Player/Fly"));
    }

    [Fact]
    public void Typed_text_goes_to_whoever_listens_and_only_then_is_asked_for()
    {
        using var test = new TestApp();
        var keys = test.App.Input.Keyboard!;
        var heard = "";
        using (keys.Type(letter => heard += letter))
        {
            keys.Compose("при", 3);
            test.Tick();
            // Unfinished text shows in Composition but does not reach the listener; only Write
            // delivers letters.
            Assert.Equal(("при", ""), (keys.Composition, heard));
            keys.Write("привет");
            test.Tick();
        }
        // The using block has ended the listening, so this letter must not be added to heard.
        keys.Write("!");
        test.Tick();
        Assert.Equal(("", "привет"), (keys.Composition, heard));
    }

    [Fact]
    public void Listeners_that_fail_cost_no_key_and_an_exchanged_keyboard_is_heard_no_more()
    {
        using var test = new TestApp();
        var (devices, keys) = (test.App.Input, test.App.Input.Keyboard!);
        var heard = "";
        keys.Press(Key.W);
        test.Tick();
        // Two of the three listeners throw. If that stopped the handling of input, the Release
        // queued last would be lost and W would stay held.
        keys.CompositionChanged += _ => throw new InvalidDataException("deaf");
        keys.TextCommitted += text => heard += text;
        using var typing = keys.Type(_ => throw new InvalidDataException("stiff"));
        keys.Compose("п");
        keys.Write("п");
        keys.Release(Key.W);
        test.Tick();
        Assert.False(keys.Held(Key.W));
        Assert.Equal("п", heard);

        devices.Keyboard = new();
        // The press goes to the old keyboard object, which the app has let go of.
        keys.Press(Key.W);
        test.Tick(2);
        Assert.False(devices.Keyboard.Held(Key.W));
    }

    [Fact]
    public void Events_keep_their_order_and_carry_the_keys_held_by_then()
    {
        using var test = new TestApp();
        var (keys, mouse) = (test.App.Input.Keyboard!, test.App.Input.Mouse!);
        mouse.Move(new(10, 20));
        keys.Press(Key.LeftShift);
        mouse.Press();
        keys.Release(Key.LeftShift);
        mouse.Release();
        mouse.Turn(120);
        mouse.Turn(120);
        test.Tick();
        // Shift's own KeyDown already carries Shift and its KeyUp no longer does; the mouse press
        // between them carries it too.
        Assert.Equal(
            [(InputKind.PointerMove, Modifiers.None), (InputKind.KeyDown, Modifiers.Shift), (InputKind.PointerDown, Modifiers.Shift), (InputKind.KeyUp, Modifiers.None),
                (InputKind.PointerUp, Modifiers.None), (InputKind.Wheel, Modifiers.None), (InputKind.Wheel, Modifiers.None)],
            test.App.Input.Events.Select(happened => (happened.Kind, happened.Modifiers)));
        Assert.True(mouse.Pressed && mouse.Released && !mouse.Held);
        // Two turns of 120 stay two events but add up to 240 within the frame.
        Assert.Equal((new Vector2(10, 20), 240), (mouse.Position, mouse.Wheel));
    }
}
