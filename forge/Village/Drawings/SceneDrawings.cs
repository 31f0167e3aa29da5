using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// The drawings that belong to the village itself; a room server reads them, too.
static class SceneDrawings
{
    static readonly string[] WindPlants = ["Herbs", "MeadowGrass", "SilverGrass", "Sedge", "Reeds", "Briar"];

    static readonly Art things = new("things.txt"), plants = new("plants.txt"), scenery = new("scenery.txt"), beasts = new("beasts.txt"), items = new("items.txt");

    /// What is neither grown from leaves nor made of boards.
    public static readonly Scenery[] Upright =
    [
        new("Boulder", Boulder, [-9, -8, 9, 0]),
        new("GraveMarker", () => scenery.Cel("GraveMarker"), [-4, -4, 4, 0]),
        new("BarleySheaf", () => plants.Cel("Sheaf").Outlined().Shadow(6, 2), [-5, -4, 5, 0]),
    ];

    public static IEnumerable<CelSheet> All =>
    [
        .. People.Trades.Select(Villager), .. People.Trades.Select(Winter), .. Beasts, .. Fixtures, .. Plants, .. Water, .. Standing,
    ];

    static CelSheet Villager(Costume costume) => new CelSheet(costume.Name)
        .Round("Idle", 0.6, facing => People.Draw(costume, facing, Stance.Idle))
        .Round("Walk", 0.14, facing => People.Draw(costume, facing, Stance.Walk))
        .Clip("Transform", 1.5, People.Draw(costume, Facing.South, Stance.Cold).First())
        .Clip("Work", 0.2, People.Draw(costume, Facing.South, Stance.Work))
        .Clip("Rescue", 0.3, People.Draw(costume, Facing.East, Stance.Rescue))
        .Clip("Wounded", 1, People.Lying(costume));

    static CelSheet Winter(Costume costume) => new CelSheet(costume.Name + "Winter")
        .Round("Warm", 0.5, facing => People.Draw(costume, facing, Stance.Warm, scarf: true))
        .Round("Cold", 0.12, facing => People.Draw(costume, facing, Stance.Cold, scarf: true));

    public static CelSheet Wolf(string name) => new CelSheet(name)
        .Round("Idle", 1, facing => [Village.Wolf.Draw(facing)])
        .Round("Run", 0.09, Village.Wolf.Gallop)
        .Round("Lunge", 0.19, facing => Village.Wolf.Gallop(facing).Take(3))
        .Round("Warm", 1, facing => [Village.Wolf.Draw(facing)])
        .Round("Cold", 1, facing => [Village.Wolf.Draw(facing)])
        .Clip("Wounded", 1, Village.Wolf.Lying());

    static CelSheet[] Beasts =>
    [
        Wolf("Wolf"), Wolf("WolfWinter"),
        new CelSheet("Hare").Clip("Listen", 1, Small("HareListen", 6)).Clip("Bound", 0.125, Small("HareGather", 5), Small("HareBound0", 6), Small("HareBound1", 7), Small("HareBound0", 6))
            .Clip("Gather", 0.4, Small("HareGather", 5)),
        .. ((string[])["Robin", "Tit", "Magpie"]).Select(bird => new CelSheet(bird)
            .Clip("Perch", 1, Small(bird, 3)).Clip("Flight", 0.09, scenery.Cel(bird + "Up").Outlined(), scenery.Cel(bird + "Down").Outlined()).Clip("Hop", 0.15, Small(bird, 3), Raised(Small(bird, 2), 2))),
        new CelSheet("Glowworm").Is(Surface.Glow).Clip("Drift", 0.3, scenery.Cel("Worm0"), scenery.Cel("Worm1"), scenery.Cel("Worm2"), scenery.Cel("Worm1")),
        new CelSheet("WinterBreath").Clip("Exhale", 0.25, Row(scenery, "Breath", 4)),
    ];

    static CelSheet[] Fixtures =>
    [
        new CelSheet("OilTorch").Is(Surface.Fire, solid: true).Clip("Unlit", 1, things.Cel("Torch")).Clip("Lit", 0.1, Row(things, "Torch", 4)),
        new CelSheet("LampPost").Is(Surface.Front, solid: true).Clip("Unlit", 1, things.Cel("Lamp")).Clip("Lit", 1, things.Cel("LampLit")),
        new CelSheet("RuneCairn").Is(Surface.Altar)
            .Clip("Empty", 1, Carved(Ink.Slate))
            .Clip("Lit", 0.4, Carved(Ink.Jade), Carved(Ink.Snow), Carved(Ink.Jade), Carved(Ink.Shoal))
            .Clip("Taken", 0.12, Carved(Ink.Snow), Carved(Ink.Jade), Carved(Ink.Shoal), Carved(Ink.River))
            .Clip("Fall", 0.2, Carved(Ink.Slate), Stone("RuneLeans"), Stone("RuneSinks"), Stone("RuneLies"))
            .Clip("Remains", 1, Stone("RuneLies")),
        new CelSheet("RepairBridge").Is(Surface.Walked).Clip("Broken", 1, Whole(Things.RepairBridge(true))).Clip("Repaired", 1, Whole(Things.RepairBridge(false))),
        new CelSheet("Belfry").Is(Surface.Plain, solid: true).Clip("Still", 1, Houses.Belfry(0).Seen(0)).Clip("Ring", 0.28, ((int[])[0, -1, 0, 1]).Select(swing => Houses.Belfry(swing).Seen(0))),
    ];

    static IEnumerable<CelSheet> Plants
    {
        get
        {
            foreach (var name in WindPlants)
                yield return new CelSheet(name).Clip("Calm", 1, plants.Cel(name)).Clip("GustEast", 0.12, Gust(plants.Cel(name), 1)).Clip("GustWest", 0.12, Gust(plants.Cel(name), -1));
            var fringe = new CelSheet("GrassFringe");
            // The foot of a whole bush would be a bar of its own: grass grows before it.
            foreach (var name in WindPlants) fringe.Clip(name, 1, Foot(plants.Cel(name == "Briar" ? "MeadowGrass" : name), 4));
            yield return fringe;
            yield return Garden();
            yield return new CelSheet("KitchenGarden").Still(Things.Soil());
        }
    }

    /// Four rows of beds with three plants each, and what grows before three of the houses.
    static CelSheet Garden()
    {
        var garden = new CelSheet("GardenPlants").Clip("Soil", 1, Things.Soil());
        string[] beds = ["Sunflower", "Dill", "Cabbage", "Beet"];
        for (var row = 0; row < 4; row++)
            for (var column = 0; column < 3; column++)
                garden.Clip($"Back{row}{column}", 1, plants.Cel(beds[row])).Clip($"Front{row}{column}", 1, Foot(plants.Cel(beds[row]), 3));
        foreach (var (name, drawn) in ((string, Cel)[])[("Lavender", plants.Cel("Herbs")), ("PotHerb", plants.Cel("Dill")), ("BoxHerbs", plants.Cel("Herbs").Mirror()),
            ("DryLeft", things.Cel("Bunch")), ("DryDoor", things.Cel("Bunch")), ("DryRight", things.Cel("Bunch")), ("BankLeft", plants.Cel("Reeds")), ("BankRight", plants.Cel("Reeds").Mirror()),
            ("IvyLeft", plants.Cel("Briar")), ("IvyRight", plants.Cel("Briar").Mirror())]) garden.Clip(name, 1, drawn);
        return garden;
    }

    static CelSheet[] Water =>
    [
        new CelSheet("RiverGlints").Clip("Shine", 0.35, Row(scenery, "Glint", 3)),
        new CelSheet("RiverFoam").Clip("Shine", 0.25, Row(scenery, "Foam", 3)),
        new CelSheet("LanternReflection").Clip("Shine", 0.3, Row(scenery, "Reflection", 2)),
    ];

    static IEnumerable<CelSheet> Standing
    {
        get
        {
            foreach (var each in Houses.All.Concat(Trees.All).Concat(Things.All).Concat(Upright))
                if (each.Name != "Belfry") yield return new CelSheet(each.Name).Is(each.Surface, each.Covers).Still(each.Draw());
            yield return new CelSheet("Footbridge").Is(Surface.Walked).Still(Whole(Things.Footbridge()));
        }
    }

    static Cel Boulder()
    {
        var cel = new Cel(28, 26, 13, 20);
        Brush.Clouds(cel, [Ink.Plum, Ink.Slate, Ink.Stone, Ink.Ash], ["xx", "xx"], 420, 6, 0.8, new(-3, 6, 6.5), new(4, 5, 6), new(0, 9, 5.5));
        for (var x = -8; x < 9; x++)
            if (Dice.At(x, 0, 42) < 0.55) cel.Fill(13 + x, 20 - (int)(3 * Dice.At(x, 1, 42)), 1, 2, Dice.At(x, 2, 42) < 0.5 ? Ink.Moss : Ink.Meadow);
        return cel.Outlined().Shadow(11, 3);
    }

    static Cel Whole((Solid Deck, Solid NorthRail, Solid SouthRail) bridge)
    {
        var deck = bridge.Deck.Seen(0);
        return deck.Stamp(bridge.NorthRail.Seen(0), deck.PivotX, deck.PivotY).Stamp(bridge.SouthRail.Seen(0), deck.PivotX, deck.PivotY);
    }

    static Cel Carved(Ink rune) => Stone("Rune").Dyed(ink => ink == Ink.Jade ? rune : ink);
    static Cel Stone(string name) => scenery.Cel(name).Shadow(9, 2);
    static Cel Small(string name, int shadow) => beasts.Cel(name).Outlined().Shadow(shadow, 1);
    static Cel[] Row(Art art, string name, int count) => [.. Enumerable.Range(0, count).Select(i => art.Cel(name + i))];
    static Cel[] Gust(Cel plant, int way) => [.. ((double[])[0.8, 2, 3, 2.2, 1.2, -0.5]).Select(far => plant.Wider(4).Bent(far * way))];

    static Cel Raised(Cel cel, int by) => new Cel(cel.Width, cel.Height + by, cel.PivotX, cel.PivotY + by).Stamp(cel, cel.PivotX, cel.PivotY);
    static Cel Foot(Cel plant, int rows) => new Cel(plant.Width, rows, plant.PivotX, rows - 1).Stamp(plant, plant.PivotX, rows - 1);
}
