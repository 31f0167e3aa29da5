using System.Numerics;
using Pelmora.Engine.Platform.Sdl;

namespace Pelmora.Engine.Audio;

/// Puts all sounds together. Without a sound card, and where nobody listens, time passes for them all the same.
public sealed class Mixer
{
    const int Remembered = 1024;

    /// Seconds from one look at the sound card to the next.
    const double LookAgain = 2;

    readonly App app;
    readonly Lock gate = new();
    readonly List<Voice> voices = [];
    readonly float[] heard = new float[Remembered];
    ISoundCard? card;
    bool asked, lost;
    double lookAt;
    int heardAt;
    volatile float volume = 1;

    /// Where the volume has got to, on the sound card's thread.
    float loudness = 1;

    internal Mixer(App app)
    {
        this.app = app;
        app.Resources.AddKind(path => app.Resources.Find(path, ".wav") is { } file ? Clip.FromWav(() => File.OpenRead(file), Path.GetFileName(path)) : null);
    }

    /// How loud the listener hears everything, from 0 to 1.
    public float Volume { get => volume; set => volume = Math.Clamp(value, 0, 1); }

    /// Samples a second of what leaves the mixer.
    public int SampleRate => 48_000;

    /// The last samples of the left channel, the newest at the end; at most 1,024 are remembered.
    public void ReadOutput(Span<float> samples)
    {
        if (samples.Length > Remembered) throw new ArgumentOutOfRangeException(nameof(samples), $"Only {Remembered} samples are remembered.");
        lock (gate)
            for (var i = 0; i < samples.Length; i++) samples[i] = heard[(heardAt - samples.Length + i + Remembered) % Remembered];
    }

    /// The first sound does this, too, but a click then waits for it.
    public void Open()
    {
        if (asked) return;
        asked = true;
        if (app.HasWindow) card = SdlSoundCard.Open(this);
    }

    internal void Play(Voice voice)
    {
        Open();
        if (card is not null || lost) voice.Load();
        Place(voice);
        lock (gate) voices.Add(voice);
    }

    internal void Stop(SoundSource source)
    {
        lock (gate)
            foreach (var voice in voices)
                if (voice.Source == source) voice.Stopped = true;
    }

    internal bool Plays(SoundSource source)
    {
        lock (gate)
            foreach (var voice in voices)
                if (voice.Source == source && !voice.Stopped && !voice.Over) return true;
        return false;
    }

    /// Once a frame: sounds follow their sources, and those that are over go.
    internal void Follow()
    {
        if ((card is not null || lost) && app.Clock.FrameTime >= lookAt) LookAfterCard();
        lock (gate)
        {
            for (var i = voices.Count - 1; i >= 0; i--)
            {
                if (card is null) voices[i].Pass(app.Clock.Delta);
                if (voices[i].Over) voices.RemoveAt(i);
                else if (!voices[i].Stopped) Place(voices[i]);
            }
        }
    }

    /// Fills pairs of samples for left and right. Runs on the sound card's thread.
    internal void Mix(Span<float> into)
    {
        into.Clear();
        lock (gate)
        {
            foreach (var voice in voices)
                if (!voice.Over) voice.Mix(into, SampleRate);
            // A new volume is reached on a slope: a step would crackle under the slider.
            var slope = (volume - loudness) * 2 / into.Length;
            for (var i = 0; i < into.Length; i += 2)
            {
                loudness += slope;
                into[i] = Bend(into[i] * loudness);
                into[i + 1] = Bend(into[i + 1] * loudness);
                heard[heardAt] = into[i];
                heardAt = (heardAt + 1) % Remembered;
            }
        }
    }

    internal void Close() => card?.Dispose();

    /// A sound server that starts again knows nobody: the card is opened anew until one answers.
    void LookAfterCard()
    {
        lookAt = app.Clock.FrameTime + LookAgain;
        if (card is { Lost: false }) return;
        card?.Dispose();
        card = SdlSoundCard.Open(this);
        lost = card is null;
    }

    /// Many sounds at once are pressed together at the top, not cut off.
    static float Bend(float sample)
    {
        const float straight = 0.8f;
        var over = Math.Abs(sample) - straight;
        return over <= 0 ? sample : MathF.CopySign(straight + (1 - straight) * MathF.Tanh(over / (1 - straight)), sample);
    }

    void Place(Voice voice)
    {
        var source = voice.Source;
        var loud = source.Volume * voice.Factor;
        if (source.Spatial > 0 && app.Graphics.MainCamera is { } ear)
        {
            var away = Vector3.Distance(ear.SceneObject.Position, source.SceneObject.Position);
            var near = Math.Clamp((source.Far - away) / Math.Max(source.Far - source.Near, 1e-6f), 0, 1);
            loud *= 1 - source.Spatial + source.Spatial * near;
        }
        voice.Left = loud * Math.Min(1, 1 - source.Pan);
        voice.Right = loud * Math.Min(1, 1 + source.Pan);
        // Backwards it would leave the clip, on a thread where a failure ends the program.
        voice.Speed = Math.Max(source.Pitch, 0);
    }
}
