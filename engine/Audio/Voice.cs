namespace Pelmora.Engine.Audio;

/// One sound on its way to the ear. The game's thread sets what it should sound like, the mixer's thread moves it on.
sealed class Voice(Clip clip, SoundSource source, double delay, float factor)
{
    /// The share of the way to a new volume that each sample goes: a jump would click, and so would the corners of a slope.
    const float Glide = 1 / 256f;

    /// What is softer than this is silence.
    const float Silence = 1 / 10_000f;

    float[] samples = [];
    double at;
    double wait = delay;
    float left, right;
    bool heard;

    public SoundSource Source => source;
    public float Factor => factor;

    public volatile bool Over;

    /// Fades out at once and is no more of its source's concern.
    public volatile bool Stopped;
    public volatile float Left, Right, Speed = 1;

    /// Reads the clip, which can fail, before the mixer's thread needs it.
    public void Load() => samples = clip.Samples;

    /// Adds the next pairs of samples for left and right.
    public void Mix(Span<float> into, int rate)
    {
        var first = 0;
        if (Stopped && !heard) { Over = true; return; }
        if (wait > 0)
        {
            first = (int)Math.Min(into.Length / 2, Math.Ceiling(wait * rate));
            wait -= (double)first / rate;
            if (first == into.Length / 2) return;
        }
        if (!heard) (heard, left, right) = (true, Left, Right);
        var channels = clip.Channels;
        var count = samples.Length / channels;
        var step = (double)clip.Rate / rate * Speed;
        for (var i = first * 2; i < into.Length; i += 2)
        {
            var whole = (int)at;
            if (whole >= count) { Over = true; return; }
            var share = (float)(at - whole);
            var next = Math.Min(whole + 1, count - 1);
            var one = samples[whole * channels];
            one += (samples[next * channels] - one) * share;
            var other = one;
            if (channels == 2)
            {
                other = samples[whole * 2 + 1];
                other += (samples[next * 2 + 1] - other) * share;
            }
            left += ((Stopped ? 0 : Left) - left) * Glide;
            right += ((Stopped ? 0 : Right) - right) * Glide;
            if (Stopped && left < Silence && right < Silence) { Over = true; return; }
            into[i] += one * left;
            into[i + 1] += other * right;
            at += step;
        }
    }

    /// Moves on in silence.
    public void Pass(double seconds)
    {
        var rest = seconds - Math.Max(wait, 0);
        wait -= seconds;
        if (rest <= 0) return;
        at += rest * clip.Rate * Speed;
        if (at >= clip.Count || Stopped) Over = true;
    }
}
