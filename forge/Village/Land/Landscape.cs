using System.Numerics;
using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// One thing that the village places: a drawing, its clip and the point on which it stands.
sealed record Placed(string Asset, string Clip, int X, int Y, bool Flip = false);

/// The written map with everything that grows between its places.
sealed class Landscape
{
    const int Water = 16;

    /// A brook is that much narrower than the river, on each side.
    public const int BrookBank = 13;
    static readonly string[] AmongFirs = ["BentFir", "Birch", "Oak", "Boulder"];

    readonly Line river;
    readonly Line[] roads, routes, brooks;
    readonly double[][] fords, fields;
    readonly List<double[]> walls;
    readonly List<Vector2> free;

    /// Where the market's keepers stand, and where altars rise: no crown hides them.
    readonly List<Vector2> shown = [new(548, 369), new(1021, 626)];
    readonly Dictionary<(int, int), List<Placed>> trees = [];

    public Landscape(Map map)
    {
        Map = map;
        river = map.Lines("river")[0];
        roads = map.Lines("road");
        brooks = map.Lines("brook");
        fords = map.Boxes("ford");
        fields = [.. map.Lines("field").Select(field => (double[])[field.Corners.Min(c => c[0]), field.Corners.Min(c => c[1]), field.Corners.Max(c => c[0]), field.Corners.Max(c => c[1])])];
        routes = [.. VillageTables.PatrolRoutes.Select(route => new Line([.. route.points.Append(route.points[0]).Select(corner => (double[])[corner.X, corner.Y])]))];
        Placements.AddRange(map.Placements());
        walls = [.. Placements.Select(Box).OfType<double[]>()];
        shown.AddRange(map.Clearings().Select(clearing => new Vector2(clearing.X, clearing.Y)));
        free =
        [
            new(map.Start.X, map.Start.Y), VillageTables.councilFireAt, .. shown,
            .. VillageTables.VillageJobSites.Select(site => site.At), .. VillageTables.SalvageSites.SelectMany(spots => spots), .. VillageTables.RoostPositions,
            .. Placements.Where(each => each.Asset is "OilTorch" or "KitchenGarden" || each.Clip == "IdleSouth").Select(each => new Vector2(each.X, each.Y)),
        ];
        var dice = new Dice(77);
        for (var i = 0; i < 34_000 && trees.Values.Sum(row => row.Count) < 1_700; i++) Grow(dice);
        Placements.AddRange(trees.Values.SelectMany(row => row).OrderBy(tree => tree.Y));
        Undergrowth(new Dice(78));
    }

    public Map Map { get; }
    public List<Placed> Placements { get; } = [];

    /// The ground that a placed drawing closes, if it does.
    public static double[]? Box(Placed placement) =>
        Scenery.Of(placement.Asset)?.Ground is { } box ? [placement.X + box[0], placement.Y + box[1], placement.X + box[2], placement.Y + box[3]] : null;

    /// Two behind the windows of each house, one in each lamp post.
    public IEnumerable<(int X, int Y, double Radius)> Lights()
    {
        foreach (var placement in Placements)
        {
            if (placement.Asset == "LampPost") yield return (placement.X + 6, placement.Y - 4, 44);
            if (!Houses.All.Any(house => house.Name == placement.Asset)) continue;
            var box = Box(placement)!;
            yield return ((int)box[0] + 8, placement.Y - 6, 26);
            yield return ((int)box[2] - 8, placement.Y - 6, 26);
        }
    }

    /// Where people can walk: everywhere but in water, in houses and in trees. Row by row from the top.
    public bool[] Walkable()
    {
        var open = new bool[Map.Width * Map.Height];
        Parallel.For(0, Map.Height, y =>
        {
            for (var x = 0; x < Map.Width; x++)
            {
                var toWater = Math.Min(river.From(x, y).Distance, brooks.Min(brook => brook.From(x, y).Distance + BrookBank));
                open[x + y * Map.Width] = toWater > Water || fords.Any(ford => Inside(ford, x, y));
            }
        });
        foreach (var placement in Placements)
        {
            if (Box(placement) is not { } box) continue;
            for (var y = Math.Max(0, (int)box[1]); y <= Math.Min(Map.Height - 1, (int)box[3]); y++)
                for (var x = Math.Max(0, (int)box[0]); x <= Math.Min(Map.Width - 1, (int)box[2]); x++) open[x + y * Map.Width] = false;
        }
        return open;
    }

    void Grow(Dice dice)
    {
        var (x, y) = (dice.Below(Map.Width), dice.Below(Map.Height));
        var (luck, kind, flip) = (dice.Next(), dice.Next(), dice.Next() < 0.5);
        if (Math.Min(Math.Min(x, y), Math.Min(Map.Width - x, Map.Height - y)) < 12 || x is >= 832 and <= 992 && y is >= 950 and <= 1085) return;
        var bank = river.From(x, y).Distance;
        if (bank < 30 || Vector2.Distance(VillageTables.councilFireAt, new(x, y)) < 126 || shown.Any(at => Vector2.Distance(at, new(x, y)) < 66)) return;
        var route = routes.Min(line => line.From(x, y).Distance);
        var way = Math.Min(route, roads.Min(line => line.From(x, y).Distance));
        if (way < 14 || free.Any(spot => Vector2.Distance(spot, new(x, y)) < 34)) return;
        if (walls.Any(box => x > box[0] - 16 && x < box[2] + 16 && y > box[1] - 16 && y < box[3] + 22) || fields.Any(field => Inside(field, x, y))) return;

        // A bridge stays in sight from every side.
        if (fords.Any(ford => Inside([ford[0] - 36, ford[1] - 36, ford[2] + 36, ford[3] + 44], x, y))) return;

        var village = (Math.Pow(x - 980, 2) / 101_124) + (Math.Pow(y - 750, 2) / 55_225);
        if (village < 1 && luck < 0.85 || route > 80 && luck > (way - 4) / 70) return;
        if (Near(x, y)) return;
        var name = bank < 70 ? kind < 0.667 ? "Willow" : "Birch"
            : village < 1.69 ? kind < 0.667 ? "Birch" : "Oak"
            : kind < 0.6 ? "Fir" : AmongFirs[(int)((kind - 0.6) * 10)];
        var cell = (x / 17, y / 17);
        if (!trees.TryGetValue(cell, out var row)) trees[cell] = row = [];
        row.Add(new(name, "", x, y, flip));
    }

    bool Near(int x, int y)
    {
        for (var row = y / 17 - 1; row <= y / 17 + 1; row++)
            for (var column = x / 17 - 1; column <= x / 17 + 1; column++)
                if (trees.TryGetValue((column, row), out var found) && found.Any(tree => Math.Pow(tree.X - x, 2) + Math.Pow(tree.Y - y, 2) < 17 * 17)) return true;
        return false;
    }

    /// What nobody bumps into: plants that the wind moves, and light on the water.
    void Undergrowth(Dice dice)
    {
        foreach (var (along, corner) in river.Steps(13))
            foreach (var side in (int[])[-1, 1])
            {
                var (x, y, kind) = ((int)(corner.X + side * dice.Between(19, 26)), (int)(corner.Y + dice.Between(-5, 5)), dice.Next());
                if (Dice.Hills(along, 40 * side, 60, 79) > 0.42 && kind < 0.7) Plant(kind < 0.4 ? "Reeds" : "Sedge", x, y, dice.Next() < 0.5);
                if (kind > 0.5 && !Bridged(corner)) Placements.Add(new(kind < 0.85 ? "RiverGlints" : "RiverFoam", "Shine", (int)(corner.X + side * dice.Between(0, 9)), (int)corner.Y));
            }
        for (var i = 0; i < 2_600; i++)
        {
            var (x, y, kind, flip) = (8 + dice.Below(Map.Width - 16), 12 + dice.Below(Map.Height - 16), dice.Next(), dice.Next() < 0.5);
            var village = Math.Pow(x - 980, 2) / 101_124 + Math.Pow(y - 750, 2) / 55_225;
            if (Dice.Hills(x, y, 46, 79) < (village < 1.7 ? 0.5 : 0.72)) continue;
            Plant(kind < 0.35 ? "MeadowGrass" : kind < 0.6 ? "Herbs" : kind < 0.85 ? "SilverGrass" : "Briar", x, y, flip);
        }
        foreach (var torch in Placements.Where(each => each.Asset is "OilTorch" or "LampPost").ToList())
            for (var step = 10; step < 60; step += 2)
                foreach (var side in (int[])[-step, step])
                    if (river.From(torch.X + side, torch.Y + 4).Distance is < 11 and > 8)
                    {
                        Placements.Add(new("LanternReflection", "Shine", torch.X + side, torch.Y + 4));
                        step = 60;
                        break;
                    }
    }

    void Plant(string name, int x, int y, bool flip)
    {
        if (river.From(x, y).Distance < 18 || Bridged(new(x, y)) || Vector2.Distance(VillageTables.councilFireAt, new(x, y)) < 80 || fields.Any(field => Inside(field, x, y))) return;
        if (walls.Any(box => x > box[0] - 8 && x < box[2] + 8 && y > box[1] - 3 && y < box[3] + 10)) return;
        if (Math.Min(routes.Min(line => line.From(x, y).Distance), roads.Min(line => line.From(x, y).Distance)) >= 13) Placements.Add(new(name, "Wind", x, y, flip));
    }

    bool Bridged(Vector2 at) => fords.Any(ford => Inside([ford[0] - 10, ford[1] - 8, ford[2] + 10, ford[3] + 12], at.X, at.Y));

    static bool Inside(double[] box, double x, double y) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3];
}
