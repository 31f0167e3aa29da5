/*
 * Checks trade at the two counters, the salvage caches and the market panel in a tiny village.
 * Stand prepares a test: it sets the time to 0.4, puts the acting traveller at a counter and
 * empties the bag. The tests then call ApplyMarket directly or go through keys and the mouse, and
 * read the outcome from coins, bag and message. Coins and bag carry over from step to step within
 * a test, so the steps depend on their order.
 */
using Hobrin.Presentation;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public class MarketTests
{
    /// A day at the counter of the witch or the engineer, in a village as large as theirs.
    static (QuarnVillage Village, PocketOwner Owner) Stand(TinyVillage tiny, bool engineer = false)
    {
        var village = tiny.Village;
        village.Clock.timeOfDay = 0.4;
        var who = village.Cast.Acting;
        who.feet = engineer ? village.Market.engineerKeeper.counter : village.Market.witchKeeper.counter;
        var owner = village.Satchels.Owner(who.localResident);
        for (var i = 0; i < QuarnSatchel.Size; i++) owner.bag.RemoveAt(i, 99);
        return (village, owner);
    }

    /// <summary>
    /// Gives the index that ApplyMarket takes as its choice, or -1 for an item that is not in the
    /// list.
    /// </summary>
    static int PlaceOf(QuarnItem item, MarketOrder[] wares) => Array.FindIndex(wares, ware => ware.item == item);

    [Fact]
    public void A_ware_is_bought_as_a_whole_or_not_at_all()
    {
        using var tiny = new TinyVillage();
        var (village, owner) = Stand(tiny);
        var bolts = PlaceOf(QuarnItem.Bolt, WitchStock);
        village.Market.ApplyMarket(MarketOperation.Buy, bolts);
        Assert.Equal(("Не хватает монет", 3, 0), (village.Messages.runeMessage, owner.coins, owner.bag.Total(QuarnItem.Bolt)));
        owner.coins = 20;
        foreach (var kind in new[] { QuarnItem.Oil, QuarnItem.Bread, QuarnItem.Cloth, QuarnItem.Resin }) owner.bag.Add(kind, 1);
        // The other four kinds hold a place each and the bolts are two short of their limit, so
        // two more would fit. The ware is larger than that and is refused whole, with the coins
        // untouched.
        owner.bag.Add(QuarnItem.Bolt, QuarnSatchel.Limit(QuarnItem.Bolt) - 2);
        village.Market.ApplyMarket(MarketOperation.Buy, bolts);
        Assert.Equal(("В сумке нет места", 20, 2), (village.Messages.runeMessage, owner.coins, owner.bag.RoomFor(QuarnItem.Bolt)));
        // One bolt less makes room for three, which is just what the ware holds: room goes from 3
        // to 0 and coins from 20 to 16.
        owner.bag.RemoveAt(4, 1);
        village.Market.ApplyMarket(MarketOperation.Buy, bolts);
        Assert.Equal(("Куплено · Тупой болт", 16, 0), (village.Messages.runeMessage, owner.coins, owner.bag.RoomFor(QuarnItem.Bolt)));

        // Whoever asks the wrong keeper, or for what nobody has, gets nothing.
        foreach (var (operation, choice) in new[] { (MarketOperation.Make, 0), (MarketOperation.Buy, WitchStock.Length), (MarketOperation.Buy, -1), ((MarketOperation)3, 0) })
            village.Market.ApplyMarket(operation, choice);
        // The time at which the panel test finds the market closed, so even a listed ware takes no
        // coins.
        village.Clock.timeOfDay = 0.755;
        village.Market.ApplyMarket(MarketOperation.Buy, 0);
        Assert.Equal(16, owner.coins);
    }

    [Fact]
    public void What_is_used_up_makes_room_for_what_is_made()
    {
        // The order of the replacements matters: with 600 turned into 800 first, the next step
        // would make that 1200 as well. Resize gives the draft the same 1200 by 800 as the layout
        // text.
        using var tiny = new TinyVillage(TinyVillage.Layout().Replace("800", "1200").Replace("600", "800"), change: draft => draft.Resize(1200, 800));
        var (village, owner) = Stand(tiny, engineer: true);
        Assert.Equal(village.Market.engineerKeeper, village.Market.NearbyMarket());
        var crossbow = PlaceOf(QuarnItem.Crossbow, EngineerRecipes);
        foreach (var kind in new[] { QuarnItem.Oil, QuarnItem.Bread, QuarnItem.Cloth, QuarnItem.Resin }) owner.bag.Add(kind, 1);
        // Copper takes the last place in the bag. The crossbow fits only because the two copper
        // and the resin it uses up leave their places first.
        owner.bag.Add(QuarnItem.Copper, 2);
        owner.coins = 2;
        // With 2 coins, one too few, nothing may be used up, so the copper must still be there.
        village.Market.ApplyMarket(MarketOperation.Make, crossbow);
        Assert.Equal((2, 2), (owner.coins, owner.bag.Total(QuarnItem.Copper)));
        owner.coins = 3;
        village.Market.ApplyMarket(MarketOperation.Make, crossbow);
        Assert.Equal((0, 0, 0, 1), (owner.coins, owner.bag.Total(QuarnItem.Copper), owner.bag.Total(QuarnItem.Resin), owner.bag.Total(QuarnItem.Crossbow)));
    }

    [Fact]
    public void Scrap_is_found_once_a_day()
    {
        using var tiny = new TinyVillage();
        var (village, owner) = Stand(tiny);
        var cache = village.Market.villageSalvage[0];
        village.Cast.Acting.feet = SalvageSites[0][cache.site];
        // Noted beforehand, to compare with the bag after the cache has been emptied.
        var (item, count) = (cache.contents.item, cache.contents.count);
        for (var i = 0; i < 5; i++) owner.bag.Add(i % 2 == 0 ? QuarnItem.Snare : QuarnItem.Crossbow, 99);
        // Fills what is left until the find has no room. The second condition ends the loop when
        // nothing more can be added.
        while (owner.bag.RoomFor(item) > 0 && owner.bag.Add(QuarnItem.SunPowder, 99) > 0) { }
        tiny.Press(Key.F5);
        Assert.Equal(("Освободи место в сумке", false), (village.Messages.runeMessage, cache.emptied));
        for (var i = 0; i < QuarnSatchel.Size; i++) owner.bag.RemoveAt(i, 99);
        // Pressed three times, but the bag must hold the contents once.
        for (var i = 0; i < 3; i++) tiny.Press(Key.F5);
        Assert.Equal((count, true), (owner.bag.Total(item), cache.emptied));

        // At night the box stays empty; in the morning it stands elsewhere and is full.
        var before = cache.site;
        // Night and morning get a tick each, so the village sees both times in turn; only the
        // morning may refill the cache.
        village.Clock.timeOfDay = 0.9;
        tiny.Tick();
        Assert.True(cache.emptied);
        village.Clock.timeOfDay = 0.26;
        tiny.Tick();
        Assert.False(cache.emptied);
        Assert.NotEqual(before, cache.site);
    }

    [Fact]
    public void The_panel_opens_and_closes_with_the_same_key_and_with_the_day()
    {
        using var tiny = new TinyVillage();
        var (village, owner) = Stand(tiny);
        var screen = village.Hud.Market;
        tiny.Press(Key.Enter);
        Assert.True(screen.MarketOpen);
        // More presses than there are pages, so the page must stop at the last. Four wares go on a
        // page: nine would end on page 8 / 4 = 2.
        for (var i = 0; i < WitchStock.Length; i++) tiny.Press(Key.Right);
        Assert.Equal((WitchStock.Length - 1) / 4, screen.marketPage);

        // The last ware.
        var (mouse, scale) = (tiny.App.Input.Mouse!, HudKit.HudScale(new(tiny.App.Window.Width, tiny.App.Window.Height)));
        owner.coins = 30;
        var row = MarketScreen.MarketRow((WitchStock.Length - 1) % 4, MarketScreen.MarketPanel(tiny.App.Window.Width / scale, tiny.App.Window.Height / scale));
        // The row is measured from the top in HUD units, the mouse from the bottom in window
        // pixels, so y is scaled and then turned over.
        mouse.Move(new((row.X + 5) * scale, tiny.App.Window.Height - (row.Y + 5) * scale));
        // Press and release get a tick each, so that the screen sees the button go down and come
        // up.
        mouse.Press();
        tiny.Tick();
        mouse.Release();
        tiny.Tick();
        Assert.Equal((12, 1), (owner.coins, owner.bag.Total(QuarnItem.AshSeal)));

        tiny.Press(Key.Enter);
        Assert.False(screen.MarketOpen);
        tiny.Press(Key.Enter);
        Assert.True(screen.MarketOpen);
        village.Clock.timeOfDay = 0.755;
        tiny.Tick();
        Assert.False(screen.MarketOpen);
    }
}
