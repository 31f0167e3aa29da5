/*
 * Plays short one-off sounds through a single component that is created on first need and lives
 * among the lasting scenes. PlayUI and PlayWitness both go through Ensure and then Play, which
 * makes a scene object per sound. A routine destroys that object once the clip is over. Sounds
 * still running are kept in a list so that a changed volume reaches them.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// The short sounds of the game: what the interface answers with, and what the player witnesses somewhere in the world.
public sealed class PelmoraAudio : Component
{
    /// <summary>
    /// The value is the index into the catalog's clips, which are loaded by these names. A new cue
    /// therefore needs a sound of the same name.
    /// </summary>
    public enum Cue { Hover, Click, Message, TaskAccepted, TaskCompleted, Meeting, VoteSubmitted, Emergency, Death, KillImpact, GameOver }

    /// A pointer that sweeps over a list of buttons is not to rattle.
    const double HoverSeconds = 0.075;

    sealed class Shared { public PelmoraAudio? Instance; }

    readonly List<SoundSource> playing = [];
    Clip?[]? cues;
    double hoverAt = double.NegativeInfinity;

    /// None where nobody listens.
    public static PelmoraAudio? Ensure()
    {
        var app = App.Current;
        if (!app.HasWindow) return null;
        return app.State<Shared>().Instance ?? app.Scenes.Lasting.Create("HOBRIN Original Audio").Add<PelmoraAudio>();
    }

    public static void PlayUI(Cue cue) => Ensure()?.Play(cue, default, spatial: false);

    /// Softer from far away. None when nothing is to be heard.
    public static SoundSource? PlayWitness(Cue cue, Vector3 position) =>
        float.IsFinite(position.X) && float.IsFinite(position.Y) ? Ensure()?.Play(cue, position, spatial: true) : null;

    protected override void OnWake()
    {
        App.State<Shared>().Instance = this;
        cues = AtmosphericArtCatalog.Load()?.cues;
        PelmoraUI.SettingsChanged += ApplySettings;
    }

    protected override void OnDestroy()
    {
        PelmoraUI.SettingsChanged -= ApplySettings;
        // Cleared only if it still points here, so a later instance is not forgotten.
        if (App.State<Shared>().Instance == this) App.State<Shared>().Instance = null;
    }

    void ApplySettings()
    {
        foreach (var source in playing) source.Volume = PelmoraUI.EffectsVolume;
    }

    SoundSource? Play(Cue cue, Vector3 position, bool spatial)
    {
        // A cue without a clip stays silent, and leaves before the hover time is touched.
        if (cues?[(int)cue] is not { } clip) return null;
        if (cue == Cue.Hover)
        {
            if (App.Clock.RealTime - hoverAt < HoverSeconds) return null;
            hoverAt = App.Clock.RealTime;
        }
        // Taking the camera's depth leaves only X and Y to set the distance.
        if (spatial && Camera.Main is { } camera) position.Z = camera.SceneObject.Position.Z;
        var thing = Scene.Create("Permitted " + cue, SceneObject);
        thing.Position = position;
        var source = thing.Add<SoundSource>(source => (source.Clip, source.Volume, source.Spatial) = (clip, PelmoraUI.EffectsVolume, spatial ? 0.35f : 0));
        playing.Add(source);
        source.Play();
        StartRoutine(End(source, clip.Length + 0.05));
        return source;
    }

    IEnumerator<IWait> End(SoundSource source, double seconds)
    {
        // The source leaves the list before its object is destroyed, so ApplySettings does not
        // reach a dead one.
        yield return Wait.Seconds(seconds);
        playing.Remove(source);
        source.SceneObject.Destroy();
    }
}
