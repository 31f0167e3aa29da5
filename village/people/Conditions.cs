namespace Pelmora.Village;

/// What a resident can do in the state it is in, and how it comes to it. All of it stands in the record of its satchel; without one it is well.
public sealed class Conditions(QuarnVillage village)
{
    /// A dazzle lasts 4.2 seconds: the first 0.85 stun, the rest slows.
    const double SunStunSeconds = 0.85;

    /// After this time at a fire the hands are busy.
    public const double WarmAfter = 2.8;

    const double LungeRest = 1.2;
    const float LungeReach = 28, RescueReach = 29;

    double Now => village.Clock.Now;
    Traveller Who => village.Cast.Acting;

    public bool ResidentFallen(Resident? person) => Record(person) is { lost: true };
    public bool IsWoundedResident(Resident? person) => Record(person) is { wounded: true };
    public bool IsIncapacitated(Resident? person) => Record(person) is { wounded: true, patrolBleeding: false };
    public bool IsSnaredResident(Resident? person) => Record(person) is { } owner && Now < owner.snareEnd;
    public bool IsBatFlying(Resident? person) => Record(person) is { } owner && Now < owner.flightUntil;
    public int WolfRepels(Resident? person) => Record(person)?.repels ?? 0;

    public bool ResidentCanAct(Resident? person)
    {
        if (person is null) return false;
        if (Record(person) is not { } owner) return true;
        return !owner.lost && (!owner.wounded || owner.patrolBleeding) && Now >= owner.snareEnd && Now >= owner.flightUntil
            && owner.dazzledUntil - Now <= ItemUse.SunSlowSeconds - SunStunSeconds;
    }

    /// Whether the resident may hold and use items.
    public bool CanHold(Resident? person)
    {
        if (!ResidentCanAct(person) || ResidentIsWolf(person)) return false;
        return !(person == Who.localResident && Who.ChangingShape) && person!.waitAtFire < WarmAfter;
    }

    public bool ResidentIsWolf(Resident? person) =>
        person is not null && (person == village.Cast.watchHunter ? village.Hunter.hunterIsWolf : village.Cast.TravellerOf(person) is { wolfForm: true });

    /// A monster for mirror and salt, whatever it looks like now.
    public bool IsMarkedMonster(Resident? person) =>
        person is not null && (person == village.Cast.watchHunter || person == village.Cast.rivalTraveller || village.Cast.TravellerOf(person) is { carriesWolfMark: true });

    public float ResidentMovementScale(Resident? person)
    {
        if (!ResidentCanAct(person)) return 0;
        if (Record(person) is not { } owner) return 1;
        return (Now < owner.fedEnd ? 1.18f : 1) * (Now < owner.dazzledUntil ? 0.58f : 1) * (owner.patrolBleeding ? 0.64f : 1);
    }

    /// The beast can strike again.
    public bool WolfCanLunge => Who is { wolfForm: true, morph: >= 1 } who && ResidentCanAct(who.localResident) && Record(who.localResident) is { } owner && Now >= owner.lungeReady;

    /// Whom the acting beast would strike: the nearest one, of equals the later.
    public Resident? WolfPreyNear() => WolfCanLunge ? Prey() : null;

    Resident? Prey()
    {
        Resident? prey = null;
        var closest = LungeReach * LungeReach;
        foreach (var person in village.Cast.residents)
        {
            var distance = Vector2.DistanceSquared(person.at, Who.feet);
            if (distance > closest || person == Who.localResident || IsWoundedResident(person) || ResidentFallen(person) || ResidentIsWolf(person)) continue;
            if (village.Ground.OpenSegment(Who.feet, person.at)) (prey, closest) = (person, distance);
        }
        return prey;
    }

    /// The acting beast lunges; without prey the lunge is spent all the same.
    public bool WolfStrikeResident()
    {
        if (!WolfCanLunge) return false;
        var prey = Prey();
        village.Satchels.Owner(Who.localResident).lungeReady = Now + LungeRest;
        if (!WoundResident(prey)) return false;
        village.Witnesses.RememberCouncilWitness(Who.localResident, CouncilSight.Attack);
        village.Messages.TellRunes($"{VillageCast.TradespersonName(prey)} {Words.Of(village.Council.CouncilTrade(prey!), "ранен")} · помощь до рассвета");
        return true;
    }

    /// Whom the acting traveller would bandage: itself when a guard's bolt has hit it, else the nearest one.
    public Resident? HurtVillagerNear() => village.Satchels.ItemCount(QuarnItem.Bandage) < 1 ? null : PatientNear();

    /// The same, whether there is a bandage or not.
    public Resident? PatientNear()
    {
        var me = Who.localResident;
        if (!ResidentCanAct(me)) return null;
        if (Record(me) is { wounded: true, patrolBleeding: true }) return me;
        Resident? patient = null;
        var closest = RescueReach * RescueReach;
        foreach (var person in village.Cast.residents)
        {
            var distance = Vector2.DistanceSquared(person.at, Who.feet);
            if (distance < closest && village.Items.IsValidFocus(person, RescueReach, QuarnItem.Bandage)) (patient, closest) = (person, distance);
        }
        return patient;
    }

    public bool TryRescueNearby()
    {
        if (HurtVillagerNear() is not { } patient || !village.Satchels.TakeItem(QuarnItem.Bandage, 1)) return false;
        ClearWound(patient);
        village.Messages.TellRunes(patient == Who.localResident ? "Кровотечение остановлено" : "Перевязка завершена · " + VillageCast.TradespersonName(patient));
        return true;
    }

    /// The wounded resident nearest to a point, wherever it lies.
    public bool WoundedVillagerNear(Vector2 origin, out Vector2 location)
    {
        location = origin;
        var closest = float.PositiveInfinity;
        foreach (var person in village.Cast.residents)
        {
            var distance = Vector2.DistanceSquared(person.at, origin);
            if (distance < closest && IsWoundedResident(person)) (location, closest) = (person.at, distance);
        }
        return closest < float.PositiveInfinity;
    }

    /// Whom the monster has struck down, the one nearest to somebody; `hidden` asks only for who lies under trees or behind a house, where nobody would see him.
    public Resident? NearestVictim(Resident helper, bool hidden = false)
    {
        var (found, closest) = ((Resident?)null, float.PositiveInfinity);
        foreach (var person in village.Cast.residents)
        {
            if (!IsIncapacitated(person) || person == helper || !person.figure.Enabled) continue;
            var distance = Vector2.DistanceSquared(person.at, helper.at);
            if (distance < closest && (!hidden || village.Figures.Covered(person.figure))) (found, closest) = (person, distance);
        }
        return found;
    }

    /// Wounds somebody who is neither hurt, fallen nor flying.
    public bool WoundResident(Resident? victim)
    {
        if (victim is null || !village.Satchels.satchelReady || IsWoundedResident(victim) || ResidentFallen(victim) || IsBatFlying(victim)) return false;
        var owner = village.Satchels.Owner(victim);
        owner.wounded = true;
        owner.hurtAt = Now;
        owner.bag.Stow();
        return true;
    }

    public void ClearWound(Resident person)
    {
        var owner = village.Satchels.Owner(person);
        owner.wounded = owner.patrolBleeding = false;
    }

    /// Somebody falls for the rest of the watch.
    public void Fell(Resident person)
    {
        ClearWound(person);
        var owner = village.Satchels.Owner(person);
        owner.lost = true;
        owner.bag.Stow();
    }

    /// Holds somebody who can act. A beast that is held by people is repelled, and cannot bear that twice.
    public void Restrain(Resident person, Resident setter, QuarnItem cause, double now, double duration)
    {
        if (!ResidentCanAct(person)) return;
        var owner = village.Satchels.Owner(person);
        owner.restraint = cause;
        owner.snareEnd = now + duration;
        owner.snareLength = duration;
        owner.bag.Stow();
        if (ResidentIsWolf(person) && !ResidentIsWolf(setter)) owner.repels++;
    }

    /// Whoever is still wounded at dawn falls.
    public void SatchelDawn()
    {
        foreach (var person in village.Cast.residents)
            if (IsWoundedResident(person)) Fell(person);
    }

    static PocketOwner? Record(Resident? person) => person?.pockets;
}
