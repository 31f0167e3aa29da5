using System.Numerics;

namespace Pelmora.Engine.Collision;

/// Finds the colliders near a line or an area. The world is folded onto a square of cells again and again:
/// far places share a cell, which costs a look at a bound and never an answer.
sealed class Grid
{
    const int Side = 64;
    const float Cell = 1;

    struct Members { public Collider[] Items; public int Count; }

    readonly Members[] cells = new Members[Side * Side];
    int query;

    public List<Collider> Found { get; } = new(256);

    public void Add(Collider collider, Area area) => Each(area, collider, add: true);

    public void Remove(Collider collider, Area area) => Each(area, collider, add: false);

    /// Fills `Found` with the colliders whose bounds the area touches.
    public void Search(Area area)
    {
        Found.Clear();
        query++;
        var (x0, x1) = Span(area.Min.X, area.Max.X);
        var (y0, y1) = Span(area.Min.Y, area.Max.Y);
        for (var y = y0; y <= y1; y++)
            for (var x = x0; x <= x1; x++)
                Look(x, y, area);
    }

    /// Fills `Found` with the colliders that lie along a line, and some beside it.
    public void Search(Vector2 from, Vector2 to, Area all)
    {
        var area = Area.Around(from, to);
        if (!area.Touches(all)) { Found.Clear(); return; }
        // Outside of everything there is nothing to look at; that also bounds the number of steps.
        var size = all.Grown(new(Cell));
        if (!size.Touches(new(from, from)) || !size.Touches(new(to, to))) Cut(ref from, ref to, size);

        Found.Clear();
        query++;
        var (x, y) = (Floor(from.X), Floor(from.Y));
        var (lastX, lastY) = (Floor(to.X), Floor(to.Y));
        var way = to - from;
        var (stepX, stepY) = (Math.Sign(way.X), Math.Sign(way.Y));
        var (deltaX, deltaY) = (Cell / MathF.Abs(way.X), Cell / MathF.Abs(way.Y));
        var nextX = way.X == 0 ? float.PositiveInfinity : ((x + (stepX > 0 ? 1 : 0)) * Cell - from.X) / way.X;
        var nextY = way.Y == 0 ? float.PositiveInfinity : ((y + (stepY > 0 ? 1 : 0)) * Cell - from.Y) / way.Y;
        Look(x, y, area);
        for (var steps = Math.Abs(lastX - x) + Math.Abs(lastY - y); steps > 0; steps--)
        {
            if (nextX < nextY) { x += stepX; nextX += deltaX; }
            else { y += stepY; nextY += deltaY; }
            Look(x, y, area);
        }
    }

    void Look(int x, int y, Area area)
    {
        ref var cell = ref cells[(y & Side - 1) * Side + (x & Side - 1)];
        for (var i = 0; i < cell.Count; i++)
        {
            var collider = cell.Items[i];
            if (collider.Query == query) continue;
            collider.Query = query;
            if (collider.Placed.Touches(area)) Found.Add(collider);
        }
    }

    void Each(Area area, Collider collider, bool add)
    {
        var (x0, x1) = Span(area.Min.X, area.Max.X);
        var (y0, y1) = Span(area.Min.Y, area.Max.Y);
        for (var y = y0; y <= y1; y++)
            for (var x = x0; x <= x1; x++)
            {
                ref var cell = ref cells[(y & Side - 1) * Side + (x & Side - 1)];
                if (add)
                {
                    cell.Items ??= new Collider[4];
                    if (cell.Count == cell.Items.Length) Array.Resize(ref cell.Items, 2 * cell.Count);
                    cell.Items[cell.Count++] = collider;
                }
                else
                {
                    var at = Array.IndexOf(cell.Items, collider, 0, cell.Count);
                    cell.Items[at] = cell.Items[--cell.Count];
                    cell.Items[cell.Count] = null!;
                }
            }
    }

    static (int First, int Last) Span(float from, float to)
    {
        var (first, last) = (Floor(from), Floor(to));
        return (first, Math.Min(last, first + Side - 1));
    }

    static int Floor(float place) => (int)MathF.Floor(Math.Clamp(place, -1e6f, 1e6f) / Cell);

    /// Keeps the part of the line that lies in the area.
    static void Cut(ref Vector2 from, ref Vector2 to, Area area)
    {
        var way = to - from;
        float first = 0, last = 1;
        Narrow(area.Min.X, area.Max.X, from.X, way.X, ref first, ref last);
        Narrow(area.Min.Y, area.Max.Y, from.Y, way.Y, ref first, ref last);
        (from, to) = (from + way * first, from + way * Math.Max(first, last));
    }

    static void Narrow(float low, float high, float from, float way, ref float first, ref float last)
    {
        if (way == 0) return;
        var (one, other) = ((low - from) / way, (high - from) / way);
        first = Math.Max(first, Math.Min(one, other));
        last = Math.Min(last, Math.Max(one, other));
    }
}
