/*
 * Checks when sounds start, where they are placed and how loud they are, by looking at the
 * SoundSource objects in the scenes. The first two tests pass Screen an empty argument list, which
 * leaves out --no-graphics so that sounds exist; the last one keeps it and expects no audio
 * object.
 */
using System.Numerics;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Ui;
using SDL;

namespace Pelmora.Game;

/// With graphics, as the sounds need them, but without a frame that would open the window.
public sealed class AudioTests
{
    /// <summary>
    /// Runs before the first test of the class, so the dummy driver is chosen before a Screen can
    /// open a sound device.
    /// </summary>
    static AudioTests() => SDL3.SDL_SetHint(SDL3.SDL_HINT_AUDIO_DRIVER, "dummy"u8);

    static List<SoundSource> Playing(Screen screen) => screen.App.Scenes.All<SoundSource>();

    [Fact]
    public void HoveringDoesNotRattle()
    {
        using var screen = new Screen(_ => { }, []);
        // The pauses add up from the first sound: the hover at 0.05 is swallowed, the one at 0.08
        // is heard. A swallowed hover doesn't start the wait anew, or the last one, only 0.03
        // after it, would be silent too.
        foreach (var (pause, sounds) in new[] { (0.0, 1), (0.05, 1), (0.03, 2) })
        {
            screen.Time.Move(pause);
            screen.App.Do(() => PelmoraAudio.PlayUI(PelmoraAudio.Cue.Hover));
            Assert.Equal(sounds, Playing(screen).Count);
        }
        screen.App.Do(() => PelmoraAudio.PlayUI(PelmoraAudio.Cue.Click));
        Assert.Equal("Permitted Click", Playing(screen)[^1].SceneObject.Name);
    }

    [Fact]
    public void SoundsFollowTheVolumeWhileTheyPlay()
    {
        using var screen = new Screen(_ => { }, []);
        screen.App.Do(() =>
        {
            // A position that isn't a number is turned down before the audio object is even
            // created.
            Assert.Null(PelmoraAudio.PlayWitness(PelmoraAudio.Cue.Death, new(float.NaN, 0, 0)));
            Assert.Null(screen.App.Scenes.First<PelmoraAudio>());
            var source = PelmoraAudio.PlayWitness(PelmoraAudio.Cue.Death, new(3, 1, 0))!;
            // The depth of 0 becomes -10, the depth of Screen's camera, while x and y are kept.
            Assert.Equal((0.65f, 0.35f, new Vector3(3, 1, -10)), (source.Volume, source.Spatial, source.SceneObject.Position));
            PelmoraUI.Settings();
            screen.Find<Slider>("Effects").Value = 0.2f;
            Assert.Equal(0.2f, source.Volume);
        });
    }

    [Fact]
    public void EveryCueHasItsSound()
    {
        using var screen = new Screen();
        var cues = screen.App.Do(AtmosphericArtCatalog.Load)!.cues;
        Assert.Equal(Enum.GetValues<PelmoraAudio.Cue>().Length, cues.Length);
        Assert.All(cues, clip => Assert.InRange(clip!.Length, 0.05f, 1.5f));
        screen.App.Do(() => Assert.Null(PelmoraAudio.Ensure()));
    }
}
