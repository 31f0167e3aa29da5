/*
 * Checks the parts of the shell that all screens share: modals and their focus, Escape, text
 * fields, labels in the world, panels and toasts. Each test builds a Screen, changes the interface
 * inside App.Do and ticks where layout, input or time has to be worked off. Positions rest on
 * Screen's camera and a window of 1280 × 720, where one unit of the scene is 360 pixels and the
 * origin lies at (640, 360).
 */
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

public sealed class ShellTests
{
    [Theory]
    [InlineData(true, "--no-graphics")]
    [InlineData(true, "--batch")]
    [InlineData(true, "--no-graphics", "--ui-compat-probe")]
    [InlineData(false, "--batch", "--no-graphics")]
    [InlineData(false, "--no-graphics", "--ui-compat-probe", "out")]
    public void ExistsWhereSomethingCanBeSeen(bool exists, params string[] arguments)
    {
        using var screen = new Screen(_ => { }, arguments);
        screen.App.Do(() =>
        {
            // Either --batch or --no-graphics alone still leaves a shell, both together don't. The
            // probe switch takes it away only when a value follows.
            Assert.Equal(exists, PelmoraUI.HudLayer is not null);
            Assert.Equal(exists, PelmoraUI.OpenModal("Title") is not null);
            Assert.Equal(exists, PelmoraUI.InputCaptured);
            // None of this needs a shell.
            PelmoraUI.CloseModal();
            PelmoraUI.Toast("Hello");
            PelmoraUI.WorldLabel(PelmoraUI.Text("Name", "", null), default, 100);
            PelmoraUI.Show(PelmoraUI.Panel("Panel", "hud", null), false);
        });
        // The calls above must not only do no harm without a shell, they must not complain in the
        // log either.
        Assert.Equal("", screen.Log);
    }

    [Fact]
    public void ModalKeepsTheFocusAndGivesItBack()
    {
        using var screen = new Screen();
        Button before = null!, second = null!;
        screen.App.Do(() => before = PelmoraUI.Button("Before", null, "", PelmoraUI.HudLayer));
        screen.Tick();
        screen.App.Do(before.Focus);
        // Focus on a button of the HUD doesn't capture the input; an open modal does.
        Assert.False(screen.Captured);
        screen.App.Do(() =>
        {
            PelmoraUI.OpenModal("First");
            // The second modal takes the place of the first, so a single Escape later is enough to
            // leave none open.
            second = PelmoraUI.Button("Action", null, "", PelmoraUI.OpenModal("Second"));
        });
        screen.Tick();
        Assert.Equal("Close", (screen.Panel.Focused as Button)?.Text);
        // The modal has two controls, so Tab goes from Close to Action and around to Close again,
        // and with Shift it goes the other way around. The button outside is never reached.
        foreach (var (shift, expected) in new[] { (false, "Action"), (false, "Close"), (true, "Action"), (true, "Close") })
        {
            screen.Press(Key.Tab, shift);
            Assert.Equal(expected, (screen.Panel.Focused as Button)?.Text);
        }
        Assert.True(screen.Captured);
        screen.Press(Key.Escape);
        // The focus goes back to where it was before the first modal, not to something in the
        // modal that was replaced.
        Assert.Equal(before, screen.Panel.Focused);
        Assert.False(second.Attached);
        Assert.False(screen.Captured);
    }

    /// Each press closes one thing, the innermost first, and only what is left over reaches the screens of the game.
    [Fact]
    public void EscapeClosesOneThingAtATime()
    {
        using var screen = new Screen();
        var (asked, taken) = (0, new List<bool>());
        DropDown list = null!;
        TextField field = null!;
        screen.App.Do(() =>
        {
            PelmoraUI.EscapeRequested += () => asked++;
            var card = PelmoraUI.OpenModal("Modal")!;
            field = PelmoraUI.Field("Text", null, _ => { }, 10, card);
            list = new("Choice", ["one", "two"], "one");
            card.Add(list);
        });
        screen.Tick();

        screen.App.Do(field.Focus);
        // The text is still being composed, so this Escape belongs to the input method: the modal
        // stays open and the shell doesn't count the key as taken.
        screen.App.Input.Keyboard!.Compose("か", 1);
        Escape();
        Assert.True(screen.Captured);
        screen.App.Input.Keyboard.Write("か");

        // With the list open inside the modal, the next Escape closes the list only, the one after
        // that the modal, and the third finds nothing to close and raises EscapeRequested.
        screen.App.Do(() => { field.Focus(); list.Open(); });
        Escape();
        Assert.False(list.IsOpen);
        Assert.True(list.Attached);
        Escape();
        Assert.False(list.Attached);
        Assert.Equal(0, asked);
        Escape();
        Assert.Equal(1, asked);
        Assert.Equal([false, true, true, false], taken);

        void Escape()
        {
            screen.Press(Key.Escape);
            // Noted right after the Tick in Press, while the flag still speaks of this key.
            taken.Add(screen.App.Do(() => PelmoraUI.EscapeTaken));
        }
    }

    [Fact]
    public void HidingTheFieldThatSomebodyTypesInGivesTheKeysBack()
    {
        using var screen = new Screen();
        var (panel, heard) = screen.App.Do(() =>
        {
            var panel = PelmoraUI.Panel("Messages", "hud", PelmoraUI.HudLayer);
            var heard = new List<string>();
            PelmoraUI.Field("Message", null, heard.Add, 2, panel);
            return (panel, heard);
        });
        screen.Tick();
        // The panel puts a child of its own first, so the field is the second.
        screen.App.Do(() => panel.Children[1].Focus());
        foreach (var letter in "abc") screen.App.Input.Keyboard!.Write($"{letter}");
        screen.Tick();
        // The field holds two characters: the c is dropped and the callback isn't called for it.
        Assert.Equal(["a", "ab"], heard);
        Assert.True(screen.Captured);
        screen.App.Do(() => PelmoraUI.Show(panel, false));
        Assert.False(screen.Captured);
        // A hidden field must not go on swallowing keys, so the focus falls back to the root.
        Assert.Equal(screen.Panel.Root, screen.Panel.Focused);
    }

    /// The camera sees two units in height and stands 10 before the scene; the window has 1280 x 720 pixels.
    [Theory]
    [InlineData(0, 0, 0, true)]
    [InlineData(1.7, 0.9, 0, true)]
    [InlineData(1.8, 0, 0, false)]
    [InlineData(-1.8, 0, 0, false)]
    [InlineData(0, 1.1, 0, false)]
    [InlineData(0, -1.1, 0, false)]
    [InlineData(0, 0, -20, false)]
    public void WorldLabelsStandAboveTheirPointWhileItIsInSight(double x, double y, double z, bool seen)
    {
        using var screen = new Screen(stored => stored.Set("Pelmora.UIScale", 1.25f), "--no-graphics");
        var label = screen.App.Do(() => PelmoraUI.Text("Ada", "", PelmoraUI.WorldLayer));
        screen.Tick();
        screen.App.Do(() => PelmoraUI.WorldLabel(label, new((float)x, (float)y, (float)z), 88));
        // 1.8 to the right is pixel 1288, beyond the window's 1280, and 1.1 up is 36 pixels above
        // its edge. A depth of -20 lies behind the camera, which stands at -10.
        Assert.Equal(seen ? Display.Flex : Display.None, label.Style.Display);
        if (!seen) return;
        // Pixels are divided by the scale to get panel units, then half the width of 88 is taken
        // off. For (1.7, 0.9) the left is 1252 / 1.25 - 44 = 957.6 and the top 36 / 1.25 - 12 =
        // 16.8.
        Assert.Equal((640 + x * 360) / 1.25 - 44, label.Style.Left.Value, 0.01);
        Assert.Equal((360 - y * 360) / 1.25 - 12, label.Style.Top.Value, 0.01);
        // The label must not catch the mouse from what lies beneath it.
        Assert.False(label.Picking);
    }

    /// Half a word beneath a panel can't be read.
    [Fact]
    public void WorldLabelsKeepAwayFromPanels()
    {
        using var screen = new Screen();
        var (label, panel) = screen.App.Do(() => (PelmoraUI.Text("Main Hall", "", PelmoraUI.WorldLayer), PelmoraUI.Panel("Duty", "hud", PelmoraUI.HudLayer)));
        screen.Tick();
        var area = panel.WorldRect;
        Assert.Equal((Display.None, Display.Flex), (Above(area.Y + 5), Above(area.EndY + 20)));
        // What counts is the width of the text, not the 88 given to the label: one unit of overlap
        // at the panel's right edge hides it, and a gap of one unit shows it.
        Assert.Equal((Display.None, Display.Flex), (Above(area.Y + 5, area.EndX + label.TextWidth / 2 - 1), Above(area.Y + 5, area.EndX + label.TextWidth / 2 + 1)));
        // A panel that isn't shown covers nothing, so the label may come back to the same place.
        screen.App.Do(() => PelmoraUI.Show(panel, false));
        Assert.Equal(Display.Flex, Above(area.Y + 5));

        Display Above(float y, float? x = null)
        {
            // Turns a place on the panel back into a point of the scene, the reverse of the
            // camera's view at scale 1. Without x it takes the middle of the panel.
            screen.App.Do(() => PelmoraUI.WorldLabel(label, new(((x ?? area.X + area.Width / 2) - 640) / 360, (360 - y) / 360, 0), 88));
            return label.Style.Display;
        }
    }

    [Fact]
    public void PlatesLetWhoeverWalksBeneathThemShineThrough()
    {
        using var screen = new Screen();
        var panel = screen.App.Do(() => PelmoraUI.Panel("Duty", "hud", PelmoraUI.HudLayer));
        screen.Tick();
        var area = panel.WorldRect;
        // The first point lies on the panel's lower edge, the others 30 beside and 50 beneath it.
        // As the calls follow each other, the second also shows that the mark is taken off again.
        Assert.Equal((true, false, false), (Crossed(area.X + 10, area.EndY), Crossed(area.EndX + 30, area.EndY), Crossed(area.X + 10, area.EndY + 50)));

        bool Crossed(float x, float y)
        {
            screen.App.Do(() => PelmoraUI.KeepInSight(new((x - 640) / 360, (360 - y) / 360, 0), 0.1f));
            return panel.Classes.Has("crossed");
        }
    }

    [Fact]
    public void EachToastStaysForFourSecondsOfItsOwn()
    {
        using var screen = new Screen();
        screen.App.Do(() => PelmoraUI.Toast("First"));
        screen.Tick();
        screen.Tick(3);
        screen.App.Do(() => PelmoraUI.Toast("Second"));
        // The second toast is now 3.9 seconds old, while the first has run out during this step
        // and must not take the second with it. Another 0.2 makes it 4.1, past its own four
        // seconds.
        screen.Tick(3.9);
        Assert.True(screen.Find<Label>("Second").Displayed);
        screen.Tick(0.2);
        // Find throws if nothing shows the text, so the label has to be hidden here and not
        // removed.
        Assert.False(screen.Find<Label>("Second").Displayed);
    }
}
