using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;

namespace Pelmora.Match;

// What can be seen from where in a scene, whoever looks: only `SocialVisibilityOccluder` blocks it.
partial class SocialVisibilitySystem
{
    /// How far one sees where no rules say it.
    public const float UsualRadius = 3.5f;

    /// What sight keeps between itself and what blocks it.
    const float Gap = 0.015f;

    sealed class Met { public readonly Hit[] Hits = new Hit[128]; }

    /// An eye that sees so far sees that point.
    public static bool Sees(Vector2 eye, double radius, Vector2 point) =>
        Vector2.DistanceSquared(eye, point) <= radius * radius && LineOfSight(eye, point);

    /// Nothing between two points blocks sight. A housing does not hide itself: `except` does not count.
    public static bool LineOfSight(Vector2 from, Vector2 to, Collider? except = null) => float.IsPositiveInfinity(Reach(from, to, except));

    /// Where sight from one point towards another ends.
    public static Vector2 SightEndpoint(Vector2 from, Vector2 to)
    {
        var distance = Reach(from, to, null);
        var way = to - from;
        var length = way.Length();
        return distance <= Gap || !(length > 0) ? from : from + way * (Math.Max(0, Math.Min(distance, length) - Gap) / length);
    }

    /// The distance of the nearest thing that blocks sight; endless without one, below 0 when nobody can tell.
    static float Reach(Vector2 from, Vector2 to, Collider? except)
    {
        if (!float.IsFinite(from.X + from.Y + to.X + to.Y)) return -1;
        var hits = App.Current.State<Met>().Hits;
        var count = App.Current.Collision.LineCast(from, to, hits);
        if (count == hits.Length) return -1;
        for (var i = 0; i < count; i++)
            if (hits[i].Collider != except && hits[i].Collider.SceneObject.GetAbove<SocialVisibilityOccluder>() is { ActiveAndEnabled: true }) return hits[i].Distance;
        return float.PositiveInfinity;
    }
}
