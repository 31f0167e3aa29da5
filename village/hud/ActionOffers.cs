namespace Pelmora.Village;

/// Collects what can be done here and now.
public sealed class ActionOffers(QuarnVillage village)
{
    /// Touch controls add two buttons of their own.
    const int Most = 14;

    int count;

    public readonly HearthAction[] hearthActions = new HearthAction[Most + 2];

    /// Says how many offers there are, in the order in which they are shown.
    public int CollectVillageActions()
    {
        count = 0;
        var who = village.Cast.Acting;
        if (!village.Conditions.ResidentCanAct(who.localResident)) return 0;
        if (village.Fires.nearestTorch is { } torch) Offer("F", "Flame", torch.lit ? "Потушить факел" : "Зажечь факел");
        if (who is { carriesWolfMark: true, wolfForm: false, morph: <= 0 })
        {
            if (village.Altars.nearbyStone >= 0 && who.runeCount < TravellerSteps.MostRunes) Offer("Space", "Rune", "Снять руну");
            if (who.runeCount == TravellerSteps.MostRunes && village.Clock.MoonIsUp)
                Offer("T", "Face6", village.Watch.vampireNight ? "Принять облик вампира" : "Принять облик оборотня");
        }
        return count;
    }

    void Offer(string key, string art, string title)
    {
        if (count < Most) hearthActions[count++] = new(key, art, title);
    }
}
