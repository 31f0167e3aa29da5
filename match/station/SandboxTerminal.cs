using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Match;

/// A terminal of a sandbox match: which thing it is, and where one stands to use it.
public abstract class SandboxTerminal : Component
{
    /// All that is true of one kind. `Before` leads from the thing to the middle of a person who stands before it.
    protected sealed record Facts(string EntityId, string DisplayName, string RoomId, float Radius, Vector2 Before);

    protected abstract Facts Own { get; }

    public string EntityId => Own.EntityId;
    public string DisplayName => Own.DisplayName;
    public string RoomId => Own.RoomId;
    public float Radius => Own.Radius;

    /// Where a person's middle is measured from.
    public Vector2 InteractionPoint => new Vector2(SceneObject.Position.X, SceneObject.Position.Y) + Own.Before;

    /// The server takes only terminals whose entity is the one that they stand for.
    public bool Works => ActiveAndEnabled && SceneObject.Get<WorldEntity>() is { } entity && Names(entity);
    protected virtual bool Names(WorldEntity entity) => entity.EntityId == EntityId;

    public bool Reaches(Vector2 person) => Exists && Vector2.DistanceSquared(person, InteractionPoint) <= Radius * Radius;
}
