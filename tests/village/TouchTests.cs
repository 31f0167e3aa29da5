using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// A handheld is played by fingers alone. They touch the screen where the HUD shows something.
public class TouchTests
{
    static readonly Vector2 Wide = new(1120, 620), Tall = new(620, 1120);

    static TinyVillage Open(Vector2 screen, string layout = "")
    {
        var tiny = new TinyVillage(layout.Length == 0 ? null : layout, $"-screen-width {screen.X} -screen-height {screen.Y}", handheld: true);
        tiny.Tick(2);
        return tiny;
    }

    /// HUD units from the top left, as pixels of the screen.
    static Vector2 Place(TinyVillage tiny, Vector2 hud)
    {
        var input = tiny.Village.Touch!.Input;
        return new(input.Surface.X + hud.X * input.Scale, input.Surface.EndY - hud.Y * input.Scale);
    }

    static QuarnTouchInput.Button? Find(TinyVillage tiny, Predicate<QuarnTouchInput.Button> wanted)
    {
        var input = tiny.Village.Touch!.Input;
        for (var i = 0; i < input.ButtonCount; i++)
            if (wanted(input.GetButton(i))) return input.GetButton(i);
        return null;
    }

    /// Leafs through the pages until the button is there.
    static void Tap(TinyVillage tiny, Key key)
    {
        for (var page = 0; page < 6; page++)
        {
            if (Find(tiny, button => button.key == key) is { } button)
            {
                Tap(tiny, button.area.Center);
                return;
            }
            if (Find(tiny, static button => button.glyph == "more") is { } more) Tap(tiny, more.area.Center);
        }
        Assert.Fail($"No button stands for {key}.");
    }

    static void Tap(TinyVillage tiny, Vector2 hud)
    {
        var (screen, at) = (tiny.App.Input.Touchscreen!, Place(tiny, hud));
        screen.Press(7, at);
        tiny.Tick(2);
        screen.Release(7, at);
        tiny.Tick(3);
    }

    [Fact]
    public void A_desktop_has_no_touch_at_all()
    {
        using var tiny = new TinyVillage();
        Assert.Null(tiny.Village.Touch);
        Assert.Null(tiny.App.Input.Touchscreen);
        Assert.False(tiny.Village.Hud.Kit.MobileTouchActive);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_watch_is_played_by_fingers_alone(bool wide)
    {
        using var tiny = Open(wide ? Wide : Tall, TinyVillage.People(("Baker", 100, 300), ("Miller", 200, 300)));
        Tap(tiny, Key.F3);
        // A watch begins in a village built anew.
        var (village, screen) = (tiny.Village, tiny.App.Input.Touchscreen!);
        Assert.Equal("", tiny.Log);
        Assert.Equal(Vigil.OnWatch, village.Watch.vigil);

        // The stick walks, and follows a finger that goes too far.
        var (start, input) = (village.Cast.Acting.feet, village.Touch!.Input);
        var ring = input.StickOrigin;
        screen.Press(1, Place(tiny, ring));
        tiny.Tick(2);
        screen.Move(1, Place(tiny, ring + new Vector2(62, 0)));
        tiny.Tick(20);
        Assert.Equal(1, input.Stick.X, 0.001f);
        Assert.True(village.Cast.Acting.feet.X > start.X + 15);
        Assert.Equal(start.Y, village.Cast.Acting.feet.Y, 0.01f);

        // A second finger takes something in hand meanwhile.
        var kit = village.Hud.Kit;
        var surface = kit.HudSurface(tiny.App.Window);
        var belt = Belt.BeltBounds(surface.Width / input.Scale, surface.Height / input.Scale);
        Tap(tiny, Belt.PocketBounds(belt, 0).Center);
        Assert.Equal(0, village.Satchels.Bag.Active);
        Assert.NotEqual(default, input.Stick);
        screen.Release(1, Place(tiny, ring));
        tiny.Tick(2);
        Assert.Equal(default, input.Stick);

        var bearing = village.View.quarterTurn;
        Tap(tiny, Key.E);
        Assert.NotEqual(bearing, village.View.quarterTurn);
    }

    [Fact]
    public void Short_pulls_do_nothing_and_each_finger_keeps_its_work()
    {
        using var tiny = Open(Wide);
        var (screen, input) = (tiny.App.Input.Touchscreen!, tiny.Village.Touch!.Input);
        var ring = input.StickOrigin;
        screen.Press(1, Place(tiny, ring));
        screen.Press(2, Place(tiny, ring + new Vector2(0, 5)));
        tiny.Tick(2);
        screen.Move(1, Place(tiny, ring + new Vector2(3, 0)));
        screen.Move(2, Place(tiny, ring + new Vector2(0, 31)));
        tiny.Tick(2);
        Assert.Equal(default, input.Stick);

        // Taken away by the system: everything is let go.
        screen.Press(3, Place(tiny, Find(tiny, static button => button.key == Key.E)!.Value.area.Center));
        tiny.Tick(2);
        Assert.True(tiny.App.Input.Keyboard!.Held(Key.E));
        screen.Cancel(3, default);
        tiny.Tick(2);
        Assert.False(tiny.App.Input.Keyboard.Held(Key.E));
    }

    [Fact]
    public void In_menus_every_finger_points()
    {
        using var tiny = Open(Wide);
        tiny.Village.Hud.hudHelp = true;
        tiny.Tick();
        var (screen, mouse) = (tiny.App.Input.Touchscreen!, tiny.App.Input.Mouse!);
        Assert.Equal(0, tiny.Village.Touch!.Input.ButtonCount);
        screen.Press(1, new(300, 200));
        tiny.Tick(2);
        Assert.Equal((new Vector2(300, 200), true), (mouse.Position, mouse.Held));
        screen.Release(1, new(310, 200));
        tiny.Tick(2);
        Assert.Equal((new Vector2(310, 200), true), (mouse.Position, mouse.Released));
        tiny.Tick();
        Assert.True(mouse.Position.X < 0);
    }

    [Fact]
    public void The_buttons_keep_to_the_safe_part_of_the_screen()
    {
        using var tiny = Open(Wide);
        tiny.App.Window.SafeArea = new(100, 40, 920, 560);
        tiny.Tick(2);
        var input = tiny.Village.Touch!.Input;
        Assert.Equal(920 / 560f, input.Scale, 0.001f);
        for (var i = 0; i < input.ButtonCount; i++)
        {
            var area = input.GetButton(i).area;
            var (low, high) = (Place(tiny, new(area.X, area.EndY)), Place(tiny, new(area.EndX, area.Y)));
            Assert.True(low.X >= 100 && high.X <= 1020.1f && low.Y >= 40 && high.Y <= 600);
        }
    }
}
