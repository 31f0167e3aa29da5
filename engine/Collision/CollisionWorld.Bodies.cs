using System.Numerics;

namespace Pelmora.Engine.Collision;

/// Bodies move after the callbacks of each fixed step.
public sealed partial class CollisionWorld
{
    readonly List<Body> bodies = [];

    internal void Join(Body body) => bodies.Add(body);
    internal void Leave(Body body) => bodies.Remove(body);

    internal void MoveBodies(float step)
    {
        for (var i = 0; i < bodies.Count; i++)
        {
            var body = bodies[i];
            body.Moves = body.Velocity != Vector2.Zero;
            if (body.Kind != BodyKind.Dynamic || body.Velocity == Vector2.Zero) continue;
            var velocity = body.Velocity;
            Shift(body, velocity * step, ref velocity);
            body.Velocity = velocity;
        }
        for (var i = 0; i < bodies.Count; i++)
            for (var other = i + 1; other < bodies.Count; other++)
                PushApart(bodies[i], bodies[other]);
    }

    /// Where an upright capsule can stand that must not be inside others; it is not pushed into a wall.
    public Vector2 Beside(CapsuleCollider capsule, Vector2 position)
    {
        foreach (var other in bodies)
        {
            if (other.SceneObject == capsule.SceneObject || other.Capsule is not { IsTrigger: false, Joined: true } standing) continue;
            var (at, half, around) = capsule.Upright(position);
            var depth = standing.Outline.Depth(at, half, around, out var normal);
            var still = Vector2.Zero;
            if (depth > 0) position = Slide(capsule, position, normal * depth, ref still);
        }
        return position;
    }

    /// Whoever stands stays: the one that came gives way. Two that move, or that were put into each other, share it.
    /// Neither is pushed into a wall.
    void PushApart(Body one, Body other)
    {
        if (one.Kind != BodyKind.Dynamic && other.Kind != BodyKind.Dynamic) return;
        if (one.Capsule is not { IsTrigger: false, Joined: true } first || other.Capsule is not { IsTrigger: false, Joined: true } second) return;
        var (at, half, around) = first.Upright(Flat(one.SceneObject.Position));
        var depth = second.Outline.Depth(at, half, around, out var normal);
        if (depth <= 0) return;
        var still = Vector2.Zero;
        var share = one.Kind != other.Kind ? one.Kind == BodyKind.Dynamic ? 1 : 0 : one.Moves == other.Moves ? 0.5f : one.Moves ? 1 : 0;
        if (share > 0) Shift(one, normal * (depth * share), ref still);
        if (share < 1) Shift(other, normal * (depth * (share - 1)), ref still);
    }

    void Shift(Body body, Vector2 delta, ref Vector2 velocity)
    {
        var position = body.SceneObject.Position;
        var from = Flat(position);
        var to = body.Capsule is { } capsule ? Slide(capsule, from, delta, ref velocity) : from + delta;
        if (to != from) body.SceneObject.Position = position + Deep(to - from);
    }
}
