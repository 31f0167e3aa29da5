/*
 * Turns the layout's placements into sprites, moving plants, residents and lights. Build lays the
 * ground, sends the placements one by one through Place, and for the slanted view mirrors the land
 * past the edges last. Place settles picture and depth, lets the figures put a solid in the
 * drawing's stead, then hands the drawing to the cast, the fires or the list of moving scenery.
 * The builder keeps no results itself: they go into the village's scenery, fires and cast, whose
 * lists must exist before Build runs.
 */
namespace Pelmora.Village;

/// Sets everything that the layout lists into the world.
public sealed class VillageBuilder(QuarnVillage village, QuarnFlatVillage? flatView)
{
    static readonly string[] OnWater = ["RiverGlints", "RiverFoam", "LanternReflection"];
    /// <summary>
    /// A name added here also needs a clip of that name in GrassFringe, with at least one frame,
    /// for AddWindScenery takes the near leaves from it.
    /// </summary>
    static readonly string[] Grass = ["MeadowGrass", "SilverGrass", "Sedge", "Reeds", "Herbs"];
    static readonly string[] Wood = ["Fir", "BentFir", "Birch", "Oak", "Willow", "Boulder"];

    /// In map pixels, how far the wood goes on beyond the map, and how dark it is there.
    public const float Beyond = 110, Dimmest = 0.14f;

    /// All that the rules know of; a room server needs no more.
    static readonly string[] Ruled = [.. Professions, "OilTorch", "RepairBridge", "Belfry"];

    /// <summary>
    /// These three are taken when the builder is made, so the village must have them by then;
    /// Ground, Figures and Cast are looked up only while building.
    /// </summary>
    readonly VillageLibrary library = village.Library;
    readonly VillageScenery scenery = village.Scenery;
    readonly VillageFires fires = village.Fires;

    public void Build(Sprite ground, bool onlyRuled)
    {
        var map = village.Ground.map;
        scenery.Place("River valley", ground, new Vector2(map.width, map.height) / 2, Layers.Ground);
        foreach (var placement in map.objects)
            if (!onlyRuled || Ruled.Contains(placement.asset)) Place(placement);
        if (flatView is not null && !onlyRuled) GoOnBeyond(ground, map);
    }

    /// Seen at a slant the picture reaches over the map's corners: there the land goes on as in a mirror, and grows dark.
    void GoOnBeyond(Sprite ground, Layout map)
    {
        var size = new Vector2(map.width, map.height);
        for (var side = 0; side < 9; side++)
        {
            // Side 5 gives column 1, row 0, the land to the right; side 4 gives 0, 0, the map
            // itself, which Build has already laid.
            var (column, row) = (side % 3 - 1, side / 3 - 1);
            if (side == 4) continue;
            var land = scenery.Place("Land beyond", ground, size / 2 + size * new Vector2(column, row), Layers.Ground, mirrored: column != 0);
            land.FlipY = row != 0;
            foreach (var tree in map.objects)
            {
                if (!Wood.Contains(tree.asset)) continue;
                var at = new Vector2(Mirrored(tree.x, column, map.width), Mirrored(tree.y, row, map.height));
                // Clamping finds the map's nearest point. A tree 30 pixels outside gets shade 1 -
                // 30 / 110, about 0.73; from about 95 pixels on, Dimmest holds.
                var away = Vector2.Distance(at, Vector2.Clamp(at, Vector2.Zero, size));
                if (away > Beyond) continue;
                var shade = Math.Max(1 - away / Beyond, Dimmest);
                // A tree already flipped is turned back in the side columns. Above and below only
                // its place is mirrored, so it still stands upright.
                scenery.Place(tree.asset, library[tree.asset].still, at, (int)at.Y, mirrored: tree.flip != (column != 0)).Color = new(shade, shade, shade);
            }
        }

        // On a map 400 wide, a tree at 30 comes to -30 on the left and 770 on the right.
        static float Mirrored(int at, int side, int size) => side == 0 ? at : side < 0 ? -at : 2 * size - at;
    }

    void Place(Placement placement)
    {
        var (asset, flip) = (placement.asset, placement.flip);
        var drawing = library[asset];
        // Depth follows the map's y, so what stands lower is drawn later; water and walked things
        // keep that order among themselves within their own shifted layer.
        var order = asset == "Landing" ? Layers.Landing : placement.y + (OnWater.Contains(asset) ? Layers.OnWater : drawing.Surface == Surface.Walked ? Layers.Bridge : 0);
        var origin = new Vector2(placement.x, placement.y + 1);
        if (asset == "KitchenGarden")
        {
            // A garden is only soil and plants, so it leaves before a picture of its own is
            // placed.
            PlantGarden(origin, order, flip);
            return;
        }
        var usual = drawing.Find(placement.clip);
        var sprite = usual?.frames.FirstOrDefault() ?? drawing.still;
        // Where the flat view's albums have the garden, the house keeps its usual picture and
        // PlantFacade is not called.
        var facade = flatView?.Albums?.HasGarden(asset) == true ? null : drawing.Find("Structure");
        if (facade?.frames.Length > 0) sprite = facade.frames[0];
        // Whether the list has grown past this count tells AddWindScenery that there is a last
        // piece to set back.
        var pieces = scenery.standingScenery.Count;
        var ink = scenery.Place(asset, sprite, origin, order, mirrored: flip);
        // ReliefFigures disables the drawing when it answers true, but finds the relief by it
        // whenever the sprite changes, so the steps below still pass the drawing on.
        if (village.Figures.AttachGeometry(ink, flip)) scenery.Release(ink);
        if (facade is not null)
        {
            // Set only while PlantFacade runs, so that later placements do not see this house's
            // root.
            scenery.facadeRoot = origin - new Vector2(0, 4);
            PlantFacade(asset, origin, order, flip);
            scenery.facadeRoot = null;
        }
        // The first case that fits wins. A lantern reflection is noted by RegisterFixture, which
        // still answers false, so it can go on to sway or loop; a clip of one frame stays still.
        if (Professions.Contains(asset)) village.Cast.AddResident(drawing, ink, usual, origin);
        else if (RegisterFixture(placement, drawing, ink)) return;
        else if (placement.clip == "Wind" || asset == "Herbs") AddWindScenery(asset, drawing, ink, origin, order, flip, scenery.standingScenery.Count > pieces);
        else if (usual?.frames.Length >= 2)
            scenery.moving.Add(new(ink, origin) { loop = usual, phase = 3 * Noise.At(0.013f * origin.X, 0.013f * origin.Y) });
    }

    void AddWindScenery(string asset, Drawing drawing, SpriteRenderer ink, Vector2 origin, int order, bool flip, bool stands)
    {
        var grass = Grass.Contains(asset);
        var briar = asset == "Briar";
        if (grass || briar)
        {
            // Who walks through grass is seen above it, and a fringe before him hides his feet.
            if (stands)
            {
                var piece = scenery.standingScenery[^1];
                piece.bias -= briar ? 5 : 7;
                scenery.PoseScenery(piece);
            }
            scenery.Place("Near leaves", library["GrassFringe"].Clip(asset).frames[0], origin + new Vector2(0, 3), order + 4, origin, flip);
        }
        var size = drawing.still.Rect;
        // A mirrored drawing leans the other way, so under flip the west gust's clip serves the
        // east. Grass 30 wide is brushed within 14.1 pixels, 50 wide within 19, the upper limit;
        // what is neither grass nor briar gets 0.
        scenery.moving.Add(new(ink, origin)
        {
            calm = drawing.Clip("Calm").frames[0],
            east = drawing.Find(flip ? "GustWest" : "GustEast"),
            west = drawing.Find(flip ? "GustEast" : "GustWest"),
            brushRadius = grass || briar ? Math.Clamp(size.Width * 0.47f, 6, 19) : 0,
            height = size.Height,
            woody = briar,
            lag = (grass ? 0 : 0.26f) + 0.16f * Noise.At(0.04f * origin.X, 0.04f * origin.Y),
        });
    }

    /// A torch, a burning lamp post, or a reflection in the river, which is also scenery.
    bool RegisterFixture(Placement placement, Drawing drawing, SpriteRenderer ink)
    {
        var (x, y, flip) = (placement.x, placement.y, placement.flip);
        if (placement.asset == "LanternReflection") fires.riverReflections.Add(ink);
        var lamp = placement is { asset: "LampPost", clip: "Lit" };
        if (!lamp && placement.asset != "OilTorch") return false;
        // Wrapped into 0 to 3 so that fixtures differ by place: at 100, 50 the sum 23.5 leaves
        // 2.5. The clamp catches rounding at the ends.
        var offset = 0.17f * x + 0.13f * y;
        var fixture = new Fixture(new(x, y))
        {
            renderer = ink, flame = drawing.Clip("Lit"), unlit = drawing.Clip("Unlit").frames[0],
            offset = Math.Clamp(offset - 3 * MathF.Floor(offset / 3), 0, 3),
            glow = village.Figures.PlaceGlow(ink, lamp ? new(flip ? -9 : 9, 28) : new(0, 18), lamp ? 8 : 9),
        };
        // The fires' sourceIndices must be filled before Build, and the match is exact: a lamp
        // post at 100, 200 needs a source at 106, 196.
        if (lamp)
        {
            // The lamp hangs beside and above its foot on the light map.
            if (!fires.sourceIndices.TryGetValue((x + 6, y - 4), out fixture.source)) throw new InvalidOperationException($"The lamp post at {x}, {y} has no light source.");
            fires.lamps.Add(fixture);
        }
        else fires.torches.Add(fixture);
        return true;
    }

    void PlantGarden(Vector2 origin, int depth, bool flip)
    {
        var leaves = library["GardenPlants"];
        scenery.Place("Tilled earth", leaves.Clip("Soil").frames[0], origin, Layers.Soil, mirrored: flip);
        for (var row = 0; row < 4; row++)
            for (var column = 0; column < 3; column++)
            {
                var aside = (row % 2 == 1 ? -18 : -20) + 16 * column;
                var root = new Vector2(origin.X + (flip ? -aside : aside), origin.Y + 6 * row - 28);
                // Depths interleave: row 0 has its back at -29 and its front at -25, and row 1
                // begins at -23, so each row covers the one behind it.
                AddLeafCluster(leaves, $"Back{row}{column}", root, depth - 29 + 6 * row, flip);
                AddLeafCluster(leaves, $"Front{row}{column}", root + new Vector2(0, 2), depth - 25 + 6 * row, flip, inkRoot: root);
            }
    }

    void PlantFacade(string house, Vector2 origin, int depth, bool flip)
    {
        (string Name, float Aside, float Up, bool Hanging)[] plants = house switch
        {
            "HerbCottage" =>
            [
                ("Lavender", -37.5f, -18, false), ("PotHerb", -22.5f, -17, false), ("BoxHerbs", 32.5f, -19, false),
                ("DryLeft", -34.5f, -47, true), ("DryDoor", -1.5f, -47, true), ("DryRight", 33.5f, -47, true),
            ],
            "FerryHouse" => [("BankLeft", -48.5f, -10, false), ("BankRight", 49.5f, -9, false)],
            "Shrine" => [("IvyLeft", -23, -8, false), ("IvyRight", 21, -9, false)],
            _ => [],
        };
        foreach (var (name, aside, up, hanging) in plants)
        {
            var x = origin.X + (flip ? -aside : aside);
            // Up is negative, so -up is how far the ground lies below the plant's root: 18 for
            // Lavender. Hanging bunches move by wind only and get no foot.
            AddLeafCluster(library["GardenPlants"], name, new(x, origin.Y + up), depth + 1, flip, -up, hanging);
            if (!hanging) scenery.Place("Foot of " + name, library["GrassFringe"].Clip("Herbs").frames[0], new(x, origin.Y + 1), depth + 3, mirrored: flip);
        }
    }

    void AddLeafCluster(Drawing leaves, string tag, Vector2 root, int depth, bool flip, float contactBelow = 0, bool hanging = false, Vector2? inkRoot = null)
    {
        var sprite = leaves.Clip(tag).frames[0];
        // The limits keep tiny and broad plants usable: a sprite 20 wide gives a radius of 9.6,
        // one 40 wide is cut to 15.
        scenery.moving.Add(new(scenery.Place(tag, sprite, root, depth, inkRoot, flip), root)
        {
            height = Math.Max(sprite.Rect.Height - 2, 4),
            brushRadius = Math.Clamp(sprite.Rect.Width * 0.48f, 5, 15),
            windOnly = hanging,
            contactBelow = contactBelow,
        });
    }
}
