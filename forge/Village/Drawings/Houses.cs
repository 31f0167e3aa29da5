using Pelmora.Village;
using static Pelmora.Forge.Village.Boards;

namespace Pelmora.Forge.Village;

/// The houses of the village, each on its ground box.
static class Houses
{
    static readonly Art art = new("things.txt");

    public static readonly Scenery[] All =
    [
        new("OilHouse", OilHouse, [-24, -26, 24, 0]) { Surface = Surface.Front },
        new("Bakehouse", Bakehouse, [-22, -28, 22, 0]) { Surface = Surface.Front },
        new("HerbCottage", HerbCottage, [-30, -24, 26, 0]) { Surface = Surface.Front },
        new("Watermill", Watermill, [-28, -28, 28, 0]) { Surface = Surface.Front },
        new("Belfry", () => Belfry(0), [-16, -22, 16, 0]),
        new("Carpentry", Carpentry, [-26, -26, 26, 0]),
        new("Granary", Granary, [-24, -27, 24, 0]),
        new("Shrine", Shrine, [-24, -23, 24, 0]) { Surface = Surface.Front },
        new("FerryHouse", FerryHouse, [-42, -28, 42, 0]) { Surface = Surface.Front },
    ];

    static Solid HerbCottage()
    {
        var box = new Box(-29, -23, 25, 0, 28);
        var front = box.Front().Stamp(art.Cel("Door"), 27, 27).Stamp(art.Cel("Shutters"), 13, 20).Stamp(art.Cel("Shutters"), 41, 20);
        foreach (var x in (int[])[20, 34, 48]) front.Stamp(art.Cel("Bunch"), x, 1);
        var house = Walls(box, front, box.Side().Stamp(art.Cel("Window"), 11, 20));
        GableRoof(house, box, 19, (w, h) => Surfaces.Thatch(w, h, Ink.Log, 3));
        return Chimney(house, 12, -14, 44);
    }

    static Solid Watermill()
    {
        var box = new Box(-27, -27, 27, 0, 30, Ink.Log);
        var front = box.Front().Stamp(Surfaces.Stones(54, 8), 0, 29).Stamp(art.Cel("Door"), 13, 29).Stamp(art.Cel("Window"), 28, 19);
        var house = Walls(box, front, box.Side().Stamp(art.Cel("Window"), 14, 20));
        EavesRoof(house, box, 17, (w, h) => Surfaces.Shingles(w, h, Ink.Stone, 6));
        house.Add(art.Cel("Wheel"), new(4, 1, -2), East, Up).Add(art.Cel("Wheel"), new(4, 5, -2), East, Up);
        var rim = new Cel(4, 8, 0, 0).Fill(0, 0, 4, 8, Ink.Timber).Fill(0, 0, 1, 8, Ink.Log).Fill(0, 0, 4, 1, Ink.Bark);
        for (var board = 0; board < 12; board++)
        {
            var (sin, cos) = Math.SinCos(board * Math.PI / 6);
            house.Add(rim, new(17.5 + 13 * cos, 5, 10.5 + 13 * sin), North, new(-sin, 0, cos));
        }
        return house;
    }

    static Solid Bakehouse()
    {
        var box = new Box(-21, -27, 21, 0, 28);
        var front = box.Front().Stamp(art.Cel("Door"), 14, 27).Stamp(art.Cel("Shutters"), 30, 20);
        var house = Walls(box, front, box.Side().Stamp(art.Cel("Window"), 13, 20));
        GableRoof(house, box, 16, (w, h) => Surfaces.Shingles(w, h, Ink.Clay, 7));
        house.Add(art.Cel("Loaf"), new(-13, 4, 23), East, Up);
        // Bricks would be lost on this roof.
        return Chimney(house, 11, -12, 43, Ink.Ash);
    }

    static Solid OilHouse()
    {
        var box = new Box(-23, -25, 23, 0, 26, Ink.Log);
        var front = box.Front().Stamp(art.Cel("Door"), 23, 25).Stamp(art.Cel("Window"), 10, 18);
        var house = Walls(box, front, box.Side());
        EavesRoof(house, box, 16, (w, h) => Surfaces.Shingles(w, h, Ink.Log, 4));
        return house.Add(art.Cel("LampSign"), new(13, 3, 10), East, Up);
    }

    static Solid Carpentry()
    {
        var box = new Box(-25, -25, 25, 0, 28);
        var house = Walls(box, box.Front().Stamp(art.Cel("Workshop"), 25, 29), box.Side().Stamp(art.Cel("Window"), 12, 20));
        EavesRoof(house, box, 15, (w, h) => Surfaces.Shingles(w, h, Ink.Honey));
        return house;
    }

    static Solid Granary()
    {
        var box = new Box(-23, -26, 23, 0, 28);
        var front = box.Front().Stamp(Surfaces.Stones(46, 5), 0, 27).Stamp(art.Cel("Door"), 23, 23);
        var house = Walls(box, front, box.Side().Stamp(Surfaces.Stones(26, 5), 0, 27));
        GableRoof(house, box, 17, (w, h) => Surfaces.Thatch(w, h, Ink.Honey));
        return house;
    }

    static Solid FerryHouse()
    {
        var box = new Box(-41, -27, 41, 0, 26);
        var front = box.Front().Stamp(art.Cel("Door"), 41, 25);
        foreach (var x in (int[])[13, 69]) front.Stamp(art.Cel("Shutters"), x, 18);
        foreach (var x in (int[])[28, 54]) front.Stamp(art.Cel("Window"), x, 18);
        var house = Walls(box, front, box.Side().Stamp(art.Cel("Window"), 13, 18));
        EavesRoof(house, box, 17, (w, h) => Surfaces.Shingles(w, h, Ink.Shoal, 5));
        return Chimney(house, 24, -16, 38);
    }

    static Solid Shrine()
    {
        var box = new Box(-23, -22, 23, 0, 28, Ink.Straw);
        var front = box.Front().Stamp(art.Cel("Door"), 23, 27).Stamp(art.Cel("Window"), 10, 20).Stamp(art.Cel("Window"), 37, 20);
        var house = Walls(box, front, box.Side());
        GableRoof(house, box, 17, (w, h) => Surfaces.Shingles(w, h, Ink.Stone));
        return house.Add(art.Cel("Onion"), new(0, -10, 42));
    }

    /// <param name="swing">The bell: −1 left, 0 still, 1 right.</param>
    public static Solid Belfry(int swing)
    {
        var box = new Box(-15, -21, 15, 0, 36);
        var front = box.Front().Stamp(art.Cel("Door"), 15, 35).Stamp(art.Cel("Attic"), 15, 12);
        var tower = Walls(box, front, box.Side().Stamp(art.Cel("Window"), 10, 26));
        tower.Add(new Cel(34, 25, 0, 0).Fill(0, 0, 34, 25, Ink.Timber).Fill(2, 2, 30, 21, Ink.Plum), new(-17, 2, 36), East, North);
        foreach (var (x, y) in ((int, int)[])[(-14, 0), (12, 0), (-14, -20), (12, -20)])
            tower.Add(new Cel(3, 24, 1, 23).Fill(0, 0, 1, 24, Ink.Straw).Fill(1, 0, 1, 24, Ink.Honey).Fill(2, 0, 1, 24, Ink.Timber), new(x + 1, y, 36));
        tower.Add(art.Cel(swing switch { < 0 => "BellLeft", 0 => "Bell", _ => "BellRight" }), new(0, -10, 45));
        TentRoof(tower, new(-18, -24, 18, 3, 58), 30, Ink.Stone);
        return tower.Add(art.Cel("Apple"), new(0, -10.5, 86));
    }
}
