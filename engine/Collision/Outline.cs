using System.Numerics;

namespace Pelmora.Engine.Collision;

/// A shape in the world: a point, a line or the inside of one closed contour, and all that is nearer to it than its radius.
/// Circles, capsules, boxes and polygons are all of this kind.
sealed class Outline
{
    const float Tiny = 1e-6f;

    Vector2[] points = [];
    int count;
    float radius;

    public Area Bounds { get; private set; }

    bool Closed => count > 2;
    int Lines => Closed ? count : count - 1;

    /// The room for `size` points; `Finish` makes a shape of what was written there.
    public Span<Vector2> Begin(int size)
    {
        if (points.Length < size) points = new Vector2[size];
        count = size;
        return points.AsSpan(0, size);
    }

    public void Finish(float around)
    {
        radius = around;
        if (Closed && Twice(points.AsSpan(0, count)) < 0) Array.Reverse(points, 0, count);
        var bounds = new Area(points[0], points[0]);
        for (var i = 1; i < count; i++) bounds = bounds.With(new(points[i], points[i]));
        Bounds = bounds.Grown(new(around));
    }

    public bool Contains(Vector2 point) => Holds(point) || radius > 0 && Nearest(point, point, out _, out _) <= radius * radius;

    /// The point itself when it lies inside.
    public Vector2 ClosestPoint(Vector2 point)
    {
        if (Holds(point)) return point;
        var away = MathF.Sqrt(Nearest(point, point, out var own, out _));
        return away <= radius ? point : own + (point - own) * (radius / away);
    }

    /// Moves a capsule along a direction of length 1: the line from `from` - `half` to `from` + `half` and all within `around` of it.
    /// Without length and width it is a point, and the movement a line of sight. A start inside is met at distance 0.
    public bool Meet(Vector2 from, Vector2 half, float around, Vector2 direction, float length, out float distance, out Vector2 normal)
    {
        distance = 0;
        if (Overlaps(from, half, around, out normal)) return true;

        distance = length;
        var reach = radius + around;
        if (reach <= 0) return Cross(from, direction, ref distance, ref normal);
        var moving = half != Vector2.Zero;
        var met = false;
        for (var i = 0; i < count; i++)
        {
            var a = points[i];
            met |= MeetPoint(a - half, reach, from, direction, ref distance, ref normal);
            if (moving)
            {
                met |= MeetPoint(a + half, reach, from, direction, ref distance, ref normal);
                met |= MeetSide(a - half, a + half, reach, from, direction, ref distance, ref normal);
            }
            if (i == Lines) continue;
            var b = points[i + 1 < count ? i + 1 : 0];
            met |= MeetSide(a - half, b - half, reach, from, direction, ref distance, ref normal);
            if (moving) met |= MeetSide(a + half, b + half, reach, from, direction, ref distance, ref normal);
        }
        return met;
    }

    /// Whether a capsule stands in this shape, and the shortest way out.
    public bool Overlaps(Vector2 at, Vector2 half, float around, out Vector2 normal) => Depth(at, half, around, out normal) > 0;

    /// How far a capsule must move along the normal to stand free; 0 or less when it does.
    public float Depth(Vector2 at, Vector2 half, float around, out Vector2 normal)
    {
        normal = default;
        if (!Bounds.Touches(new Area(at, at).Grown(Vector2.Abs(half) + new Vector2(around)))) return 0;
        var reach = radius + around;
        if (Closed && (Holds(at) || half != Vector2.Zero && Nearest(at - half, at + half, out _, out _) <= 0)) return reach + WayOut(at, half, out normal);
        if (reach <= 0) return 0;
        var square = Nearest(at - half, at + half, out var own, out var other);
        if (square >= reach * reach) return 0;
        var away = MathF.Sqrt(square);
        // Lines that cross have no nearest points that could tell the way.
        normal = away > Tiny ? (other - own) / away : Unit(at - Bounds.Center);
        return reach - away;
    }

    /// Whether the contour itself, without the radius, has the point inside. Neighbours with a common side never share a point.
    bool Holds(Vector2 point)
    {
        if (!Closed) return false;
        var inside = false;
        for (int i = 0, before = count - 1; i < count; before = i++)
        {
            var (a, b) = (points[i], points[before]);
            if (a.Y > point.Y != b.Y > point.Y && point.X < (b.X - a.X) * (point.Y - a.Y) / (b.Y - a.Y) + a.X) inside = !inside;
        }
        return inside;
    }

    /// The side with the shortest way out for a line that lies inside.
    float WayOut(Vector2 at, Vector2 half, out Vector2 normal)
    {
        var best = float.PositiveInfinity;
        normal = Vector2.UnitY;
        for (var i = 0; i < count; i++)
        {
            var a = points[i];
            var along = points[i + 1 < count ? i + 1 : 0] - a;
            var outward = Unit(new(along.Y, -along.X));
            var depth = Vector2.Dot(a - at, outward) + MathF.Abs(Vector2.Dot(half, outward));
            if (depth < 0 || depth >= best) continue;
            (best, normal) = (depth, outward);
        }
        return float.IsFinite(best) ? best : 0;
    }

    /// The squared distance between the line from `a` to `b` and the nearest of this shape's own.
    float Nearest(Vector2 a, Vector2 b, out Vector2 own, out Vector2 other)
    {
        var best = float.PositiveInfinity;
        own = other = default;
        for (var i = 0; i < Math.Max(Lines, 1); i++)
        {
            var square = Between(points[i], points[i + 1 < count ? i + 1 : 0], a, b, out var here, out var there);
            if (square >= best) continue;
            (best, own, other) = (square, here, there);
        }
        return best;
    }

    /// The nearest points of two lines. Either may be a single point. Lines that do not cross are nearest at an end.
    static float Between(Vector2 a, Vector2 b, Vector2 c, Vector2 d, out Vector2 own, out Vector2 other)
    {
        if (Crossing(a, b, c, d))
        {
            own = other = (a + b) * 0.5f;
            return 0;
        }
        (own, other) = (On(a, b, c), c);
        var best = Vector2.DistanceSquared(own, other);
        Better(On(a, b, d), d, ref best, ref own, ref other);
        if (a == b && c == d) return best;
        Better(a, On(c, d, a), ref best, ref own, ref other);
        Better(b, On(c, d, b), ref best, ref own, ref other);
        return best;
    }

    static void Better(Vector2 here, Vector2 there, ref float best, ref Vector2 own, ref Vector2 other)
    {
        var square = Vector2.DistanceSquared(here, there);
        if (square < best) (best, own, other) = (square, here, there);
    }

    static Vector2 On(Vector2 a, Vector2 b, Vector2 point)
    {
        var along = b - a;
        var square = along.LengthSquared();
        return square > 0 ? a + along * Math.Clamp(Vector2.Dot(point - a, along) / square, 0, 1) : a;
    }

    static bool Crossing(Vector2 a, Vector2 b, Vector2 c, Vector2 d) =>
        Side(a, b, c) * Side(a, b, d) < 0 && Side(c, d, a) * Side(c, d, b) < 0;

    static float Side(Vector2 a, Vector2 b, Vector2 point) => (b.X - a.X) * (point.Y - a.Y) - (b.Y - a.Y) * (point.X - a.X);

    /// The first side that a line of sight crosses. Both sides of a corner ask it the same question, so that none slips through.
    bool Cross(Vector2 from, Vector2 direction, ref float distance, ref Vector2 normal)
    {
        if (!Closed) return false;
        var met = -1;
        var a = points[count - 1] - from;
        var leftOfA = direction.X * a.Y - direction.Y * a.X;
        for (var i = 0; i < count; i++)
        {
            var b = points[i] - from;
            var leftOfB = direction.X * b.Y - direction.Y * b.X;
            if (leftOfA > 0 != leftOfB > 0)
            {
                var way = Vector2.Dot(a + (b - a) * (leftOfA / (leftOfA - leftOfB)), direction);
                if (way >= 0 && way < distance) (distance, met) = (way, i);
            }
            (a, leftOfA) = (b, leftOfB);
        }
        if (met < 0) return false;
        var side = points[met] - points[met > 0 ? met - 1 : count - 1];
        normal = Unit(new(side.Y, -side.X));
        return true;
    }

    static bool MeetSide(Vector2 a, Vector2 b, float reach, Vector2 from, Vector2 direction, ref float distance, ref Vector2 normal)
    {
        var along = b - a;
        var size = along.Length();
        if (size < Tiny) return false;
        along /= size;
        var side = new Vector2(along.Y, -along.X);
        var height = Vector2.Dot(from - a, side);
        if (height < 0) (height, side) = (-height, -side);
        var approach = -Vector2.Dot(direction, side);
        if (approach < Tiny) return false;
        var way = Math.Max(0, (height - reach) / approach);
        if (way >= distance) return false;
        var at = Vector2.Dot(from + direction * way - a, along);
        if (at < 0 || at > size) return false;
        (distance, normal) = (way, side);
        return true;
    }

    static bool MeetPoint(Vector2 point, float reach, Vector2 from, Vector2 direction, ref float distance, ref Vector2 normal)
    {
        var to = point - from;
        var ahead = Vector2.Dot(to, direction);
        if (ahead <= 0) return false;
        var aside = to.X * direction.Y - to.Y * direction.X;
        var rest = reach * reach - aside * aside;
        if (rest <= 0) return false;
        var way = Math.Max(0, ahead - MathF.Sqrt(rest));
        if (way >= distance) return false;
        (distance, normal) = (way, Unit(from + direction * way - point));
        return true;
    }

    static Vector2 Unit(Vector2 vector)
    {
        var length = vector.Length();
        return length > Tiny ? vector / length : Vector2.UnitY;
    }

    static float Twice(ReadOnlySpan<Vector2> contour)
    {
        var area = 0f;
        var before = contour[^1];
        foreach (var point in contour)
        {
            area += before.X * point.Y - before.Y * point.X;
            before = point;
        }
        return area;
    }
}
