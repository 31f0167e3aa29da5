/*
 * Computes gradient noise: At finds the unit cell around a place, has Hill weigh the slope at each
 * of its four corners, and blends the results with eased shares. The shuffled table from Order
 * picks the slopes, so the pattern repeats every 256 units.
 */
namespace Pelmora.Engine;

/// Smooth hills and hollows over the plane, one about every unit: the same on every machine.
public static class Noise
{
    const float Slant = 0.70710678f;

    static readonly (float X, float Y)[] slopes =
        [(1, 0), (Slant, Slant), (0, 1), (-Slant, Slant), (-1, 0), (-Slant, -Slant), (0, -1), (Slant, -Slant)];

    static readonly byte[] order = Order();

    /// From 0 to 1, and 0.5 at every whole place.
    public static float At(float x, float y)
    {
        var (left, low) = (MathF.Floor(x), MathF.Floor(y));
        // The mask wraps negatives too: -1 becomes 255, the neighbour of 0.
        var (column, row) = ((int)((long)left & 255), (int)((long)low & 255));
        x -= left;
        y -= low;
        var (across, up) = (Ease(x), Ease(y));
        var below = Mix(Hill(column, row, x, y), Hill(column + 1, row, x - 1, y), across);
        var above = Mix(Hill(column, row + 1, x, y - 1), Hill(column + 1, row + 1, x - 1, y - 1), across);
        // Slopes of length 1 keep the blend within about ±0.707; the factor makes that ±0.5.
        return Math.Clamp(0.5f + Mix(below, above, up) * Slant, 0, 1);
    }

    static float Hill(int column, int row, float x, float y)
    {
        var slope = slopes[order[order[column & 255] + row & 255] & 7];
        return slope.X * x + slope.Y * y;
    }

    static float Ease(float t) => t * t * t * (t * (t * 6 - 15) + 10);
    static float Mix(float one, float other, float share) => one + (other - one) * share;

    static byte[] Order()
    {
        var numbers = new byte[256];
        for (var i = 0; i < numbers.Length; i++) numbers[i] = (byte)i;
        new SeededRandom(1).Shuffle<byte>(numbers);
        return numbers;
    }
}
