namespace Pelmora.Forge.Sounds;

/// A few notes in a small room. Each instrument is a sum of tones that fade at their own pace, as in struck wood, glass and bronze.
sealed class Tune(double seconds)
{
    public const int Rate = 44100;

    /// How often as fast as the note it swings, how loud, and after how many seconds about a third of it is left.
    public readonly record struct Tone(double Ratio, double Level, double Fade);

    public static readonly Tone[] Wood = [new(1, 1, 0.11), new(3.93, 0.3, 0.035), new(9.3, 0.1, 0.012)];
    public static readonly Tone[] Glass = [new(1, 1, 0.38), new(2, 0.22, 0.26), new(2.76, 0.2, 0.16), new(5.4, 0.08, 0.07)];
    public static readonly Tone[] Bronze = [new(0.5, 0.5, 1.1), new(1, 1, 0.8), new(1.19, 0.4, 0.6), new(1.5, 0.3, 0.5), new(2, 0.6, 0.42), new(2.74, 0.22, 0.25), new(4.07, 0.1, 0.12)];

    readonly float[] samples = new float[(int)(seconds * Rate)];

    /// `note` counts half tones from the middle A.
    public Tune Strike(Tone[] instrument, double at, int note, double loud = 1)
    {
        foreach (var tone in instrument)
            Add(at, time => loud * tone.Level * Math.Min(1, time / 0.0015) * Math.Exp(-time / tone.Fade) * Math.Sin(Math.Tau * Pitch(note) * tone.Ratio * time));
        return this;
    }

    /// A reed that swells, holds and lets go; a second one beside it beats softly against the first.
    public Tune Blow(double at, double length, int note, double loud = 1, double swell = 0.03, int overtones = 6)
    {
        for (var overtone = 1; overtone <= overtones; overtone++)
        {
            var (speed, level) = (Math.Tau * Pitch(note) * overtone, loud / Math.Pow(overtone, 1.5));
            Add(at, time =>
            {
                var shape = Math.Min(1, time / swell) * Math.Clamp((length - time) / (length * 0.35), 0, 1);
                return level * shape * shape * (Math.Sin(speed * time) + 0.6 * Math.Sin(speed * 1.0035 * time)) / 1.6;
            });
        }
        return this;
    }

    /// A blow on something soft and heavy: a tone that falls, and the rustle of cloth.
    public Tune Thud(double at, double from, double to, double fade, double rustle = 0.4)
    {
        var (dice, slow, turn) = (new Random(7), 0.0, 0.0);
        Add(at, time =>
        {
            turn += Math.Tau * (to + (from - to) * Math.Exp(-time / 0.03)) / Rate;
            slow += (dice.NextDouble() * 2 - 1 - slow) * 0.12;
            return Math.Min(1, time / 0.002) * (Math.Sin(turn) * Math.Exp(-time / fade) + rustle * 3 * slow * Math.Exp(-time / (fade * 0.4)));
        });
        return this;
    }

    /// Echoes of the walls, then the whole at one loudness: `decibels` says how strong its loudest twentieth of a second is below the greatest.
    public float[] In(double room, double decibels)
    {
        var dry = samples.ToArray();
        foreach (var (delay, back) in ((double, double)[])[(0.0297, 0.62), (0.0371, 0.59), (0.0411, 0.56), (0.0437, 0.53)])
        {
            var (line, at, dark) = (new double[(int)(delay * Rate)], 0, 0.0);
            for (var i = 0; i < samples.Length; i++)
            {
                dark += (line[at] - dark) * 0.45;
                line[at] = dry[i] + dark * back;
                samples[i] += (float)(room * dark);
                at = (at + 1) % line.Length;
            }
        }
        var factor = Math.Pow(10, decibels / 20) / Loudest();
        var end = Math.Min(samples.Length / 3, Rate / 8);
        for (var i = 0; i < samples.Length; i++)
        {
            var last = Math.Min(1, (samples.Length - 1 - i) / (double)end);
            // Whatever stands out above the rest is bent, not cut.
            samples[i] = (float)Math.Tanh(samples[i] * factor * last * last * (3 - 2 * last));
        }
        return samples;
    }

    double Loudest()
    {
        var (window, sum, most) = (Rate / 20, 0.0, 0.0);
        for (var i = 0; i < samples.Length; i++)
        {
            sum += samples[i] * samples[i];
            if (i >= window) sum -= samples[i - window] * samples[i - window];
            most = Math.Max(most, sum);
        }
        return Math.Sqrt(most / window);
    }

    void Add(double at, Func<double, double> wave)
    {
        var first = (int)(at * Rate);
        for (var i = first; i < samples.Length; i++) samples[i] += (float)wave((double)(i - first) / Rate);
    }

    static double Pitch(int note) => 440 * Math.Pow(2, note / 12.0);
}
