namespace Pelmora.Rules;

/// How often an engine takes commands: of one sender 4 at once and 2 a second, of all together 16 at once and 8 a second.
/// Counted in thousandths of a command, so that no command is lost to rounding.
sealed class CommandRate
{
    const long Command = 1_000, Own = 4 * Command, OwnPerMs = 2, All = 16 * Command, AllPerMs = 8;

    readonly Dictionary<string, Bucket> buckets = new(StringComparer.Ordinal);
    Bucket all = new(All, 0);

    readonly record struct Bucket(long Tokens, long At)
    {
        public Bucket Refilled(long now, long most, long perMs) =>
            new(Math.Min(most, Tokens + Math.Clamp(now - At, 0, most / perMs) * perMs), now);
    }

    /// Takes one command off both buckets, or nothing off either.
    public bool Take(string sender, long now)
    {
        var own = buckets.TryGetValue(sender, out var known) ? known.Refilled(now, Own, OwnPerMs) : new(Own, now);
        all = all.Refilled(now, All, AllPerMs);
        var granted = own.Tokens >= Command && all.Tokens >= Command;
        if (granted)
        {
            own = own with { Tokens = own.Tokens - Command };
            all = all with { Tokens = all.Tokens - Command };
        }
        buckets[sender] = own;
        return granted;
    }

    public void Forget(string sender) => buckets.Remove(sender);
}
