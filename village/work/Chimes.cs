using Pelmora.Engine.Audio;

namespace Pelmora.Village;

/// The three small bells of the ringer's bench, and the place where all bells sound.
public sealed class Chimes(QuarnVillage village)
{
    const float Volume = 0.26f;
    static readonly double[] pitches = [220, 277.18, 329.63];

    readonly Clip?[] tones = new Clip?[pitches.Length];
    SoundSource? chimes;

    public SoundSource BellAudio() => chimes ??= village.Scene.Create("Колокола", village.SceneObject).Add<SoundSource>(source => source.Volume = Volume);

    /// `which` is a rope from 0 to 2.
    public void PlayChime(int which)
    {
        if (village.netHeadlessWorld) return;
        BellAudio().PlayOnce(tones[which] ??= Clip.FromSamples(Strike(pitches[which])));
    }

    /// One second of a struck bell: its note and two overtones that die sooner.
    public static float[] Strike(double pitch)
    {
        var samples = new float[Clip.UsualRate];
        for (var i = 0; i < samples.Length; i++)
        {
            var t = (double)i / samples.Length;
            var turn = Math.Tau * pitch * t;
            samples[i] = (float)(Math.Min(1, 160 * t)
                * (0.46 * Math.Exp(-4.8 * t) * Math.Sin(turn) + 0.2 * Math.Exp(-7 * t) * Math.Sin(2.41 * turn) + 0.08 * Math.Exp(-12 * t) * Math.Sin(4.06 * turn)));
        }
        return samples;
    }
}
