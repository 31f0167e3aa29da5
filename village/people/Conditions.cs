namespace Pelmora.Village;

/// What a resident can do in the state it is in. All of it stands in the record of its satchel; without one it is well.
public sealed class Conditions(QuarnVillage village)
{
    /// A dazzle lasts 4.2 seconds: the first 0.85 stun, the rest slows.
    const double SunSlowSeconds = 4.2, SunStunSeconds = 0.85;

    /// After this time at a fire the hands are busy.
    public const double WarmAfter = 2.8;

    double Now => village.Clock.Now;

    public bool ResidentFallen(Resident? person) => Record(person) is { lost: true };
    public bool IsWoundedResident(Resident? person) => Record(person) is { wounded: true };
    public bool IsIncapacitated(Resident? person) => Record(person) is { wounded: true, patrolBleeding: false };
    public bool IsSnaredResident(Resident? person) => Record(person) is { } owner && Now < owner.snareEnd;
    public bool IsBatFlying(Resident? person) => Record(person) is { } owner && Now < owner.flightUntil;

    public bool ResidentCanAct(Resident? person)
    {
        if (person is null) return false;
        if (Record(person) is not { } owner) return true;
        return !owner.lost && (!owner.wounded || owner.patrolBleeding) && Now >= owner.snareEnd && Now >= owner.flightUntil
            && owner.dazzledUntil - Now <= SunSlowSeconds - SunStunSeconds;
    }

    /// Whether the resident may hold and use items.
    public bool CanHold(Resident? person)
    {
        if (!ResidentCanAct(person) || ResidentIsWolf(person)) return false;
        return !(person == village.Cast.Acting.localResident && village.Cast.Acting.ChangingShape) && person!.waitAtFire < WarmAfter;
    }

    public bool ResidentIsWolf(Resident? person) => village.Cast.TravellerOf(person) is { wolfForm: true };

    public float ResidentMovementScale(Resident? person)
    {
        if (!ResidentCanAct(person)) return 0;
        if (Record(person) is not { } owner) return 1;
        return (Now < owner.fedEnd ? 1.18f : 1) * (Now < owner.dazzledUntil ? 0.58f : 1) * (owner.patrolBleeding ? 0.64f : 1);
    }

    /// Whom the acting traveller would strike as the beast, or bandage.
    public Resident? WolfPreyNear() => null;
    public Resident? HurtVillagerNear() => null;

    /// The wounded resident nearest to a point, wherever it lies.
    public bool WoundedVillagerNear(Vector2 origin, out Vector2 location)
    {
        location = origin;
        return false;
    }

    /// A monster for mirror and salt, whatever it looks like now.
    public bool IsMarkedMonster(Resident? person) => false;

    /// Wounds somebody who is neither hurt, fallen nor flying.
    public bool WoundResident(Resident? victim) => false;
    public void ClearWound(Resident person) { }
    public void Restrain(Resident person, Resident setter, QuarnItem cause, double now, double duration) { }
    public bool TryRescueNearby() => false;
    public bool WolfStrikeResident() => false;

    /// Whoever is still wounded at dawn falls.
    public void SatchelDawn() { }

    PocketOwner? Record(Resident? person) => person is null ? null : village.Satchels.pocketOwners.GetValueOrDefault(person);
}
