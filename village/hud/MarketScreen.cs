namespace Pelmora.Village;

/// The wares of a keeper.
public sealed class MarketScreen(QuarnVillage village, HudKit kit)
{
    readonly QuarnVillage village = village;
    readonly HudKit kit = kit;

    public MarketKeeper? openMarket;
    public bool MarketOpen => openMarket is not null;

    public void DrawMarketHud(VillageHud hud, float w, float h) { }

    /// True when the input was for the market.
    public bool UpdateMarketInput(VillageHud hud, float w, float h, Engine.Input.Keyboard? keys, bool click) => false;
    public void CloseMarket() => openMarket = null;
}
