/*
 * Carries out what a finished work brings. FinishWork closes the bench, starts its rest, and calls
 * the trade's Finish, which changes the village and returns the notice to show. The rewards go
 * through Satchels to whoever acts at that moment, so online this has to run as the guest who
 * worked. Flour links two trades: GrindFlour stores it in a bakery, and BakeBread uses it up for a
 * second loaf.
 */
namespace Pelmora.Village;

public sealed partial class Benches
{
    const double RestSeconds = 32, NoticeSeconds = 5.5;
    const float BellFrightens = 180;
    const int Wage = 2, MostFlour = 3;

    /// The piece is done: it changes the village, pays its worker, and the bench rests.
    void FinishWork(Worksite site)
    {
        // Only the bench is let go. The rest of `work` stays until the next BeginWork, so MakeTool
        // can still read timberBow.
        LeaveBench();
        site.orders++;
        // Finished at 100, the bench is ready again at 132, while the notice goes at 105.5.
        site.ready = craftTime + RestSeconds;
        work.workNotice = Trade.All[site.trade].Finish(this, site);
        work.noticeUntil = craftTime + NoticeSeconds;
        village.Satchels.AwardCoins(Wage);
        village.Watch.RecordWatchCraft();
        // Searched again now that this bench rests, so another ready one of the same trade takes
        // its place as target.
        FindWorksite(craftTime);
    }

    public string FillTorch(Worksite site)
    {
        // Without a limit of distance; if no torch is unlit, the oil is earned all the same.
        var torch = village.Fires.NearestUnlit(site.door, float.PositiveInfinity);
        if (torch is not null) village.Fires.SetTorchLit(torch, true);
        village.Satchels.AwardItem(QuarnItem.Oil, 2);
        return torch is null ? "Все огни горят. Масло готово." : "Дозорный факел зажжён. Масло готово.";
    }

    /// The miller's flour gives a second loaf: from the bakery's store, else from the baker's satchel.
    public string BakeBread(Worksite site)
    {
        var floury = site.flour > 0;
        // The satchel is asked only when the store is empty, so no more than one flour goes into a
        // baking.
        if (floury) site.flour--;
        else floury = village.Satchels.TakeItem(QuarnItem.Flour, 1);
        village.Satchels.SpawnItem(QuarnItem.Bread, 1, site.door);
        village.Satchels.AwardItem(QuarnItem.Bread, floury ? 2 : 1);
        return floury ? "Мука мельника дала лишний каравай." : "Один каравай оставлен у пекарни.";
    }

    public string MixHerbs(Worksite site)
    {
        village.Satchels.SpawnItem(QuarnItem.Bandage, 1, site.door);
        village.Satchels.AwardItem(QuarnItem.Bandage, 1);
        village.Satchels.AwardItem(QuarnItem.WispSalt, 1);
        return "У дома оставлена перевязь. Соль готова.";
    }

    public string GrindFlour(Worksite site)
    {
        // Full bakeries are passed over, so the increase below can't go beyond three.
        var bakery = NearestBakery(site.door, float.PositiveInfinity, hungry: true);
        if (bakery is not null) bakery.flour++;
        else village.Satchels.SpawnItem(QuarnItem.Flour, 1, site.door);
        village.Satchels.AwardItem(QuarnItem.Flour, 2);
        return bakery is not null ? "Мука доставлена в пекарню." : "Амбары полны. Мука у мельницы.";
    }

    public string RingBelfry(Worksite site)
    {
        // DrawBelfry subtracts RingsFor again to find when the ringing began, so both must use the
        // same constant.
        village.Belfry.bellUntil = craftTime + Belfry.RingsFor;
        village.Wildlife.Scare(site.door, BellFrightens, craftTime);
        village.Satchels.AwardItem(QuarnItem.WispSalt, 1);
        return "Дозор указывает на раненых и руны.";
    }

    public string MendBridge()
    {
        // Empty once the bridge stands; otherwise the text ends with a space, so that more can
        // follow it.
        if (bridgeMended) return "";
        SetBridge(true);
        return "Мост открыт. ";
    }

    public string MakeTool()
    {
        village.Satchels.AwardItem(work.timberBow ? QuarnItem.Crossbow : QuarnItem.Snare, 1);
        if (work.timberBow) village.Satchels.AwardItem(QuarnItem.Bolt, 3);
        return work.timberBow ? "Готовы арбалет и три болта." : "Силки готовы к установке.";
    }

    /// A sack more for the bakery there, as much as it can store.
    public void RestockVillageOven(Vector2 about, float reach)
    {
        // Takes the nearest bakery even if it is full, and then the sack is lost rather than
        // carried to another.
        if (NearestBakery(about, reach, hungry: false) is { } bakery) bakery.flour = Math.Min(bakery.flour + 1, MostFlour);
    }

    /// `hungry` ones have room for more flour.
    Worksite? NearestBakery(Vector2 about, float reach, bool hungry)
    {
        Worksite? nearest = null;
        // Infinity squared stays infinite, so that reach admits every door. The comparison is
        // strict: a door exactly at the reach is left out, and of two equally near the earlier in
        // the list wins.
        var closest = reach * reach;
        foreach (var site in worksites)
        {
            var distance = Vector2.DistanceSquared(site.door, about);
            if (site.trade == Trade.Baker && distance < closest && !(hungry && site.flour >= MostFlour)) (nearest, closest) = (site, distance);
        }
        return nearest;
    }
}
