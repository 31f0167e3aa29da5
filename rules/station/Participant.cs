namespace Pelmora.Rules.Station;

/// An approved participant as the session sees it at a refresh.
public sealed record Participant
{
    public string Id { get; init; } = "";
    public string Name { get; init; } = "";
    public string Room { get; init; } = "";
    public double X { get; init; }
    public double Y { get; init; }

    /// The next roster, in the order of the list. `wrong` is what an engine says to one with doubles or too many.
    internal static OrderedDictionary<string, Participant> Listed(IEnumerable<Participant> approved, string wrong)
    {
        var next = new OrderedDictionary<string, Participant>(StringComparer.Ordinal);
        foreach (var participant in approved.Take(Limits.Participants + 1))
            if (!Limits.IsIdentifier(participant.Id) || !next.TryAdd(participant.Id, participant) || next.Count > Limits.Participants)
                throw new ArgumentException(wrong);
        return next;
    }

    /// Whether two rosters hold the same people under the same names.
    internal static bool SamePeople(OrderedDictionary<string, Participant> one, OrderedDictionary<string, Participant> other) =>
        one.Count == other.Count && one.All(known => other.TryGetValue(known.Key, out var found) && found.Name == known.Value.Name);
}
