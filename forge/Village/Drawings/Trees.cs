namespace Pelmora.Forge.Village;

/// Trees are a trunk and clouds of leaves. Leaves are small stamps, laid from the shade to the light.
static class Trees
{
    static readonly Ink[] Birchen = [Ink.Timber, Ink.Log, Ink.Honey, Ink.Straw, Ink.Straw, Ink.Wheat];
    static readonly Ink[] Oaken = [Ink.Pine, Ink.Fir, Ink.Leaf, Ink.Grass, Ink.Meadow];
    static readonly Ink[] Piny = [Ink.Night, Ink.Pine, Ink.Fir, Ink.Leaf, Ink.Grass];

    static readonly string[] Round = [".x.", "xxx", ".x."];
    static readonly string[] Small = ["xx", ".x"];

    public static readonly Scenery[] All =
    [
        new("Fir", () => Fir(0), [-5, -5, 5, 1]),
        new("BentFir", () => Fir(9), [-5, -5, 5, 1]),
        new("Birch", Birch, [-4, -4, 4, 1]),
        new("Oak", Oak, [-8, -7, 8, 1]),
        new("Willow", Willow, [-8, -7, 8, 1]),
    ];

    static Cel Birch()
    {
        var cel = new Cel(48, 72, 24, 68);
        Trunk(cel, 2, 44, 0.06, Ink.Snow);
        for (var y = 0; y < 44; y++)
            if (Dice.At(0, y, 7) < 0.3) cel.Fill(cel.PivotX - 1 + (int)(Dice.At(1, y, 7) * 3), cel.PivotY - y, 2, 1, Ink.Night);
        Brush.Clouds(cel, Birchen, Small, 900, 3, 1,
            new(0, 56, 9), new(-8, 47, 9), new(8, 46, 9), new(0, 42, 10), new(-11, 36, 8), new(11, 35, 8), new(-4, 31, 9), new(6, 29, 8));
        return cel.Shadow(15, 5);
    }

    static Cel Oak()
    {
        var cel = new Cel(64, 72, 32, 67);
        Trunk(cel, 5, 30, 0.02, Ink.Honey);
        Brush.Clouds(cel, Oaken, Round, 1100, 5, 1,
            new(0, 50, 12), new(-12, 44, 11), new(12, 43, 11), new(-18, 33, 9), new(18, 32, 9), new(0, 36, 14), new(-8, 27, 9), new(9, 26, 9));
        return cel.Shadow(21, 6);
    }

    static Cel Willow()
    {
        var cel = new Cel(76, 70, 38, 64);
        Trunk(cel, 4, 32, 0.03, Ink.Honey);
        Curtain(cel, 5, 34, -0.25);
        Brush.Clouds(cel, Oaken, Round, 800, 8, 1, new(-5, 51, 10), new(8, 50, 10), new(-16, 44, 9), new(18, 43, 9), new(2, 45, 11));
        Curtain(cel, 6, 47, 0.05);
        return cel.Closed().Shadow(24, 6);
    }

    /// Hanging boughs, each a tapering bundle of strands: light on its left, dark on its right.
    static void Curtain(Cel cel, uint seed, int top, double light)
    {
        var dice = new Dice(seed);
        foreach (var place in Enumerable.Range(-5, 11).OrderBy(_ => dice.Next()))
        {
            var (x, from, length, wide) = (place * 5.2 + dice.Between(-1, 1), top - 0.42 * place * place + dice.Between(-3, 3), dice.Between(17, 27) - Math.Abs(place) * 0.8, 3);
            for (var strand = -wide; strand <= wide; strand++)
                for (var i = 0; i < length - Math.Abs(strand) * 3.5 - dice.Next() * 4; i++)
                {
                    var shine = 0.52 + light - 0.035 * place - 0.11 * strand - 0.2 * i / length + 0.12 * Dice.At(place * 9 + strand, i / 3, 5);
                    cel[cel.PivotX + (int)Math.Round(x + strand), cel.PivotY - (int)from + i + Math.Abs(strand)] = Oaken[Math.Clamp((int)(shine * 5), 0, 4)];
                }
        }
    }

    /// <param name="lean">Pixels the top is bent to the right.</param>
    static Cel Fir(double lean)
    {
        var cel = new Cel(56, 84, 26, 79);
        Trunk(cel, 2, 14, 0, Ink.Log);
        var dice = new Dice(9);
        const int tiers = 7;
        for (var tier = 0; tier < tiers; tier++)
        {
            var rise = tier / (double)(tiers - 1);
            var (top, wide, deep) = (26 + 50 * rise, 17.5 - 14 * rise, 17 - 5 * rise);
            var needles = new List<(double Light, double X, double Y)>();
            for (var i = 0; i < 330 - 240 * rise; i++)
            {
                var (u, t) = (dice.Between(-1, 1), Math.Sqrt(dice.Next()));
                needles.Add((0.05 + 0.5 * t * t - 0.28 * u + dice.Between(-0.12, 0.12), u * t * wide, top - t * deep + 3 * Math.Abs(u) * t));
            }
            foreach (var (light, x, y) in needles.OrderBy(needle => needle.Light))
                Brush.Stamp(cel, x < 0 ? ["xx", "x."] : ["xx", ".x"], x + lean * rise * rise, y, Piny[Math.Clamp((int)(light * 5), 0, 4)]);
        }
        return cel.Closed().Shadow(15, 5);
    }

    /// A trunk with spreading roots, split bark and the shade of its crown.
    static void Trunk(Cel cel, int half, int height, double taper, Ink light)
    {
        for (var y = 0; y < height; y++)
        {
            var wide = Math.Max(1, half - y * taper + Math.Max(0, 3 - y) * (half > 3 ? 1.2 : 0.7));
            for (var x = -(int)wide; x <= (int)wide; x++)
            {
                var tone = x < -wide / 3 ? 0 : x < wide / 3 ? -1 : -2;
                if (half > 2 && Dice.At(x, y / 5, half) < 0.28) tone--;
                if (y > height * 0.55) tone--;
                cel[cel.PivotX + x, cel.PivotY - y] = light.Toned(tone);
            }
        }
    }
}
