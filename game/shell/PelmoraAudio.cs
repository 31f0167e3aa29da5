using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Drawing;

namespace Pelmora.Shell;

/// Plays the short sounds of the interface, and of what the player sees happen.
public sealed class PelmoraAudio : Component
{
    public enum Cue { Hover, Click, Message, TaskAccepted, TaskCompleted, Meeting, VoteSubmitted, Emergency, Death, KillImpact, GameOver }

    /// Sweeping the pointer over a list must not stack sounds.
    const double HoverPause = 0.075;
    const double Rest = 0.05;
    const float WitnessShare = 0.35f;

    sealed class Player { public PelmoraAudio? Instance; }

    readonly List<SoundSource> playing = [];
    AtmosphericArtCatalog? art;
    double hoverAt = double.NegativeInfinity;

    public static PelmoraAudio? instance => App.Current.State<Player>().Instance;

    /// The player, made with the first sound; none where nobody listens.
    public static PelmoraAudio? Ensure()
    {
        var app = App.Current;
        if (app.Batch || !app.HasGraphics) return null;
        return instance ?? (app.Quitting ? null : app.Scenes.Lasting.Create("HOBRIN Original Audio").Add<PelmoraAudio>());
    }

    public static void PlayUI(Cue cue) => Ensure()?.Play(cue, default, spatial: false);

    /// A sound from a place in the world. It gets a little quieter with distance.
    public static SoundSource? PlayWitness(Cue cue, Vector3 position) =>
        float.IsFinite(position.X) && float.IsFinite(position.Y) ? Ensure()?.Play(cue, position, spatial: true) : null;

    protected override void OnWake()
    {
        App.State<Player>().Instance = this;
        art = AtmosphericArtCatalog.Load();
        PelmoraUI.SettingsChanged += ApplySettings;
    }

    protected override void OnDestroy()
    {
        PelmoraUI.SettingsChanged -= ApplySettings;
        if (instance == this) App.State<Player>().Instance = null;
    }

    void ApplySettings()
    {
        playing.Clear();
        SceneObject.GetAllBelow(playing);
        foreach (var source in playing) source.Volume = PelmoraUI.EffectsVolume;
    }

    SoundSource? Play(Cue cue, Vector3 position, bool spatial)
    {
        if (art?.cues is not { } cues || (uint)cue >= cues.Length || cues[(int)cue] is not { } clip) return null;
        if (cue == Cue.Hover)
        {
            if (App.Clock.RealTime - hoverAt < HoverPause) return null;
            hoverAt = App.Clock.RealTime;
        }
        var thing = Scene.Create($"Permitted {cue}");
        thing.Parent = SceneObject;
        if (spatial && Camera.Main is { } camera) position.Z = camera.SceneObject.Position.Z;
        thing.Position = position;
        var source = thing.Add<SoundSource>(source =>
            (source.Clip, source.Volume, source.Spatial, source.Near, source.Far) = (clip, PelmoraUI.EffectsVolume, spatial ? WitnessShare : 0, 1, 5));
        source.Play();
        StartRoutine(End(thing, clip.Length + Rest));
        return source;
    }

    static IEnumerator<IWait> End(SceneObject thing, double seconds)
    {
        yield return Wait.Seconds(seconds);
        if (thing.Exists) thing.Destroy();
    }
}
