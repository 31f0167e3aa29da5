/*
 * Decides in memory which clients hold an observer's seat, and remembers enough to refuse used
 * tickets and ended sessions. Admit makes all its checks first and only then writes to the nonce,
 * generation and seat tables. Remove frees just the seat; nonce and generation stay, so coming
 * back needs a new nonce and a higher generation. Revoke bars a session and names its clients,
 * whose seats last until Remove is called for them.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

/// Who may watch a match. A full table refuses newcomers rather than forgetting what it knows.
public sealed class BroadcastObserverRules
{
    const int MostObservers = 2;
    const int MostEntries = 128;
    const int LongestTicketLife = 60;
    const ulong LastGeneration = 1_000_000;

    readonly Dictionary<ulong, Binding> active = [];
    readonly Dictionary<string, ulong> generations = new(StringComparer.Ordinal);
    readonly Dictionary<string, long> nonces = new(StringComparer.Ordinal);
    readonly HashSet<string> revokedSessions = new(StringComparer.Ordinal);

    public sealed record Binding(ulong Client, BroadcastScope Scope);

    public IReadOnlyCollection<Binding> Active => active.Values;

    public static bool Id(string? text) => Ids.Valid(text);

    /// <summary>
    /// Generation and epoch must not be 0, which is also what an unset number in the message reads
    /// as.
    /// </summary>
    public static bool ValidScope(BroadcastScope? scope) =>
        scope is not null && Id(scope.MatchId) && Id(scope.BroadcastSessionId) && Id(scope.ObserverId)
        && scope.ConnectionGeneration is >= 1 and <= LastGeneration && scope.ViewEpoch != 0;

    public static bool SameScope(BroadcastScope? one, BroadcastScope? other) => one is not null && other is not null && one.Equals(other);

    public bool Contains(ulong client) => active.ContainsKey(client);
    public Binding? Find(ulong client) => active.GetValueOrDefault(client);
    public void Remove(ulong client) => active.Remove(client);

    /// Times in Unix seconds. A refusal changes nothing, except that expired nonces go.
    public bool Admit(ulong client, BroadcastScope? scope, string? nonce, long expiry, long now)
    {
        // A nonce may go once its expiry is reached, because the expiry check below refuses that
        // ticket from the same second on.
        foreach (var (old, end) in nonces)
            if (end <= now) nonces.Remove(old);

        if (scope is null || nonce is null || !ValidScope(scope) || !Id(nonce)) return false;
        // With now at 1000, expiries from 1001 to 1060 pass.
        if (expiry <= now || expiry - now > LongestTicketLife) return false;
        // Revoked sessions are never forgotten. Once 128 are noted, nobody is admitted, since
        // Revoke can't note another.
        if (revokedSessions.Count >= MostEntries || revokedSessions.Contains(scope.BroadcastSessionId)) return false;
        if (active.Count >= MostObservers || active.ContainsKey(client)) return false;
        if (nonces.Count >= MostEntries || nonces.ContainsKey(nonce)) return false;
        foreach (var (_, present) in active.Values)
            if (present.ObserverId == scope.ObserverId || present.BroadcastSessionId == scope.BroadcastSessionId) return false;

        var key = scope.BroadcastSessionId + ":" + scope.ObserverId;
        // After generation 3 only 4 or higher passes for this pair. A full table refuses new pairs
        // but still lets known ones advance.
        if (generations.TryGetValue(key, out var last) ? scope.ConnectionGeneration <= last : generations.Count >= MostEntries) return false;

        nonces[nonce] = expiry;
        generations[key] = scope.ConnectionGeneration;
        // The clone keeps the binding as it was checked, even if the caller changes its message
        // later.
        active[client] = new(client, scope.Clone());
        return true;
    }

    /// Gives the clients that watch this session. Their bindings go when their connections have ended.
    public ulong[] Revoke(string session)
    {
        if (!Id(session)) return [];
        if (revokedSessions.Count < MostEntries) revokedSessions.Add(session);
        // A new array, so the caller can call Remove while going through it.
        return [.. active.Values.Where(each => each.Scope.BroadcastSessionId == session).Select(each => each.Client)];
    }
}
