namespace Pelmora.Village;

/// What the watch asks of the acting traveller, in words.
public sealed class WatchTexts(QuarnVillage village)
{
    readonly KeptText<int> day = new();
    readonly KeptText<(string Result, string Next)> over = new();
    readonly KeptText<(int Orders, bool Field)> orders = new();
    readonly KeptText<ValueTuple<string>> companion = new();

    VillageWatch Watch => village.Watch;
    Traveller Who => village.Cast.Acting;
    bool Touch => village.Hud.Kit.MobileTouchActive;

    public string MonsterTitle => Watch.vampireNight ? "Вампир" : "Оборотень";

    /// What it looks like now: the beast or its trade.
    public string Title => Who.wolfForm ? MonsterTitle : TradeNames[Who.profession];
    public string Face => Who.wolfForm ? Watch.MonsterFace : FaceFittings[Who.profession];

    public string WatchCaption => Watch.vigil switch
    {
        Vigil.OnWatch => day.Of(Watch.watchDay, static it => $"Ночной дозор · день {it}"),
        Vigil.VillageWins => "Деревня устояла",
        Vigil.WolfWins => Watch.vampireNight ? "Ночь вампира" : "Волчья ночь",
        _ => "",
    };

    public string NextWatchHint
    {
        get
        {
            var online = village.Online;
            if (online.NetGuest && online.LocalPeer != online.OwnerPeer) return "Ждём хозяина комнаты";
            if (online.NetGuest && online.Peers.Count < 2) return "Ждём второго путника";
            return Touch ? "Новый дозор" : KeyTexts.NewWatch;
        }
    }

    /// The beast has given its runes for its form: its seal stays full.
    public int RunesShown => Who.wolfForm ? TravellerSteps.MostRunes : Who.runeCount;

    /// One order must be done in the field: until then the other ones count as one.
    public int WatchOrdersShown => village.Jobs.FieldOrderRequired ? Math.Min(Watch.watchJobs, 1) : Watch.watchJobs;

    public string WatchObjective
    {
        get
        {
            if (Watch.Finished) return over.Of((Watch.watchResult, NextWatchHint), static it => $"{it.Result} · {it.Next}");
            if (Watch.vigil != Vigil.OnWatch) return "";
            if (village.Council.CouncilSpectating)
                return Touch ? "Наблюдение · Смените путника, чтобы осмотреть деревню."
                    : village.Online.NetGuest ? KeyTexts.Observe : KeyTexts.ObserveOrWatch;
            if (Who.localResident == village.Cast.rivalTraveller) return "Сними 3 руны. Раненый не должен дожить до утра.";
            return orders.Of((WatchOrdersShown, village.Jobs.FieldOrderRequired),
                static it => $"Заказы {it.Orders}/2 · " + (it.Field ? "Нужно одно полевое поручение. Спаси раненых." : "Спаси раненых. Монстра можно изгнать или дважды остановить."));
        }
    }

    /// How the companion fares.
    public string SecondTravellerSummary
    {
        get
        {
            if (village.Cast.secondTraveller?.localResident is not { } second) return "";
            var conditions = village.Conditions;
            var held = village.Satchels.Owner(second).bag.Equipped;
            var state = conditions.ResidentFallen(second) ? "погиб"
                : conditions.IsWoundedResident(second) ? "ранен"
                : conditions.IsSnaredResident(second) ? "в путах"
                : held == QuarnItem.None ? "свободные руки" : Satchels.ItemName(held);
            return companion.Of(new(state), static it => "Спутник · " + it.Item1);
        }
    }
}
