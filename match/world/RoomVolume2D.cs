using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;

namespace Pelmora.Match;

/// One floor polygon of a room. Several may belong to one room, and polygons of different rooms may overlap.
public sealed class RoomVolume2D : Component
{
    sealed class EnabledVolumes { public readonly List<RoomVolume2D> Volumes = []; }

    PolygonCollider? volume;

    public string Id { get; private set; } = RoomId.MainHall;

    /// The contour in the object's own coordinates. It blocks nothing.
    public void Configure(string id, IReadOnlyList<Vector2> localFloorContour)
    {
        if (string.IsNullOrWhiteSpace(id)) throw new ArgumentException("Room ID cannot be empty.", nameof(id));
        if (localFloorContour is not { Count: >= 3 }) throw new ArgumentException("A room volume requires a floor polygon.", nameof(localFloorContour));
        Id = id;
        volume = SceneObject.Get<PolygonCollider>() ?? SceneObject.Add<PolygonCollider>();
        volume.IsTrigger = true;
        volume.Contour = [.. localFloorContour];
    }

    public bool Contains(Vector2 physicalCenter) =>
        ActiveAndEnabled && (volume ??= SceneObject.Get<PolygonCollider>()) is { ActiveAndEnabled: true } floor && floor.Contains(physicalCenter);

    /// The room of a point. Whoever is in a room stays there for as long as any of its polygons holds him;
    /// else the ordinally smallest of the rooms around the point counts.
    public static bool TryResolve(Vector2 physicalCenter, string? currentRoom, out string? resolvedRoom)
    {
        resolvedRoom = null;
        var volumes = App.Current.State<EnabledVolumes>().Volumes;
        foreach (var each in volumes)
            if (each.Id == currentRoom && each.Contains(physicalCenter))
            {
                resolvedRoom = currentRoom;
                return true;
            }
        foreach (var each in volumes)
            if ((resolvedRoom is null || string.CompareOrdinal(each.Id, resolvedRoom) < 0) && each.Contains(physicalCenter)) resolvedRoom = each.Id;
        return resolvedRoom is not null;
    }

    protected override void OnEnable()
    {
        if ((volume ??= SceneObject.Get<PolygonCollider>()) is { } floor) floor.IsTrigger = true;
        var volumes = App.State<EnabledVolumes>().Volumes;
        if (!volumes.Contains(this)) volumes.Add(this);
    }

    protected override void OnDisable() => App.State<EnabledVolumes>().Volumes.Remove(this);
}
