namespace Pelmora.Village;

/// Who plays which resident. A seat outlives a lost connection: only the room service ends it.
public sealed class NetSeats(QuarnVillage village, VillageOnline online)
{
    public const int MostPeers = 8;

    readonly List<Vector2> netHomes = [];
    readonly List<int> netHomeTrades = [];
    int netBaseCount;

    public readonly Dictionary<int, Resident> netSeats = [];

    /// Whose wish is being carried out; 0 for nobody's.
    public int netActingPeer { get; private set; }

    VillageCast Cast => village.Cast;

    /// The village as it is becomes the one that everybody shares.
    public void Begin()
    {
        netSeats.Clear();
        netHomes.Clear();
        netHomeTrades.Clear();
        netBaseCount = Cast.residents.Count;
        // Whoever walked here alone was free to be the monster.
        Cast.Acting.carriesWolfMark = false;
        foreach (var person in Cast.residents)
        {
            netHomes.Add(person.at);
            netHomeTrades.Add(NetHobrinTrade(person));
        }
    }

    public int NetPeerOf(Resident? person)
    {
        foreach (var (peer, seated) in netSeats)
            if (seated == person) return peer;
        return 0;
    }

    public bool NetIsHuman(Resident? person) => NetPeerOf(person) > 0;
    public int NetResidentId(Resident? person) => person is null ? 0 : Cast.residents.IndexOf(person) + 1;
    public Resident? NetResident(int id) => id > 0 && id <= Cast.residents.Count ? Cast.residents[id - 1] : null;
    public int NetPeerResident(int peer) => netSeats.TryGetValue(peer, out var person) ? NetResidentId(person) : -1;

    public int NetHobrinTrade(Resident person) => Cast.TradeOf(person);

    public bool NetMorphing(Resident? person) => Cast.TravellerOf(person) is { ChangingShape: true };

    /// Map pixels a second; 0 for who may not walk.
    public float NetHobrinSpeed(Resident? person)
    {
        if (person is null || village.Watch.WatchFinished || village.Council.CouncilActive || NetMorphing(person) || AtBench(person)) return 0;
        var speed = village.Conditions.ResidentIsWolf(person) ? TravellerSteps.BeastSpeed : TravellerSteps.HumanSpeed;
        return speed * village.Conditions.ResidentMovementScale(person);
    }

    public bool NetMayAct(int peer) =>
        netSeats.TryGetValue(peer, out var person) && village.Conditions.ResidentCanAct(person) && !village.Council.CouncilActive
        && !village.Watch.WatchFinished && !NetMorphing(person);

    bool AtBench(Resident person) =>
        online.NetAuthority ? village.Benches.NetCrafting(NetPeerOf(person)) : person == Cast.Acting.localResident && village.Benches.CraftOpen;

    /// Runs a rule as the traveller of a seat. When it fails, that traveller is as before.
    public void WithNetPeer(int peer, Action rule)
    {
        if (!netSeats.TryGetValue(peer, out var person) || Cast.TravellerOf(person) is not { } who) return;
        if (online.Movement.FaceOf(NetResidentId(person)) is { } face) (who.worldHeading, who.heading) = (face, person.facing);
        var (pose, feet) = (who.CaptureTraveller(), who.feet);
        netActingPeer = peer;
        try { Cast.As(who, rule); }
        catch
        {
            who.Take(pose);
            who.feet = feet;
            throw;
        }
        finally { netActingPeer = 0; }
    }

    public void NetCivilianArt(Resident person, int trade) => village.Life.Dress(person, village.Library[Professions[trade]]);

    /// Everybody begins a watch anew: the people at home, the players round the place where it begins.
    public void PlaceEverybody()
    {
        for (var i = 0; i < Cast.residents.Count; i++)
        {
            var person = Cast.residents[i];
            if (NetPeerOf(person) is > 0 and var peer && Cast.TravellerOf(person) is { } who)
            {
                person.at = village.Ground.DropSpot(village.FlatView.startAt, Vector2.UnitX, 3 * peer);
                who.Take(new(who.profession, 0, person == Cast.rivalTraveller, false, 0, 0, 0, 0, Vector2.UnitY, "South", null));
                who.previousFeet = who.feet;
                NetCivilianArt(person, who.profession);
            }
            else
            {
                person.at = netHomes[i];
                NetCivilianArt(person, netHomeTrades[i]);
            }
            var owner = village.Satchels.Owner(person);
            owner.home = owner.destination = owner.lastStep = person.at;
            person.figure.Color = Color.White;
            person.figure.Enabled = true;
            if (person.role.Find("IdleSouth") is { } idle) village.Figures.SetDrawing(person.figure, idle.frames[0]);
        }
    }

    /// Seats a peer on its own resident; one who comes back finds its body as it was.
    public void NetJoin(int peer)
    {
        if (peer is < 1 or > MostPeers || netSeats.ContainsKey(peer)) return;
        var id = peer == 1 ? netBaseCount : netBaseCount >= peer ? peer - 1 : peer;
        NetEnsureResident(id);
        var person = Cast.residents[id - 1];
        netSeats[peer] = person;
        village.Council.councilExiles.Remove(person);
        if (!village.Watch.WatchRunning && person == Cast.watchHunter)
        {
            Cast.watchHunter = null;
            village.Hunter.hunterIsWolf = village.Hunter.hunterMoving = false;
        }
        var who = Cast.TravellerOf(person) ?? Cast.AddTraveller(person);
        who.Take(new((peer - 1) % TradeNames.Length, 0, false, false, 0, 0, 0, 0, Vector2.UnitY, "South", null));
        person.at = village.Ground.DropSpot(village.FlatView.startAt, new(peer % 3 - 1, peer / 3 - 1), 2 * peer + 8);
        who.previousFeet = who.feet;
        NetCivilianArt(person, who.profession);
        person.pockets?.RemoveDrawings();
        person.pockets = null;
        if (!NetIsHuman(Cast.Acting.localResident)) Cast.Lead(who);
        village.Satchels.SeedTravellerBag(person);
    }

    /// The room service has given the seat up: its body is one of the people again, or hunts on by itself.
    public void NetExpire(int peer)
    {
        if (!netSeats.Remove(peer, out var person) || Cast.TravellerOf(person) is not { } who) return;
        village.Jobs.ForgetVillageJob(person);
        if (village.Council.SeatFor(person) is { } seat) seat.isTraveller = false;
        if (person == Cast.rivalTraveller)
        {
            Cast.rivalTraveller = null;
            if (village.Watch.WatchRunning) village.Hunter.TakeOver(who, village.Satchels.Owner(person).lungeReady, village.Clock.Now);
            else NetCivilianArt(person, who.profession);
        }
        else NetCivilianArt(person, who.profession);
        if (Cast.Acting == who)
            foreach (var other in online.Peers)
                if (netSeats.TryGetValue(other, out var next) && Cast.TravellerOf(next) is { } lead)
                {
                    Cast.Lead(lead);
                    break;
                }
        if (Cast.Acting != who) Cast.RemoveTraveller(person);
    }

    /// Makes people until there are so many.
    public void NetEnsureResident(int id)
    {
        while (Cast.residents.Count < id)
        {
            var (trade, at) = (Cast.residents.Count % TradeNames.Length, village.FlatView.startAt);
            var role = village.Library[Professions[trade]];
            var person = Cast.AddResident(role, village.Figures.Place("Путник", role.Clip("IdleSouth").frames[0], at, (int)at.Y), null, at);
            netHomes.Add(at);
            netHomeTrades.Add(trade);
            village.Satchels.Owner(person);
        }
    }

    /// A guest begins anew with so many people: nobody of its own offline game stays.
    public void NetResetClientRoster(int count)
    {
        Cast.rivalTraveller = Cast.watchHunter = null;
        Cast.secondTraveller = null;
        village.Steps.secondMoving = village.Hunter.hunterIsWolf = false;
        village.Steps.HideBadge();
        online.Snapshots.netInSight.Clear();
        Cast.KeepOnly(count);
        village.Satchels.ResetSatchelRound();
    }
}
