/*
 * Plays a handheld village through a made touchscreen and checks what arrives in the game: the
 * stick, held keys, the mouse position and the phone's keyboard. Open makes the village and a
 * Fingers helper, which finds buttons by their key and turns HUD places into screen places. A
 * touch does nothing by itself, so each press, move or release is followed by frames before the
 * result is read. One test takes the opposite side and shows that a desktop has none of this.
 */
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// A handheld is played by fingers alone. They touch the screen where the HUD shows something.
public class TouchTests
{
    const string Wide = "-screen-width 1120 -screen-height 620", Tall = "-screen-width 620 -screen-height 1120";

    /// <summary>
    /// The caller owns the village and must dispose of it. Two frames pass before Fingers is made
    /// for it.
    /// </summary>
    static (TinyVillage, Fingers) Open(string screen = Wide, bool real = false)
    {
        var tiny = new TinyVillage(arguments: screen, handheld: true, real: real);
        tiny.Tick(2);
        return (tiny, new(tiny));
    }

    /// Nothing of it is loaded, made or asked, and the keys and the mouse are the player's.
    [Fact]
    public void A_desktop_has_no_touch_at_all()
    {
        // Each watched path gets a maker that notes when it is asked for, so an empty list at the
        // end proves that the village never wanted these resources.
        var loaded = new List<string>();
        using var tiny = new TinyVillage(resources: it =>
        {
            Watch<Texture>("QuarnFlat/Hearth/Thumbstick", "QuarnFlat/Village/joinery");
            Watch<Shader>("QuarnFlat/MobileVillageDisplay", "QuarnFlat/MobileVillageInk", "QuarnFlat/Village/Relief");
            Watch<byte[]>("QuarnFlat/Village/relief");

            void Watch<T>(params string[] paths) where T : class
            {
                foreach (var path in paths)
                    it.Register<T>(path, () =>
                    {
                        loaded.Add(path);
                        return null!;
                    });
            }
        });
        var (village, keys, mouse) = (tiny.Village, tiny.App.Input.Keyboard!, tiny.App.Input.Mouse!);
        mouse.Move(new(300, 200));
        keys.Press(Key.D);
        tiny.Tick(20);
        // The figure starts at x = 400, so the held key alone must have carried it more than 10
        // pixels.
        Assert.True(village.Cast.Acting.feet.X > 410);
        // Touch code that ran here could overwrite the pointer or release the key; both must be as
        // the test left them.
        Assert.Equal((new Vector2(300, 200), true), (mouse.Position, keys.Held(Key.D)));
        Assert.Empty(loaded);
        Assert.Equal((null, null, null), (village.Touch, village.Phone, village.TouchDrawing));
        Assert.Equal((null, null), (tiny.App.Input.Touchscreen, tiny.App.Input.ScreenKeyboard));
        Assert.Equal((null, false), (village.villageCamera.Target, village.Hud.Kit.MobileTouchActive));
    }

    /// In the village as it is shipped, from the first touch to the dawn that decides, and on to the next watch.
    [Theory]
    [InlineData(Wide)]
    [InlineData(Tall)]
    public void A_whole_watch_is_played_by_fingers_alone(string screen)
    {
        var (tiny, fingers) = Open(screen, real: true);
        using var _ = tiny;
        fingers.Tap(Key.F3);
        // Read after the tap, because this key can put another village in place of the old one, as
        // the end of this test shows.
        var village = fingers.Village;
        Assert.Equal(Vigil.OnWatch, village.Watch.vigil);

        var hands = new BenchPlayer(village, () => tiny.Tick(), fingers.Hold);
        for (var order = 1; order <= 2; order++)
        {
            fingers.WalkTo(village.Benches.workTarget!.door);
            // Each wait has a limit of frames, so a rule that gets stuck ends in a failed
            // assertion and not in an endless test.
            for (var wait = 0; wait < 2000 && !village.Benches.CraftNear; wait++) tiny.Tick();
            fingers.Tap(Key.G);
            Assert.NotNull(village.Benches.work.bench);
            hands.Finish();
            Assert.Equal(order, village.Watch.watchJobs);
        }

        for (var wait = 0; wait < 9000 && !village.Council.CouncilBellOpen; wait++) tiny.Tick();
        fingers.WalkTo(village.Benches.CouncilBellDoor);
        fingers.Tap(Key.C);
        Until(CouncilPhase.Discussion);
        // Places are worked out from the current HUD size, which lets the same steps serve the
        // wide and the tall screen.
        var widgets = new CouncilWidgets(village, village.Hud.Kit);
        var bar = widgets.CouncilBark(fingers.Hud.X, fingers.Hud.Y);
        fingers.Tap(widgets.CouncilLine(bar).Center);
        var keys = tiny.App.Input.ScreenKeyboard!;
        Assert.Equal((WritingState.Writing, "Реплика у костра"), (keys.State, keys.Label));
        keys.Write("Ночь будет длинной");
        keys.Finish();
        // The finished text is picked up in a later frame, so neither spoken nor the closed state
        // can be checked straight away.
        tiny.Tick(2);
        Assert.Equal(("Ночь будет длинной", WritingState.Closed), (village.Council.CouncilLocalSeat!.spoken, keys.State));

        // The first touch chooses a card, the large button gives the stone.
        Until(CouncilPhase.Voting);
        var (seats, tray) = (village.Council.CouncilSeats.Count, widgets.CouncilTray(fingers.Hud.X, fingers.Hud.Y));
        // Cards are counted from 0, so the number of seats is the index after the last seat: the
        // card for abstaining. The tap marks it, and the ballot remains Uncast until the button is
        // used.
        fingers.Tap(tray.CouncilCard(seats).Center);
        Assert.Equal(CouncilRules.Uncast, village.Council.CouncilLocalSeat.ballot);
        fingers.Tap(widgets.CouncilCastButton(tray.Area).Center);
        Assert.Equal(CouncilRules.Abstain, village.Council.CouncilLocalSeat.ballot);

        for (var night = 0; night < 20000 && !village.Watch.WatchFinished; night++) tiny.Tick();
        Assert.True(village.Watch.WatchFinished);
        tiny.Tick();
        fingers.Tap(Key.F3);
        // The same key after the dawn builds a new village, so the old reference must not be used
        // from here on.
        Assert.NotSame(village, fingers.Village);
        Assert.Equal(Vigil.OnWatch, fingers.Village.Watch.vigil);
        // Lines about the handheld's picture are expected; any other line in the log fails the
        // test.
        Assert.Equal("", string.Join('\n', tiny.Log.Split('\n').Where(line => !line.StartsWith("Quarn mobile world"))));

        // Waits up to 3000 frames for the phase, then gives the HUD two more before anything is
        // tapped.
        void Until(CouncilPhase phase)
        {
            for (var wait = 0; wait < 3000 && village.Council.councilPhase != phase; wait++) tiny.Tick();
            Assert.Equal(phase, village.Council.councilPhase);
            tiny.Tick(2);
        }
    }

    [Fact]
    public void The_stick_follows_a_finger_that_goes_too_far_while_another_one_uses_the_belt()
    {
        var (tiny, fingers) = Open();
        using var _ = tiny;
        var (village, input) = (tiny.Village, fingers.Input);
        var (start, ring) = (village.Cast.Acting.feet, input.StickOrigin);
        fingers.Screen.Press(1, fingers.Place(ring));
        tiny.Tick(2);
        // The pull is longer than the stick reaches, so its value stops at 1 instead of growing
        // with the distance.
        fingers.Screen.Move(1, fingers.Place(ring + new Vector2(62, 0)));
        tiny.Tick(20);
        Assert.Equal(1, input.Stick.X, 0.001f);
        Assert.True(village.Cast.Acting.feet.X > start.X + 15);
        Assert.Equal(start.Y, village.Cast.Acting.feet.Y, 0.01f);

        var pocket = Belt.PocketBounds(Belt.BeltBounds(fingers.Hud.X, fingers.Hud.Y), 0).Center;
        // Finger 1 stays down during this tap, and the stick must keep its value while the pocket
        // is chosen.
        fingers.Tap(pocket);
        Assert.Equal(0, village.Satchels.Bag.Active);
        Assert.NotEqual(default, input.Stick);
        fingers.Screen.Release(1, fingers.Place(ring));
        tiny.Tick(2);
        Assert.Equal(default, input.Stick);

        // A finger that stays only looks at the thing.
        fingers.Screen.Press(2, fingers.Place(pocket));
        // Twenty frames are too long for a tap. Had it counted as one, the pocket in hand would
        // have been put away, as the quick tap below does.
        tiny.Tick(20);
        fingers.Screen.Release(2, fingers.Place(pocket));
        tiny.Tick(3);
        Assert.Equal(0, village.Satchels.Bag.Active);
        fingers.Tap(pocket);
        Assert.Equal(-1, village.Satchels.Bag.Active);
    }

    [Fact]
    public void Short_pulls_do_nothing_and_each_finger_keeps_its_work()
    {
        var (tiny, fingers) = Open();
        using var _ = tiny;
        var (screen, input) = (fingers.Screen, fingers.Input);
        var ring = input.StickOrigin;
        screen.Press(1, fingers.Place(ring));
        screen.Press(2, fingers.Place(ring + new Vector2(0, 5)));
        tiny.Tick(2);
        screen.Move(1, fingers.Place(ring + new Vector2(3, 0)));
        // Finger 2 came down on the ring second, so its long pull must not move the stick. Finger
        // 1 holds the stick but has moved 3 units, too little to count.
        screen.Move(2, fingers.Place(ring + new Vector2(0, 31)));
        tiny.Tick(2);
        Assert.Equal(default, input.Stick);

        // Taken away by the system: everything is let go.
        screen.Press(3, fingers.Place(fingers.Find(static button => button.key == Key.E)!.Value.area.Center));
        tiny.Tick(2);
        // A finger on a button holds down that button's key, so the game reads it like a real
        // keyboard.
        Assert.True(tiny.App.Input.Keyboard!.Held(Key.E));
        screen.Cancel(3, default);
        tiny.Tick(2);
        Assert.False(tiny.App.Input.Keyboard.Held(Key.E));
    }

    [Fact]
    public void In_menus_every_finger_points()
    {
        var (tiny, fingers) = Open();
        using var _ = tiny;
        tiny.Village.Hud.hudHelp = true;
        tiny.Tick();
        var (screen, mouse) = (fingers.Screen, tiny.App.Input.Mouse!);
        // With the help open there are no buttons, and a finger acts as the mouse instead.
        Assert.Equal(0, fingers.Input.ButtonCount);
        // These are screen pixels given directly, without Place, so the mouse must report the same
        // numbers.
        screen.Press(1, new(300, 200));
        tiny.Tick(2);
        Assert.Equal((new Vector2(300, 200), true), (mouse.Position, mouse.Held));
        screen.Release(1, new(310, 200));
        tiny.Tick(2);
        Assert.Equal((new Vector2(310, 200), true), (mouse.Position, mouse.Released));
        tiny.Tick();
        // One frame after the release the pointer leaves the screen, so that nothing stays under
        // it.
        Assert.True(mouse.Position.X < 0);
    }

    [Fact]
    public void The_buttons_keep_to_the_safe_part_of_the_screen()
    {
        var (tiny, fingers) = Open();
        using var _ = tiny;
        tiny.App.Window.SafeArea = new(100, 40, 920, 560);
        tiny.Tick(2);
        var input = fingers.Input;
        Assert.Equal(920 / 560f, input.Scale, 0.001f);
        for (var i = 0; i < input.ButtonCount; i++)
        {
            var area = input.GetButton(i).area;
            // The HUD's y runs against the screen's, so EndY gives the lower corner and Y the
            // upper one. The safe part ends at 100 + 920 = 1020 and 40 + 560 = 600; the extra 0.1
            // allows for rounding.
            var (low, high) = (fingers.Place(new(area.X, area.EndY)), fingers.Place(new(area.EndX, area.Y)));
            Assert.True(low.X >= 100 && high.X <= 1020.1f && low.Y >= 40 && high.Y <= 600);
        }
    }

    /// What the phone's keyboard writes goes through the same sieve as typed letters.
    [Theory]
    [InlineData(LobbyField.Code, "фb1c0defgh", true, "ABCD")]
    [InlineData(LobbyField.Name, "", true, "Путник")]
    [InlineData(LobbyField.Name, "Мила", false, "Путник")]
    public void Fields_of_the_room_menu_are_written_on_the_phones_keyboard(LobbyField field, string text, bool done, string value)
    {
        var (tiny, fingers) = Open(real: true);
        using var _ = tiny;
        var menu = ((VillageOnline)fingers.Village.Online).Menu;
        menu.Show();
        tiny.Tick(3);
        // Worked out for touch, so that the tap lands where the field lies on a handheld.
        var layout = LobbyLayout.LobbyPage(fingers.Hud.X, fingers.Hud.Y, touch: true);
        fingers.Tap((field == LobbyField.Code ? layout.Code : layout.Name).Center);
        var keys = tiny.App.Input.ScreenKeyboard!;
        Assert.Equal((WritingState.Writing, field == LobbyField.Code), (keys.State, keys.Latin));
        // In "фb1c0defgh" the first letter counts as A, which shares its key on a Russian
        // keyboard, 1 and 0 are dropped, and four letters are the limit: ABCD. An empty name falls
        // back to "Путник", and a cancelled one leaves the old value.
        keys.Write(text);
        if (done) keys.Finish();
        else keys.Cancel();
        tiny.Tick();
        Assert.Equal((value, LobbyField.None, WritingState.Closed), (menu.Value(field), menu.writingField, keys.State));
    }
}
