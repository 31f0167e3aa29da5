using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Match;

/// A terminal of the station modes: where one stands to use it.
public abstract class StationTerminal : Component
{
    public abstract string EntityId { get; }
    public abstract string DisplayName { get; }
    public abstract float Radius { get; }

    /// Where a person's middle is measured from.
    public Vector2 InteractionPoint => new Vector2(SceneObject.Position.X, SceneObject.Position.Y) + Before;
    protected abstract Vector2 Before { get; }

    /// The server takes only terminals whose entity is the one that they stand for.
    public bool Works => ActiveAndEnabled && SceneObject.Get<WorldEntity>() is { } entity && Names(entity);
    protected virtual bool Names(WorldEntity entity) => entity.EntityId == EntityId;

    public bool Reaches(Vector2 person) => Exists && Vector2.DistanceSquared(person, InteractionPoint) <= Radius * Radius;
}
