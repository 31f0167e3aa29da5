using System.Text.Encodings.Web;
using System.Text.Json;
using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// The files from which the village is built and by which everybody walks, servers included.
sealed class MapFiles : Product
{
    const int TrailStep = 4, LightScale = 4;
    static readonly JsonSerializerOptions Readable = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    public override IEnumerable<string> Inputs => ["assets/village/map.txt", "village/tables/*.cs", "village/world/VillageGround.cs"];

    public override void Make(Output output)
    {
        var land = new Landscape(new Map());
        var (map, lights) = (land.Map, land.Lights().ToList());
        output.Text("QuarnFlat/Village/layout.json", JsonSerializer.Serialize(new
        {
            width = map.Width, height = map.Height, pixelsPerUnit = 32, spawnX = map.Start.X, spawnY = map.Start.Y,
            objects = land.Placements.Select(each => new { asset = each.Asset, clip = each.Clip, x = each.X, y = each.Y, flip = each.Flip }),
            lightSources = lights.Select(light => new { x = light.X, y = light.Y }),
        }, Readable));
        output.Text("QuarnFlat/Village/runeClearings.json", JsonSerializer.Serialize(
            new { step = TrailStep, sites = map.Clearings().Select(each => new { x = each.X, y = each.Y, zone = each.Zone }) }, Readable));

        var open = land.Walkable();
        var paths = new Raster(map.Width, map.Height);
        for (var i = 0; i < open.Length; i++) paths[i % map.Width, i / map.Width] = open[i] ? 0xFFFFFFFF : 0xFF000000;
        using (var picture = paths.ToBitmap()) output.Picture("QuarnFlat/Village/paths.png", picture);
        output.Bytes("QuarnFlat/Village/hareTrails.bytes", Trails(map, open));

        using (var picture = Lamplight(map, lights).ToBitmap()) output.Picture("QuarnFlat/Village/lanternLight.png", picture);
        using (var picture = Owners(map, lights).ToBitmap()) output.Picture("QuarnFlat/Village/lightOwners.png", picture);
    }

    /// One byte for each point of the trail grid on which somebody can stand, the council and the witch's stall in place.
    static byte[] Trails(Map map, bool[] open)
    {
        var (columns, rows) = ((map.Width + TrailStep - 1) / TrailStep, (map.Height + TrailStep - 1) / TrailStep);
        var trails = new byte[columns * rows];
        var ground = new VillageGround(new() { width = map.Width, height = map.Height }, new() { step = TrailStep }, trails, (x, y) => open[x + y * map.Width]);
        ground.Block(VillageTables.CouncilFireBlocks);
        ground.Block(at => VillageTables.CouncilBayBlocks(at, VillageTables.CouncilFrontBay));
        ground.Block(VillageTables.WitchStallBlocks);
        for (var i = 0; i < trails.Length; i++) trails[i] = ground.CanStand(ground.TrailPoint(i)) ? (byte)1 : (byte)0;
        return trails;
    }

    /// The glow on the ground round every lamp and window, as the night sky's shader lays it over the map.
    static Raster Lamplight(Map map, List<(int X, int Y, double Radius)> lights)
    {
        var picture = new Raster(map.Width / LightScale, map.Height / LightScale);
        for (var y = 0; y < picture.Height; y++)
            for (var x = 0; x < picture.Width; x++)
            {
                var warm = lights.Max(light => 1 - Distance(light, x, y) / light.Radius);
                var level = (uint)(255 * Math.Clamp(warm, 0, 1));
                picture[x, y] = 0xFF000000 | level << 16 | level * 3 / 4 << 8 | level / 3;
            }
        return picture;
    }

    /// Red is the number of the light source that lights a place, 0 where none does.
    static Raster Owners(Map map, List<(int X, int Y, double Radius)> lights)
    {
        var picture = new Raster(map.Width / LightScale, map.Height / LightScale);
        for (var y = 0; y < picture.Height; y++)
            for (var x = 0; x < picture.Width; x++)
            {
                var nearest = Enumerable.Range(0, lights.Count).MinBy(i => Distance(lights[i], x, y) / lights[i].Radius);
                picture[x, y] = 0xFF000000 | (Distance(lights[nearest], x, y) < lights[nearest].Radius ? (uint)nearest + 1 << 16 : 0);
            }
        return picture;
    }

    static double Distance((int X, int Y, double Radius) light, int x, int y) =>
        Math.Sqrt(Math.Pow((x + 0.5) * LightScale - light.X, 2) + Math.Pow(((y + 0.5) * LightScale - light.Y) * 1.25, 2));
}
