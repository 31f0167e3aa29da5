namespace Pelmora.Village;

/// The witch's stall, the engineer and the salvage boxes. The market has not opened yet.
public sealed class VillageMarket
{
    public bool MarketBlocks(Vector2 at) => false;
    public void UpdateMarketDay() { }
    public void UpdateMarketWorld(double time, double dt) { }
    public void CloseMarket() { }
}
