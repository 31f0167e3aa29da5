using System.Numerics;

namespace Pelmora.Match;

/// Where a station has floor: rectangles from their lower left to their upper right corner. All else is wall.
public sealed class FloorPlan(params (Vector2 Min, Vector2 Max)[] floors)
{
    /// So thick that nobody gets through, however far one step goes.
    const float Thickness = 2;

    /// The walls as few rectangles: the cells between the edges of all floors, joined along rows and then across them.
    public IReadOnlyList<(Vector2 Min, Vector2 Max)> Walls()
    {
        var xs = Edges(floors.SelectMany(floor => new[] { floor.Min.X, floor.Max.X }));
        var ys = Edges(floors.SelectMany(floor => new[] { floor.Min.Y, floor.Max.Y }));
        var walls = new List<(Vector2 Min, Vector2 Max)>();
        for (var y = 0; y < ys.Length - 1; y++)
            for (var x = 0; x < xs.Length - 1; x++)
            {
                if (IsFloor((xs[x] + xs[x + 1]) / 2, (ys[y] + ys[y + 1]) / 2)) continue;
                var from = x;
                while (x < xs.Length - 2 && !IsFloor((xs[x + 1] + xs[x + 2]) / 2, (ys[y] + ys[y + 1]) / 2)) x++;
                var wall = (Min: new Vector2(xs[from], ys[y]), Max: new Vector2(xs[x + 1], ys[y + 1]));
                var below = walls.FindIndex(each => each.Min.X == wall.Min.X && each.Max == new Vector2(wall.Max.X, wall.Min.Y));
                if (below < 0) walls.Add(wall);
                else walls[below] = (walls[below].Min, wall.Max);
            }
        return walls;
    }

    public bool IsFloor(float x, float y) =>
        Array.Exists(floors, floor => x > floor.Min.X && x < floor.Max.X && y > floor.Min.Y && y < floor.Max.Y);

    static float[] Edges(IEnumerable<float> values)
    {
        var sorted = values.Distinct().Order().ToArray();
        return [sorted[0] - Thickness, .. sorted, sorted[^1] + Thickness];
    }
}
