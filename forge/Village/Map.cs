namespace Pelmora.Forge.Village;

/// A drawn line of the map and the questions that painting asks of it.
sealed class Line(double[][] corners)
{
    public double[][] Corners => corners;

    /// Distance to the line, the place along it, and the side (−1 or 1).
    public (double Distance, double Along, int Side) From(double x, double y)
    {
        var (best, along, side, before) = (double.MaxValue, 0.0, 1, 0.0);
        for (var i = 1; i < corners.Length; i++)
        {
            var (ax, ay, dx, dy) = (corners[i - 1][0], corners[i - 1][1], corners[i][0] - corners[i - 1][0], corners[i][1] - corners[i - 1][1]);
            var length = Math.Sqrt(dx * dx + dy * dy);
            var t = Math.Clamp(((x - ax) * dx + (y - ay) * dy) / (length * length), 0, 1);
            var (ex, ey) = (x - ax - t * dx, y - ay - t * dy);
            var distance = Math.Sqrt(ex * ex + ey * ey);
            if (distance < best) (best, along, side) = (distance, before + t * length, dx * ey - dy * ex < 0 ? -1 : 1);
            before += length;
        }
        return (best, along, side);
    }
}

/// The table of the village map.
sealed class Map
{
    readonly ILookup<string, string[]> rows = Source.Lines("assets/village/map.txt")
        .Where(line => !line.StartsWith('#'))
        .Select(line => line.Split(' ', StringSplitOptions.RemoveEmptyEntries))
        .ToLookup(cells => cells[0], cells => cells[1..]);

    public Line[] Lines(string kind) => [.. rows[kind].Select(cells => new Line([.. cells.Select(Numbers)]))];

    /// The ground that a drawing covers round its place: left, back, right, front.
    public double[] GroundBox(string drawing)
    {
        var cells = rows["wall"].First(row => row.Contains(drawing));
        return Numbers(cells[Array.IndexOf(cells, drawing) + 1]);
    }

    public IEnumerable<(string Name, int X, int Y)> Places() =>
        from cells in rows["put"]
        from place in cells.Skip(1)
        let at = Numbers(place)
        select (cells[0].Split(':')[0], (int)at[0], (int)at[1]);

    static double[] Numbers(string cell) => [.. cell.Split(',').Select(double.Parse)];
}
