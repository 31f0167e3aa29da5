namespace Pelmora.Forge.Village;

/// Paints the village from above. Everything depends on the place alone, so any part of the map can be painted by itself.
/// Nothing here has an upper or a lower side: the ground turns under the camera.
sealed class Ground(Map map)
{
    static readonly Art art = new("ground.txt");

    readonly Line river = map.Lines("river")[0], glade = map.Lines("glade")[0];
    readonly Line[] roads = map.Lines("road"), paths = map.Lines("path"), brooks = map.Lines("brook"), fields = map.Lines("field");
    readonly double[][] yards =
    [
        .. from place in map.Placements()
           where place.Asset == "Well" || Houses.All.Any(house => house.Name == place.Asset)
           select Landscape.Box(place)!,
    ];

    public Cel Paint(int left, int top, int width, int height)
    {
        var cel = new Cel(width, height, 0, 0);
        Parallel.For(0, height, y =>
        {
            for (var x = 0; x < width; x++) cel[x, y] = At(left + x, top + y);
        });
        Strew(cel, left, top);
        return cel;
    }

    Ink At(int x, int y)
    {
        var ragged = Dice.Hills(x, y, 5, 1) * 3 + Dice.At(x, y, 2) * 1.2 - 2;
        var (bank, along, side) = river.From(x, y);
        var water = Math.Min(bank, brooks.Min(brook => brook.From(x, y).Distance + Landscape.BrookBank));
        if (water < 16) return Water(water + Dice.Hills(x, y, 6, 3) - 0.5, along, side);
        if (water < 18.5 + ragged) return water < 17.3 ? Ink.Timber : Ink.Dust;

        var (wx, wy) = (x + 9 * (Dice.Hills(x, y, 38, 30) - 0.5), y + 9 * (Dice.Hills(x, y, 38, 31) - 0.5));
        var road = roads.Min(line => line.From(wx, wy).Distance);
        var yard = Math.Min(yards.Min(box => Outside(box, wx, wy)), glade.Corners.Min(spot => Math.Sqrt(Math.Pow(wx - spot[0], 2) + Math.Pow(wy - spot[1], 2)) - spot[2]));
        var trodden = -3 * Math.Log(Math.Exp((7 - road) / 3) + Math.Exp((4 - yard) / 3)) + ragged;
        if (trodden < 0) return Earth(x, y, road, trodden);

        if (fields.Any(field => Inside(field, wx, wy) && field.From(wx, wy).Distance > 3 + 2 * ragged)) return Corn(x, y);
        if (paths.Min(line => line.From(wx, wy).Distance) + ragged < 1.5) return Dice.At(x / 2, y / 2, 5) < 0.6 ? Ink.Dust : Ink.Meadow;
        return Grass(x, y, Math.Min(bank - 16, trodden));
    }

    static Ink Water(double distance, double along, int side)
    {
        if (distance > 14.2) return Ink.Deep;
        var lane = (int)Math.Floor((side * distance + 40) / 2);
        var ripple = Dice.At((int)Math.Floor(along / 9 + Dice.At(lane, 0, 11) * 9), lane, 12);
        if (distance > 10.5) return ripple < 0.3 ? Ink.Shoal : Ink.River;
        return ripple < 0.07 ? Ink.Jade : ripple < 0.17 ? Ink.Shoal : ripple > 0.78 ? Ink.Deep : Ink.River;
    }

    static Ink Earth(int x, int y, double road, double trodden)
    {
        if (trodden > -1.3) return Ink.Dust;
        var rut = Math.Abs(road - 3.3) < 0.8 && Dice.Hills(x, y, 14, 6) > 0.35;
        return rut || Dice.Hills(x, y, 9, 7) < 0.24 ? Ink.Dust : Ink.Sand;
    }

    static Ink Corn(int x, int y)
    {
        var row = ((x + y / 6 + (int)(5 * Dice.Hills(x, y, 40, 9))) % 5 + 5) % 5;
        return row switch { 0 => Ink.Dust, 2 or 3 => Dice.At(x, y / 2, 10) < 0.3 ? Ink.Honey : Ink.Straw, _ => Ink.Sand };
    }

    /// Three greens in soft islands, lighter beside water and roads.
    static Ink Grass(int x, int y, double edge)
    {
        var broad = Dice.Hills(0.8 * x + 0.6 * y, 0.8 * y - 0.6 * x, 58, 13) * 0.5 + Dice.Hills(0.9 * x - 0.44 * y, 0.9 * y + 0.44 * x, 41, 18) * 0.36;
        var light = broad + Dice.Hills(x, y, 13, 14) * 0.16 + Dice.At(x / 2, y / 2, 15) * 0.06 + Math.Max(0, 1 - edge / 14) * 0.14;
        return light > 0.58 ? Ink.Meadow : light > 0.42 ? Ink.Grass : Ink.Moss;
    }

    /// Tufts, flowers and pebbles, one try for each small square of the map.
    void Strew(Cel cel, int left, int top)
    {
        const int square = 9;
        for (var row = top / square - 1; row <= (top + cel.Height) / square + 1; row++)
            for (var column = left / square - 1; column <= (left + cel.Width) / square + 1; column++)
            {
                var (x, y) = (column * square + (int)(Dice.At(column, row, 20) * square), row * square + (int)(Dice.At(column, row, 21) * square));
                var (chance, clump, drift) = (Dice.At(column, row, 22), Dice.Hills(x, y, 33, 23), Dice.Hills(x, y, 26, 24));
                var mark = At(x, y) switch
                {
                    Ink.Grass or Ink.Moss or Ink.Meadow when drift > 0.74 && chance < 0.6 => chance < 0.3 ? "Leaves" : "Leaf",
                    Ink.Grass or Ink.Moss when chance < clump - 0.25 => chance < 0.1 ? "Clump" : chance < 0.3 ? "Tuft" : "Sprig",
                    Ink.Meadow when clump > 0.5 && chance < 0.36 => chance < 0.18 ? "Daisy" : chance < 0.27 ? "Cornflower" : "Poppy",
                    Ink.Meadow when chance < clump - 0.2 => chance < 0.15 ? "Clover" : "Blades",
                    Ink.Sand when chance < 0.12 => "Pebble",
                    _ => "",
                };
                if (mark != "") cel.Stamp(art.Cel(mark), x - left, y - top);
            }
    }

    static double Outside(double[] box, double x, double y)
    {
        var (dx, dy) = (Math.Max(Math.Max(box[0] - x, x - box[2]), 0), Math.Max(Math.Max(box[1] - y, y - box[3]), 0));
        return Math.Sqrt(dx * dx + dy * dy);
    }

    static bool Inside(Line outline, double x, double y)
    {
        var inside = false;
        var corners = outline.Corners;
        for (int i = 0, j = corners.Length - 1; i < corners.Length; j = i++)
            if (corners[i][1] > y != corners[j][1] > y && x < (corners[j][0] - corners[i][0]) * (y - corners[i][1]) / (corners[j][1] - corners[i][1]) + corners[i][0])
                inside = !inside;
        return inside;
    }
}
