namespace Pelmora.Match;

partial class MatchSession
{
    /// The characters of all approved players who are connected, in the order of their connections. A participant with
    /// two of them counts once, with the newer one.
    public IReadOnlyCollection<NetworkCharacter> ApprovedPlayers
    {
        get
        {
            var players = new OrderedDictionary<string, NetworkCharacter>(StringComparer.Ordinal);
            foreach (var client in network.ConnectedClientIds)
                if (approvals.ContainsKey(client) && network.PlayerObjectOf(client)?.SceneObject.Get<NetworkCharacter>() is { IsSpawned: true } character
                    && character.AuthoritativeHobrinId is { Length: > 0 } hobrin
                    && (!players.TryGetValue(hobrin, out var other) || other.OwnerClientId < client)) players[hobrin] = character;
            return players.Values;
        }
    }
}
