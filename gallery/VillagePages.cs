/*
 * Lists the named pages that show the village in set situations; each page pairs a name with a
 * function that builds its stage from a look. Most pages come in layers: At makes a village, fixes
 * its dice and hour and runs the steps it is given, Watch passes At steps that begin a watch, and
 * Council passes Watch steps that ring the bell and wait for a phase. A page's own action runs
 * last, on a situation that is already set up, and Wait then lets it settle. The two room pages
 * use SharedStage instead, which drives a village that has joined a shared one.
 */
using Hobrin.Presentation;
using Pelmora.Engine.Input;
using Pelmora.Village;

namespace Pelmora;

/// The village: its day and night, and every panel that lies over it.
static class VillagePages
{
    const double Day = 0.4, Evening = 0.7, Night = 0.9;

    /// <summary>
    /// The place in this list is the number that Work writes into profession, so "baker" at index 1
    /// gives the page bench-baker with profession 1. The list must stay above All: static fields
    /// are initialised in the order of the text, and All reads it.
    /// </summary>
    static readonly string[] trades = ["lamplighter", "baker", "herbalist", "miller", "bellkeeper", "carpenter"];

    public static readonly Page[] All =
    [
        At("village-day", Day),
        At("village-evening", Evening),
        .. Enum.GetValues<NightWeather>().Select(weather => At("village-night-" + weather.ToString().ToLowerInvariant(), Night, it => { it.Village.Sky.nightWeather = weather; it.Tick(300); })),
        At("village-pair", Day, it => it.Press(Keys.Companion)),
        At("village-guide", Day, it => it.Press(Keys.Guide)),
        At("village-pockets", Day, Fill),
        .. trades.Select((name, trade) => At("bench-" + name, Day, it => Work(it, trade))),
        At("market-witch", Day, it => Trade(it, it.Village.Market.witchKeeper)),
        At("market-engineer", Day, it => Trade(it, it.Village.Market.engineerKeeper)),

        Watch("watch-evening", Evening),
        Watch("watch-night", Night),
        Watch("watch-wounded", Night, it => it.Village.Conditions.WoundResident(Me(it))),
        Watch("watch-exile", Night, it => { it.Village.Council.councilExiles.Add(Me(it)); it.Village.Satchels.Owner(Me(it)).lost = true; }),
        Watch("watch-werewolf", Night, it => Change(it, vampire: false)),
        Watch("watch-vampire", Night, it => Change(it, vampire: true)),
        Watch("watch-won", Night, it => it.Village.Watch.EndWatch(Vigil.VillageWins, "Заказы готовы, все жители пережили ночь")),
        Watch("watch-lost", Night, it => it.Village.Watch.EndWatch(Vigil.WolfWins, "К рассвету в деревне остались неперевязанные раны")),
        Council("council-bell", CouncilPhase.Ringing),
        Council("council-talk", CouncilPhase.Discussion),
        Council("council-crowd", CouncilPhase.Discussion, EverybodySpeaks),
        Council("council-vote", CouncilPhase.Voting),
        Council("council-verdict", CouncilPhase.Verdict),
        Watch("council-patrol", Evening, it => { it.Village.Patrols.RingPatrolBell(5); Until(it, CouncilPhase.PatrolBriefing); }),

        new("rooms", look => new SharedStage(village => village.Alone(look: look))),
        new("rooms-inside", look => new SharedStage(village => village.Guest("Анна", look: look))),

        new("phone-wide", look => Wait(new(real: true, handheld: true, look: look with { Width = 1120, Height = 620 }))),
        new("phone-tall", look => Wait(new(real: true, handheld: true, look: look with { Width = 560, Height = 1000 }))),
        new("journey", look => Wait(new TinyVillage(real: true, plain: true, look: look))),
    ];

    static Resident Me(TinyVillage it) => it.Village.Cast.Acting.localResident;

    /// <summary>
    /// The given steps run after the first ticks and before Wait, so what they change has Wait's 25
    /// ticks to show before the stage is handed over.
    /// </summary>
    static Page At(string name, double time, Action<TinyVillage>? then = null) => new(name, look =>
    {
        var stage = new TinyVillage(real: true, look: look);
        // The same weather and the same orders each time.
        (stage.Village.Dice.weather, stage.Village.Dice.councilRandom, stage.Village.Dice.workRandom, stage.Village.Dice.marketRandom) = (new(1), new(2), new(3), new(4));
        stage.Village.Clock.timeOfDay = time;
        // The dice and the hour are set before this first tick here, so what it draws from those
        // four dice is the same on each run.
        stage.Tick(5);
        then?.Invoke(stage);
        return Wait(stage);
    });

    static Page Watch(string name, double time, Action<TinyVillage>? then = null) => At(name, time, it =>
    {
        it.Village.Watch.BeginWatch(duel: false);
        // No patrol rings before its page.
        it.Village.Patrols.patrolRolledDay = 1;
        // What counts now is only said when the greeting has been read.
        while (it.Village.Messages.Shown is not null) it.Tick();
        // The loop above takes as many ticks as the messages need, so the hour is set once more to
        // the one the page asks for.
        it.Village.Clock.timeOfDay = time;
        it.Tick(5);
        then?.Invoke(it);
    });

    static Page Council(string name, CouncilPhase phase, Action<TinyVillage>? then = null) => Watch(name, 0.65, it =>
    {
        it.Village.Cast.Acting.feet = it.Village.Benches.CouncilBellDoor;
        it.Tick();
        it.Press(Keys.Council);
        Until(it, phase);
        then?.Invoke(it);
    });

    /// As friends do who share a village.
    static void EverybodySpeaks(TinyVillage it)
    {
        foreach (var seat in it.Village.Council.CouncilSeats)
            (seat.spoken, seat.speechUntil) = (seat.number % 2 == 0 ? "Это не я" : "Кто-то снимал руну у северного моста этой ночью", it.Village.Clock.Now + 60);
    }

    /// <summary>
    /// Gives up quietly after 4000 ticks, so a phase that does not come leaves the page in whatever
    /// phase it has reached. With the 25 ticks of Wait, a Council page ends 50 ticks after Ringing
    /// is first seen, or 125 after another phase.
    /// </summary>
    static void Until(TinyVillage it, CouncilPhase phase)
    {
        for (var i = 0; i < 4000 && it.Village.Council.councilPhase != phase; i++) it.Tick();
        it.Tick(phase == CouncilPhase.Ringing ? 25 : 100);
    }

    static TinyVillage Wait(TinyVillage stage)
    {
        stage.Tick(25);
        return stage;
    }

    static void Fill(TinyVillage it)
    {
        foreach (var kind in (QuarnItem[])[QuarnItem.Oil, QuarnItem.Bread, QuarnItem.Bandage, QuarnItem.Bolt, QuarnItem.Snare]) it.Village.Satchels.Bag.Add(kind, 2);
        // The flour is laid near the feet and not put into the bag, so the page has an item lying
        // out beside the full pockets.
        it.Village.Satchels.LayOut(QuarnItem.Flour, 1, it.Village.Cast.Acting.feet + new System.Numerics.Vector2(14, 6));
    }

    static void Work(TinyVillage it, int trade)
    {
        it.Village.Cast.Acting.profession = trade;
        // workTarget is read right after this tick, which must therefore come after the profession
        // is set; the second tick lets the village see the figure at the door before the key is
        // pressed.
        it.Tick();
        it.Village.Cast.Acting.feet = it.Village.Benches.workTarget!.door;
        it.Tick();
        it.Press(Keys.Work);
    }

    static void Trade(TinyVillage it, MarketKeeper keeper)
    {
        it.Village.Cast.Acting.feet = keeper.counter;
        it.Tick();
        it.Press(Keys.Market);
    }

    static void Change(TinyVillage it, bool vampire)
    {
        // Both pages give the figure the same marks below; only this flag tells the vampire from
        // the werewolf.
        it.Village.Watch.vampireNight = vampire;
        var who = it.Village.Cast.Acting;
        (who.carriesWolfMark, who.wolfForm, who.morph, who.runeCount) = (true, true, 1, 3);
    }

    /// The menu of rooms, with a service that knows one.
    sealed class SharedStage : IStage
    {
        readonly SharedVillage village = new(real: true);
        readonly TinyVillage own;

        public SharedStage(Func<SharedVillage, TinyVillage> join)
        {
            own = join(village);
            village.Seconds(1);
            own.App.Input.Keyboard!.Press(Keys.Rooms);
            village.Tick();
            own.App.Input.Keyboard.Release(Keys.Rooms);
            village.Until(() => own.Village.Online.OnlineMenuOpen);
            // The sleeps add up to at least 120 milliseconds of real time, so that work which does
            // not advance by ticks can also get done.
            for (var i = 0; i < 60; i++, Thread.Sleep(2)) village.Tick();
        }

        /// <summary>
        /// The App is that of the joined village alone, while Tick and Dispose go to the shared
        /// village.
        /// </summary>
        public Engine.App App => own.App;
        public void Tick(double seconds) => village.Tick(1, seconds);
        public void Dispose() => village.Dispose();
    }
}
