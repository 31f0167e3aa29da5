namespace Pelmora.Village;

public enum CouncilPhase { None, Ringing, Discussion, Voting, Verdict, PatrolRinging, PatrolBriefing }

/// One seat at the council. Ballot and accusation name seats by index: -1 is nobody, a ballot of -2 has not been cast.
public sealed class CouncilSeat(Resident person, string name, int number)
{
    public readonly Resident person = person;
    public readonly string name = name;

    /// Counted from 1.
    public readonly int number = number;
    public string spoken = "";
    public int trade, likeness, ballot = -2, votes, accusation = -1;

    /// A player sits here.
    public bool isTraveller;
    public double speechUntil;
}

/// The village's council at the fire. Nobody can ring for it yet: no phase ever begins.
public sealed class Council
{
    public CouncilPhase councilPhase;
    public double councilBeganAt;

    /// The frame in which somebody who writes a line last used a key, -1 for none.
    public int councilTextKeyFrame = -1;
    public readonly List<CouncilSeat> CouncilSeats = [];
    public readonly List<Resident> councilExiles = [];

    /// The bell is being rung, and the view still follows the traveller.
    public bool Gathering => councilPhase is CouncilPhase.Ringing or CouncilPhase.PatrolRinging;

    /// Somebody writes a line: the keys are his.
    public bool Writing => false;

    public CouncilSeat? SeatFor(Resident? person) => CouncilSeats.Find(seat => seat.person == person);
    public void StepCouncil(double dt) { }
    public void CloseCouncilDraft() { }
}
