namespace Pelmora.Forge;

/// Repeatable chance: the same seed or place always gives the same picture.
sealed class Dice(uint seed)
{
    uint state = seed * 2654435761u + 1013904223u;

    public double Next()
    {
        state ^= state << 13;
        state ^= state >> 17;
        state ^= state << 5;
        return state / 4294967296.0;
    }

    public double Between(double low, double high) => low + (high - low) * Next();

    public int Below(int limit) => (int)(Next() * limit);

    /// 0 to 1 for a whole point.
    public static double At(int x, int y, int salt = 0)
    {
        var h = (uint)x * 374761393u + (uint)y * 668265263u + (uint)salt * 2246822519u;
        h = (h ^ h >> 13) * 1274126177u;
        h = (h ^ h >> 15) * 2246822519u;
        return (h ^ h >> 16) / 4294967296.0;
    }

    /// Soft hills of 0 to 1, <paramref name="size"/> pixels from one to the next.
    public static double Hills(double x, double y, double size, int salt = 0)
    {
        var (u, v) = (x / size, y / size);
        var (i, j) = ((int)Math.Floor(u), (int)Math.Floor(v));
        var (a, b) = (Ease(u - i), Ease(v - j));
        var top = At(i, j, salt) * (1 - a) + At(i + 1, j, salt) * a;
        var low = At(i, j + 1, salt) * (1 - a) + At(i + 1, j + 1, salt) * a;
        return top * (1 - b) + low * b;
    }

    static double Ease(double t) => t * t * (3 - 2 * t);
}
