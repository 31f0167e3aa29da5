namespace Pelmora.Engine.Audio;

/// Plays clips where its object stands. Volume, pitch and pan may change while it plays.
public sealed class SoundSource : Component
{
    public Clip? Clip { get; set; }
    public float Volume { get; set; } = 1;

    /// 2 is twice as fast and an octave higher.
    public float Pitch { get; set; } = 1;

    /// From -1 on the left to 1 on the right.
    public float Pan { get; set; }

    /// The share of the sound that fades with the distance from the main camera: full up to `Near`, evenly down to silence at `Far`.
    public float Spatial { get; set; }
    public float Near { get; set; } = 1;
    public float Far { get; set; } = 5;

    /// Whether any sound of this source is still to be heard or waits for its start.
    public bool Playing => App.Audio.Plays(this);

    /// Starts the clip anew, after `delay` seconds.
    public void Play(double delay = 0)
    {
        Stop();
        if (Clip is { } clip && ActiveAndEnabled) App.Audio.Play(new(clip, this, delay, 1));
    }

    /// Plays a clip beside whatever else sounds here, louder or softer by `factor`.
    public void PlayOnce(Clip clip, float factor = 1)
    {
        if (ActiveAndEnabled) App.Audio.Play(new(clip, this, 0, factor));
    }

    public void Stop() => App.Audio.Stop(this);

    protected internal override void OnDisable() => Stop();
}
