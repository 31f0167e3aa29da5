namespace Hobrin;

/// What a capture is told: for whom, of whom, and the revision of the frame.
public sealed class ObservationContext(string selfHobrinId, string entityId, ulong revision)
{
    public string SelfHobrinId { get; } = selfHobrinId;
    public string EntityId { get; } = entityId;
    public ulong Revision { get; } = revision;
}
