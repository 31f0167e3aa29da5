namespace Pelmora.Village;

/// The witch's stall, the engineer and the salvage boxes. The market has not opened yet.
public sealed class VillageMarket
{
    readonly QuarnVillage village;

    public VillageMarket(QuarnVillage village)
    {
        this.village = village;
        village.Ground.Block(MarketBlocks);
    }

    /// Who trades with the acting traveller where it stands, and the salvage that it can search there.
    public MarketKeeper? NearbyMarket() => null;
    public int NearbySalvage() => -1;
    public bool MarketBlocks(Vector2 at) => false;
    public void ResetMarketRound() { }
    public void UpdateMarketDay() { }
    public void UpdateMarketWorld(double time, double dt) { }
}
