namespace Pelmora.Forge.Village;

/// The carved and stitched parts of the HUD, at the sizes that the screens expect.
static class Fittings
{
    static readonly Art items = new("items.txt"), beasts = new("beasts.txt");

    public static Cel Item(string name) => items.Cel(name).Wider(1).Outlined();
    public static Cel Chest(string name) => items.Cel(name);

    /// A leather band between two brass ends; letters, ticks and markers are written on it.
    public static Cel Compass()
    {
        var cel = Plate(177, 29, 3, Ink.Night, Ink.Plum);
        cel.Fill(9, 4, 159, 1, Ink.Bark).Fill(9, 24, 159, 1, Ink.Night);
        foreach (var x in (int[])[2, 167])
        {
            cel.Fill(x, 2, 8, 25, Ink.Honey).Fill(x, 2, 8, 1, Ink.Straw).Fill(x, 2, 1, 25, Ink.Straw).Fill(x + 7, 3, 1, 24, Ink.Timber).Fill(x, 26, 8, 1, Ink.Timber);
            foreach (var y in (int[])[6, 20]) cel.Fill(x + 3, y, 2, 2, Ink.Timber).Fill(x + 3, y, 1, 1, Ink.Paper);
            cel.Fill(x + 2, 12, 4, 4, Ink.Log).Fill(x + 3, 11, 2, 6, Ink.Log).Fill(x + 3, 13, 2, 2, Ink.Straw);
        }
        for (var i = 0; i < 4; i++) cel.Fill(85 + i, i, 7 - 2 * i, 1, Ink.Straw);
        return cel;
    }

    /// Day above, night below; the sun or the moon goes round the little hill in the middle.
    public static Cel Dial()
    {
        var cel = new Cel(36, 39, 0, 0);
        for (var y = 0; y < 39; y++)
            for (var x = 0; x < 36; x++)
            {
                var (dx, dy) = (x + 0.5 - 18, y + 0.5 - 20);
                var far = Math.Sqrt(dx * dx + dy * dy);
                if (far > 17.5) continue;
                cel[x, y] = far > 16.5 ? Ink.Night
                    : far > 13.5 ? dx + dy < -9 ? Ink.Straw : dx + dy > 9 ? Ink.Log : Ink.Honey
                    : far > 12.5 ? Ink.Timber
                    : dy < -4 ? Ink.Flax : dy < 0 ? Ink.Tan : dy < 4 ? Ink.Wine : Ink.Indigo;
            }
        foreach (var (x, y) in ((int, int)[])[(11, 26), (15, 30), (23, 28), (26, 24)]) cel[x, y] = Ink.Paper;
        return cel.Fill(14, 20, 9, 2, Ink.Night).Fill(16, 17, 5, 3, Ink.Night).Fill(17, 16, 3, 1, Ink.Night).Fill(18, 18, 1, 1, Ink.Flame);
    }

    /// The strap behind the pockets.
    public static Cel Belt()
    {
        var cel = Plate(222, 30, 2, Ink.Night, Ink.Bark);
        cel.Fill(2, 2, 218, 1, Ink.Timber).Fill(2, 27, 218, 1, Ink.Plum);
        for (var x = 4; x < 218; x += 5) cel.Fill(x, 5, 3, 1, Ink.Honey).Fill(x, 24, 3, 1, Ink.Log);
        return cel;
    }

    /// An open pouch with a stitched rim.
    public static Cel Pocket()
    {
        var cel = Plate(38, 38, 3, Ink.Night, Ink.Timber);
        cel.Fill(3, 1, 32, 1, Ink.Honey).Fill(1, 3, 1, 30, Ink.Log).Fill(3, 35, 32, 2, Ink.Bark).Fill(36, 3, 1, 32, Ink.Bark);
        cel.Fill(4, 4, 30, 30, Ink.Night).Fill(5, 5, 28, 28, Ink.Plum).Fill(5, 5, 28, 2, Ink.Night);
        for (var i = 6; i < 33; i += 4) cel.Fill(i, 2, 2, 1, Ink.Straw).Fill(i, 35, 2, 1, Ink.Log);
        return cel;
    }

    /// A carved window with the face of a trade, and its badge at (27, 16).
    public static Cel Face(Costume costume)
    {
        var cel = new Cel(49, 42, 0, 0).Stamp(Plate(36, 42, 3, Ink.Night, Ink.Honey), 0, 0);
        cel.Fill(3, 1, 30, 1, Ink.Straw).Fill(1, 3, 1, 36, Ink.Straw).Fill(34, 3, 1, 36, Ink.Timber).Fill(3, 40, 30, 1, Ink.Timber);
        var (near, far) = costume == People.Vampire ? (Ink.Wine, Ink.Rowan) : (Ink.River, Ink.Shoal);
        cel.Fill(4, 4, 28, 34, Ink.Night).Fill(5, 5, 26, 32, near).Fill(5, 5, 26, 12, far);
        var bust = People.Bust(costume).Doubled();
        for (var y = 0; y < bust.Height; y++)
            for (var x = 0; x < bust.Width; x++)
                if (bust[x, y] != Ink.None && x - bust.PivotX + 17 is >= 5 and < 31 && y + 7 < 37) cel[x - bust.PivotX + 17, y + 7] = bust[x, y];
        return cel.Stamp(Badge(costume.Name), 27, 16);
    }

    /// The seventh face belongs to the beast, the eighth to the vampire.
    public static Cel BeastFace()
    {
        var cel = new Cel(49, 42, 0, 0).Stamp(Plate(36, 42, 3, Ink.Night, Ink.Honey), 0, 0);
        cel.Fill(3, 1, 30, 1, Ink.Straw).Fill(1, 3, 1, 36, Ink.Straw).Fill(34, 3, 1, 36, Ink.Timber).Fill(3, 40, 30, 1, Ink.Timber);
        cel.Fill(4, 4, 28, 34, Ink.Night).Fill(5, 5, 26, 32, Ink.Wine).Fill(5, 5, 26, 12, Ink.Plum);
        var head = beasts.Cel("WolfSouth").Doubled();
        for (var y = 0; y < head.Height; y++)
            for (var x = 0; x < head.Width; x++)
                if (head[x, y] != Ink.None && x + 1 is >= 5 and < 31 && y + 7 < 37) cel[x + 1, y + 7] = head[x, y];
        return cel.Stamp(Badge("Beast"), 27, 16);
    }

    /// Three sockets in dark stone, in which the runes of the beast begin to glow.
    public static Cel Seal()
    {
        var cel = Plate(58, 31, 3, Ink.Night, Ink.Slate);
        cel.Fill(3, 1, 52, 1, Ink.Ash).Fill(1, 3, 1, 25, Ink.Stone).Fill(3, 29, 52, 1, Ink.Plum).Fill(56, 3, 1, 25, Ink.Plum);
        for (var socket = 0; socket < 3; socket++)
        {
            var x = 5 + 16 * socket;
            cel.Fill(x + 1, 4, 11, 23, Ink.Night).Fill(x, 5, 13, 21, Ink.Night).Fill(x + 1, 6, 11, 20, Ink.Plum).Fill(x, 26, 13, 1, Ink.Stone);
        }
        foreach (var (x, y) in ((int, int)[])[(2, 3), (54, 3), (2, 27), (54, 27)]) cel.Fill(x, y, 2, 1, Ink.Honey);
        return cel;
    }

    /// An eye between four corners: whoever or whatever is looked at. As large as an item.
    public static Cel Focus()
    {
        var cel = new Cel(20, 20, 0, 0);
        foreach (var (x, y, right, down) in ((int, int, int, int)[])[(0, 1, 1, 1), (19, 1, -1, 1), (0, 18, 1, -1), (19, 18, -1, -1)])
            for (var i = 0; i < 5; i++)
            {
                cel[x + right * i, y] = cel[x, y + down * i] = Ink.Straw;
                if (i is > 0 and < 4) cel[x + right * i, y + down] = cel[x + right, y + down * i] = Ink.Timber;
            }
        return cel.Stamp(items.Cel("Eye").Outlined(), 10, 10);
    }

    static Cel Badge(string item)
    {
        var cel = new Cel(21, 21, 0, 0);
        for (var y = 0; y < 21; y++)
            for (var x = 0; x < 21; x++)
            {
                var far = Math.Sqrt(Math.Pow(x - 10, 2) + Math.Pow(y - 10, 2));
                if (far < 10.6) cel[x, y] = far > 9.5 ? Ink.Night : far > 8 ? x + y < 20 ? Ink.Straw : Ink.Log : Ink.Bark;
            }
        return cel.Stamp(items.Cel(item).Outlined(), 10, 10);
    }

    /// A filled board with clipped corners and a dark edge.
    static Cel Plate(int width, int height, int clip, Ink edge, Ink fill)
    {
        var cel = new Cel(width, height, 0, 0);
        for (var i = 0; i <= clip; i++)
        {
            cel.Fill(clip - i, i, width - 2 * (clip - i), height - 2 * i, edge);
            if (i > 0) cel.Fill(clip - i + 1, i, width - 2 * (clip - i + 1), height - 2 * i, fill);
        }
        cel.Fill(0, clip, 1, height - 2 * clip, edge).Fill(width - 1, clip, 1, height - 2 * clip, edge);
        return cel.Fill(clip, height - 1, width - 2 * clip, 1, edge);
    }
}
