namespace Pelmora.Village;

public enum Vigil { Free, OnWatch, VillageWins, WolfWins }

/// The contest of a night: two orders done and everybody alive at dawn, against a monster.
public sealed class VillageWatch(QuarnVillage village)
{
    public const int Orders = 2;

    public Vigil vigil;

    /// Why a finished watch ended as it did.
    public string watchResult = "";
    public int watchJobs, watchDay;

    /// Online one of the two orders must be done in the field.
    public bool villageFieldOrderDone;

    /// Whether tonight's monster flies.
    public bool vampireNight;

    public bool WatchRunning => vigil == Vigil.OnWatch;
    public bool WatchFinished => vigil is Vigil.VillageWins or Vigil.WolfWins;

    public string MonsterDrawingName => vampireNight ? "Vampire" : "Werewolf";

    /// Its portrait among the fittings.
    public string MonsterFace => vampireNight ? VampireFace : FaceFittings[^1];

    public static bool IsMonsterDrawing(Drawing? drawing) => drawing?.name is "Wolf" or "Werewolf" or "Vampire";

    Resident? Enemy => village.Cast.rivalTraveller ?? village.Cast.watchHunter;

    /// Begins offline; in a duel one of the two travellers is the monster, else a villager.
    public void BeginWatch(bool duel)
    {
        var (cast, random) = (village.Cast, village.Dice.weather);
        vigil = Vigil.OnWatch;
        watchJobs = 0;
        watchDay = 1;
        villageFieldOrderDone = false;
        vampireNight = random.Next(2) == 0;
        village.Bats.batDestination = -1;
        village.Jobs.ResetVillageJobs();
        village.Council.ResetCouncil();
        village.Market.ResetMarketRound();
        village.Clock.timeOfDay = 0.3;
        cast.rivalTraveller = cast.watchHunter = null;
        Cleanse(cast.Acting);
        if (cast.secondTraveller is { } second)
        {
            Cleanse(second);
            if (duel)
            {
                var monster = random.Next(2) == 0 ? cast.Acting : second;
                monster.carriesWolfMark = true;
                cast.rivalTraveller = monster.localResident;
            }
        }
        if (cast.rivalTraveller is null)
        {
            if (ChooseHunter() is not { } hunter)
            {
                vigil = Vigil.Free;
                return;
            }
            village.Hunter.Begin(hunter);
        }
        village.Messages.TellRunes("Дозор начался · два заказа и вся деревня живой к рассвету");
    }

    static void Cleanse(Traveller who)
    {
        who.carriesWolfMark = who.wolfForm = false;
        who.runeCount = 0;
        who.morph = 0;
        who.action = null;
    }

    /// Any villager who stands and has something to do.
    Resident? ChooseHunter()
    {
        Resident? chosen = null;
        var found = 0;
        foreach (var person in village.Cast.residents)
            if (person.usual is not null && village.Cast.TravellerOf(person) is null && !village.Conditions.ResidentFallen(person)
                && village.Dice.weather.Next(++found) == 0) chosen = person;
        return chosen;
    }

    /// Loads the village anew and begins a watch there; trades and companion stay.
    public void ReplayWatch(bool duel)
    {
        var (cast, kept) = (village.Cast, village.App.State<CarryOver>());
        kept.replayWatch = true;
        kept.replayPair = cast.secondTraveller is not null;
        kept.replayDuel = duel;
        kept.replayJob = cast.Acting.profession;
        kept.replayOtherJob = cast.secondTraveller?.profession ?? 0;
        village.App.Scenes.Reload(village.Scene);
    }

    /// Once the village stands: begins the watch that `ReplayWatch` asked for.
    public void ResumeWatch()
    {
        var kept = village.App.State<CarryOver>();
        if (!kept.replayWatch) return;
        kept.replayWatch = false;
        village.Cast.Acting.profession = kept.replayJob;
        if (kept.replayPair)
        {
            village.Cast.AddSecondTraveller();
            village.Cast.secondTraveller!.profession = kept.replayOtherJob;
        }
        BeginWatch(kept.replayDuel);
    }

    public void ResolveWatchDawn()
    {
        village.Patrols.EndPatrols();
        village.Conditions.SatchelDawn();
        village.Jobs.VillageJobsAtDawn();
        village.Council.CouncilDawn();
        if (!WatchRunning) return;
        if (SomebodyFell()) EndWatch(Vigil.WolfWins, "К рассвету в деревне остались неперевязанные раны");
        else if (WatchOrderReady(village.Online.NetAuthority)) EndWatch(Vigil.VillageWins, "Заказы готовы, все жители пережили ночь");
        else
        {
            watchDay++;
            village.Hunter.TurnBack(village.Clock.Now);
            village.Messages.TellRunes("Рассвет · дозор продолжается до готовности двух заказов");
        }
    }

    /// Whom the council has sent away does not count, and neither does the monster.
    bool SomebodyFell()
    {
        foreach (var person in village.Cast.residents)
            if (person != Enemy && village.Conditions.ResidentFallen(person) && !village.Council.councilExiles.Contains(person)) return true;
        return false;
    }

    public bool WatchOrderReady(bool networked) => watchJobs == Orders && (!networked || villageFieldOrderDone);

    /// The monster cannot bear to fall, nor to be held twice.
    public void CheckWatchVictory()
    {
        if (!WatchRunning || Enemy is not { } enemy) return;
        if (village.Conditions.ResidentFallen(enemy)) EndWatch(Vigil.VillageWins, "Дозор остановил монстра");
        else if (village.Conditions.WolfRepels(enemy) > 1) EndWatch(Vigil.VillageWins, "Дозор дважды остановил монстра");
    }

    public void EndWatch(Vigil outcome, string text)
    {
        village.Patrols.EndPatrols();
        vigil = outcome;
        watchResult = text;
        village.Hunter.hunterMoving = false;
        village.Cast.Acting.action = null;
        village.Messages.TellRunes(text);
    }

    /// A finished work counts for the watch, and so does a field order.
    public void RecordWatchCraft()
    {
        if (WatchRunning && village.Cast.Acting.localResident != village.Cast.rivalTraveller) watchJobs = Math.Min(watchJobs + 1, Orders);
    }

    public void RecordWatchFieldOrder()
    {
        if (!WatchRunning || village.Cast.Acting.localResident == village.Cast.rivalTraveller) return;
        villageFieldOrderDone = true;
        RecordWatchCraft();
    }
}
