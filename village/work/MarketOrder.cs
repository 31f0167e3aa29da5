namespace Pelmora.Village;

public enum MarketOperation : byte { Buy, Make, Salvage }

public readonly record struct Supply(QuarnItem item, int count);

/// A ware: what it gives, what it costs and what making it uses up.
public sealed class MarketOrder(QuarnItem item, int pieces, int price, params Supply[] ingredients)
{
    public readonly QuarnItem item = item;
    public readonly int pieces = pieces;
    public readonly int price = price;
    public readonly Supply[] ingredients = ingredients;
}
