using System.Numerics;

namespace Pelmora.Engine.Collision;

public enum BodyKind { Static, Kinematic, Dynamic }

/// Makes the colliders of its object movable. A dynamic body has a velocity and nothing else: no weight, drag or turning.
public sealed class Body : Component
{
    CapsuleCollider? capsule;

    public BodyKind Kind { get; set; } = BodyKind.Dynamic;

    /// Units a second. Only a dynamic body moves by it.
    public Vector2 Velocity { get; set; }

    /// In the step under way it goes somewhere by itself.
    internal bool Moves { get; set; }

    internal CapsuleCollider? Capsule => capsule is { Exists: true } ? capsule : capsule = SceneObject.Get<CapsuleCollider>();

    protected internal override void OnEnable() => App.Collision.Join(this);
    protected internal override void OnDisable() => App.Collision.Leave(this);
}
