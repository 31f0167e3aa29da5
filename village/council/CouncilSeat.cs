namespace Pelmora.Village;

/// One seat at the council. Ballot and accusation name seats by index: -1 is nobody, a ballot of -2 has not been cast.
public sealed class CouncilSeat(Resident person, string name, int number)
{
    public Resident person = person;
    public string name = name;

    /// Counted from 1.
    public readonly int number = number;
    public string? spoken;
    public int trade, likeness, ballot = -2, votes, accusation = -1;

    /// A player sits here.
    public bool isTraveller;

    /// The name is one that a player chose: no word beside it may tell a man from a woman.
    public bool ownName;
    public double speechUntil;
}
