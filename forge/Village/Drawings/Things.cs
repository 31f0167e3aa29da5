using Pelmora.Village;
using static Pelmora.Forge.Village.Boards;

namespace Pelmora.Forge.Village;

/// Small scenery that is made of boards, so that it can be seen from eight sides.
static class Things
{
    static readonly Art art = new("scenery.txt");

    public static readonly Scenery[] All =
    [
        new("Well", Well, [-8, -9, 8, 0]),
        new("Fence", Fence, [-16, -4, 16, 0]),
        new("Woodpile", Woodpile, [-13, -7, 13, 0]),
        new("Cart", Cart, [-13, -8, 13, 0]),
        new("FallenTrunk", FallenTrunk, [-17, -6, 17, 0]),
        new("Supplies", Supplies, [-9, -8, 9, 0]),
        new("Sawhorse", Sawhorse, [-10, -5, 10, 0]),
        new("Rowboat", Rowboat) { Covers = true },
        new("Landing", Landing) { Surface = Surface.Walked },
        new("QuarnStones", SteppingStones) { Surface = Surface.Walked },
    ];

    static Solid Well()
    {
        var well = new Solid().Stands(-8, -9, 8, 0);
        Crate(well, -8, -9, 8, 0, 9, w => Surfaces.Logs(w, 9));
        well.Add(new Cel(16, 9, 0, 0).Fill(0, 0, 16, 9, Ink.Timber).Fill(3, 2, 10, 5, Ink.Deep), new(-8, 0, 9), East, North);
        foreach (var x in (int[])[-7, 7]) well.Add(Post(14), new(x, -4, 9));
        well.Add(new Cel(12, 2, 0, 0).Fill(0, 0, 12, 1, Ink.Honey).Fill(0, 1, 12, 1, Ink.Timber), new(-6, -4, 16), East, Up);
        well.Add(new Cel(4, 5, 2, 4).Fill(0, 0, 4, 1, Ink.Stone).Fill(0, 1, 3, 4, Ink.Log).Fill(3, 1, 1, 4, Ink.Timber), new(0, -4, 11));
        var roof = Surfaces.Shingles(24, 10, Ink.Honey, 5);
        well.Add(roof, new(-12, 3, 20), East, new(0, -0.7, 0.6)).Add(roof, new(12, -11, 20), West, new(0, 0.7, 0.6));
        var gable = Surfaces.Barge(14, 6);
        return well.Add(gable, new(12, 3, 20), North, Up).Add(gable, new(-12, -11, 20), South, Up);
    }

    /// Wattle: willow rods woven round stakes.
    static Solid Fence()
    {
        var wattle = new Cel(32, 14, 0, 0);
        for (var x = 0; x < 32; x++)
            for (var y = 3; y < 14; y++)
            {
                var over = ((x + 4) / 8 + y / 2) % 2 == 0;
                wattle[x, y] = y % 2 == 0 ? over ? Ink.Honey : Ink.Log : over ? Ink.Log : Ink.Timber;
            }
        var fence = new Solid().Stands(-16, -2, 16, 0).Add(wattle, new(-16, -1, 0), East, Up).Add(wattle, new(16, -1, 0), West, Up);
        for (var x = -13; x < 16; x += 8) fence.Add(Post(15), new(x, 0, 0));
        return fence;
    }

    /// Four furrows of a kitchen garden.
    public static Cel Soil()
    {
        var soil = new Cel(48, 32, 28, 31);
        for (var y = 0; y < 32; y++)
            for (var x = 0; x < 48; x++)
                if (Math.Min(Math.Min(x, 47 - x), Math.Min(y, 31 - y)) + 3 * Dice.Hills(x, y, 4, 33) > 2.2)
                    soil[x, y] = ((y + (int)(2 * Dice.Hills(x, y, 12, 34))) % 6) switch { 0 => Ink.Bark, 1 or 5 => Ink.Timber, 3 => Dice.At(x / 2, y, 35) < 0.5 ? Ink.Honey : Ink.Log, _ => Ink.Log };
        return soil;
    }

    static Solid Woodpile()
    {
        var ends = new Cel(26, 14, 0, 0);
        string[] log = [".yy.", "yhhy", "yhly", ".ll."];
        for (var row = 0; row < 4; row++)
            for (var n = 0; n < 7; n++)
                for (var i = 0; i < 16; i++)
                    if (log[i / 4][i % 4] != '.')
                        ends[n * 4 + row % 2 * 2 - 2 + i % 4, 10 - row * 3 + i / 4] = Inks.Of(log[i / 4][i % 4]).Toned(Dice.At(n, row, 31) < 0.3 ? -1 : 0);
        var pile = new Solid().Stands(-13, -7, 13, 0);
        pile.Add(ends, new(-13, 0, 0), East, Up).Add(ends, new(13, -7, 0), West, Up);
        Cel Bark(int w, int h) => Surfaces.Shingles(w, h, Ink.Log);
        return pile.Add(Bark(7, 13), new(13, 0, 0), North, Up).Add(Bark(7, 13), new(-13, -7, 0), South, Up).Add(Bark(28, 9), new(-14, 1, 13), East, North);
    }

    /// A deck from 41 to 9 pixels behind the foot point, 60 long; the rails are drawn on their own, people walk between.
    public static (Solid Deck, Solid NorthRail, Solid SouthRail) Footbridge()
    {
        var beam = new Cel(60, 6, 0, 0).Fill(0, 0, 60, 1, Ink.Honey).Fill(0, 1, 60, 2, Ink.Timber).Fill(0, 3, 60, 3, Ink.Shade);
        foreach (var x in (int[])[16, 42]) beam.Fill(x, 3, 3, 3, Ink.Bark);
        var deck = new Solid().Add(Planks(60), new(-30, -9, 0), East, North).Add(beam, new(-30, -9, -6), East, Up);
        return (deck, Rail(-42), Rail(-8));
    }

    /// The bars are thin, but posts and handrail can also be seen along the bridge.
    static Solid Rail(int y)
    {
        var bars = new Cel(60, 14, 0, 0).Fill(0, 2, 60, 1, Ink.Straw).Fill(0, 3, 60, 1, Ink.Log).Fill(0, 8, 60, 1, Ink.Log);
        var rail = new Solid().Add(bars, new(-30, y, 0), East, Up).Add(bars, new(30, y, 0), West, Up);
        rail.Add(new Cel(60, 2, 0, 0).Fill(0, 0, 60, 1, Ink.Straw).Fill(0, 1, 60, 1, Ink.Log), new(-30, y + 1, 12), East, North);
        for (var x = -28; x < 30; x += 14) rail.Add(Post(14), new(x, y, 0));
        return rail;
    }

    /// The bridge that the village's carpenters mend: broken, its middle 40 pixels are missing.
    public static (Solid Deck, Solid NorthRail, Solid SouthRail) RepairBridge(bool broken)
    {
        if (!broken) return Footbridge();
        var (left, right) = (Planks(10), Planks(10));
        foreach (var (cel, inner) in ((Cel, int)[])[(left, 9), (right, 0)])
            for (var y = 0; y < 32; y++)
                for (var gone = 0; gone < 4 * Dice.At(inner, y / 5, 36); gone++) cel[Math.Abs(inner - gone), y] = Ink.None;
        var deck = new Solid().Add(left, new(-30, -9, 0), East, North).Add(right, new(20, -9, 0), East, North);
        foreach (var x in (int[])[-30, 20]) deck.Add(new Cel(10, 6, 0, 0).Fill(0, 0, 10, 1, Ink.Honey).Fill(0, 1, 10, 2, Ink.Timber).Fill(0, 3, 10, 3, Ink.Shade), new(x, -9, -6), East, Up);
        Solid Stumps(int y) => new Solid().Add(Post(13), new(-28, y, 0)).Add(Post(9), new(-22, y, 0)).Add(Post(10), new(23, y, 0)).Add(Post(14), new(29, y, 0));
        return (deck, Stumps(-42), Stumps(-8));
    }

    /// Where the ferry lands, 38 x 12.
    static Solid Landing()
    {
        var planks = new Cel(38, 12, 0, 0);
        for (var x = 0; x < 38; x++)
            for (var y = 0; y < 12; y++) planks[x, y] = y % 4 == 3 ? Ink.Timber : Dice.At(x / 9, y / 4, 37) < 0.3 ? Ink.Log : Ink.Honey;
        return new Solid().Add(planks, new(-19, 0, 1), East, North);
    }

    /// Flat stones to step on, across the whole river.
    static Solid SteppingStones()
    {
        var solid = new Solid();
        for (var i = 0; i < 6; i++)
        {
            var (x, y, wide) = (-25 + 10 * i, -8 + (int)(5 * Dice.At(i, 0, 38)) - 2, 4 + (int)(2 * Dice.At(i, 1, 38)));
            for (var slice = 0; slice < 3; slice++)
                solid.Add(Disc(wide + 1 - slice / 2, 4, slice == 0 ? Ink.Deep : slice == 1 ? Ink.Slate : Dice.At(i, 2, 38) < 0.5 ? Ink.Stone : Ink.Ash), new(x - wide, y + 4, slice), East, North);
        }
        return solid;
    }

    /// A hand cart with hay.
    static Solid Cart()
    {
        var cart = new Solid().Stands(-13, -8, 13, 0);
        var board = new Cel(20, 6, 0, 0).Fill(0, 0, 20, 6, Ink.Log).Fill(0, 0, 20, 1, Ink.Straw).Fill(0, 3, 20, 1, Ink.Timber);
        var end = new Cel(8, 6, 0, 0).Fill(0, 0, 8, 6, Ink.Log).Fill(0, 0, 8, 1, Ink.Straw).Fill(0, 3, 8, 1, Ink.Timber);
        cart.Add(board, new(-10, 0, 6), East, Up).Add(board, new(10, -8, 6), West, Up).Add(end, new(10, 0, 6), North, Up).Add(end, new(-10, -8, 6), South, Up);
        for (var slice = 0; slice < 5; slice++) cart.Add(Surfaces.Thatch(18 - 2 * slice, 8 - slice, slice < 4 ? Ink.Straw : Ink.Wheat), new(-9 + slice, -slice / 2, 11 + slice), East, North);
        var wheel = Disc(4, 4, Ink.Timber);
        for (var x = 0; x < 9; x++) (wheel[x, 4], wheel[4, x]) = (Ink.Log, Ink.Log);
        wheel[4, 4] = Ink.Straw;
        foreach (var y in (int[])[1, -9]) cart.Add(wheel, new(-6, y, 0), East, Up).Add(wheel, new(3, y, 0), West, Up);
        var shaft = new Cel(8, 1, 0, 0).Fill(0, 0, 8, 1, Ink.Honey);
        return cart.Add(shaft, new(10, -1, 7), East, Up).Add(shaft, new(18, -7, 7), West, Up).Add(shaft, new(10, -7, 7), East, Up);
    }

    static Solid Rowboat()
    {
        var boat = new Solid().Stands(-14, -7, 14, -1);
        for (var slice = 0; slice < 6; slice++)
        {
            var hull = new Cel(34, 13, 0, 0);
            for (var x = 0; x < 34; x++)
                for (var y = 0; y < 13; y++)
                {
                    var reach = (5.6 + 0.16 * slice) * Math.Sqrt(Math.Max(0, 1 - Math.Pow((x - 16.5) / (14.5 + 0.4 * slice), 4)));
                    var edge = reach - Math.Abs(y - 6);
                    if (edge < 0 || slice > 1 && edge > 1.4) continue;
                    hull[x, y] = slice == 5 ? Ink.Straw : slice > 1 ? Ink.Log.Toned(slice == 2 ? -1 : 0) : x % 6 == 0 ? Ink.Timber : Ink.Log;
                }
            boat.Add(hull, new(-17, 2, slice), East, North);
        }
        foreach (var x in (int[])[-7, 4]) boat.Add(new Cel(3, 11, 0, 0).Fill(0, 0, 3, 11, Ink.Honey).Fill(2, 0, 1, 11, Ink.Timber), new(x, 1, 4), East, North);
        return boat;
    }

    /// A trunk that fell long ago: moss on top, rings at both ends.
    static Solid FallenTrunk()
    {
        var trunk = new Solid().Stands(-17, -6, 17, 0);
        for (var slice = 0; slice < 8; slice++)
        {
            var half = Math.Sqrt(Math.Max(0, 16 - Math.Pow(slice - 3.5, 2)));
            var (wide, from) = ((int)Math.Round(2 * half), 3 - half);
            if (wide < 1) continue;
            var cel = new Cel(34, wide, 0, 0);
            for (var x = 0; x < 34; x++)
                for (var y = 0; y < wide; y++)
                    cel[x, y] = x is 0 or 33 ? slice is 3 or 4 && Math.Abs(y - half) < 2 ? Ink.Log : Ink.Straw
                        : slice > 5 && Dice.Hills(x, y, 7, 39) > 0.5 ? Dice.At(x, y, 40) < 0.4 ? Ink.Meadow : Ink.Moss
                        : Dice.At(x / 5, y / 2 + slice, 41) < 0.35 ? Ink.Timber : slice > 5 ? Ink.Honey : slice > 3 ? Ink.Log : slice > 1 ? Ink.Timber : Ink.Bark;
            trunk.Add(cel, new(-17, -from, slice), East, North);
        }
        return trunk;
    }

    static Solid Sawhorse()
    {
        var horse = new Solid().Stands(-10, -5, 10, 0);
        foreach (var (x, y) in ((int, int)[])[(-8, 0), (-6, -5), (6, 0), (8, -5)]) horse.Add(Post(10), new(x, y, 0));
        var (side, top) = (new Cel(24, 3, 0, 0).Fill(0, 0, 24, 1, Ink.Wheat).Fill(0, 1, 24, 2, Ink.Honey), new Cel(24, 4, 0, 0).Fill(0, 0, 24, 4, Ink.Wheat).Fill(0, 2, 24, 1, Ink.Straw));
        return horse.Add(side, new(-12, -1, 9), East, Up).Add(side, new(12, -5, 9), West, Up).Add(top, new(-12, -1, 12), East, North);
    }

    /// Two crates, a barrel and a sack before the bakery.
    static Solid Supplies()
    {
        var solid = new Solid().Stands(-9, -8, 9, 0);
        Cel Side(int wide) => new Cel(wide, 8, 0, 0).Fill(0, 0, wide, 8, Ink.Honey).Fill(0, 3, wide, 1, Ink.Log).Fill(0, 6, wide, 1, Ink.Log).Fill(0, 0, 1, 8, Ink.Straw).Fill(wide - 1, 0, 1, 8, Ink.Timber);
        Crate(solid, -9, -7, 1, 0, 8, Side);
        solid.Add(new Cel(10, 7, 0, 0).Fill(0, 0, 10, 7, Ink.Straw).Fill(0, 3, 10, 1, Ink.Honey), new(-9, 0, 8), East, North);
        return solid.Add(art.Cel("Barrel"), new(5, -5, 0)).Add(art.Cel("Sackful"), new(4, 1, 0)).Add(art.Cel("Sackful"), new(-4, -3, 8));
    }

    /// The witch's counter beneath a patched awning, 74 wide.
    public static Solid Stall()
    {
        var stall = new Solid().Stands(-34, -24, 34, 0);
        Crate(stall, -32, -8, 32, 0, 12, wide => Surfaces.Logs(wide, 12, Ink.Log));
        stall.Add(new Cel(66, 10, 0, 0).Fill(0, 0, 66, 10, Ink.Honey).Fill(0, 8, 66, 2, Ink.Straw), new(-33, 1, 12), East, North);
        foreach (var x in (int[])[-20, 8]) stall.Add(art.Cel("Wares"), new(x + 6, -3, 12));
        foreach (var (x, y) in ((int, int)[])[(-33, 0), (33, 0), (-33, -22), (33, -22)]) stall.Add(Post(34), new(x, y, 0));
        var awning = new Cel(74, 24, 0, 0);
        for (var x = 0; x < 74; x++)
            for (var y = 0; y < 24; y++)
                awning[x, y] = y > 21 && x / 4 % 2 == 0 ? Ink.None : x / 9 % 2 == 0 ? Ink.Ash.Toned(y > 17 ? -1 : 0) : Dice.At(x / 9, y / 8, 43) < 0.2 ? Ink.Plum : Ink.Wine.Toned(y < 4 ? 1 : 0);
        stall.Add(awning, new(-37, 4, 31), East, new(0, -0.92, 0.3));
        return stall.Add(awning, new(37, -24, 39), West, new(0, 0.92, -0.3));
    }

    static Cel Planks(int width)
    {
        var planks = new Cel(width, 32, 0, 0);
        for (var x = 0; x < width; x++)
            for (var y = 0; y < 32; y++)
                planks[x, y] = x % 5 == 4 ? Ink.Timber : Dice.At(x / 5, y / 11, 32) < 0.25 ? Ink.Log : x % 5 == 0 ? Ink.Straw : Ink.Honey;
        return planks.Fill(0, 0, width, 1, Ink.Log).Fill(0, 31, width, 1, Ink.Log);
    }

    static Cel Disc(int across, int along, Ink ink)
    {
        var cel = new Cel(2 * across + 1, 2 * along + 1, 0, 0);
        for (var x = 0; x < cel.Width; x++)
            for (var y = 0; y < cel.Height; y++)
                if (Math.Pow((x - across) / (across + 0.4), 2) + Math.Pow((y - along) / (along + 0.4), 2) <= 1) cel[x, y] = ink;
        return cel;
    }

    static Cel Post(int height) => new Cel(3, height, 1, height - 1).Fill(0, 0, 1, height, Ink.Straw).Fill(1, 0, 1, height, Ink.Log).Fill(2, 0, 1, height, Ink.Timber);

    static void Crate(Solid solid, int left, int back, int right, int front, int height, Func<int, Cel> side) => solid
        .Add(side(right - left), new(left, front, 0), East, Up).Add(side(right - left), new(right, back, 0), West, Up)
        .Add(side(front - back), new(right, front, 0), North, Up).Add(side(front - back), new(left, back, 0), South, Up);
}
