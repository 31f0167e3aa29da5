/*
 * Runs the trade window of a nearby keeper, both its drawing and its input. UpdateMarketInput
 * opens it on Enter, turns pages, closes it and passes clicks on wares to Order, which sends a
 * request to village.Market; no coins or goods change hands here. DrawMarketHud paints the state
 * left by that input, openMarket and marketPage. Both sides use the same static Rect methods and
 * the same page arithmetic, so a row that is seen is the row that is ordered.
 */
using System.Globalization;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The wares of a keeper, four to a page.
public sealed class MarketScreen(QuarnVillage village, HudKit kit)
{
    /// <summary>
    /// Within the 165 units of RecipeRoom, three slots end at 114 and the price ends at 137. A
    /// fourth slot would reach 153 and cover the price.
    /// </summary>
    const int MarketRows = 4, RecipeSlotWidth = 36, RecipeSlotPitch = 39, RecipeRoom = 165;

    /// <summary>
    /// One for each row, so the count must match MarketRows. A KeptText holds a single text, and
    /// rows sharing one would rebuild it at every draw.
    /// </summary>
    readonly KeptText<(QuarnItem Item, int Pieces)>[] titles = [new(), new(), new(), new()];
    /// <summary>
    /// One is enough for all slots: they do not overlap, so the pointer is on one at most.
    /// </summary>
    readonly KeptText<(int Held, int Needed)> stock = new();
    readonly KeptText<(int Page, int Pages)> pages = new();

    /// <summary>
    /// Null means closed. Set it together with marketPage, which counts from zero and belongs to
    /// this keeper.
    /// </summary>
    public MarketKeeper? openMarket;
    public int marketPage;
    public bool MarketOpen => openMarket is not null;

    public static Rect MarketPanel(float w, float h)
    {
        var width = Math.Min(416, w - 14);
        return new(MathF.Floor((w - width) / 2), Math.Max(4, MathF.Floor((h - 210) / 2)), width, 210);
    }

    public static Rect MarketClose(Rect p) => new(p.X + p.Width - 27, p.Y + 7, 19, 18);
    public static Rect MarketPrevious(Rect p) => new(p.X + 13, p.Y + p.Height - 29, 25, 20);
    public static Rect MarketNext(Rect p) => new(p.X + p.Width - 38, p.Y + p.Height - 29, 25, 20);
    /// <summary>
    /// The last row, n = 3, covers 137 to 167 of the panel's 210 units, clear of the page buttons
    /// at 181.
    /// </summary>
    public static Rect MarketRow(int n, Rect p) => new(p.X + 10, p.Y + 41 + 32 * n, p.Width - 20, 30);

    /// <summary>
    /// Rounds up, so a part of a page counts as one: 8 wares give 2 pages, 9 give 3.
    /// </summary>
    static int PageCount(MarketKeeper keeper) => (keeper.wares.Length + MarketRows - 1) / MarketRows;

    public void DrawMarketHud(VillageHud hud, float w, float h)
    {
        if (openMarket is not { } keeper) return;
        var p = MarketPanel(w, h);
        var owner = village.Satchels.Owner(village.Cast.Acting.localResident);
        kit.HudPanel(p);
        kit.Rivet(p.X + 5, p.Y + 5);
        kit.Rivet(p.X + p.Width - 8, p.Y + 202);
        kit.HudText(p.X + 12, p.Y + 8, keeper.name, HudPaper);
        DrawButton(hud, MarketClose(p), "×", 1);
        kit.DrawMarketCoinCount(p.X + p.Width - 104, p.Y + 7, owner.coins);
        kit.Bar(p.X + 10, p.Y + 31, p.Width - 20, 1, HudRim);
        for (var i = 0; i < MarketRows && marketPage * MarketRows + i < keeper.wares.Length; i++)
            DrawWare(hud, keeper, keeper.wares[marketPage * MarketRows + i], i, MarketRow(i, p), owner);
        DrawButton(hud, MarketPrevious(p), "<", 2);
        DrawButton(hud, MarketNext(p), ">", 2);

        var (middle, foot, news) = (p.X + p.Width / 2, MarketPrevious(p).Y + 2, village.Messages);
        // News takes the place of the page number. The 98 units held back are the two buttons with
        // their margins, 38 on each side, and a gap of 11 beside each.
        if (news.Shown is { } message) kit.HudCenter(middle, foot, kit.FitInk(message, p.Width - 98), HudJade);
        else kit.HudCenter(middle, foot, pages.Of((marketPage + 1, PageCount(keeper)), static it => $"{it.Page}/{it.Pages}"), HudMuted);
    }

    void DrawButton(VillageHud hud, Rect area, string sign, float down)
    {
        kit.HudPanel(area);
        kit.HudCenter(area.X + area.Width / 2, area.Y + down, sign, hud.Points(area) ? HudGold : HudMuted);
    }

    void DrawWare(VillageHud hud, MarketKeeper keeper, MarketOrder ware, int line, Rect row, PocketOwner owner)
    {
        var (right, pointed) = (row.X + row.Width, hud.Points(row));
        var recipe = right - RecipeRoom;
        if (pointed) kit.HudPanel(row);
        kit.HudIcon(row.X + 5, row.Y + 5, ware.item);

        var title = titles[line].Of((ware.item, ware.pieces), static it => Satchels.ItemName(it.Item) + (it.Pieces > 1 ? $" ×{it.Pieces}" : ""));
        // The name starts 32 units in and stops 5 before the recipe. In a row of 396 that leaves
        // 194 units, or 314 when the ware needs no ingredients.
        var shown = kit.FitInk(title, ware.ingredients.Length > 0 ? recipe - row.X - 37 : row.Width - 82);
        kit.HudText(row.X + 32, row.Y + 6, shown, HudPaper);
        // FitInk gives back the same text when it fits, so a difference means the name was cut and
        // the full one is worth showing.
        if (pointed && shown != title) hud.Hover(title, keeper.name);

        for (var i = 0; i < ware.ingredients.Length; i++)
        {
            var (need, slot) = (ware.ingredients[i], new Rect(recipe + RecipeSlotPitch * i, row.Y + 3, RecipeSlotWidth, 24));
            var held = owner.bag.Total(need.item);
            kit.HudPanel(slot);
            kit.HudIcon(slot.X + 2, slot.Y + 2, need.item);
            WriteNumber(slot.X + RecipeSlotWidth - 4, slot.Y + 4, need.count, held >= need.count ? HudPaper : HudMuted);
            if (hud.Points(slot)) hud.Hover(Satchels.ItemName(need.item), stock.Of((held, need.count), static it => $"В сумке {it.Held} · нужно {it.Needed}"));
        }
        // Having exactly the price is enough for gold. The test chooses the colour only.
        WriteNumber(right - 28, row.Y + 7, ware.price, owner.coins >= ware.price ? HudGold : HudMuted);
        kit.DrawFitting("Trade", right - 26, row.Y + 5);
    }

    /// Ends at `right`.
    void WriteNumber(float right, float y, int number, Color color)
    {
        var text = number.ToString(CultureInfo.InvariantCulture);
        kit.HudText(right - kit.HudMeasure(text), y, text, color);
    }

    /// True when the input was for the market.
    public bool UpdateMarketInput(VillageHud hud, float w, float h, Keyboard? keys, bool click)
    {
        var market = village.Market;
        // An open craft bench, or a traveller who cannot act, shuts the market before any key is
        // read.
        if (village.Benches.CraftOpen || !market.MarketCanAct)
        {
            CloseMarket();
            return false;
        }
        var enter = keys is not null && (keys.Pressed(Key.Enter) || keys.Pressed(Key.KeypadEnter));
        if (openMarket is { } keeper)
        {
            var p = MarketPanel(w, h);
            // Closing is tested first, so it wins over turning and ordering in the same frame.
            // Enter closes as well as opens, and walking away from this keeper also closes.
            if (enter || keys?.Pressed(Key.Escape) == true || market.NearbyMarket() != keeper || click && hud.Points(MarketClose(p))) CloseMarket();
            else if (keys?.Pressed(Key.Left) == true || click && hud.Points(MarketPrevious(p))) marketPage = Math.Max(0, marketPage - 1);
            else if (keys?.Pressed(Key.Right) == true || click && hud.Points(MarketNext(p))) marketPage = Math.Min(PageCount(keeper) - 1, marketPage + 1);
            else if (click) Order(hud, keeper, p);
            // While open it claims the input, also in the frame that closes it and for clicks that
            // hit nothing.
            return true;
        }
        if (hud.hudHelp || village.Online.OnlineMenuOpen) return false;
        // Works only while the market is shut, and does not claim the input by itself.
        if (keys?.Pressed(Keys.Salvage) == true) market.RequestMarket(MarketOperation.Salvage, 0);
        if (!enter || market.NearbyMarket() is not { } near) return false;
        (openMarket, marketPage) = (near, 0);
        hud.ForgetHudPress();
        return true;
    }

    /// <summary>
    /// The loop has the same bounds as the drawing, so an empty place on the last page orders
    /// nothing. The request carries the index in all wares, not the row: row 2 of page 1 is 1 * 4 +
    /// 2 = 6. The engineer's wares are made, those of any other keeper bought.
    /// </summary>
    void Order(VillageHud hud, MarketKeeper keeper, Rect p)
    {
        for (var i = 0; i < MarketRows && marketPage * MarketRows + i < keeper.wares.Length; i++)
            if (hud.Points(MarketRow(i, p)))
                village.Market.RequestMarket(keeper == village.Market.engineerKeeper ? MarketOperation.Make : MarketOperation.Buy, marketPage * MarketRows + i);
    }

    /// The key or click that closes it does nothing else.
    public void CloseMarket()
    {
        // UpdateMarketInput may call this in every frame, so without this test a shut market would
        // keep stamping hudClosedOn.
        if (openMarket is null) return;
        (openMarket, marketPage) = (null, 0);
        village.Hud.ForgetHudPress();
        village.Hud.hudClosedOn = village.Clock.Frame;
    }
}
