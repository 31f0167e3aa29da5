using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

public class SettingsTests
{
    const string Stored = """{"Pelmora.Master":0.5,"Pelmora.UIScale":1.25,"Pelmora.Windowed":0,"Pelmora.Width":1920,"Pelmora.Height":1080}""";

    [Theory]
    [InlineData("{}", 1280, 720, false, 1, 0.8f)]
    [InlineData(Stored, 1920, 1080, true, 1.25f, 0.5f)]
    [InlineData(Stored, 1920, 1080, false, 1.25f, 0.5f, "-screen-fullscreen", "0")]
    [InlineData(Stored, 1000, 720, true, 1.25f, 0.5f, "-screen-width", "1000")]
    [InlineData("""{"Pelmora.UIScale":0,"Pelmora.Width":0,"Pelmora.Height":-1}""", 1280, 720, false, 1, 0.8f)]
    [InlineData("""{"Pelmora.UIScale":1e30,"Pelmora.Width":99999}""", 1280, 720, false, 1, 0.8f)]
    public void HoldFromTheStart(string preferences, int width, int height, bool full, float scale, float volume, params string[] arguments)
    {
        using var test = ShellApp.Started(preferences, arguments: arguments);
        var window = test.App.Window;
        Assert.Equal((width, height, full, scale, volume), (window.Width, window.Height, window.FullScreen, test.Panel.Scale, test.App.Audio.Volume));
    }

    [Fact]
    public void ChangesHoldAtOnceAndAreKept()
    {
        using var test = ShellApp.Started();
        var changes = 0;
        var panel = test.App.Do(() =>
        {
            PelmoraUI.SettingsChanged += () => changes++;
            var panel = PelmoraUI.Panel("Crew", "", PelmoraUI.HudLayer);
            PelmoraUI.Settings();
            return panel;
        });
        test.Tick();
        test.App.Do(() =>
        {
            Assert.True(panel.Classes.Has("glass"));
            test.Find<Toggle>("Background blur").Value = false;
            Assert.False(panel.Classes.Has("glass"));
            test.Find<Slider>("Master volume").Value = 0.25f;
            test.Find<Slider>("Interface scale").Value = 1.2f;
            test.Find<Toggle>("Reduced motion").Value = true;
            Assert.Equal((0.25f, 1.2f, true, 4), (test.App.Audio.Volume, test.Panel.Scale, PelmoraUI.ReducedMotion, changes));

            test.Find<Toggle>("Windowed").Value = false;
            test.Find<DropDown>("Resolution").Value = "2560 × 1080";
            Assert.Equal((2560, 1080, true, 4), (test.App.Window.Width, test.App.Window.Height, test.App.Window.FullScreen, changes));
        });
        foreach (var value in (string[])["\"Pelmora.Blur\": 0", "\"Pelmora.Master\": 0.25", "\"Pelmora.UIScale\": 1.2", "\"Pelmora.Windowed\": 0", "\"Pelmora.Width\": 2560", "\"Pelmora.Height\": 1080"])
            Assert.Contains(value, test.Stored);
    }

    [Fact]
    public void OnlyWhoHasReadTheTutorialIsSparedIt()
    {
        using var test = ShellApp.Started();
        foreach (var (button, seen) in new[] { ("Close", false), ("Got it", true) })
        {
            test.App.Do(PelmoraUI.Tutorial);
            test.Tick();
            test.Click(test.Find<Button>(button));
            Assert.Equal((seen, false), test.App.Do(() => (PelmoraUI.TutorialSeen, PelmoraUI.InputCaptured)));
        }
        Assert.Contains("\"Pelmora.TutorialSeen\": 1", test.Stored);
    }
}
