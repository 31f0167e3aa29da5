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
            if (body.Kind != BodyKind.Dynamic || body.Velocity == Vector2.Zero) continue;
            var velocity = body.Velocity;
            Shift(body, velocity * step, ref velocity);
            body.Velocity = velocity;
        }
        for (var i = 0; i < bodies.Count; i++)
            for (var other = i + 1; other < bodies.Count; other++)
                PushApart(bodies[i], bodies[other]);
    }

    /// Each gives way by half, or one wholly when the other cannot be moved; neither is pushed into a wall.
    void PushApart(Body one, Body other)
    {
        if (one.Kind != BodyKind.Dynamic && other.Kind != BodyKind.Dynamic) return;
        if (one.Capsule is not { IsTrigger: false, Joined: true } first || other.Capsule is not { IsTrigger: false, Joined: true } second) return;
        var (at, half, around) = first.Upright(Flat(one.SceneObject.Position));
        var depth = second.Outline.Depth(at, half, around, out var normal);
        if (depth <= 0) return;
        var still = Vector2.Zero;
        var share = one.Kind == other.Kind ? 0.5f : 1;
        if (one.Kind == BodyKind.Dynamic) Shift(one, normal * (depth * share), ref still);
        if (other.Kind == BodyKind.Dynamic) Shift(other, normal * (-depth * share), ref still);
    }

    void Shift(Body body, Vector2 delta, ref Vector2 velocity)
    {
        var position = body.SceneObject.Position;
        var from = Flat(position);
        var to = body.Capsule is { } capsule ? Slide(capsule, from, delta, ref velocity) : from + delta;
        if (to != from) body.SceneObject.Position = position + Deep(to - from);
    }
}
