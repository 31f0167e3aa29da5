namespace Pelmora.Village;

/// Somebody who trades by day and sleeps behind his door at night.
public sealed class MarketKeeper(string name, string artwork, Vector2 door, Vector2 counter, Vector2 sign, MarketOrder[] wares)
{
    public readonly string name = name, artwork = artwork;
    public readonly Vector2 door = door, counter = counter, sign = sign;
    public readonly MarketOrder[] wares = wares;
}
