using System.Globalization;
using System.Numerics;

namespace Pelmora.Forge.Village;

/// A drawn line of the map and the questions that painting asks of it.
sealed class Line(double[][] corners)
{
    public double[][] Corners => corners;

    /// Points along the line, so many pixels apart.
    public IEnumerable<(double Along, Vector2 At)> Steps(double apart)
    {
        var (along, next) = (0.0, 0.0);
        for (var i = 1; i < corners.Length; i++)
        {
            var (from, to) = (new Vector2((float)corners[i - 1][0], (float)corners[i - 1][1]), new Vector2((float)corners[i][0], (float)corners[i][1]));
            var length = Vector2.Distance(from, to);
            for (; next < along + length; next += apart) yield return (next, Vector2.Lerp(from, to, (float)((next - along) / length)));
            along += length;
        }
    }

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

    public int Width => int.Parse(rows["size"].First()[0], CultureInfo.InvariantCulture);
    public int Height => int.Parse(rows["size"].First()[1], CultureInfo.InvariantCulture);

    /// Where the first road begins is where a traveller does.
    public (int X, int Y) Start => Point(rows["road"].First()[0]);

    public double[][] Boxes(string kind) => [.. rows[kind].SelectMany(cells => cells).Select(Numbers)];

    public IEnumerable<Placed> Placements() =>
        from cells in rows["put"]
        let name = cells[0].Split(':')
        from place in cells.Skip(1)
        let at = Point(place)
        select new Placed(name[0], name.Length > 1 ? name[1] : "", at.X, at.Y);

    public IEnumerable<(int X, int Y, string Zone)> Clearings() =>
        from cells in rows["zone"]
        let end = Array.FindIndex(cells, cell => cell.EndsWith(':'))
        from place in cells.Skip(end + 1)
        let at = Point(place)
        select (at.X, at.Y, string.Join(' ', cells[..(end + 1)]).TrimEnd(':'));

    static (int X, int Y) Point(string cell) => Numbers(cell) is [var x, var y] ? ((int)x, (int)y) : throw new FormatException($"{cell} is no point.");

    static double[] Numbers(string cell) => [.. cell.Split(',').Select(number => double.Parse(number, CultureInfo.InvariantCulture))];
}
