namespace Pelmora.Village;

/// In the order of what weighs more at the council; the numbers travel on the wire.
public enum CouncilSight { Rune, Change, Attack, UnknownWolf }

public readonly record struct Witness(Resident suspect, CouncilSight sight);

/// What people have seen of the monster, for the council.
public sealed class WitnessMemory(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    public readonly Dictionary<Resident, Witness> councilWitnesses = [];

    /// Everybody near who could see it remembers.
    public void RememberCouncilWitness(Resident suspect, CouncilSight sight) { }
}
