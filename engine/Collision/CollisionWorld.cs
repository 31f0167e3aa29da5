using System.Numerics;

namespace Pelmora.Engine.Collision;

/// The solid things of an App, and what can be asked about them. Answers follow every change at once, are exact to a
/// thousandth and cost no memory. Triggers block nothing and are never met.
/// Buffers are the caller's: hits come nearest first, and when there are more than places the nearest stay.
public sealed partial class CollisionWorld
{
    /// What a moving body keeps between itself and a surface.
    public const float Skin = 0.003f;

    /// Surfaces that one movement can slide along.
    const int Slides = 3;

    readonly Grid grid = new();
    readonly List<Collider> moved = [];
    readonly Hit[] met = new Hit[32];
    Area all = Area.Nowhere;

    /// On the ground, places are (x, z) instead of (x, y).
    public bool Ground { get; init; }

    /// A straight line. A start inside a collider is a hit at distance 0.
    public int LineCast(Vector2 from, Vector2 to, Span<Hit> hits)
    {
        var way = to - from;
        var length = way.Length();
        if (!float.IsFinite(length)) return 0;
        Settle();
        grid.Search(from, to, all);
        var direction = length > 0 ? way / length : Vector2.UnitX;
        var count = 0;
        foreach (var collider in grid.Found)
            if (!collider.IsTrigger && collider.Outline.Meet(from, Vector2.Zero, 0, direction, length, out var distance, out var normal))
                Enter(hits, ref count, new(collider, distance, normal));
        return count;
    }

    /// Moves a character's capsule from a place of its object; it never meets itself.
    /// An overlap at the start gives distance 0 and a normal that points out, so that a character can walk free.
    public int Sweep(CapsuleCollider capsule, Vector2 from, Vector2 direction, float distance, Span<Hit> hits)
    {
        var (start, half, around) = capsule.Upright(from);
        var way = Area.Around(start, start + direction * distance).Grown(Vector2.Abs(half) + new Vector2(around));
        if (!way.Finite) return 0;
        Settle();
        grid.Search(way);
        var count = 0;
        foreach (var collider in grid.Found)
            if (collider != capsule && !collider.IsTrigger && collider.Outline.Meet(start, half, around, direction, distance, out var free, out var normal))
                Enter(hits, ref count, new(collider, free, normal));
        return count;
    }

    /// Where a character's object ends that wants to go by `delta`: it slides along what stands still and passes through
    /// other bodies. The velocity loses the part that goes into a surface. Server, prediction and bodies all move by this.
    public Vector2 Slide(CapsuleCollider capsule, Vector2 from, Vector2 delta, ref Vector2 velocity)
    {
        for (var slide = 0; slide < Slides && delta.LengthSquared() > 1e-8f; slide++)
        {
            var distance = delta.Length();
            var direction = delta / distance;
            var count = Sweep(capsule, from, direction, distance + Skin, met);
            var first = 0;
            while (first < count && (Vector2.Dot(direction, met[first].Normal) >= -0.0001f || met[first].Collider.Body is { Kind: not BodyKind.Static })) first++;
            if (first == count) return from + delta;

            var (way, normal) = (Math.Max(0, met[first].Distance - Skin), met[first].Normal);
            velocity = Without(velocity, normal);
            from += direction * way;
            delta = Without(delta - direction * way, normal);
        }
        return from;
    }

    /// What a circle touches. The distance is that of the closest point to its middle, the normal points from there to the middle.
    public int Overlap(Vector2 at, float radius, Span<Hit> hits)
    {
        var around = new Area(at, at).Grown(new(radius));
        if (!around.Finite) return 0;
        Settle();
        grid.Search(around);
        var count = 0;
        foreach (var collider in grid.Found)
        {
            if (collider.IsTrigger) continue;
            var away = at - collider.Outline.ClosestPoint(at);
            var distance = away.Length();
            if (distance > radius) continue;
            if (distance > 0) away /= distance;
            else collider.Outline.Overlaps(at, Vector2.Zero, radius, out away);
            Enter(hits, ref count, new(collider, distance, away));
        }
        return count;
    }

    internal Vector2 Flat(Vector3 place) => Ground ? new(place.X, place.Z) : new(place.X, place.Y);
    internal Vector3 Deep(Vector2 place) => Ground ? new(place.X, 0, place.Y) : new(place, 0);

    internal void Join(Collider collider)
    {
        // A shape without numbers or without end is never met: it would be in the way everywhere.
        var bounds = collider.Outline.Bounds;
        collider.Placed = bounds.Finite ? bounds : Area.Nowhere;
        all = all.With(collider.Placed);
        grid.Add(collider, collider.Placed);
    }

    internal void Leave(Collider collider) => grid.Remove(collider, collider.Placed);

    internal void HasMoved(Collider collider) => moved.Add(collider);

    void Settle()
    {
        if (moved.Count == 0) return;
        foreach (var collider in moved)
        {
            collider.Awaited = false;
            if (!collider.Joined) continue;
            grid.Remove(collider, collider.Placed);
            Join(collider);
        }
        moved.Clear();
    }

    static Vector2 Without(Vector2 way, Vector2 normal)
    {
        var into = Vector2.Dot(way, normal);
        return into < 0 ? way - normal * into : way;
    }

    static void Enter(Span<Hit> hits, ref int count, Hit hit)
    {
        var at = count;
        while (at > 0 && hits[at - 1].Distance > hit.Distance) at--;
        if (at == hits.Length) return;
        if (count < hits.Length) count++;
        for (var i = count - 1; i > at; i--) hits[i] = hits[i - 1];
        hits[at] = hit;
    }
}
