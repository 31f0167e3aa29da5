/*
 * Runs the gathering at the fire from the bell to the exile. TryRingCouncil seats whoever has not
 * fallen and starts the ringing; StepCouncil then adds the elapsed time and moves councilPhase
 * through discussion, voting and verdict, until CloseCouncil carries out the exile and may end the
 * watch. Speech, ballots and verdict all work on CouncilSeats, which is filled at the ringing.
 * Night patrols borrow the same phase and time for a gathering of their own. A network guest's
 * bell, line and vote only go out as commands.
 */
using static Pelmora.Village.CouncilRules;

namespace Pelmora.Village;

public enum CouncilPhase { None, Ringing, Discussion, Voting, Verdict, PatrolRinging, PatrolBriefing }

/// The village's council at the fire: who sits there, how far it has come, and what it decides.
public sealed partial class Council(QuarnVillage village)
{
    /// <summary>
    /// BellOpens and BellCloses are parts of a day, as in timeOfDay; the cooldown and the other
    /// times are seconds.
    /// </summary>
    const double BellOpens = 0.62, BellCloses = 0.75, BellCooldown = 90, SpeechSeconds = 5, SpeechRest = 1.6;
    /// <summary>
    /// The villagers' turns are spread over TalkingSeconds, so the last of them is still heard
    /// before TalkSeconds ends the discussion.
    /// </summary>
    const double RingSeconds = 3, TalkSeconds = 23, TalkingSeconds = 19, VoteSeconds = 18, VerdictSeconds = 6;
    const float BellReach = 32;

    /// <summary>
    /// Index of the next seat whose turn to speak comes up; it only moves forward within a
    /// discussion.
    /// </summary>
    int councilSpeaker;

    /// Before this time nobody rings again.
    public double councilReadyAt;

    public CouncilPhase councilPhase;
    public double councilTime, councilBeganAt;

    /// Dawns since the watch began, and the watch's day of its last council.
    public int councilDawns, councilLastDay;

    /// <summary>
    /// A seat's number is its index plus 1, and ballots hold indexes, so the order must stay as
    /// SeatVillage made it until the council is over.
    /// </summary>
    public readonly List<CouncilSeat> CouncilSeats = [];
    public readonly HashSet<Resident> councilExiles = [];

    /// Who has rung.
    public Resident? councilCaller;
    /// <summary>
    /// Null until the verdict, and still null after it when nobody is exiled.
    /// </summary>
    public CouncilSeat? CouncilCondemned;

    /// The verdict was drawn among equals.
    public bool councilTied;

    /// From whom on an exile looks for somebody to watch.
    public int spectatorIndex;

    public bool CouncilActive => councilPhase != CouncilPhase.None;

    /// The bell is being rung, and people are still where they were.
    public bool BellCutscene => councilPhase is CouncilPhase.Ringing or CouncilPhase.PatrolRinging;

    public double CouncilPhaseLength => councilPhase switch
    {
        CouncilPhase.Ringing or CouncilPhase.PatrolRinging => RingSeconds,
        CouncilPhase.Discussion => TalkSeconds,
        CouncilPhase.Voting => VoteSeconds,
        CouncilPhase.Verdict => VerdictSeconds,
        CouncilPhase.PatrolBriefing => NightPatrols.PatrolBriefingSeconds,
        _ => 0,
    };

    /// The acting traveller was exiled and only watches.
    public bool CouncilSpectating => councilExiles.Contains(village.Cast.Acting.localResident);

    /// The evening bell may be rung; and by the acting traveller, where it stands.
    public bool CouncilBellOpen => village.Watch.WatchRunning && !CouncilActive && !HeldToday
        && village.Clock.Now >= councilReadyAt && village.Clock.timeOfDay is >= BellOpens and < BellCloses;

    public bool CouncilCanRing => CouncilBellOpen && CouncilBellNear && !village.Benches.CraftOpen
        && village.Cast.Acting is { wolfForm: false, morph: <= 0 } who && village.Conditions.ResidentCanAct(who.localResident);

    /// <summary>
    /// Compares squares and so spares the root: at 32 units the limit is 1024.
    /// </summary>
    bool CouncilBellNear => Vector2.DistanceSquared(village.Cast.Acting.feet, village.Benches.CouncilBellDoor) <= BellReach * BellReach;
    bool HeldToday => councilLastDay == village.Watch.watchDay;
    /// <summary>
    /// Silent from 0.75 over midnight up to 0.25: 0.9 and 0.1 are silent, 0.5 is not.
    /// </summary>
    bool BellSilent => village.Clock.timeOfDay is < 0.25 or >= BellCloses;

    /// How far the day has come towards the evening bell, from 0 to 1, and what the bell waits for.
    public float CouncilBellProgress => CouncilBellOpen ? 1
        : !village.Watch.WatchRunning || HeldToday || BellSilent ? 0
        : (float)Math.Clamp((village.Clock.timeOfDay - 0.3) / 0.32, 0, 1);

    /// <summary>
    /// The first reason that holds is shown, so the order runs from what lasts longest to what a
    /// few steps can mend.
    /// </summary>
    public string CouncilBellHint => village.Watch.WatchFinished ? "Дозор окончен"
        : !village.Watch.WatchRunning ? KeyTexts.BeginWatch
        : HeldToday ? "Следующий звон — завтра"
        : BellSilent ? "Колокол умолкает до вечера"
        : !CouncilBellOpen ? "Звон откроется к вечеру"
        : !village.Conditions.ResidentCanAct(village.Cast.Acting.localResident) ? "Нужен здоровый звонарь"
        : CouncilBellNear ? KeyTexts.RingHere : "Сход открыт · к звоннице";

    /// <summary>
    /// Null for whoever has no seat, such as somebody who had fallen before the ringing; speaking
    /// and voting are refused on that.
    /// </summary>
    public CouncilSeat? SeatFor(Resident? person)
    {
        foreach (var seat in CouncilSeats)
            if (seat.person == person) return seat;
        return null;
    }

    public CouncilSeat? CouncilLocalSeat => SeatFor(village.Cast.Acting.localResident);

    /// The trade with which somebody sits there.
    public int CouncilTrade(Resident person) => village.Cast.TradeOf(person);

    /// Calls everybody who still stands to the fire.
    public bool TryRingCouncil()
    {
        if (!CouncilCanRing) return false;
        // For a guest, true means that the wish was sent, not that the bell rings. Nothing changes
        // here, not even the seats.
        if (village.Online.NetGuest)
        {
            village.Online.NetSendCommand(NetRing, []);
            return true;
        }
        SeatVillage();
        // One person alone holds no council. Leaving before councilLastDay and councilReadyAt are
        // set keeps the day's bell unspent.
        if (CouncilSeats.Count < 2)
        {
            CouncilSeats.Clear();
            return false;
        }
        var who = village.Cast.Acting;
        councilCaller = who.localResident;
        // From here HeldToday is true until watchDay changes, whatever the cooldown says.
        councilLastDay = village.Watch.watchDay;
        councilReadyAt = village.Clock.Now + BellCooldown;
        Begin(CouncilPhase.Ringing);
        who.action = village.Library[Professions[who.profession]].Find("Work");
        who.actionStart = village.Clock.Now;
        return true;
    }

    /// A gathering begins: the village stands still from now on.
    public void Begin(CouncilPhase ringing)
    {
        // ResumeVillageTimers measures the length of the whole gathering from this moment, so it
        // is set once here and not in Enter.
        councilBeganAt = village.Clock.Now;
        CouncilCondemned = null;
        councilTied = false;
        Enter(ringing);
    }

    /// Every phase begins with no time in it.
    public void Enter(CouncilPhase phase) => (councilPhase, councilTime) = (phase, 0);

    void SeatVillage()
    {
        CouncilSeats.Clear();
        // Counts the residents met so far in each trade. The count goes up before the fallen are
        // skipped, so a name and likeness stay with their person: if the first of a trade falls,
        // the second still has n = 1.
        Span<int> met = stackalloc int[TradeNames.Length];
        var (cast, online) = (village.Cast, village.Online);
        foreach (var person in cast.residents)
        {
            var trade = CouncilTrade(person);
            var n = met[trade]++;
            if (village.Conditions.ResidentFallen(person)) continue;
            var (name, peer) = (NameOf(trade, n), online.NetPeerOf(person));
            // Without a peer, or with a blank chosen name, the name made from trade and n stays.
            var chosen = peer > 0 ? online.GetName(peer).Trim() : "";
            if (chosen.Length > 0) name = PlayerName(chosen, peer, online.Peers.Where(other => other != peer).Select(online.GetName));
            CouncilSeats.Add(new(person, name, CouncilSeats.Count + 1)
            {
                trade = trade, likeness = n % 3, ownName = chosen.Length > 0,
                isTraveller = online.Shared ? peer > 0 : person == cast.Acting.localResident || person == cast.secondTraveller?.localResident,
            });
        }
    }

    /// <summary>
    /// Makes at most one change of phase in a call. Enter sets the time to 0, so what a long frame
    /// ran over is dropped and not carried into the next phase.
    /// </summary>
    public void StepCouncil(double dt)
    {
        if (dt < 0 || !CouncilActive) return;
        councilTime += dt;
        switch (councilPhase)
        {
            case CouncilPhase.Ringing when councilTime >= RingSeconds: BeginDiscussion(); break;
            case CouncilPhase.Discussion: StepDiscussion(); break;
            case CouncilPhase.Voting: StepVoting(); break;
            case CouncilPhase.Verdict when councilTime >= VerdictSeconds: CloseCouncil(); break;
            case CouncilPhase.PatrolRinging when councilTime >= RingSeconds: village.Patrols.BeginPatrolBriefing(); break;
            case CouncilPhase.PatrolBriefing when councilTime >= NightPatrols.PatrolBriefingSeconds: village.Patrols.ReleasePatrolNight(); break;
        }
    }

    void BeginDiscussion()
    {
        // Ends the "Work" action that TryRingCouncil gave the ringer.
        if (village.Cast.TravellerOf(councilCaller) is { } caller) caller.action = null;
        councilSpeaker = 0;
        village.Clock.timeOfDay = VillageClock.HuntStarts;
        Enter(CouncilPhase.Discussion);
        village.Clearing.BeginCouncilClearing([.. CouncilSeats.Select(seat => seat.person)]);
    }

    void StepDiscussion()
    {
        // With 4 seats the turns come at 1, 5.75, 10.5 and 15.25 seconds. The loop catches up when
        // a long frame passes several, and a traveller's turn goes by in silence, since players
        // speak through CouncilSpeak.
        while (councilSpeaker < CouncilSeats.Count && councilTime >= councilSpeaker * TalkingSeconds / CouncilSeats.Count + 1)
            if (CouncilSeats[councilSpeaker++] is { isTraveller: false } seat) SpeakAtFire(seat);
        if (councilTime >= TalkSeconds) Enter(CouncilPhase.Voting);
    }

    /// <summary>
    /// Seat 1 votes after 1 second and seat 3 after 2 * 1.05 + 1 = 3.1. Comparing with &gt;= rather
    /// than an exact moment is what lets a seat that loses its player late still vote.
    /// </summary>
    void StepVoting()
    {
        // One after the other; whoever has lost his player meanwhile votes at once.
        foreach (var seat in CouncilSeats)
            if (seat is { isTraveller: false, ballot: Uncast } && councilTime >= (seat.number - 1) * 1.05 + 1) seat.ballot = ChooseBallot(seat, CouncilSeats, village.Dice.councilRandom);
        // Even when all stones have dropped, the vote lasts at least 2 seconds.
        if (councilTime >= VoteSeconds || councilTime >= 2 && AllCouncilVotesCast(CouncilSeats)) StartVerdict();
    }

    void SpeakAtFire(CouncilSeat seat)
    {
        // Null when this person witnessed nothing; LineOf is called all the same.
        Witness? memory = village.Witnesses.councilWitnesses.TryGetValue(seat.person, out var known) ? known : null;
        SayToCouncil(seat, LineOf(seat, CouncilSeats, memory, seat.person == village.Cast.watchHunter, village.Dice.councilRandom, village.Watch.vampireNight));
    }

    void SayToCouncil(CouncilSeat seat, string words)
    {
        seat.spoken = words;
        // Also the base for the rest between two lines, which CouncilSpeak reckons back from.
        seat.speechUntil = village.Clock.Now + SpeechSeconds;
    }

    /// The acting traveller says a line; false when nobody hears it, or too soon after the last one.
    public bool CouncilSpeak(string text)
    {
        if (councilPhase != CouncilPhase.Discussion || CouncilLocalSeat is not { } seat || string.IsNullOrWhiteSpace(text)) return false;
        // speechUntil less SpeechSeconds is when the last line began: a line said at 100 lasts
        // until 105, and the next is taken from 101.6.
        if (village.Clock.Now < seat.speechUntil - SpeechSeconds + SpeechRest) return false;
        if (village.Online.NetGuest)
        {
            // The guest's raw text goes out; true says only that it was sent.
            SendLine(text);
            return true;
        }
        var line = Clean(text);
        if (line.Length == 0) return false;
        // A line that accuses nobody leaves the earlier accusation standing.
        if (AccusedBy(line, CouncilSeats, seat) is >= 0 and var accused) seat.accusation = accused;
        SayToCouncil(seat, line);
        return true;
    }

    /// Drops the acting traveller's stone, which cannot be taken back.
    public bool CouncilVote(int seatIndex)
    {
        if (councilPhase != CouncilPhase.Voting || CouncilLocalSeat is not { ballot: Uncast } seat) return false;
        // Seat numbers begin at 1 and ballots at 0, so number - 1 is the voter's own seat, for
        // which it cannot vote.
        if (seatIndex < Abstain || seatIndex >= CouncilSeats.Count || seatIndex == seat.number - 1) return false;
        // The index travels as one signed byte: -1 goes out as 255. A guest's own ballot is not
        // changed here.
        if (village.Online.NetGuest) village.Online.NetSendCommand(NetVote, [(byte)(sbyte)seatIndex]);
        else seat.ballot = seatIndex;
        return true;
    }

    void StartVerdict()
    {
        // The tally comes before the phase changes, and it draws from councilRandom when votes are
        // equal.
        CouncilCondemned = CountCouncilBallots(CouncilSeats, village.Dice.councilRandom, out councilTied);
        Enter(CouncilPhase.Verdict);
        if (CouncilCondemned is { } condemned) village.Clearing.StageCouncilExile(condemned.person, Keeper(condemned), councilDawns + 1);
    }

    /// Who works the lever: the one nearest to it, the wounded last.
    Resident? Keeper(CouncilSeat condemned)
    {
        const float WoundedAway = 1e7f;
        // Distances are squared, so the 1e7 for a wound weighs like some 3162 units: a wounded
        // keeper is taken only when no healthy one is nearer than that. Null if only the condemned
        // has a seat.
        var (keeper, closest, lever) = ((Resident?)null, float.PositiveInfinity, village.Clearing.CouncilLeverApproach);
        foreach (var seat in CouncilSeats)
        {
            if (seat == condemned) continue;
            var distance = Vector2.DistanceSquared(village.Clearing.CouncilSeatPosition(seat.person), lever)
                + (village.Conditions.IsWoundedResident(seat.person) ? WoundedAway : 0);
            if (distance < closest) (keeper, closest) = (seat.person, distance);
        }
        return keeper;
    }

    void CloseCouncil()
    {
        // Closes the phase first but leaves CouncilSeats and CouncilCondemned alone, because the
        // lines below still read them.
        EndGathering();
        village.Clock.timeOfDay = VillageClock.HuntStarts;
        if (CouncilCondemned is not { person: var exile } seat)
        {
            village.Messages.TellRunes("Никого не изгнали · начинается охота");
            return;
        }
        Exile(exile);
        // Exile removes no seat, so the count still includes the condemned: fewer than 4 seats
        // means that at most 2 people remain, and the one hunted is still among the village.
        if (exile == (village.Cast.rivalTraveller ?? village.Cast.watchHunter)) village.Watch.EndWatch(Vigil.VillageWins, village.Watch.vampireNight ? "На сходе изгнали вампира" : "На сходе изгнали оборотня");
        else if (CouncilSeats.Count < 4) village.Watch.EndWatch(Vigil.WolfWins, village.Watch.vampireNight ? "Вампир сравнялся с деревней числом голосов" : "Оборотень сравнялся с деревней числом голосов");
        else village.Messages.TellRunes((seat.ownName ? $"Сход изгоняет: {seat.name}" : $"{seat.name} {Words.Of(seat.trade, "изгнан")} со схода") + " · начинается охота");
    }

    /// Everybody is back where he was, and what was running goes on where it stood.
    public void EndGathering()
    {
        village.Clearing.FinishCouncilClearing();
        ResumeVillageTimers();
        councilCaller = null;
        Enter(CouncilPhase.None);
    }

    void ResumeVillageTimers()
    {
        // A gathering begun at 100 and ended at 150 held things up for 50 seconds. Each part gets
        // the start as well as the length; a new part with deadlines of its own has to be added
        // here.
        var held = Math.Max(0, village.Clock.Now - councilBeganAt);
        village.Satchels.MoveDeadlines(councilBeganAt, held);
        village.Effects.MoveDeadlines(councilBeganAt, held);
        village.Benches.MoveDeadlines(councilBeganAt, held);
        village.Belfry.MoveDeadlines(councilBeganAt, held);
        village.Hunter.MoveDeadlines(councilBeganAt, held);
    }

    void Exile(Resident person)
    {
        councilExiles.Add(person);
        village.Conditions.Fell(person);
        person.figure.Enabled = person.breath.Enabled = false;
        if (village.Satchels.Owner(person).hand is { } hand) hand.Enabled = false;
        var cast = village.Cast;
        // If the exile was the acting traveller and the second one still stands, control passes
        // on, so the player does not have to watch.
        if (person == cast.Acting.localResident && cast.secondTraveller is { } second && !village.Conditions.ResidentFallen(second.localResident)) TakeTurns();
    }

    /// The other of two travellers speaks and votes.
    public bool CouncilSwitchTraveller()
    {
        // The second traveller needs a seat: one who fell before the ringing cannot be switched
        // to.
        if (!CouncilActive || SeatFor(village.Cast.secondTraveller?.localResident) is null) return false;
        TakeTurns();
        return true;
    }

    void TakeTurns()
    {
        village.Cast.ChangeTraveller();
        // Makes the step since the last frame zero for the traveller who takes over.
        village.Cast.Acting.previousFeet = village.Cast.Acting.feet;
    }

    public void CouncilDawn()
    {
        // The effigies get councilDawns + 1, the same count with which StartVerdict stages an
        // exile; change both together.
        councilDawns++;
        village.Clearing.AgeCouncilEffigies(councilDawns + 1);
    }

    /// A new watch knows nothing of the councils before it; their platforms stay.
    public void ResetCouncil()
    {
        // Clears by hand and does not go through CloseCouncil, so no exile is carried out and no
        // message told.
        village.Patrols.ResetPatrolNight();
        Enter(CouncilPhase.None);
        councilDawns = councilLastDay = spectatorIndex = 0;
        councilReadyAt = 0;
        councilExiles.Clear();
        village.Witnesses.councilWitnesses.Clear();
        CouncilSeats.Clear();
        CouncilCondemned = null;
        councilCaller = null;
    }

    /// Whom an exile watches, and the next one.
    public Resident? ObservedSurvivor() => Observed() is >= 0 and var index ? village.Cast.residents[index] : null;

    /// <summary>
    /// Goes on from the person really observed, not from spectatorIndex: if 1 and 2 have fallen,
    /// index 1 shows 3, and the next is 4 rather than 3 again. After the last resident it wraps to
    /// 0.
    /// </summary>
    public void CycleCouncilObserver() => spectatorIndex = Observed() is >= 0 and var index ? (index + 1) % village.Cast.residents.Count : 0;

    /// <summary>
    /// Looks once round the residents from spectatorIndex for somebody who has not fallen; -1 if
    /// there is nobody, or no residents, when the loop never reaches the remainder by 0.
    /// </summary>
    int Observed()
    {
        var people = village.Cast.residents;
        for (var i = 0; i < people.Count; i++)
        {
            var index = (spectatorIndex + i) % people.Count;
            if (!village.Conditions.ResidentFallen(people[index])) return index;
        }
        return -1;
    }
}
