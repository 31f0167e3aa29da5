using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Net;

namespace Pelmora.Match;

/// The room that a character stands in. The server finds it from the character's feet, everybody reads it.
[Priority(50)]
public sealed class NetworkRoomMembership : NetComponent
{
    /// The revision is 0 at spawn and grows by one with every change of room.
    public readonly record struct Membership(string Room, uint Revision);

    static readonly ValueFormat<Membership> format = new(new("", 0),
        static (writer, value) => writer.Text(value.Room).UInt32(value.Revision),
        static (ref NetReader reader, out Membership value) =>
        {
            var read = reader.Text(out var room, LongestRoomId) & reader.UInt32(out var revision);
            value = new(room, revision);
            return read;
        },
        static value => value with { Room = Formats.FitText(value.Room, LongestRoomId + 3) });

    const int LongestRoomId = 61;

    Replicated<Membership> membership = null!;
    HobrinCharacter? hobrin;
    CapsuleCollider? feet;
    bool initialized;

    public string CurrentRoomId => membership.Value.Room is { Length: > 0 } room ? room : RoomId.MainHall;
    public uint Revision => membership.Value.Revision;

    /// The room before, the room now, the revision. The first assignment is no change.
    public event Action<string, string, uint>? RoomChanged;

    protected override void OnWake()
    {
        hobrin = SceneObject.Get<HobrinCharacter>();
        feet = SceneObject.Get<CapsuleCollider>();
        membership = Value("membership", format);
    }

    protected override void OnSpawned()
    {
        initialized = false;
        membership.Changed += OnChanged;
        if (IsServer) membership.Value = new(Resolve(null) ?? RoomId.MainHall, 0);
        Tell(CurrentRoomId);
        initialized = true;
    }

    protected override void OnDespawned()
    {
        initialized = false;
        membership.Changed -= OnChanged;
    }

    /// Outside all polygons a character keeps its last room.
    protected override void OnLateUpdate()
    {
        if (!IsSpawned || !IsServer) return;
        var current = CurrentRoomId;
        if (Resolve(current) is { } room && room != current) membership.Value = new(room, Revision + 1);
    }

    void Tell(string room)
    {
        if (hobrin is not null) hobrin.RoomId = room;
    }

    string? Resolve(string? current) =>
        feet is not null && RoomVolume2D.TryResolve(feet.Bounds.Center, current, out var room) ? room : null;

    void OnChanged(Membership previous, Membership current)
    {
        Tell(current.Room);
        if (initialized && previous.Room.Length > 0 && previous.Room != current.Room) RoomChanged?.Invoke(previous.Room, current.Room, current.Revision);
    }
}
