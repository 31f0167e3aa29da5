/*
 * Puts the state of the watch, the acting traveller and the online room into the short lines that
 * the HUD shows. Nothing is stored but the texts' holders: each property looks at the village anew
 * when read and takes the first case that fits, so the order of the checks is the order of
 * importance. Objective and advice lean on each other, the advice falling back on the objective
 * where it has nothing more pressing. On a handheld, lines that name keys are replaced or left
 * out.
 */
namespace Pelmora.Village;

/// What the watch asks of the acting traveller, in words.
public sealed class WatchTexts(QuarnVillage village)
{
    public const string Wounded = "Вы ранены · помощь до рассвета";

    /// By then everybody has read what a watch asks for, and wants to know where.
    const double AimRead = 0.38;

    /// <summary>
    /// The functions given to these are static and cannot reach the village, so whatever changes in
    /// a text has to be passed in its key.
    /// </summary>
    readonly KeptText<int> day = new();
    readonly KeptText<(string Result, string Next)> over = new();
    readonly KeptText<(int Orders, bool Field)> orders = new();
    readonly KeptText<(string Monster, int Runes, string Way, string Zone)> rune = new();
    readonly CallForHelp call = new();
    readonly KeptText<ValueTuple<string>> companion = new(), exiled = new();

    VillageWatch Watch => village.Watch;
    Traveller Who => village.Cast.Acting;
    bool Touch => village.Hud.Kit.MobileTouchActive;

    public string MonsterTitle => Watch.vampireNight ? "Вампир" : "Оборотень";

    /// What it looks like now: the beast or its trade.
    public string Title => Who.wolfForm ? MonsterTitle : TradeNames[Who.profession];
    public string Face => Who.wolfForm ? Watch.MonsterFace : FaceFittings[Who.profession];

    /// <summary>
    /// A vigil that is neither running nor won by a side has no caption.
    /// </summary>
    public string WatchCaption => Watch.vigil switch
    {
        Vigil.OnWatch => day.Of(Watch.watchDay, static it => $"Ночной дозор · день {it}"),
        Vigil.VillageWins => "Деревня устояла",
        Vigil.WolfWins => Watch.vampireNight ? "Ночь вампира" : "Волчья ночь",
        _ => "",
    };

    /// <summary>
    /// What keeps a guest from beginning comes before the invitation: he is not the room's owner,
    /// or he is and fewer than two peers are there. The touch button for a new watch keeps to the
    /// same rule.
    /// </summary>
    public string NextWatchHint => CannotBegin ?? (Touch ? "Новый дозор" : KeyTexts.NewWatch);

    /// For whom a guest still waits.
    string? CannotBegin => village.Online is not { NetGuest: true } online ? null
        : online.NetLocalPeer != online.OwnerPeer ? "Ждём хозяина комнаты"
        : online.Peers.Count < 2 ? "Ждём второго путника"
        : null;

    /// The beast has given its runes for its form: its seal stays full.
    public int RunesShown => Who.wolfForm ? TravellerSteps.MostRunes : Who.runeCount;

    /// One order must be done in the field: until then the other ones count as one.
    public int WatchOrdersShown => village.Jobs.FieldOrderRequired ? Math.Min(Watch.watchJobs, 1) : Watch.watchJobs;

    public string WatchObjective
    {
        get
        {
            // Asked before WatchRunning, so that a finished watch tells its result and what comes
            // next instead of falling into the empty line.
            if (Watch.WatchFinished) return over.Of((Watch.watchResult, NextWatchHint), static it => $"{it.Result} · {it.Next}");
            if (!Watch.WatchRunning) return "";
            if (village.Council.CouncilSpectating)
                return Touch ? "Наблюдение · Смените путника, чтобы осмотреть деревню."
                    : village.Online.NetGuest ? KeyTexts.Observe : KeyTexts.ObserveOrWatch;
            if (Who.localResident == village.Cast.rivalTraveller) return "Сними 3 руны. Раненый должен не дожить до утра.";
            // While a field order is still required the count stops at 1: with three orders done
            // it shows 1, and the second half of the line says why.
            return orders.Of((WatchOrdersShown, village.Jobs.FieldOrderRequired),
                static it => $"Заказы {it.Orders}/{VillageWatch.Orders} · " + (it.Field ? "Нужно одно полевое поручение. Спаси раненых." : "Спаси раненых. Монстра можно изгнать или дважды остановить."));
        }
    }

    /// What the traveller should know for as long as it holds. News come first.
    public string? Advice
    {
        // The first state that fits wins, from the traveller's own body through the phase of the
        // watch to general hints. Null means there is nothing to say. A new case has to be placed
        // by its urgency, since everything under a matching one is hidden.
        get
        {
            var (cast, conditions, shared) = (village.Cast, village.Conditions, village.Online.Shared);
            if (conditions.IsIncapacitated(Who.localResident))
            {
                // The companion can be called by key when none has joined yet or when the one
                // there can act. On a handheld, in a shared village or with a helpless companion,
                // only the wound is told.
                var help = !Touch && !shared && (cast.secondTraveller is not { localResident: var other } || conditions.ResidentCanAct(other));
                return help ? KeyTexts.CallCompanion : Wounded;
            }
            if (conditions.IsWoundedResident(Who.localResident)) return "Вы ранены · остановите кровь до рассвета";
            if (conditions.IsSnaredResident(Who.localResident))
                return village.Satchels.Owner(Who.localResident).restraint == QuarnItem.Snare ? "Вы в силке · скоро отпустит" : "Вы оглушены · скоро отпустит";
            if (Watch.vigil == Vigil.Free) return CannotBegin ?? (Touch ? null : KeyTexts.BeginWatch);
            // On a handheld the objective already speaks of observing, so the words about exile
            // are added only for a keyboard.
            if (village.Council.CouncilSpectating) return Touch ? WatchObjective : exiled.Of(new(WatchObjective), static it => "Вас изгнали · " + it.Item1);
            if (conditions.ResidentFallen(Who.localResident)) return "Вы погибли";
            // Ends the list for a bearer of the mark: hints about bandages, victims, the bell and
            // patrols below are not for him.
            if (Who.carriesWolfMark) return MonsterAdvice;
            // A patient within reach matters first if there is no bandage for him. The next line
            // looks farther away only when nobody is near; with both patient and bandage at hand
            // the later hints get their turn.
            if (village.Satchels.ItemCount(QuarnItem.Bandage) == 0 && conditions.PatientNear() is not null) return "Раненому нужна льняная повязка";
            if (conditions.PatientNear() is null && WhereToHelp is { } where) return where;
            if (village.Council.CouncilBellOpen) return Touch && village.Council.CouncilCanRing ? null : village.Council.CouncilBellHint;
            if (village.Patrols.patrols.Count > 0) return "Держитесь вне света дозорных";
            // The monster that plays itself fears the fire.
            if (village.Clock.MoonIsUp && cast.watchHunter is not null) return village.Fires.HeatAt(Who.feet) is null ? "Ночь охоты · безопасно у горящего факела" : null;
            // On a handheld so long a line would lie over the stick.
            if (Touch || Watch is not { watchDay: 1, watchJobs: 0 }) return null;
            // Early on the first day, with no order done, the objective is repeated; from 0.38 of
            // timeOfDay on, the line tells where to go instead.
            return village.Clock.timeOfDay < AimRead ? WatchObjective : "Заказы · верстак у золотой метки компаса, поручение у зелёной";
        }
    }

    /// The compass shows him only while the bell points to him.
    string? WhereToHelp => village.Conditions.NearestVictim(Who.localResident) is { } victim ? call.Of(Who.localResident, victim) : village.Online.CallFromAfar;

    /// <summary>
    /// In human form the steps follow each other: gather runes, wait for the moon, then use the
    /// full seal. A negative closestCharged means no stone to point to, and must be caught here
    /// because NextRune uses it as an index.
    /// </summary>
    string? MonsterAdvice => Who.wolfForm ? "Раненый не должен дожить до утра"
        : Who.runeCount < TravellerSteps.MostRunes ? village.Altars.closestCharged < 0 ? WatchObjective : NextRune
        : !village.Clock.MoonIsUp ? "Печать полна · дождитесь ночи"
        : Touch ? null
        : KeyTexts.SealFull;

    /// <summary>
    /// Needs closestCharged to be a valid index, which its one caller, MonsterAdvice, checks first.
    /// The bearing runs from the traveller's feet to the stone, so the line changes as he walks.
    /// </summary>
    string NextRune
    {
        get
        {
            var stone = village.Altars.stones[village.Altars.closestCharged];
            return rune.Of((MonsterTitle, Who.runeCount, VillageView.Bearing(stone.at - Who.feet), stone.zone),
                static it => $"Вы {it.Monster.ToLowerInvariant()} · Руны {it.Runes}/3 · Ближайшая: {it.Way}, {it.Zone}");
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
            // The worst state hides the others: a wounded companion in a snare is called wounded.
            // What he holds is named only when nothing ails him, and it is read from his own
            // satchel, not from that of whoever is acting.
            var state = conditions.ResidentFallen(second) ? "погиб"
                : conditions.IsWoundedResident(second) ? "ранен"
                : conditions.IsSnaredResident(second) ? "в путах"
                : held == QuarnItem.None ? "свободные руки" : Satchels.ItemName(held);
            return companion.Of(new(state), static it => "Спутник · " + it.Item1);
        }
    }
}
