using Pelmora.Engine;
using Pelmora.Engine.Audio;
using SDL;

namespace Pelmora.Shell;

public class AudioTests
{
    /// Somebody listens, but to no real sound card, and no window opens.
    static ShellApp Listening()
    {
        SDL3.SDL_SetHint(SDL3.SDL_HINT_AUDIO_DRIVER, "dummy"u8);
        var test = new ShellApp();
        foreach (var marker in (Type[])[typeof(FrameSteps.WindowEvents), typeof(FrameSteps.Cameras), typeof(FrameSteps.Gui), typeof(FrameSteps.UiDrawing), typeof(FrameSteps.Present)])
            test.App.Frame.Remove(marker);
        test.App.Start("Empty");
        return test;
    }

    [Fact]
    public void SweepingOverButtonsDoesNotStackSounds()
    {
        using var test = Listening();
        int Playing() => test.App.Do(() => PelmoraAudio.instance!.SceneObject.Children.Count);
        void Play(PelmoraAudio.Cue cue) => test.App.Do(() => PelmoraAudio.PlayUI(cue));

        Play(PelmoraAudio.Cue.Hover);
        test.Tick(0.05);
        Play(PelmoraAudio.Cue.Hover);
        Assert.Equal(1, Playing());
        Play(PelmoraAudio.Cue.Click);
        test.Tick(0.03);
        Play(PelmoraAudio.Cue.Hover);
        Assert.Equal(3, Playing());
        test.Tick(2);
        test.Tick();
        Assert.Equal(0, Playing());
    }

    [Fact]
    public void EveryCueSoundsAndFollowsTheVolume()
    {
        using var test = Listening();
        test.App.Do(() =>
        {
            Assert.Null(PelmoraAudio.PlayWitness(PelmoraAudio.Cue.Death, new(float.NaN, 0, 0)));
            Assert.Null(PelmoraAudio.instance);
            foreach (var cue in Enum.GetValues<PelmoraAudio.Cue>())
            {
                var source = PelmoraAudio.PlayWitness(cue, default);
                Assert.InRange(source!.Clip!.Length, 0.05f, 1.5f);
                Assert.Equal(0.65f, source.Volume);
            }
            PelmoraUI.Settings();
            test.Find<Engine.Ui.Slider>("Effects").Value = 0.1f;
            Assert.All(test.App.Scenes.All<SoundSource>(), source => Assert.Equal(0.1f, source.Volume));
        });
    }

    [Theory]
    [InlineData("--batch")]
    [InlineData("--no-graphics")]
    public void NothingPlaysWhereNobodyListens(string argument)
    {
        using var test = new ShellApp("{}", argument);
        test.App.Start("Empty");
        Assert.Null(test.App.Do(PelmoraAudio.Ensure));
    }
}
