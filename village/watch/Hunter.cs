/*
 * Moves one resident as the monster of a watch, step by step through StepWatchHunter. Begin or
 * TakeOver must have named the resident and its civilian drawing before; without a watchHunter a
 * step does nothing. Each step settles the form first, then gathers runes as a human or hunts as a
 * beast, and both leave the walking to MoveHunter, which goes straight or along hunterPath. Draw
 * comes last and picks the clip from what the step left in hunterMoving, hunterGait and
 * hunterLastLunge. Strike, route and change are kept as points in time, not as countdowns.
 */
namespace Pelmora.Village;

/// The monster that plays itself: by day it gathers runes among people, by night it hunts those who are away from the fires.
public sealed class Hunter(QuarnVillage village)
{
    /// <summary>
    /// Following is smaller than LungeReach, so the beast is within reach of a bite before it stops
    /// walking.
    /// </summary>
    const float HumanSpeed = 68, BeastSpeed = 90, LungeReach = 22, RuneReach = 29, Following = 18, Straight = 90;
    /// <summary>
    /// Never lies so far back that the age of a change or lunge exceeds its length, and neither is
    /// shown.
    /// </summary>
    const double StrikeRest = 12, PlanRest = 0.55, Never = -1000;
    public const double LungeSeconds = 0.55;

    readonly TrailSearch search = new(village.Ground);
    readonly Func<Vector2, bool> blocked = village.Ground.Blocked;
    Vector2 hunterDestination;
    /// <summary>
    /// The gait is a clip time that grows with the distance walked; the other two are the earliest
    /// times for the next bite and the next route.
    /// </summary>
    double hunterGait, hunterStrike, hunterRepath;
    /// <summary>
    /// Index of the next point in hunterPath; at Count or beyond it the route is used up.
    /// </summary>
    int hunterWaypoint;

    /// What it wears among people.
    public Drawing? hunterCivilian;
    public bool hunterMoving, hunterIsWolf;
    public int hunterRunes;

    /// It is between its two forms.
    public bool ChangingShape { get; private set; }

    /// When its last change of form began.
    public double hunterTransform = Never;
    public double hunterLastLunge { get; private set; } = Never;
    public Vector2 hunterDirection = Vector2.UnitY;

    /// The route that it follows, from where it began.
    public readonly List<Vector2> hunterPath = [];

    /// A resident becomes the monster of a watch that begins.
    public void Begin(Resident person)
    {
        village.Cast.watchHunter = person;
        hunterCivilian = person.role;
        hunterRunes = 0;
        hunterIsWolf = hunterMoving = ChangingShape = false;
        hunterTransform = hunterLastLunge = Never;
        hunterStrike = 0;
        hunterDirection = Vector2.UnitY;
        ForgetRoute();
    }

    /// Goes on in the body of a player who has left, as that player was.
    public void TakeOver(Traveller who, double strike, double now)
    {
        // Begin resets all that the next lines set, so it has to come first.
        Begin(who.localResident);
        // Begin took whatever drawing the person wears now, which may be the beast's; the
        // profession gives the human one.
        hunterCivilian = village.Library[Professions[who.profession]];
        (hunterRunes, hunterIsWolf, hunterGait, hunterStrike) = (who.runeCount, who.wolfForm, who.gaitTime, strike);
        // Dates the change back so that DrawChange goes on at the same picture. With a clip of 1.2
        // seconds and morph 0.25, a wolf began 0.3 seconds ago; one turning human began 0.9
        // seconds ago, and 1 - 0.75 gives 0.25 again.
        hunterTransform = now - (who.wolfForm ? who.morph : 1 - who.morph) * hunterCivilian.Clip("Transform").length;
        if (who.action?.name.StartsWith("Lunge", StringComparison.Ordinal) == true) hunterLastLunge = who.actionStart;
        hunterDirection = who.worldHeading;
    }

    /// At dawn it is one of the people again.
    public void TurnBack(double time)
    {
        if (village.Cast.watchHunter is not { } hunter) return;
        village.Life.Dress(hunter, hunterCivilian!);
        // Reads the old form, so it must stand before the flag is cleared: only a beast has a
        // change to show.
        hunterTransform = hunterIsWolf ? time : Never;
        hunterIsWolf = false;
        hunterRunes = 0;
        ForgetRoute();
    }

    /// <summary>
    /// Shifts only what was still ahead when the halt began: with began 100 and held 20, a strike
    /// due at 105 moves to 125, while one due at 90 has passed and stays.
    /// </summary>
    public void MoveDeadlines(double began, double held)
    {
        if (hunterStrike > began) hunterStrike += held;
        if (hunterRepath > began) hunterRepath += held;
    }

    public void StepWatchHunter(double time, double dt)
    {
        // Cleared before any return, or a monster that can't act would keep its walking clip.
        hunterMoving = false;
        if (village.Cast.watchHunter is not { } hunter || !village.Conditions.ResidentCanAct(hunter)) return;
        if (!hunterIsWolf && hunterRunes >= TravellerSteps.MostRunes && village.Clock.MoonIsUp)
        {
            village.Witnesses.RememberCouncilWitness(hunter, CouncilSight.Change);
            hunterIsWolf = true;
            hunterTransform = time;
            ForgetRoute();
        }
        // Asked after the form may have switched, so the very step that starts the change already
        // draws it, at share 0, and neither walks nor bites.
        ChangingShape = DrawChange(hunter, time);
        if (ChangingShape) return;
        if (hunterIsWolf)
        {
            // Once it flies the figure must not be dressed and posed as a walker, so Draw is
            // skipped.
            if (Hunt(hunter, time, dt)) return;
        }
        else if (hunterRunes < TravellerSteps.MostRunes) GatherRune(hunter, time, dt);
        Draw(hunter, time);
    }

    /// While it changes it stands. Offline nobody sees it change back: at dawn it is simply one of the people.
    bool DrawChange(Resident hunter, double time)
    {
        if (!hunterIsWolf && !village.Online.NetAuthority) return false;
        var (age, length) = (time - hunterTransform, hunterCivilian!.Clip("Transform").length);
        if (age >= length) return false;
        hunter.facing = Facing;
        var share = (float)Math.Clamp(age / length, 0, 1);
        // The picture runs from 0 to 1 towards the beast and from 1 to 0 on the way back.
        village.Steps.DrawMonsterMorph(hunter, hunterCivilian, hunterIsWolf ? share : 1 - share, time);
        return true;
    }

    /// True when it has taken wing.
    bool Hunt(Resident hunter, double time, double dt)
    {
        if (NearestPrey(hunter) is not { } prey) return false;
        if (village.Bats.HuntFromRoost(hunter, prey, time)) return true;
        var distance = Vector2.DistanceSquared(hunter.at, prey.at);
        // WoundResident stands last because it does the deed as well as answering: it may run only
        // when reach, rest and sight allow it. If it refuses, no rest begins and the next step may
        // try again.
        if (distance <= LungeReach * LungeReach && time >= hunterStrike && village.Ground.OpenSegment(hunter.at, prey.at) && village.Conditions.WoundResident(prey))
        {
            village.Witnesses.RememberCouncilWitness(hunter, CouncilSight.Attack);
            // On the very same spot there is no direction to normalize, and the old one is kept.
            if (prey.at != hunter.at) hunterDirection = Vector2.Normalize(prey.at - hunter.at);
            hunterLastLunge = time;
            hunterStrike = time + StrikeRest;
            village.Messages.TellRunes("В темноте раздался крик · рану нужно перевязать до рассвета", time);
            village.Messages.TellPerson(prey, WatchTexts.Wounded);
        }
        // Close by and in sight it stands still and waits for its next strike.
        if (distance > Following * Following || !village.Ground.OpenSegment(hunter.at, prey.at)) MoveHunter(hunter, prey.at, time, dt);
        return false;
    }

    /// Whoever stands at a fire is safe.
    Resident? NearestPrey(Resident hunter)
    {
        Resident? prey = null;
        var closest = float.PositiveInfinity;
        foreach (var person in village.Cast.residents)
        {
            var distance = Vector2.DistanceSquared(person.at, hunter.at);
            // The cheap distance test comes first, and of two at the same distance the earlier
            // resident is kept.
            if (distance >= closest || person == hunter || village.Conditions.ResidentFallen(person) || village.Conditions.IsWoundedResident(person)) continue;
            if (village.Fires.HeatAt(person.at) is null) (prey, closest) = (person, distance);
        }
        return prey;
    }

    void GatherRune(Resident hunter, double time, double dt)
    {
        var altar = village.Altars.NearestCharged(hunter.at);
        // With no charged stone it stays where it is, and Draw shows it idle.
        if (altar < 0) return;
        var at = village.Altars.stones[altar].at;
        if (Vector2.DistanceSquared(hunter.at, at) > RuneReach * RuneReach)
        {
            MoveHunter(hunter, at, time, dt);
            return;
        }
        village.Altars.TakeRune(altar, time);
        hunterRunes++;
        village.Witnesses.RememberCouncilWitness(hunter, CouncilSight.Rune);
        // Ends the rest between plans, so the way to the next stone can be planned at once.
        hunterRepath = 0;
    }

    /// Straight when the target is near and in sight, else along the trails. A new route is kept for a moment: beside a corner
    /// the sight comes and goes with each step, and it would tread on the spot.
    void MoveHunter(Resident hunter, Vector2 target, double time, double dt)
    {
        var from = hunter.at;
        var setOut = time < hunterRepath && hunterWaypoint < hunterPath.Count;
        if (setOut || Vector2.DistanceSquared(from, target) >= Straight * Straight || !village.Ground.OpenSegment(from, target))
        {
            // Plans anew only after the rest, and only if the route is used up or the target has
            // gone more than 18 from where the route leads. Otherwise the old one is walked on.
            if (time >= hunterRepath && (hunterWaypoint >= hunterPath.Count || Vector2.DistanceSquared(target, hunterDestination) > Following * Following))
            {
                PlanHunterRoute(from, target);
                hunterRepath = time + PlanRest;
            }
            if (hunterWaypoint < hunterPath.Count) target = hunterPath[hunterWaypoint];
            // A route may end behind the last corner.
            else if (Vector2.DistanceSquared(from, target) > Following * Following) return;
        }
        else hunterWaypoint = hunterPath.Count;
        // A long frame counts as 0.1 seconds at most, so an unhindered beast goes no further than
        // 9 units in one step.
        var (way, step) = (target - from, (float)Math.Min(dt, 0.1) * (hunterIsWolf ? BeastSpeed : HumanSpeed) * village.Conditions.ResidentMovementScale(hunter));
        if (way.Length() > step) way *= step / way.Length();
        var at = village.Ground.WalkOnPaths(from, way);
        var moved = Vector2.Distance(from, at);
        // Walking straight, this may push the index past Count; that does no harm, as it is
        // compared only by order.
        if (Vector2.DistanceSquared(at, target) < 1) hunterWaypoint++;
        else if (moved * moved < 0.001f) hunterWaypoint = hunterPath.Count;
        // Keeps the old direction and avoids a division by zero below.
        if (moved < 1e-5f) return;
        hunterDirection = (at - from) / moved;
        // Time for the clip comes from ground covered, so feet slow down together with a hindered
        // walker.
        hunterGait += moved / (hunterIsWolf ? TravellerSteps.BeastSpeed : TravellerSteps.HumanSpeed);
        hunter.at = at;
        hunterMoving = true;
    }

    void PlanHunterRoute(Vector2 from, Vector2 to)
    {
        hunterDestination = to;
        hunterWaypoint = 0;
        hunterPath.Clear();
        var ground = village.Ground;
        var (node, first, closest) = (ground.Node(from), -1, float.PositiveInfinity);
        // Looks at 7 by 7 nodes round the monster for the nearest one it can reach in a straight
        // line, since its own node may be closed or behind a corner.
        for (var row = -3; row <= 3; row++)
            for (var column = -3; column <= 3; column++)
            {
                // Nodes are numbered row by row: at a trail width of 50, node 203 is column 3, row
                // 4.
                var (x, y) = (node % ground.trailWidth + column, node / ground.trailWidth + row);
                if (!ground.OpenNode(x, y)) continue;
                var cell = x + y * ground.trailWidth;
                var distance = Vector2.DistanceSquared(ground.TrailPoint(cell), from);
                if (distance < closest && ground.OpenSegment(from, ground.TrailPoint(cell))) (first, closest) = (cell, distance);
            }
        // Without a node to start from the path stays empty, and MoveHunter waits for the next
        // plan unless the target is within 18.
        if (first >= 0) search.Find(first, to, 9, int.MaxValue, blocked, hunterPath);
    }

    public void ForgetRoute()
    {
        hunterRepath = 0;
        hunterWaypoint = 0;
        hunterPath.Clear();
    }

    string Facing => VillageView.FacingFire(village.View.ToScreen(hunterDirection));

    void Draw(Resident hunter, double time)
    {
        // Dressed before the clip is chosen, because the clip is taken from hunter.role.
        village.Life.Dress(hunter, hunterIsWolf ? village.Library[village.Watch.MonsterDrawingName] : hunterCivilian!);
        hunter.facing = Facing;
        // Guests draw it themselves.
        if (village.netHeadlessWorld) return;
        var lunge = time - hunterLastLunge;
        // A lunge goes before walking and runs on its own age, so it plays from its start even
        // while the beast moves.
        var (gait, clock) = hunterIsWolf && lunge < LungeSeconds ? (Gait.Lunge, lunge)
            : hunterMoving ? (hunterIsWolf ? Gait.Run : Gait.Walk, hunterGait)
            : (Gait.Idle, time);
        village.Figures.SetDrawing(hunter.figure, hunter.role.Clip(gait.Of(hunter.facing)).At(clock));
        village.Figures.PoseFigure(hunter.figure, hunter.at);
    }
}
