namespace Pelmora.Village;

/// The bell over the village. It hangs still until somebody can ring it.
public sealed class Belfry(QuarnVillage village)
{
    static readonly float[] ropes = [220, 277.18f, 329.63f];

    readonly QuarnVillage village = village;
    readonly Clip?[] tones = new Clip?[3];
    SoundSource? chimes;

    public double bellUntil;

    /// Where the ringing bell points: 1 to somebody wounded, 2 to a charged altar, 0 nowhere.
    public byte FindCraftBellClue(Vector2 origin, out Vector2 point)
    {
        point = origin;
        return 0;
    }

    /// The same for the compass, with its caption.
    public bool CraftBellSignal(out Vector2 point, out string? label)
    {
        (point, label) = (default, null);
        return false;
    }

    public void DrawBelfry(double time) { }
    public void RestorePatrolRinger() { }
    /// One of the three ropes at the ringer's bench.
    public void PlayChime(int which) => BellAudio().PlayOnce(tones[which] ??= Tone(which));

    static Clip Tone(int which)
    {
        var samples = new float[Clip.UsualRate];
        for (var i = 0; i < samples.Length; i++)
        {
            var t = (float)i / Clip.UsualRate;
            var turn = MathF.Tau * ropes[which] * t;
            samples[i] = Math.Min(1, 160 * t) * (0.46f * MathF.Exp(-4.8f * t) * MathF.Sin(turn)
                + 0.2f * MathF.Exp(-7 * t) * MathF.Sin(2.41f * turn) + 0.08f * MathF.Exp(-12 * t) * MathF.Sin(4.06f * turn));
        }
        var clip = Clip.FromSamples(samples);
        clip.Name = $"Колокол {which + 1}";
        return clip;
    }

    SoundSource BellAudio() => chimes ??= village.SceneObject.Add<SoundSource>(source => source.Volume = 0.26f);

    public void MoveDeadlines(double began, double held) { }
}
