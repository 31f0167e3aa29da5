namespace Pelmora.Game;

/// Decides whether a kill may be shown: it is of this match, for this player, recent, and was not shown before.
public sealed class PresentationLedger
{
    const int MostRemembered = 256, LongestId = 128;
    const long Oldest = 3000, MostAhead = 1000;

    readonly HashSet<string> seen = new(StringComparer.Ordinal);
    readonly Queue<string> order = [];
    string match = "";

    public int Count => seen.Count;

    /// Times in Unix milliseconds.
    public bool Accept(string expectedMatch, string self, string eventMatch, string recipient, string id, string bodyId, string victim, float x, float y, long at, long now)
    {
        if (expectedMatch.Length == 0 || expectedMatch != eventMatch || self.Length == 0 || self != recipient) return false;
        if (!Ids.Valid(id) || !Ids.Valid(bodyId) || victim.Length is 0 or > LongestId) return false;
        if (!float.IsFinite(x) || !float.IsFinite(y) || at <= 0 || at < now - Oldest || at > now + MostAhead) return false;
        if (expectedMatch != match)
        {
            seen.Clear();
            order.Clear();
            match = expectedMatch;
        }
        if (!seen.Add(id)) return false;
        order.Enqueue(id);
        if (order.Count > MostRemembered) seen.Remove(order.Dequeue());
        return true;
    }
}
