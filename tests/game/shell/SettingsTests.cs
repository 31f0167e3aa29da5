/*
 * Checks that settings take effect at once, that they are kept, and which stored or given window
 * values a new start accepts. Changes are made on the controls of the settings dialog and then
 * read from the panel, the window, the audio and the preferences on disk. The tutorial test does
 * the same with the keyboard for the mark that the tutorial was seen.
 */
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

public sealed class SettingsTests
{
    [Fact]
    public void ChangesHoldAtOnceAndAreStored()
    {
        using var screen = new Screen();
        var changes = 0;
        var panel = screen.App.Do(() =>
        {
            PelmoraUI.SettingsChanged += () => changes++;
            var panel = PelmoraUI.Panel("HUD", "hud", PelmoraUI.HudLayer);
            PelmoraUI.Settings();
            return panel;
        });
        screen.Tick();
        Assert.True(panel.Classes.Has("glass"));
        Assert.Equal("1280 × 720", screen.Find<DropDown>("Resolution").Value);
        screen.App.Do(() =>
        {
            screen.Find<Slider>("Interface scale").Value = 1.25f;
            screen.Find<Slider>("Master volume").Value = 0.3f;
            screen.Find<Toggle>("Background blur").Value = false;
            screen.Find<Toggle>("Reduced motion").Value = true;
        });
        // Each of the four controls raised SettingsChanged once. Switching the blur off also takes
        // the glass class from a panel that was made before.
        Assert.Equal((1.25f, 0.3f, false, 4), (screen.Panel.Scale, screen.App.Audio.Volume, panel.Classes.Has("glass"), changes));
        Assert.True(screen.App.Do(() => PelmoraUI.ReducedMotion));

        screen.App.Do(() =>
        {
            screen.Find<DropDown>("Resolution").Index = 2;
            screen.Find<Toggle>("Windowed").Value = false;
        });
        // Size and full screen go to the window directly and don't raise SettingsChanged, so the
        // count is still 4.
        Assert.Equal((1920, 1080, true, 4), (screen.App.Window.Width, screen.App.Window.Height, screen.App.Window.FullScreen, changes));
        screen.Tick();
        // In full screen there is no size to choose, and the list is disabled from the next Tick
        // on.
        Assert.False(screen.Find<DropDown>("Resolution").Enabled);
        // Read before the window is resized below, so it holds the size that was chosen and not
        // the one the window was given later.
        var kept = File.ReadAllText(Path.Combine(screen.App.DataFolder, "preferences.json"));

        // However the window comes to another size, the open settings say which.
        screen.App.Do(() => screen.App.Window.Resize(900, 700));
        screen.Tick();
        Assert.Equal("900 × 700", screen.Find<DropDown>("Resolution").Value);
        foreach (var text in new[] { "\"Pelmora.Width\": 1920", "\"Pelmora.Windowed\": 0", "\"Pelmora.Blur\": 0", "\"Pelmora.UIScale\": 1.25" }) Assert.Contains(text, kept);
    }

    /// What the command line says wins; what no window can have is passed over.
    [Theory]
    [InlineData(1920, 1080, 0, 1.2f, 1920, 1080, true, 1.5f)]
    [InlineData(1920, 1080, 0, 1, 1920, 1080, false, 1.25f, "-screen-fullscreen", "0")]
    [InlineData(1920, 1080, 1, 1, 640, 720, false, 1, "-screen-width", "640")]
    [InlineData(0, 600, 1, 0, 1280, 720, false, 1)]
    [InlineData(800, 2000000, 1, 1000, 1280, 720, false, 1)]
    public void StoredWindowComesBack(int width, int height, int windowed, float scale, int nowWidth, int nowHeight, bool full, float nowScale, params string[] arguments)
    {
        // Preferences go in before the start, as if an earlier run had left them.
        using var screen = new Screen(stored =>
        {
            stored.Set("Pelmora.Width", width);
            stored.Set("Pelmora.Height", height);
            stored.Set("Pelmora.Windowed", windowed);
            stored.Set("Pelmora.UIScale", scale);
        }, ["--no-graphics", .. arguments]);
        screen.Tick();
        // The panel's scale is the stored one times a factor for the window: 1.25 at 1920 × 1080,
        // so 1.2 gives 1.5, and 1 at 1280 × 720. Scales of 0 and 1000 count as 1. If one side of
        // the stored size is impossible both are dropped, and a width from the command line brings
        // the default height of 720, not the stored 1080.
        Assert.Equal((nowWidth, nowHeight, full, nowScale), (screen.App.Window.Width, screen.App.Window.Height, screen.App.Window.FullScreen, screen.Panel.Scale));
    }

    [Fact]
    public void OnlyGotItEndsTheTutorialForGood()
    {
        using var screen = new Screen();
        screen.App.Do(PelmoraUI.Tutorial);
        screen.Tick();
        // Escape closes the tutorial without marking it as seen, so it can come again.
        screen.Press(Key.Escape);
        Assert.False(screen.App.Do(() => PelmoraUI.TutorialWasSeen));
        screen.App.Do(PelmoraUI.Tutorial);
        screen.Tick();
        // One Tab leads to the button that ends the tutorial, and Enter presses it; this time the
        // mark is set and the dialog is gone.
        screen.Press(Key.Tab);
        screen.Press(Key.Enter);
        Assert.True(screen.App.Do(() => PelmoraUI.TutorialWasSeen));
        Assert.False(screen.Captured);
    }
}
