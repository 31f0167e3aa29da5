using Pelmora.Forge.Village;

namespace Pelmora.Forge.Sounds;

/// A short sound put together from strokes, breaths and knocks.
sealed class Sketch(double seconds)
{
    public const int Rate = 48_000;

    /// Walls that answer: after so many seconds, so loud.
    static readonly (double Late, double Loud)[] echoes = [(0.0231, 0.16), (0.0373, 0.13), (0.0547, 0.1), (0.0791, 0.075), (0.1087, 0.05), (0.1511, 0.035)];

    const double Attack = 0.002, End = 0.15, Window = 0.05;

    readonly double[] samples = new double[(int)(seconds * Rate)];

    /// Half tones above the D in the middle.
    public static double Pitch(double note) => 293.66 * Math.Pow(2, note / 12);

    public Sketch Strike(Partial[] instrument, double at, double note, double loud = 1, double length = 1)
    {
        foreach (var partial in instrument)
        {
            var turn = 2 * Math.PI * Pitch(note) * partial.Ratio;
            Add(at, time => loud * partial.Loud * Math.Min(1, time / Attack) * Math.Exp(-time / (partial.Fade * length)) * Math.Sin(turn * time));
        }
        return this;
    }

    /// A blown tone. `bright` says how many of its overtones are heard, `slide` how many half tones it moves on its way.
    public Sketch Blow(double at, double length, double note, double loud, double bright, double slide = 0)
    {
        var turn = 0.0;
        Add(at, time =>
        {
            if (time >= length) return 0;
            turn += 2 * Math.PI * Pitch(note + slide * Smooth(time / length)) / Rate;
            var (breath, sum) = (Math.Min(1, time / 0.03) * Math.Min(1, (length - time) / (0.35 * length)), 0.0);
            for (var over = 1; over <= 9; over++) sum += Math.Sin(over * turn) / over * Math.Exp(-(over - 1) / (bright * (0.4 + 0.6 * breath)));
            return loud * breath * sum;
        });
        return this;
    }

    /// A dull body that is hit: its tone falls from one pitch in Hz to another.
    public Sketch Thud(double at, double from, double to, double fade, double loud = 1)
    {
        var turn = 0.0;
        Add(at, time =>
        {
            turn += 2 * Math.PI * (to + (from - to) * Math.Exp(-time / 0.035)) / Rate;
            return loud * Math.Min(1, time / Attack) * Math.Exp(-time / fade) * Math.Sin(turn);
        });
        return this;
    }

    /// Cloth, paper or dust: noise without what lies above `top` Hz.
    public Sketch Rustle(double at, double top, double fade, double loud = 1)
    {
        var (dice, soft, softer, share) = (new Dice(7), 0.0, 0.0, 1 - Math.Exp(-2 * Math.PI * top / Rate));
        Add(at, time =>
        {
            soft += (dice.Between(-1, 1) - soft) * share;
            softer += (soft - softer) * share;
            return loud * Math.Min(1, time / Attack) * Math.Exp(-time / fade) * softer / Math.Sqrt(share);
        });
        return this;
    }

    /// As if it sounded under the observatory's dome.
    public Sketch UnderDome()
    {
        var dry = (double[])samples.Clone();
        foreach (var (late, loud) in echoes)
            for (int i = (int)(late * Rate), from = 0; i < samples.Length; i++, from++) samples[i] += loud * dry[from];
        return this;
    }

    /// Brings the loudest moment to `level`, as a mean over a twentieth of a second, and lets the last part fade.
    public float[] At(double level)
    {
        var (width, sum, most) = (Math.Min(samples.Length, (int)(Window * Rate)), 0.0, 0.0);
        for (var i = 0; i < samples.Length; i++)
        {
            sum += samples[i] * samples[i] - (i >= width ? samples[i - width] * samples[i - width] : 0);
            most = Math.Max(most, sum);
        }
        var factor = level / Math.Sqrt(most / (Window * Rate));
        return [.. samples.Select((sample, i) => (float)(sample * factor * Math.Min(1, (samples.Length - 1 - i) / (End * samples.Length))))];
    }

    void Add(double at, Func<double, double> wave)
    {
        var first = (int)(at * Rate);
        for (var i = first; i < samples.Length; i++) samples[i] += wave((double)(i - first) / Rate);
    }

    static double Smooth(double share) => share * share * (3 - 2 * share);
}
