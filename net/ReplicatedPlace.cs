using System.Numerics;
using Pelmora.Engine.Collision;

namespace Pelmora.Net;

/// The object stands where it stood on the server a little while ago.
public sealed class ReplicatedPlace : NetComponent
{
    const int Kept = 16;

    /// Ms from one place to the next. So long before the first one the object stood where it was spawned.
    const uint Apart = 33;

    readonly (uint Ms, Vector2 At)[] known = new (uint, Vector2)[Kept];
    int count;

    /// How fast the object is seen to move on a client, in units a second.
    public Vector2 Velocity { get; private set; }

    /// Where the server decides, nothing else may push.
    protected internal override void OnSpawned()
    {
        if (IsClient && SceneObject.Get<Body>() is { } body) body.Kind = BodyKind.Kinematic;
    }

    /// Old and doubled ones change nothing.
    internal void Take(uint ms, Vector2 at)
    {
        if (count > 0 && (int)(ms - known[count - 1].Ms) <= 0) return;
        if (count == 0) known[count++] = (ms - Apart, new(SceneObject.Position.X, SceneObject.Position.Y));
        if (count == Kept) Array.Copy(known, 1, known, 0, --count);
        known[count++] = (ms, at);
    }

    /// Between two known places, never beyond the newest. Called every frame: somebody may have moved the object away.
    internal void Show(uint ms, float part)
    {
        if (count == 0) return;
        var later = count - 1;
        while (later > 0 && (int)(known[later - 1].Ms - ms) >= 0) later--;
        var at = known[later].At;
        if (later > 0 && (int)(known[later].Ms - ms) > 0)
        {
            var (before, from) = known[later - 1];
            var apart = (int)(known[later].Ms - before);
            Velocity = (at - from) * (1000f / apart);
            at = from + (at - from) * (((int)(ms - before) + part) / apart);
        }
        SceneObject.Position = new(at, SceneObject.Position.Z);
    }
}
