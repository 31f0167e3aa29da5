namespace Pelmora.Village;

/// Where one can stand and walk, and the coarse grid of trails on which routes are found.
public sealed class VillageGround
{
    readonly List<Func<Vector2, bool>> blocked = [];
    readonly ulong[] paths;
    readonly int words;

    /// `walkable` answers for a pixel of the map, rows counted from the top.
    public VillageGround(Layout map, TrailMap wildMap, byte[] trail, Func<int, int, bool> walkable)
    {
        this.map = map;
        this.wildMap = wildMap;
        this.trail = trail;
        if (wildMap.step > 0)
        {
            trailWidth = (map.width + wildMap.step - 1) / wildMap.step;
            trailHeight = (map.height + wildMap.step - 1) / wildMap.step;
        }
        if (trail.Length == 0 || trailWidth * trailHeight != trail.Length) throw new InvalidOperationException("Hare trails do not match village dimensions.");
        words = (map.width + 63) / 64;
        paths = new ulong[words * map.height];
        for (var y = 0; y < map.height; y++)
            for (var x = 0; x < map.width; x++)
                if (walkable(x, y)) paths[y * words + x / 64] |= 1ul << x;
    }

    public readonly Layout map;
    public readonly TrailMap wildMap;

    /// A cell is the point (column x step, row x step), not the middle of a square; not 0 is open.
    public readonly byte[] trail;
    public readonly int trailWidth, trailHeight;

    /// What rules put in the way: altars, a broken bridge, the council's and the market's buildings.
    public void Block(Func<Vector2, bool> test) => blocked.Add(test);

    public bool CanStand(Vector2 pixel)
    {
        var x = Nearest(pixel.X);
        var y = Nearest(pixel.Y);
        if (x <= 3 || y <= 3 || x >= map.width - 4 || y >= map.height - 4) return false;
        if (!Open(x - 3, y) || !Open(x + 3, y) || !Open(x, y - 3) || !Open(x, y + 3)) return false;
        return !CornerBlocks(x, y) && !Blocked(pixel);
    }

    /// A corner of something solid is between the feet. Two of its sides would be in the way there: who pushes on at a slant
    /// would be held instead of sliding round it.
    bool CornerBlocks(int x, int y) => !(Open(x - 3, y - 3) && Open(x + 3, y - 3) && Open(x - 3, y + 3) && Open(x + 3, y + 3));

    /// A rule has put something there.
    public bool Blocked(Vector2 pixel)
    {
        foreach (var test in blocked)
            if (test(pixel)) return true;
        return false;
    }

    /// The origin itself is never tested, the end always.
    public bool OpenSegment(Vector2 origin, Vector2 end)
    {
        var steps = Math.Max(1, (int)MathF.Ceiling(Vector2.Distance(origin, end) / 3));
        for (var i = 1; i <= steps; i++)
            if (!CanStand(Vector2.Lerp(origin, end, (float)i / steps))) return false;
        return true;
    }

    /// First along x, then along y from there: a blocked axis slides along the other.
    public Vector2 WalkOnPaths(Vector2 at, Vector2 delta)
    {
        var steps = Math.Max(1, (int)MathF.Ceiling(delta.Length() * 0.5f));
        var step = delta / steps;
        for (var i = 0; i < steps; i++)
        {
            var from = at;
            if (CanStand(at with { X = at.X + step.X })) at.X += step.X;
            if (CanStand(at with { Y = at.Y + step.Y })) at.Y += step.Y;
            if (at == from) at = PastLedge(at, step);
        }
        return at;
    }

    /// A bank that lies aslant has edges like stairs: one pixel of them holds nobody whose way goes on beside it.
    Vector2 PastLedge(Vector2 at, Vector2 step)
    {
        for (var side = -1; side <= 1; side += 2)
        {
            if (Math.Abs(step.Y) > 0.5f * Math.Abs(step.X) && GoesOn(at + new Vector2(side, 0), new(0, MathF.Sign(step.Y)))) return at + new Vector2(side, step.Y);
            if (Math.Abs(step.X) > 0.5f * Math.Abs(step.Y) && GoesOn(at + new Vector2(0, side), new(MathF.Sign(step.X), 0))) return at + new Vector2(step.X, side);
        }
        return at;
    }

    bool GoesOn(Vector2 at, Vector2 way) => CanStand(at) && CanStand(at + way) && CanStand(at + 2 * way) && CanStand(at + 3 * way);

    /// A free place near the origin, as far as possible in the wished direction; the origin when nothing is free.
    public Vector2 DropSpot(Vector2 origin, Vector2 direction, float distance)
    {
        if (direction.LengthSquared() < 0.01f) direction = Vector2.UnitY;
        direction = Vector2.Normalize(direction);
        ReadOnlySpan<int> turns = [0, 45, -45, 90, -90, 135, -135, 180];
        for (var ring = 0; ring < 3; ring++)
            foreach (var turn in turns)
            {
                var (sine, cosine) = MathF.SinCos(turn * MathF.PI / 180);
                var turned = new Vector2(direction.X * cosine - direction.Y * sine, direction.X * sine + direction.Y * cosine);
                var spot = origin + turned * (distance * (1 - 0.32f * ring));
                if (CanStand(spot) && OpenSegment(origin, spot)) return spot;
            }
        return origin;
    }

    /// The cell of a point; points outside belong to the nearest cell of the edge.
    public int Node(Vector2 p) =>
        Math.Clamp(Nearest(p.X / wildMap.step), 0, trailWidth - 1) + Math.Clamp(Nearest(p.Y / wildMap.step), 0, trailHeight - 1) * trailWidth;

    public bool OpenNode(int x, int y) => x >= 0 && x < trailWidth && y >= 0 && y < trailHeight && trail[x + y * trailWidth] != 0;

    public Vector2 TrailPoint(int node) => new(node % trailWidth * wildMap.step, node / trailWidth * wildMap.step);

    bool Open(int x, int y) => (paths[y * words + x / 64] >> x & 1) != 0;

    static int Nearest(float value) => (int)MathF.Round(value);
}
