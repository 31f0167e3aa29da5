/*
 * Runs a patrol night from the draw to dawn. ConsiderPatrolNight may ring the bell, RingPatrolBell
 * fills the council seats, BeginPatrolBriefing gathers their people at the fire, and
 * ReleasePatrolNight moves the players off and places the guards by the stored seed. From then on
 * StepPatrols drives the guards through Walk, Aim, Chase, Fire and Reload, with phase, timers and
 * target kept in each guard. Network guests place and step none themselves; they blend told
 * positions in StepPatrolPresentation. Sight and movement share two bounds: the route's own ground
 * and the circle round the fire.
 */
namespace Pelmora.Village;

/// The guards of a patrol night: how they are called out, and their pairs on the roads until dawn. They see what their
/// drawn fans show, and shoot whom they see long enough.
public sealed class NightPatrols(QuarnVillage village)
{
    public const double PatrolBriefingSeconds = 8, PatrolWindup = 1.2, PatrolShotDuration = 0.23, PatrolReloadSeconds = 3.8;
    public const int Capacity = 12;

    const double PatrolDusk = 0.73, LatestDraw = 0.824, PatrolNightChance = 0.24, PatrolReleaseGrace = 8, PatrolChaseSeconds = 2.8;
    /// <summary>
    /// PatrolSightCos is the cosine of 48 degrees, so the fan opens 48 degrees to either side of
    /// the look.
    /// </summary>
    const float PatrolSightRange = 100, PatrolSightCos = 0.6691306f, PatrolWalkSpeed = 34, PatrolChaseSpeed = 48, PatrolSafeRadius = 150;
    /// <summary>
    /// PatrolSpawnGap is a little more than PatrolSightRange, so no guard is placed with a player
    /// already in range.
    /// </summary>
    const float PatrolPairGap = 24, PairReach = 33, PatrolSpawnGap = 105, SightStep = 4;

    public readonly List<PatrolGuard> patrols = new(Capacity);

    /// Whom the guards are told of at the fire, in the order of their seats.
    public readonly List<Resident> patrolGuests = [];

    /// Before this time they only walk.
    public double patrolAlertAt;

    /// The watch's day for which the night was drawn, 0 for none; and what places tonight's guards.
    public int patrolRolledDay, patrolNightSeed;

    Council Council => village.Council;
    /// <summary>
    /// While this holds no guard looks for anybody, every pursuit ends and a shot in the air does
    /// not wound.
    /// </summary>
    bool Occupied => village.Clearing.CouncilClearingOccupied;

    /// Once a day, in the evening, it is drawn whether the guards go out.
    public void ConsiderPatrolNight(double time)
    {
        if (!village.Watch.WatchRunning || Council.CouncilActive || patrolRolledDay == village.Watch.watchDay) return;
        if (village.Clock.timeOfDay is < PatrolDusk or > LatestDraw) return;
        // Noted before the dice fall, so an evening without guards is not drawn again at the next
        // step.
        patrolRolledDay = village.Watch.watchDay;
        var random = village.Dice.councilRandom;
        // About one evening in four. The seed is drawn only when the guards do go out.
        if (random.NextDouble() < PatrolNightChance) RingPatrolBell(random.Next());
    }

    /// Calls everybody who can walk to the fire.
    public void RingPatrolBell(int seed)
    {
        if (!village.Watch.WatchRunning || Council.CouncilActive) return;
        patrolNightSeed = seed;
        // A bell rung without the draw uses up the day as well, or the evening could call the
        // guards a second time.
        patrolRolledDay = village.Watch.watchDay;
        Council.CouncilSeats.Clear();
        Council.councilCaller = null;
        var (cast, door, closest) = (village.Cast, village.Benches.CouncilBellDoor, float.PositiveInfinity);
        foreach (var person in cast.residents)
        {
            if (village.Conditions.ResidentFallen(person) || village.Conditions.IsIncapacitated(person)) continue;
            var trade = Council.CouncilTrade(person);
            // Count is read before the seat is added, so the numbers run from 1 without gaps,
            // whoever was left out.
            Council.CouncilSeats.Add(new(person, TradeNames[trade], Council.CouncilSeats.Count + 1) { trade = trade });
            var distance = Vector2.DistanceSquared(person.at, door);
            // The ringer is the nearest to the bell door among those seated, but not a monster:
            // hunter and rival get a seat and nothing more. If nobody else can walk, councilCaller
            // stays null.
            if (distance < closest && person != cast.watchHunter && person != cast.rivalTraveller) (Council.councilCaller, closest) = (person, distance);
        }
        Council.Begin(CouncilPhase.PatrolRinging);
        village.Hud.Market.CloseMarket();
        Council.CloseCouncilDraft();
        village.Online.HurryAll();
    }

    public void BeginPatrolBriefing()
    {
        village.Belfry.RestorePatrolRinger();
        Council.Enter(CouncilPhase.PatrolBriefing);
        village.Clock.timeOfDay = VillageClock.HuntStarts;
        patrolGuests.Clear();
        // Copied in seat order, because the seats are cleared at the release.
        foreach (var seat in Council.CouncilSeats) patrolGuests.Add(seat.person);
        village.Clearing.BeginCouncilClearing(patrolGuests);
        village.Online.HurryAll();
    }

    /// The guards set out. Players go on from the fire, everybody else from where he was: beside them the monster would bite
    /// before anybody could run.
    public void ReleasePatrolNight()
    {
        foreach (var standing in village.Clearing.councilHobrins)
        {
            if (village.Cast.TravellerOf(standing.person) is not { } traveller) continue;
            var (person, owner) = (standing.person, village.Satchels.Owner(standing.person));
            // Destination and last step move along. With the old ones the person would walk back
            // to an earlier goal, or marked feet would lay prints from the old place to the new.
            person.at = owner.destination = owner.lastStep = PatrolReleaseGround(village.Ground, standing.seat);
            person.waitAtFire = 0;
            traveller.previousFeet = person.at;
            village.Figures.PoseFigure(person.figure, person.at);
        }
        Council.EndGathering();
        Council.CouncilSeats.Clear();
        patrolGuests.Clear();
        // Placed only after the players have been moved, since PatrolSpawnClear measures from
        // where they stand now.
        StartPatrols(patrolNightSeed, village.Clock.Now);
        village.Online.HurryAll();
        village.Messages.TellRunes("Дружина разошлась по дорогам · держитесь вне света дозорных");
    }

    /// The place itself or the nearest free ground round it, away from the fire first.
    public static Vector2 PatrolReleaseGround(VillageGround ground, Vector2 seat)
    {
        if (ground.CanStand(seat)) return seat;
        // A seat exactly on the fire has no direction away from it, and normalizing zero would
        // give no usable number.
        var away = seat == councilFireAt ? Vector2.UnitY : Vector2.Normalize(seat - councilFireAt);
        // Tries 11 rings, 4 to 44 units out, with 8 spots each, 45 degrees apart. The inner ring
        // is finished before the next begins, so the nearest ring with free ground wins.
        for (var radius = 4; radius <= 44; radius += 4)
            for (var turn = 0; turn < 8; turn++)
            {
                var spot = seat + radius * Turned(away, turn * MathF.PI / 4);
                if (ground.CanStand(spot)) return spot;
            }
        // No spot was free: the seat itself is the answer, so a caller can't take the result as
        // proof of free ground.
        return seat;
    }

    /// The same seed places the same guards. A guest is told where they are.
    public void StartPatrols(int seed, double time)
    {
        // Has to come before patrolAlertAt is set, because it puts that back to 0.
        EndPatrols();
        if (village.Online.NetGuest) return;
        patrolAlertAt = time + PatrolReleaseGrace;
        // One generator serves all pairs in turn, so the order of the routes belongs to the
        // result. Where players stand counts too, as it can rule out a corner.
        var random = new Random(seed);
        for (var i = 0; i < PatrolRoutes.Length; i++) PlacePair(i, random, time);
    }

    void PlacePair(int number, Random random, double time)
    {
        var points = PatrolRoutes[number].points;
        // Exactly two numbers are drawn for each pair, before any corner is tested. A pair that
        // finds no place therefore does not shift the numbers of those after it.
        var (first, direction) = (random.Next(points.Length), random.Next(2) == 1 ? -1 : 1);
        // Goes once round the route from the drawn corner and takes the first that fits. If none
        // does, this route has no guards tonight.
        for (var i = 0; i < points.Length; i++)
        {
            var corner = (first + i) % points.Length;
            var next = PatrolCorner(points, corner, direction);
            var (at, way) = (points[corner], points[next] - points[corner]);
            // A leg under 35 units is passed over: the pair already takes 24 of it.
            if (way.LengthSquared() < 35 * 35) continue;
            way = Vector2.Normalize(way);
            var ahead = at + PatrolPairGap * way;
            if (!PatrolSpawnClear(at) || !PatrolSpawnClear(ahead) || !village.Ground.OpenSegment(at, ahead)) continue;
            // The numbers carry meaning: half the id is the route, an even id the leader, an odd
            // one the second. Route 3 has guards 6 and 7.
            var leader = new PatrolGuard((byte)(2 * number), ahead, way, time) { nextCorner = next, routeDirection = direction };
            var second = new PatrolGuard((byte)(2 * number + 1), at, way, time) { nextCorner = next, routeDirection = direction, partner = leader };
            leader.partner = second;
            patrols.Add(leader);
            patrols.Add(second);
            return;
        }
    }

    /// <summary>
    /// Adding the length keeps the index from going below zero: corner 0, direction -1 and 5 points
    /// give 4.
    /// </summary>
    static int PatrolCorner(Vector2[] points, int corner, int direction) => (corner + direction + points.Length) % points.Length;

    bool PatrolSpawnClear(Vector2 at)
    {
        if (!PatrolOutsideCouncil(at) || !village.Ground.CanStand(at)) return false;
        foreach (var person in village.Cast.residents)
            if (Vector2.DistanceSquared(person.at, at) < PatrolSpawnGap * PatrolSpawnGap && IsPatrolTraveller(person) && !village.Conditions.ResidentFallen(person)) return false;
        return true;
    }

    /// Whom the guards look for: whoever is played, and the beast.
    bool IsPatrolTraveller(Resident person)
    {
        var (cast, online) = (village.Cast, village.Online);
        if (person == cast.watchHunter) return true;
        // Online a player is known by a peer number above 0; offline there are only the local
        // player and perhaps a second.
        return online.NetAuthority ? online.NetPeerOf(person) > 0 : person == cast.Acting.localResident || person == cast.secondTraveller?.localResident;
    }

    /// <summary>
    /// Asked anew at each look, so a target that falls, is wounded or takes wing is dropped in the
    /// middle of a pursuit.
    /// </summary>
    bool PatrolTargetable(Resident? person)
    {
        var conditions = village.Conditions;
        return person is not null && IsPatrolTraveller(person)
            && !conditions.ResidentFallen(person) && !conditions.IsWoundedResident(person) && !conditions.IsBatFlying(person);
    }

    /// <summary>
    /// Both a bound for the guards' steps and a shelter: whoever is within 150 of the fire can't be
    /// seen or kept as a target.
    /// </summary>
    static bool PatrolOutsideCouncil(Vector2 at) => Vector2.DistanceSquared(at, councilFireAt) >= PatrolSafeRadius * PatrolSafeRadius;
    static bool PatrolCanEnter(PatrolRoute route, Vector2 at) => route.Contains(at) && PatrolOutsideCouncil(at);
    static PatrolRoute RouteOf(PatrolGuard guard) => PatrolRoutes[guard.id / 2];

    public void EndPatrols()
    {
        patrols.Clear();
        patrolAlertAt = 0;
    }

    /// A new watch draws anew.
    public void ResetPatrolNight()
    {
        patrolRolledDay = 0;
        village.Belfry.RestorePatrolRinger();
        patrolGuests.Clear();
        EndPatrols();
    }

    public void StepPatrols(double time, double dt)
    {
        if (patrols.Count == 0 || village.Online.NetGuest) return;
        if (!village.Clock.MoonIsUp || village.Watch.WatchFinished)
        {
            EndPatrols();
            return;
        }
        // A long frame counts as 0.1 seconds, which keeps even a chasing guard below 5 units a
        // step; a negative one counts as none.
        dt = Math.Clamp(dt, 0, 0.1);
        foreach (var guard in patrols)
        {
            guard.moving = false;
            var route = RouteOf(guard);
            switch (guard.phase)
            {
                case PatrolPhase.Walk: StepPatrolWalk(guard, route, time, dt); break;
                case PatrolPhase.Aim: StepPatrolAim(guard, route, time, dt); break;
                case PatrolPhase.Chase: StepPatrolChase(guard, route, time, dt); break;
                case PatrolPhase.Fire: StepPatrolShot(guard, route, time); break;
                // Until the reload is over no case matches and the guard stands. Then he walks in
                // the same step, without losing a frame.
                case PatrolPhase.Reload when time - guard.phaseAt >= PatrolReloadSeconds:
                    guard.SetPatrolPhase(PatrolPhase.Walk, time);
                    StepPatrolRoute(guard, route, time, dt);
                    break;
            }
        }
    }

    /// The same for a guest, who only shows them.
    public void StepPatrolPresentation(double time, double dt)
    {
        foreach (var guard in patrols)
        {
            // Share of the way between two told positions: told at 10.0 for 0.2 seconds, at 10.05
            // it is 0.25. Without a duration he is at the goal at once, which also avoids dividing
            // by zero.
            var t = guard.snapshotDuration > 0 ? (float)Math.Clamp((time - guard.snapshotAt) / guard.snapshotDuration, 0, 1) : 1;
            guard.position = Vector2.Lerp(guard.from, guard.to, t);
            TurnPatrol(guard, guard.toLook, dt);
        }
    }

    void StepPatrolWalk(PatrolGuard guard, PatrolRoute route, double time, double dt)
    {
        StepPatrolRoute(guard, route, time, dt);
        // A guard on his way back to the route looks for nobody until his backtrack is empty.
        if (time < patrolAlertAt || time < guard.nextSearch || time < guard.restartAt || guard.backtrack.Count > 0 || Occupied) return;
        // Sight is sampled along the whole line and costly, so he looks about six times a second
        // and not at each step.
        guard.nextSearch = time + 0.17;
        var (target, closest) = ((Resident?)null, PatrolSightRange * PatrolSightRange);
        foreach (var person in village.Cast.residents)
        {
            var distance = Vector2.DistanceSquared(person.at, guard.position);
            if (distance < closest && PatrolSees(guard, route, person, cone: true, PatrolSightRange) && !PatrolClaimed(guard, person)) (target, closest) = (person, distance);
        }
        if (target is null) return;
        guard.target = target;
        guard.triedChase = false;
        guard.lastSeen = target.at;
        // The spot where he leaves the route is the first mark of the way back.
        guard.backtrack.Add(guard.position);
        guard.SetPatrolPhase(PatrolPhase.Aim, time);
    }

    void StepPatrolAim(PatrolGuard guard, PatrolRoute route, double time, double dt)
    {
        if (Lost(guard, route))
        {
            StopPatrolPursuit(guard, time);
            return;
        }
        var ready = guard.phaseAt + PatrolWindup <= time;
        // When the windup is over he looks once more whatever the interval says, so the shot never
        // rests on an old sighting.
        if (time >= guard.nextSearch || ready)
        {
            guard.nextSearch = time + 0.075;
            if (!PatrolSees(guard, route, guard.target!, cone: true, PatrolSightRange))
            {
                // One chase for each sighting: whoever slips out of the fan a second time is let
                // go.
                if (guard.triedChase)
                {
                    StopPatrolPursuit(guard, time);
                    return;
                }
                guard.triedChase = true;
                guard.chaseUntil = time + PatrolChaseSeconds;
                guard.SetPatrolPhase(PatrolPhase.Chase, time);
                return;
            }
            guard.lastSeen = guard.target!.at;
        }
        var way = guard.lastSeen - guard.position;
        TurnPatrol(guard, way, dt);
        if (!ready) return;
        guard.look = way.LengthSquared() < 0.001f ? -Vector2.UnitY : Vector2.Normalize(way);
        // The point is fixed here and does not follow the target, which leaves a moment to run out
        // of it.
        guard.shotPoint = guard.lastSeen;
        guard.SetPatrolPhase(PatrolPhase.Fire, time);
    }

    void StepPatrolChase(PatrolGuard guard, PatrolRoute route, double time, double dt)
    {
        if (time >= guard.chaseUntil || Lost(guard, route))
        {
            StopPatrolPursuit(guard, time);
            return;
        }
        if (time >= guard.nextSearch)
        {
            guard.nextSearch = time + 0.16;
            // In a chase he notices all round and a bit further than his fan reaches, so a turn of
            // the target does not shake him off.
            if (PatrolSees(guard, route, guard.target!, cone: false, 114))
            {
                guard.lastSeen = guard.target!.at;
                // To aim again he needs 0.32 seconds of chase and a distance of 90, not 100.
                // Without that margin a target at the edge would throw him to and fro between both
                // phases.
                if (time - guard.phaseAt >= 0.32 && PatrolSees(guard, route, guard.target, cone: true, 90))
                {
                    guard.SetPatrolPhase(PatrolPhase.Aim, time);
                    return;
                }
            }
        }
        if (Vector2.DistanceSquared(guard.lastSeen, guard.position) > 4 && MovePatrol(guard, route, guard.lastSeen, PatrolChaseSpeed, dt))
        {
            // Leaves a mark every 7 units or so, for walking back round the same corners.
            if (guard.backtrack.Count == 0 || Vector2.DistanceSquared(guard.backtrack[^1], guard.position) > 49) guard.backtrack.Add(guard.position);
        }
        else if (dt > 0) StopPatrolPursuit(guard, time);
    }

    void StepPatrolShot(PatrolGuard guard, PatrolRoute route, double time)
    {
        if (time - guard.phaseAt < PatrolShotDuration) return;
        // Hits only within 13 units of the fixed point. The beast at 90 units a second covers
        // about 20 while the bolt flies, so running can save it.
        if (!Occupied && guard.target is { } target && Vector2.DistanceSquared(target.at, guard.shotPoint) <= 13 * 13
            && PatrolSees(guard, route, target, cone: false, PatrolSightRange)) ApplyPatrolWound(target);
        guard.target = null;
        guard.SetPatrolPhase(PatrolPhase.Reload, time);
    }

    /// The bolt is blunt: its victim limps on, bleeds, and can bandage itself.
    void ApplyPatrolWound(Resident victim)
    {
        const string Notice = "Дружина ранила вас · остановите кровь до рассвета";
        // Whoever can't be wounded gets neither the bleeding nor the notice.
        if (!village.Conditions.WoundResident(victim)) return;
        village.Satchels.Owner(victim).patrolBleeding = true;
        if (village.Online.NetAuthority)
        {
            // A victim without a peer, such as a monster that plays itself, has nobody to tell;
            // the wound stays.
            if (village.Online.NetPeerOf(victim) is not (> 0 and var peer)) return;
            village.Online.NetNotice(peer, Notice, village.Clock.Now + 3.5);
            village.Online.Hurry(peer);
        }
        else if (victim == village.Cast.Acting.localResident) village.Messages.TellRunes(Notice);
    }

    /// <summary>
    /// The order matters: PatrolTargetable turns down null, and only then is the target's place
    /// read.
    /// </summary>
    bool Lost(PatrolGuard guard, PatrolRoute route) => Occupied || !PatrolTargetable(guard.target) || !PatrolCanEnter(route, guard.target!.at);

    static void StopPatrolPursuit(PatrolGuard guard, double time)
    {
        guard.target = null;
        // For 2.2 seconds he looks for nobody. The backtrack is kept, and Walk leads him home
        // along it.
        guard.restartAt = time + 2.2;
        guard.SetPatrolPhase(PatrolPhase.Walk, time);
    }

    /// Back to the route first, then from corner to corner.
    void StepPatrolRoute(PatrolGuard guard, PatrolRoute route, double time, double dt)
    {
        if (guard.backtrack.Count > 0)
        {
            // The last mark is taken first, so the way out is walked in reverse.
            var back = guard.backtrack[^1];
            if (Vector2.DistanceSquared(back, guard.position) > 0.16f)
            {
                // Without time a refused step says nothing about the ground, so it does not start
                // the clock for being blocked.
                if (dt <= 0 || MovePatrol(guard, route, back, PatrolWalkSpeed, dt)) return;
                if (guard.blockedSince < 0) guard.blockedSince = time;
                if (time - guard.blockedSince < 0.8) return;
            }
            // Reached within 0.4 units, or blocked for 0.8 seconds: the mark is dropped and the
            // next one tried, so one bad spot can't hold him for good.
            guard.backtrack.RemoveAt(guard.backtrack.Count - 1);
            guard.blockedSince = -1;
            return;
        }
        if (Vector2.DistanceSquared(route.points[guard.nextCorner], guard.position) <= 0.16f) guard.nextCorner = PatrolCorner(route.points, guard.nextCorner, guard.routeDirection);
        var corner = route.points[guard.nextCorner];
        var speed = PairSpeed(guard, corner);
        // Speed 0 means that the second waits for his leader; that is not being blocked, and he
        // must not turn round for it.
        if (speed <= 0 || dt <= 0) return;
        if (!MovePatrol(guard, route, corner, speed, dt))
        {
            if (guard.blockedSince < 0) guard.blockedSince = time;
            if (time - guard.blockedSince < 1) return;
            // After a second on the spot he turns about: heading for corner 3 in direction 1, he
            // now heads for corner 2 in direction -1.
            guard.routeDirection = -guard.routeDirection;
            guard.nextCorner = PatrolCorner(route.points, guard.nextCorner, guard.routeDirection);
        }
        guard.blockedSince = -1;
    }

    /// The second of a pair neither runs into the first nor falls behind.
    static float PairSpeed(PatrolGuard guard, Vector2 corner)
    {
        if (guard.id % 2 == 0 || guard.partner is not { } partner || partner.nextCorner != guard.nextCorner) return PatrolWalkSpeed;
        var (way, apart) = (corner - guard.position, partner.position - guard.position);
        // How far the leader is in front, measured along the second's own way; negative when he is
        // behind.
        var ahead = way == Vector2.Zero ? 0 : Vector2.Dot(Vector2.Normalize(way), apart);
        // Slows down the closer he comes: 20 units behind he stands, at 22 he goes 20 a second,
        // from 23.4 on at full pace. So the gap settles near 24.
        if (ahead > 0 && apart.LengthSquared() < PairReach * PairReach) return Math.Min(Math.Max(ahead - PatrolPairGap + 4, 0) * 10, PatrolWalkSpeed);
        // He hurries after a leader who walks or reloads, but not after one who has left the route
        // in pursuit.
        return ahead > PairReach && partner.phase is PatrolPhase.Walk or PatrolPhase.Reload ? 40 : PatrolWalkSpeed;
    }

    bool MovePatrol(PatrolGuard guard, PatrolRoute route, Vector2 to, float speed, double dt)
    {
        var (way, most) = (to - guard.position, speed * (float)dt);
        if (way.Length() > most) way *= most / way.Length();
        var next = guard.position + way;
        // A refused step changes neither place nor look. Steps of 0.01 units or less are refused
        // too, so callers must stop a little before their goal.
        if (way.LengthSquared() <= 1e-4f || !PatrolCanEnter(route, next) || !village.Ground.OpenSegment(guard.position, next)) return false;
        guard.position = next;
        guard.moving = true;
        TurnPatrol(guard, way, dt);
        return true;
    }

    static void TurnPatrol(PatrolGuard guard, Vector2 direction, double dt)
    {
        if (direction.LengthSquared() < 0.001f) return;
        var (now, wanted) = (MathF.Atan2(guard.look.Y, guard.look.X), MathF.Atan2(direction.Y, direction.X));
        // The remainder picks the shorter way round: from 170 to -170 degrees the difference of
        // -340 becomes 20. The turn is limited to 540 degrees a second.
        var (sine, cosine) = MathF.SinCos(VillageView.Towards(0, MathF.IEEERemainder(wanted - now, MathF.Tau), (float)(dt * 3 * Math.PI)) + now);
        guard.look = new(cosine, sine);
    }

    /// <summary>
    /// Keeps two guards from pursuing one person; the partner takes somebody else or walks on.
    /// </summary>
    bool PatrolClaimed(PatrolGuard guard, Resident person)
    {
        foreach (var other in patrols)
            if (other != guard && other.target == person && other.phase is PatrolPhase.Aim or PatrolPhase.Chase or PatrolPhase.Fire) return true;
        return false;
    }

    bool PatrolSees(PatrolGuard guard, PatrolRoute route, Resident person, bool cone, float range)
    {
        if (!PatrolTargetable(person)) return false;
        var way = person.at - guard.position;
        var distance = way.Length();
        // Comparing with the cosine times the distance saves normalizing, but needs a look of
        // length 1: at 50 units the target must be at least 33.5 ahead. Within one unit the
        // direction doesn't count.
        if (distance > range || cone && distance > 1 && Vector2.Dot(guard.look, way) < PatrolSightCos * distance) return false;
        return PatrolSightLeg(route, guard.position, person.at);
    }

    bool PatrolSightLeg(PatrolRoute route, Vector2 from, Vector2 to)
    {
        // Only the far end must lie on the route's ground; the points between need just free
        // ground outside the circle.
        if (!PatrolCanEnter(route, to)) return false;
        // Rounded up, so samples are never more than 4 units apart: 30 units give 8 steps of 3.75.
        // At least one step keeps the division below valid.
        var steps = Math.Max(1, (int)MathF.Ceiling(Vector2.Distance(from, to) / SightStep));
        for (var i = 1; i <= steps; i++)
        {
            var at = Vector2.Lerp(from, to, (float)i / steps);
            if (!PatrolOutsideCouncil(at) || !village.Ground.CanStand(at)) return false;
        }
        return true;
    }

    /// How far a guard sees along a direction.
    public Vector2 PatrolSightTip(PatrolGuard guard, Vector2 direction)
    {
        var (at, route) = (guard.position, RouteOf(guard));
        // 25 steps of 4 units reach the full 100, provided the direction has length 1. Stopping
        // before the first bad point leaves the tip on free ground, or at the guard himself.
        for (var i = 0; i < PatrolSightRange / SightStep; i++)
        {
            var next = at + SightStep * direction;
            if (!PatrolCanEnter(route, next) || !village.Ground.CanStand(next)) break;
            at = next;
        }
        return at;
    }

    static Vector2 Turned(Vector2 way, float angle)
    {
        // An ordinary rotation that keeps the length: (1, 0) turned by a quarter becomes (0, 1).
        var (sine, cosine) = MathF.SinCos(angle);
        return new(way.X * cosine - way.Y * sine, way.X * sine + way.Y * cosine);
    }
}
