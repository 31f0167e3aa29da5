namespace Pelmora.Village;

/// The numbers travel on the wire.
public enum CouncilSight { Rune, Change, Attack, UnknownWolf }

/// `suspect` is nobody when a beast was seen whose face the witness did not know.
public readonly record struct Witness(Resident? suspect, CouncilSight sight);

/// What people have seen of the monster during this watch, for the council. Each remembers one thing.
public sealed class WitnessMemory(QuarnVillage village)
{
    const float AttackSeen = 96, Seen = 76;

    public readonly Dictionary<Resident, Witness> councilWitnesses = [];

    /// Everybody near who can see the suspect remembers.
    public void RememberCouncilWitness(Resident? suspect, CouncilSight sight)
    {
        if (suspect is null || !village.Watch.WatchRunning || village.Council.CouncilActive) return;
        var reach = sight == CouncilSight.Attack ? AttackSeen : Seen;
        foreach (var person in village.Cast.residents)
        {
            if (person == suspect || Vector2.DistanceSquared(person.at, suspect.at) > reach * reach) continue;
            if (village.Conditions.ResidentFallen(person) || !village.Ground.OpenSegment(person.at, suspect.at)) continue;
            var remembers = councilWitnesses.TryGetValue(person, out var memory);
            var knows = remembers && memory.suspect == suspect && memory.sight is CouncilSight.Change or CouncilSight.Attack;
            if (sight == CouncilSight.Attack)
            {
                // The beast's face tells nothing to those who never saw who it was.
                if (knows) councilWitnesses[person] = new(suspect, sight);
                else if (!remembers) councilWitnesses[person] = new(null, CouncilSight.UnknownWolf);
            }
            else if (!(knows && sight == CouncilSight.Rune)) councilWitnesses[person] = new(suspect, sight);
        }
    }
}
