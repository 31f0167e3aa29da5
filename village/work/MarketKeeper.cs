namespace Pelmora.Village;

/// Somebody who trades by day and sleeps behind his door at night.
public sealed class MarketKeeper(string name, string artwork, Vector2 door, Vector2 counter, Vector2 sign, MarketOrder[] wares)
{
    public readonly string name = name, artwork = artwork;
    public readonly Vector2 door = door, counter = counter, sign = sign;
    public readonly MarketOrder[] wares = wares;

    /// What it looks like, where anybody sees it.
    public Drawing? drawing;
    public SpriteRenderer? ink, notice;

    /// How far it has come from its door, 0, to its counter, 1.
    public float progress;
}
