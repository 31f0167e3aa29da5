/*
 * Pins down the number helpers: damping towards a target, seeded random numbers and noise. Where
 * exact results matter they are compared with fixed values; elsewhere many samples are held
 * against a range.
 */
using System.Numerics;

namespace Pelmora.Engine;

public class NumberTests
{
    [Fact]
    public void DampingArrivesAndNeverSwingsBack()
    {
        var (value, velocity) = (0f, 0f);
        value = Smooth.Damp(value, 1, ref velocity, 0.28f, 0);
        // A frame without time must change neither value nor velocity.
        Assert.Equal((0f, 0f), (value, velocity));
        value = Smooth.Damp(value, 1, ref velocity, 0.28f, 0.02);
        Assert.Equal(0.00909f, value, 0.0001f);
        var last = value;
        // The value is assigned before last is read, and last still holds the previous one. Each
        // step must therefore lie between its predecessor and the target, without a swing back or
        // past it.
        for (var i = 0; i < 200; i++, last = value) Assert.InRange(value = Smooth.Damp(value, 1, ref velocity, 0.28f, 0.02), last, 1);
        Assert.Equal(1, value, 0.0001f);

        // At -500 a step of 0.02 would cover 10, far past the target 2 away. It must stop there
        // and lose its speed.
        var (place, speed) = (new Vector2(0, 2), new Vector2(0, -500));
        Assert.Equal(Vector2.Zero, Smooth.Damp(place, Vector2.Zero, ref speed, 0.2f, 0.02));
        Assert.Equal(Vector2.Zero, speed);
    }

    [Fact]
    public void SeedsKeepTheirNumbersForEver()
    {
        var random = new SeededRandom(0);
        // Whatever is made from a seed depends on these numbers, so a change of the generator has
        // to fail here.
        Assert.Equal([0xE220A8397B1DCDAF, 0x6E789E6AA1B965F4, 0x06C45D188009454F], new[] { random.NextBits(), random.NextBits(), random.NextBits() });
        var counts = new int[7];
        // The upper bound is exclusive: -3 to 3 are seven values, moved to the indices 0 to 6,
        // with about 1000 hits each.
        for (var i = 0; i < 7000; i++) counts[random.Next(-3, 4) + 3]++;
        Assert.All(counts, count => Assert.InRange(count, 850, 1150));
        // The upper limit is the largest double below 1.
        for (var i = 0; i < 1000; i++) Assert.InRange(random.NextDouble(), 0, 0.9999999999999999);
    }

    [Fact]
    public void NoiseIsSmoothAndFillsItsRange()
    {
        float low = 1, high = 0, steepest = 0;
        for (var y = -20f; y < 20; y += 0.31f)
            for (var x = -20f; x < 20; x += 0.05f)
            {
                var here = Noise.At(x, y);
                (low, high) = (Math.Min(low, here), Math.Max(high, here));
                steepest = Math.Max(steepest, Math.Abs(Noise.At(x + 0.001f, y) - here));
            }
        Assert.InRange(low, 0, 0.2f);
        Assert.InRange(high, 0.8f, 1);
        // Over a distance of 0.001 this allows a slope of at most 3; the lower limit rules out
        // noise that is flat.
        Assert.InRange(steepest, 0.0005f, 0.003f);
        Assert.Equal(0.5f, Noise.At(-3, 7));
    }
}
