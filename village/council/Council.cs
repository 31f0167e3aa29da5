namespace Pelmora.Village;

public enum CouncilPhase { None, Ringing, Discussion, Voting, Verdict, PatrolRinging, PatrolBriefing }

/// The village's council at the fire. Nobody can ring for it yet: no phase ever begins.
public sealed class Council(QuarnVillage village)
{
    public CouncilPhase councilPhase;
    public double councilTime, councilBeganAt;

    /// Dawns since the watch began.
    public int councilDawns;

    /// The frame in which somebody who writes a line last used a key, -1 for none.
    public int councilTextKeyFrame = -1;
    public readonly List<CouncilSeat> CouncilSeats = [];
    public readonly HashSet<Resident> councilExiles = [];

    /// The bell is being rung, and the view still follows the traveller.
    public bool Gathering => councilPhase is CouncilPhase.Ringing or CouncilPhase.PatrolRinging;

    /// Somebody writes a line: the keys are his.
    public bool Writing => false;

    /// The acting traveller was exiled and only watches.
    public bool CouncilSpectating => councilExiles.Contains(village.Cast.Acting.localResident);

    /// The evening bell may be rung; and by the acting traveller, where it stands.
    public bool CouncilBellOpen => false;
    public bool CouncilCanRing => false;

    /// How far the way to the bell's next opening or closing has come, from 0 to 1, and what it waits for.
    public float CouncilBellProgress => 0;
    public string CouncilBellHint => "";

    public CouncilSeat? SeatFor(Resident? person) => CouncilSeats.Find(seat => seat.person == person);

    /// The trade with which somebody sits there.
    public int CouncilTrade(Resident person) => village.Cast.TravellerOf(person)?.profession ?? Math.Max(0, Array.IndexOf(Professions, person.role.name));

    public void StepCouncil(double dt) { }
    public bool TryRingCouncil() => false;
    public void CouncilDawn() => councilDawns++;
    public void ResetCouncil() { }

    /// Whom an exile watches, and the next one.
    public Resident? ObservedSurvivor() => null;
    public void CycleCouncilObserver() { }
    public void CloseCouncilDraft() { }
}
