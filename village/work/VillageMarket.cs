/*
 * Handles trade with two keepers by day, and the searching of scrap boxes at any hour.
 * RequestMarket sends a guest's wish over the net or calls ApplyMarket, which finds the keeper or
 * box from where the acting traveller stands and hands it to Trade or SearchSalvage.
 * UpdateMarketDay watches for the change from night to day to roll new boxes, while
 * UpdateMarketWorld walks the keepers and draws the boxes. villageSalvage and SalvageSites share
 * their index.
 */
namespace Pelmora.Village;

/// The witch's stall, the engineer's workshop and the boxes of scrap. Every trade happens as a whole or not at all.
public sealed class VillageMarket
{
    const float MarketReach = 34, SalvageReach = 29, WalkSeconds = 1 / 1.7f;

    readonly QuarnVillage village;
    /// <summary>
    /// Scratch space for Trade, overwritten before each use, so what a refused trade leaves in it
    /// has no effect.
    /// </summary>
    readonly QuarnSatchel basket = new();
    readonly Sprite? salvageFull, salvageEmpty;
    bool marketWasNight;

    public VillageMarket(QuarnVillage village)
    {
        this.village = village;
        village.Ground.Block(MarketBlocks);
        // A headless world has no pictures, so the boxes below get a null ink, but their places
        // and contents are still rolled.
        if (!village.netHeadlessWorld)
        {
            if (village.Library.Find("WitchStall") is { } stall) village.Scenery.Place("WitchStall", stall.still, WitchStallAt, (int)WitchStallAt.Y);
            PrepareMarketKeeper(witchKeeper);
            PrepareMarketKeeper(engineerKeeper);
            salvageFull = village.App.Resources.Load<Sprite>("QuarnFlat/Hearth/SalvageBox");
            salvageEmpty = village.App.Resources.Load<Sprite>("QuarnFlat/Hearth/SalvageBoxEmpty") ?? salvageFull;
        }
        villageSalvage = [.. SalvageSites.Select(sites => new SalvageCache(salvageFull is null ? null : village.Figures.Place("Утиль", salvageFull, sites[0], (int)sites[0].Y)))];
        ResetMarketRound();
    }

    public readonly MarketKeeper witchKeeper = new("Ларёк ведьмы", "Witch", new(532, 352), new(548, 369), new(556, 360), WitchStock);
    public readonly MarketKeeper engineerKeeper = new("Мастерская инженера", "Engineer", new(1018, 603), new(1021, 626), new(1034, 611), EngineerRecipes);

    /// One for each row of `SalvageSites`.
    public readonly SalvageCache[] villageSalvage;

    public bool MarketDay => !village.Clock.MoonIsUp;

    /// The acting traveller has free hands, and the village time for trade.
    public bool MarketCanAct =>
        village.Satchels.satchelReady && village.Conditions.CanHold(Me) && !village.Watch.WatchFinished && !village.Council.CouncilActive;

    Resident Me => village.Cast.Acting.localResident;

    /// Who trades with the acting traveller where it stands.
    public MarketKeeper? NearbyMarket() =>
        !MarketDay || !MarketCanAct ? null : Reachable(witchKeeper) ? witchKeeper : Reachable(engineerKeeper) ? engineerKeeper : null;

    /// <summary>
    /// Measured to the counter and not to the drawn figure. The keeper's progress is not asked, so
    /// trade opens as soon as it is day, even while the figure still walks out.
    /// </summary>
    bool Reachable(MarketKeeper keeper) =>
        Vector2.DistanceSquared(Me.at, keeper.counter) <= MarketReach * MarketReach && village.Ground.OpenSegment(Me.at, keeper.counter);

    /// The nearest box that it can search, -1 for none.
    public int NearbySalvage()
    {
        // closest starts at the squared reach and the test below is strict, so a box at exactly 29
        // units is out of reach; of two equally near boxes the lower index wins.
        var (nearest, closest) = (-1, SalvageReach * SalvageReach);
        if (!MarketCanAct) return nearest;
        for (var i = 0; i < villageSalvage.Length; i++)
        {
            if (villageSalvage[i] is not { site: >= 0, emptied: false } cache) continue;
            var distance = Vector2.DistanceSquared(Me.at, SalvageSites[i][cache.site]);
            if (distance < closest && village.Ground.OpenSegment(Me.at, SalvageSites[i][cache.site])) (nearest, closest) = (i, distance);
        }
        return nearest;
    }

    public bool MarketBlocks(Vector2 at) => WitchStallBlocks(at);

    /// A new watch finds fresh boxes, and the keepers where the hour wants them.
    public void ResetMarketRound()
    {
        village.Hud.Market.CloseMarket();
        // Set to the present hour, so the next UpdateMarketDay does not roll a second time for the
        // same day. A reset at night still leaves the morning's roll to come.
        marketWasNight = !MarketDay;
        RerollSalvage();
        witchKeeper.progress = engineerKeeper.progress = MarketDay ? 1 : 0;
    }

    /// Every morning the boxes are moved and filled.
    public void UpdateMarketDay()
    {
        if (village.Online.NetGuest) return;
        if (marketWasNight && MarketDay) RerollSalvage();
        marketWasNight = !MarketDay;
    }

    void RerollSalvage()
    {
        var random = village.Dice.marketRandom;
        for (var i = 0; i < villageSalvage.Length; i++)
        {
            var (cache, sites, first) = (villageSalvage[i], SalvageSites[i], random.Next(4));
            var before = cache.site;
            // -1 keeps the loop going and is also the result when no place can be stood on; the
            // box is then neither shown nor searchable until a later roll.
            cache.site = -1;
            for (var j = 0; j < sites.Length && cache.site < 0; j++)
            {
                // The sites are tried in a ring from a random start, leaving out the old one. With
                // four sites, first = 2 and before = 3, the order is 2, 0, 1.
                var site = (first + j) % sites.Length;
                if (site != before && village.Ground.CanStand(sites[site])) cache.site = site;
            }
            if (cache.site < 0 && before >= 0 && village.Ground.CanStand(sites[before])) cache.site = before;
            cache.emptied = false;
            cache.contents = RollSalvage(random);
        }
        village.Online.HurryAll();
    }

    /// <summary>
    /// The arms are cumulative bounds tried from the top, so their order matters: a roll of 50 is
    /// past 24 and 46 and gives Copper. The chances are 24, 22, 19, 15, 7, 6, 4 and 3 in 100.
    /// </summary>
    public static Supply RollSalvage(Random random) => random.Next(100) switch
    {
        < 24 => new(QuarnItem.Resin, 1 + random.Next(2)),
        < 46 => new(QuarnItem.Cloth, 1 + random.Next(2)),
        < 65 => new(QuarnItem.Copper, 1),
        < 80 => new(QuarnItem.Glass, 1),
        < 87 => new(QuarnItem.SilverDust, 1),
        < 93 => new(QuarnItem.Oil, 1),
        < 97 => new(QuarnItem.Flour, 1),
        _ => new(QuarnItem.WispSalt, 1),
    };

    /// Trades, or asks the server for it.
    public void RequestMarket(MarketOperation operation, int choice)
    {
        if (village.Online.NetGuest) village.Online.NetSendCommand(NetMarketCommand, [(byte)operation, (byte)choice]);
        else ApplyMarket(operation, choice);
    }

    /// `choice` is the place of the ware in its keeper's list. What does not fit who stands where is left out.
    public void ApplyMarket(MarketOperation operation, int choice)
    {
        if (!MarketCanAct) return;
        // Handled before the keepers, since NearbyMarket gives null at night and a box can be
        // searched then too.
        if (operation == MarketOperation.Salvage)
        {
            if (NearbySalvage() is >= 0 and var cache) SearchSalvage(villageSalvage[cache]);
            return;
        }
        // The last test pairs operation and keeper: Make needs the engineer, Buy the witch. Values
        // above Salvage can occur, because the enum is a plain byte.
        if (operation > MarketOperation.Salvage || NearbyMarket() is not { } keeper || (operation == MarketOperation.Make) != (keeper == engineerKeeper)) return;
        if (choice >= 0 && choice < keeper.wares.Length) village.Messages.TellRunes(Trade(keeper.wares[choice], operation));
    }

    /// Says what came of it.
    string Trade(MarketOrder ware, MarketOperation operation)
    {
        var owner = village.Satchels.Owner(Me);
        if (owner.coins < ware.price) return "Не хватает монет";
        if (!HasIngredients(ware, owner.bag)) return "Не хватает материалов";
        // Tried on a copy: what is used up may make the room that the ware needs.
        basket.CopyFrom(owner.bag);
        foreach (var need in ware.ingredients) basket.Take(need.item, need.count);
        if (basket.Add(ware.item, ware.pieces) < ware.pieces) return "В сумке нет места";
        // Nothing can refuse from here on, so bag and coins change together.
        owner.bag.CopyFrom(basket);
        owner.coins -= ware.price;
        return (operation == MarketOperation.Make ? "Готово · " : "Куплено · ") + Satchels.ItemName(ware.item);
    }

    static bool HasIngredients(MarketOrder order, QuarnSatchel bag)
    {
        foreach (var need in order.ingredients)
            if (bag.Total(need.item) < need.count) return false;
        return true;
    }

    void SearchSalvage(SalvageCache cache)
    {
        var (item, count) = (cache.contents.item, cache.contents.count);
        var bag = village.Satchels.Bag;
        // A box is emptied whole or left alone: with room for 1 of 2 pieces it stays full and can
        // be searched again.
        if (bag.RoomFor(item) < count)
        {
            village.Messages.TellRunes("Освободи место в сумке");
            return;
        }
        bag.Add(item, count);
        cache.emptied = true;
        village.Messages.TellRunes($"В утиле · {Satchels.ItemName(item)} ×{count}");
        village.Online.HurryAll();
    }

    /// Shows keepers and boxes as they are.
    public void UpdateMarketWorld(double time, double dt)
    {
        if (village.netHeadlessWorld) return;
        AnimateMarketKeeper(witchKeeper, time, dt);
        AnimateMarketKeeper(engineerKeeper, time, dt);
        for (var i = 0; i < villageSalvage.Length; i++)
        {
            var cache = villageSalvage[i];
            if (cache.ink is not { } ink) continue;
            // A box without a place is hidden, and skipping it keeps -1 from being used as an
            // index below.
            ink.Enabled = cache.site >= 0;
            if (!ink.Enabled) continue;
            village.Figures.SetDrawing(ink, (cache.emptied ? salvageEmpty : salvageFull)!);
            village.Figures.PoseFigure(ink, SalvageSites[i][cache.site]);
        }
    }

    void PrepareMarketKeeper(MarketKeeper keeper)
    {
        keeper.drawing = village.Library.Find(keeper.artwork);
        if (keeper.drawing is { } drawing) keeper.ink = village.Figures.Place(keeper.artwork, drawing.still, keeper.counter, (int)keeper.counter.Y);
        if (village.Library.Find("ClosedNotice") is { } closed) keeper.notice = village.Figures.Place("Закрыто", closed.still, keeper.sign, (int)keeper.sign.Y);
    }

    void AnimateMarketKeeper(MarketKeeper keeper, double time, double dt)
    {
        var target = MarketDay ? 1 : 0;
        // The walk takes 1 / 1.7, about 0.59 seconds: a dt of 0.1 gives a step of 0.17.
        keeper.progress = VillageView.Towards(keeper.progress, target, (float)dt / WalkSeconds);
        if (keeper.notice is { } notice)
        {
            notice.Enabled = !MarketDay && keeper.progress <= 0;
            if (notice.Enabled) village.Figures.PoseFigure(notice, keeper.sign, 1);
        }
        if (keeper.ink is not { } ink) return;
        ink.Enabled = keeper.progress > 0;
        if (!ink.Enabled) return;
        var way = village.View.ToScreen(MarketDay ? keeper.counter - keeper.door : keeper.door - keeper.counter);
        // The idle drawing shows only at the counter, as a progress of 0 has already returned
        // above. The exact comparison relies on Towards ending on the target itself.
        var gait = keeper.progress == target ? "IdleSouth" : Gait.Walk.Of(VillageView.FacingFire(way));
        // The drawing is set whenever ink is, as PrepareMarketKeeper makes the figure from it. A
        // missing gait shows the still picture.
        village.Figures.SetDrawing(ink, keeper.drawing!.Find(gait)?.At(time) ?? keeper.drawing.still);
        village.Figures.PoseFigure(ink, Vector2.Lerp(keeper.door, keeper.counter, keeper.progress));
    }
}
