using System.Numerics;

namespace Pelmora.Engine.Collision;

/// What a query met: how far away, and which way leads out of it.
public readonly record struct Hit(Collider Collider, float Distance, Vector2 Normal);
