using System.Numerics;
using Pelmora.Engine;
using Pelmora.Rules.Social;

namespace Pelmora.Match;

/// A terminal of the social mode: a task, the meeting table or life support.
public sealed class SocialTerminal2D : Component
{
    public const string Task = SocialMatchAuthority.TaskKind, Meeting = SocialMatchAuthority.MeetingKind, LifeSupport = SocialMatchAuthority.LifeSupportKind;

    public string EntityId { get; private set; } = "";
    public string RoomId { get; private set; } = "";
    public string Kind { get; private set; } = "";

    /// The task offered here; empty for every other kind.
    public string TaskId { get; private set; } = "";

    /// Where a character's root stands in front of it.
    public Vector2 ApproachPoint { get; private set; }
    public Vector2 InteractionPoint => new(SceneObject.Position.X, SceneObject.Position.Y);
    public float Radius => 1.25f;

    public void Configure(string id, string room, string terminalKind, string? task, Vector2 rootApproach)
    {
        if (string.IsNullOrWhiteSpace(id) || string.IsNullOrWhiteSpace(room) || terminalKind is not (Task or Meeting or LifeSupport)
            || terminalKind == Task && string.IsNullOrWhiteSpace(task)) throw new ArgumentException("Invalid authored Social terminal.");
        (EntityId, RoomId, Kind, ApproachPoint) = (id, room, terminalKind, rootApproach);
        TaskId = terminalKind == Task ? task! : "";
    }
}
