namespace Pelmora.Village;

public enum CouncilSight { Rune, Change, Attack, UnknownWolf }

/// What people have seen of the monster, for the council. Nobody remembers anything before there is a watch.
public sealed class WitnessMemory
{
    public void RememberCouncilWitness(Resident suspect, CouncilSight sight) { }
}
