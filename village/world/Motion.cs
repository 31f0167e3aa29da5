namespace Pelmora.Village;

/// A clip: frames with the times at which they begin. It loops.
public sealed class Motion(string name, double length, double[] times, Sprite[] frames)
{
    public readonly string name = name;
    public readonly double length = length;
    public readonly double[] times = times;
    public readonly Sprite[] frames = frames;

    public Sprite At(double time)
    {
        if (length <= 0) return frames[0];
        time = Math.Clamp(time - length * Math.Floor(time / length), 0, length);
        for (var i = frames.Length - 1; i > 0; i--)
            if (time >= times[i]) return frames[i];
        return frames[0];
    }
}
