using System.Numerics;

namespace Pelmora.Game;

/// Which parts of the scenery the viewer has before him.
public static class StaticSurfaceRules
{
    /// A thing seen from any side: near enough, and clear at its corners and in the middle.
    public static bool Bounds(float x, float y, float radius, float minX, float minY, float maxX, float maxY, Func<float, float, bool>? clear)
    {
        if (!float.IsFinite(x + y + radius + minX + minY + maxX + maxY) || clear is null || minX >= maxX || minY >= maxY || radius <= 0) return false;
        if (Squared(Math.Clamp(x, minX, maxX) - x, Math.Clamp(y, minY, maxY) - y) > radius * radius) return false;
        return clear(minX, minY) && clear(maxX, minY) && clear(minX, maxY) && clear(maxX, maxY) && clear((minX + maxX) / 2, (minY + maxY) / 2);
    }

    /// A wall from a to b, seen from the side to which n points: near enough, and clear at five points.
    public static bool Segment(float x, float y, float radius, float ax, float ay, float bx, float by, float nx, float ny, Func<float, float, bool>? clear)
    {
        if (!float.IsFinite(x + y + radius + ax + ay + bx + by + nx + ny) || clear is null || radius <= 0) return false;
        var (eye, a, way) = (new Vector2(x, y), new Vector2(ax, ay), new Vector2(bx - ax, by - ay));
        var length = way.LengthSquared();
        if (length < 1e-4f || Squared(nx, ny) < 0.5f || Vector2.Dot(eye - (a + way / 2), new(nx, ny)) <= 0) return false;
        var nearest = a + way * Math.Clamp(Vector2.Dot(eye - a, way) / length, 0, 1);
        if (Vector2.DistanceSquared(eye, nearest) > radius * radius) return false;
        for (var i = 0; i < 5; i++)
            if (!clear(ax + way.X * i / 4, ay + way.Y * i / 4)) return false;
        return true;
    }

    public static float Squared(float x, float y) => x * x + y * y;
}
