namespace Pelmora.Rules.Station;

/// How often participants may command a station engine: 4 at once and 2 a second each, 16 at once and 8 a second together.
sealed class CommandRate
{
    const double Own = 4, OwnPerMs = 0.002, All = 16, AllPerMs = 0.008;

    readonly Dictionary<string, (double Tokens, long At)> buckets = new(StringComparer.Ordinal);
    double allTokens = All;
    long allAt;

    public bool Take(string participant, long now)
    {
        var (tokens, at) = buckets.GetValueOrDefault(participant, (Own, now));
        tokens = Math.Min(Own, tokens + Math.Max(0, now - at) * OwnPerMs);
        allTokens = Math.Min(All, allTokens + Math.Max(0, now - allAt) * AllPerMs);
        allAt = now;
        var granted = Math.Min(tokens, allTokens) >= 1;
        if (granted)
        {
            tokens--;
            allTokens--;
        }
        buckets[participant] = (tokens, now);
        return granted;
    }

    public void Forget(string participant) => buckets.Remove(participant);
}
