using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Match;

/// Gives a thing in a scene a stable id and the room it belongs to.
public sealed class WorldEntity : Component
{
    /// Made up when the scene gives none.
    public string EntityId { get; set; } = "";
    public string RoomId { get; set; } = "";
    public Vector2 Position => new(SceneObject.Position.X, SceneObject.Position.Y);

    protected override void OnWake()
    {
        if (string.IsNullOrWhiteSpace(EntityId)) EntityId = Ids.New();
    }
}
