/*
 * Fills one shared array with what the acting traveller can do at this moment, and returns how
 * many entries count. CollectVillageActions asks the village's systems one after another; the
 * order of its questions is the order on screen and also the priority when room runs out. Held
 * items and runes have methods of their own, and all of them add through Offer.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Collects what can be done here and now.
public sealed class ActionOffers(QuarnVillage village)
{
    /// Touch controls add two buttons of their own.
    const int Most = 14;

    readonly KeptText<(QuarnItem Kind, bool Verb, string Name)> found = new(), use = new();
    int count;

    /// <summary>
    /// Offer stops at 14, which leaves the last two places free for the touch buttons.
    /// </summary>
    public readonly HearthAction[] hearthActions = new HearthAction[Most + 2];

    /// Says how many offers there are, in the order in which they are shown.
    public int CollectVillageActions()
    {
        // Old entries are not erased, so whoever reads the array must stop at the returned count.
        count = 0;
        var who = village.Cast.Acting;
        if (!village.Conditions.ResidentCanAct(who.localResident)) return 0;
        // False already while a change of form is under way, not only when it is complete.
        var human = who is { wolfForm: false, morph: <= 0 };

        var satchels = village.Satchels;
        if (satchels.NearestLooseItem() is { } item && satchels.CanPocketNearest(item))
            Offer(Keys.PickUp, HudKit.GearName(item.kind), found.Of((item.kind, false, ""), static it => "Поднять · " + Satchels.ItemName(it.Kind)), "Взять");
        if (village.Benches.CraftNear) Offer(Keys.Work, FaceFittings[who.profession], WorkTitles[who.profession], "Дело");
        if (village.Jobs.VillageJobNear) Offer(Keys.Job, "Book", village.Jobs.VillageJobPrompt, "Работа");
        if (human) OfferHeldItem();
        if (village.Market.NearbyMarket() is { } keeper) Offer(Keys.Market, "Trade", keeper.name, "Лавка");
        if (village.Market.NearbySalvage() >= 0) Offer(Keys.Salvage, "Salvage", "Перебрать утиль", "Осмотр");
        if (village.Council.CouncilCanRing) Offer(Keys.Council, "CouncilBell", "Созвать сход у костра", "Созвать");
        if (village.Fires.nearestTorch is { } torch) Offer(Keys.Torch, "Flame", torch.lit ? "Потушить факел" : "Зажечь факел", torch.lit ? "Гасить" : "Зажечь");
        if (human && who.carriesWolfMark) OfferRunes(who);
        // The flight is offered only from a roost and after its rest, and aiming comes with it.
        if (village.Bats.VampireForm && village.Bats.RoostAt(who.feet) >= 0 && satchels.Owner(who.localResident).flightReady <= village.Clock.Now)
        {
            Offer(Keys.Aim, "Focus", "Выбрать место посадки", "Цель");
            Offer(Keys.Use, "BatFlight", "Перелёт стаей", "Взлёт");
        }
        if (village.Conditions.WolfPreyNear() is not null) Offer(Keys.Interact, "Fang", "Напасть вблизи", "Удар");
        // The title depends on who is hurt, the short word on whether the one who helps is
        // bleeding himself.
        if (village.Conditions.HurtVillagerNear() is { } patient)
            Offer(Keys.Rescue, "Bandage", patient == who.localResident ? "Перевязать себя" : "Перевязать раненого", satchels.Owner(who.localResident).patrolBleeding ? "Повязка" : "Спасти");
        return count;
    }

    void OfferHeldItem()
    {
        var (items, owner) = (village.Items, village.Satchels.Owner(village.Cast.Acting.localResident));
        var kind = owner.bag.Equipped;
        if (kind == QuarnItem.None) return;
        if (items.CanUseHeldItemNow)
        {
            // Only a thing that works at a distance takes the focused person as its target.
            // Without one the plain verb is shown, except that a bandage then says it is for
            // oneself.
            var target = ItemUse.UseRadius(kind) > 0 ? owner.focus : null;
            Offer(Keys.Use, HudKit.GearName(kind), kind == QuarnItem.Bandage && target is null ? "Перевязать себя"
                : target is null ? Satchels.ItemVerb(kind)
                : use.Of((kind, true, VillageCast.TradespersonName(target)), static it => $"{Satchels.ItemVerb(it.Kind)} · {it.Name}"), ItemFacts.Of(kind).Button);
        }
        // Stands outside the check above: the target may be changed even while the thing cannot be
        // used.
        if (items.CanCycleItemTarget) Offer(Keys.Aim, "Focus", "Сменить цель", "Цель");
    }

    void OfferRunes(Traveller who)
    {
        // The two offers exclude each other: a rune is taken only below the greatest number, and
        // the change needs exactly that number and the moon.
        if (village.Altars.nearbyStone >= 0 && who.runeCount < TravellerSteps.MostRunes) Offer(Keys.Interact, "Rune", "Снять руну", "Руна");
        if (who.runeCount == TravellerSteps.MostRunes && village.Clock.MoonIsUp)
            Offer(Keys.ChangeForm, village.Watch.MonsterFace, village.Watch.vampireNight ? "Принять облик вампира" : "Принять облик оборотня", "Облик");
    }

    /// `button` is the same in one word, since there is little room.
    void Offer(Key key, string art, string title, string button)
    {
        // When 14 are in, further offers are dropped silently, so a new one belongs early if it
        // must not be lost.
        if (count < Most) hearthActions[count++] = new(key, art, title, button);
    }
}
