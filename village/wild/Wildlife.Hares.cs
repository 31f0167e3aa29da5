/*
 * Moves hares in a cycle of choosing a route, crouching, bounding and landing. StepHare drives it:
 * Decide fills `route`, a full crouch leads to BeginBound, and AdvanceBound carries the hare along
 * the points until it lands or BreakOff stops it. `boundDistance` tells the phases apart, being
 * zero on the ground and positive during a bound. The route and `waypoint` must not be replaced
 * during a bound, since AdvanceBound reads them at each step.
 */
namespace Pelmora.Village;

/// Hares listen, gather themselves and bound along the trails.
public sealed partial class Wildlife
{
    const int LongestSearch = 8000;

    void StepHare(Animal animal, double time, double dt)
    {
        var gather = animal.gather ?? throw new InvalidOperationException("A hare cannot gather itself.");
        // A new choice waits until the hare has landed and used up its route, even when `decide`
        // has long passed.
        if (animal.boundDistance == 0 && !animal.OnTheWay && time >= animal.decide) Decide(animal, time);
        if (animal.boundDistance == 0)
        {
            var target = animal.OnTheWay ? gather.length : 0;
            // The crouch deepens while a route waits and eases off without one. Landing leaves it
            // full, so a hare with points still ahead bounds again without gathering anew.
            animal.crouchTime = animal.crouchTime < target ? Math.Min(target, animal.crouchTime + dt) : Math.Max(target, animal.crouchTime - dt);
            animal.currentPose = animal.crouchTime > 0 ? gather : animal.idle;
            // The last frame is held: at its full length the clip would begin anew.
            animal.poseTime = animal.crouchTime > 0 ? Math.Min(animal.crouchTime, gather.length * 0.999) : animal.phase + time;
            if (animal.OnTheWay && animal.crouchTime >= gather.length) BeginBound(animal);
        }
        if (animal.boundDistance > 0) AdvanceBound(animal, time, dt);

        var map = village.Ground.map;
        var atTheEdge = animal.at.X <= 18 || animal.at.Y <= 18 || animal.at.X >= map.width - 18 || animal.at.Y >= map.height - 18;
        // A hare cannot leave the map, so one that is stuck in sight at its border would never
        // count as gone. After a second of fright it fades within half a second instead, and
        // IsGone then takes it.
        if (animal.fleeing && !animal.OnTheWay && atTheEdge && time - animal.fright > 1 && !Outside(animal.at, 9)) animal.fade -= 2 * (float)dt;
    }

    void Decide(Animal animal, double time)
    {
        if (animal.fleeing)
        {
            // Without a route in this direction, the next of four is tried 0.26 seconds later.
            // After 3 the choice wraps to 0.
            HareRoute(animal, Escape(animal.cornerChoice, animal.at));
            if (!animal.OnTheWay) animal.cornerChoice = (animal.cornerChoice + 1) % 4;
            animal.decide = time + 0.26;
            return;
        }
        ChooseForageHop(animal);
        // A rest of 2.3 to 5.2 seconds follows a found hop; a failed search is repeated after
        // 0.75.
        animal.decide = time + (animal.OnTheWay ? 2.3 + 2.9 * Roll : 0.75);
    }

    void HareRoute(Animal animal, Vector2 target)
    {
        animal.route.Clear();
        animal.waypoint = 0;
        var start = village.Ground.Node(animal.at);
        // Off the trail the route stays empty, which callers read through `OnTheWay`.
        if (village.Ground.trail[start] == 0) return;
        search.Find(start, target, 0, LongestSearch, village.Altars.AltarBlocks, animal.route);
        // The first point is dropped, so a search that yields a single point leaves the hare
        // without a way.
        animal.route.RemoveAt(0);
    }

    void ChooseForageHop(Animal animal)
    {
        animal.route.Clear();
        animal.waypoint = 0;
        var angle = MathF.Tau * Roll;
        // Twelve turns of 30 degrees from a random start cover the full circle.
        for (var attempt = 0; attempt < 12; attempt++, angle += MathF.PI / 6)
        {
            var (sine, cosine) = MathF.SinCos(angle);
            var spot = village.Ground.TrailPoint(village.Ground.Node(animal.at + new Vector2(cosine, sine) * (26 + 12 * Roll)));
            // The trail point may lie away from the spot asked for, so distances are measured
            // after the snap: at most 60 from home and at least 24 from the hare.
            if (Vector2.DistanceSquared(spot, animal.home) > 3600 || Vector2.DistanceSquared(spot, animal.at) < 576 || !HareCanCross(animal.at, spot)) continue;
            animal.route.Add(spot);
            return;
        }
    }

    /// Over trail cells only, and never across the corner of a closed one.
    bool HareCanCross(Vector2 from, Vector2 to)
    {
        var ground = village.Ground;
        // Samples lie at most 2 apart: a way of 27 gets 14 steps. A way of zero length still tests
        // its one point.
        var steps = Math.Max(1, (int)MathF.Ceiling(Vector2.Distance(from, to) / 2));
        var last = ground.Node(from);
        for (var i = 1; i <= steps; i++)
        {
            var point = Vector2.Lerp(from, to, (float)i / steps);
            var node = ground.Node(point);
            if (ground.trail[node] == 0 || !ground.CanStand(point)) return false;
            if (node == last) continue;
            var width = ground.trailWidth;
            // Stepping from cell (3,5) to (4,6) asks for (3,6) and (4,5), the two beside the
            // diagonal. On a straight step these are the old and the new cell themselves.
            if (!ground.OpenNode(last % width, node / width) || !ground.OpenNode(node % width, last / width)) return false;
            last = node;
        }
        return true;
    }

    /// One bound reaches over as many points of the route as fit into it, at least one.
    static void BeginBound(Animal animal)
    {
        // Needs a waypoint ahead. With a clip of 0.5 seconds a fleeing hare reaches 58. Over
        // points 20 apart it takes two, since a third would make 60, and lands on the second after
        // about 0.44 seconds. The first point is taken even when it lies beyond reach.
        var clipTime = animal.travel.length / (animal.fleeing ? 1 : 0.74);
        var reach = (animal.fleeing ? 116 : 52) * (float)clipTime;
        animal.segmentStart = animal.at;
        animal.distanceAtSegmentStart = 0;
        animal.landingWaypoint = animal.waypoint;
        animal.boundDistance = Vector2.Distance(animal.at, animal.route[animal.waypoint]);
        while (animal.landingWaypoint + 1 < animal.route.Count)
        {
            var next = Vector2.Distance(animal.route[animal.landingWaypoint], animal.route[animal.landingWaypoint + 1]);
            if (animal.boundDistance + next > reach) break;
            animal.boundDistance += next;
            animal.landingWaypoint++;
        }
        animal.boundDuration = clipTime * (0.62 + 0.38 * Math.Clamp(animal.boundDistance / reach, 0, 1));
        animal.currentPose = animal.travel;
        animal.poseTime = 0;
    }

    void AdvanceBound(Animal animal, double time, double dt)
    {
        var length = animal.travel.length;
        animal.poseTime = Math.Min(length, animal.poseTime + length * dt / animal.boundDuration);
        var finished = animal.poseTime >= length;
        var covered = animal.boundDistance * JumpProgress((float)(animal.poseTime / length));
        // One step can pass several points. With points at 20 and 40 and 25 covered, the first is
        // passed and the hare stands a quarter along the second stretch. A finished bound goes
        // exactly to the landing point.
        while (animal.waypoint <= animal.landingWaypoint && animal.OnTheWay)
        {
            var target = animal.route[animal.waypoint];
            var segment = Vector2.Distance(animal.segmentStart, target);
            var within = !finished && covered < animal.distanceAtSegmentStart + segment;
            var point = within ? Vector2.Lerp(animal.segmentStart, target, Math.Clamp((covered - animal.distanceAtSegmentStart) / segment, 0, 1)) : target;
            // Asked again during the bound, because the ground may have closed since the route was
            // made.
            if (!HareCanCross(animal.at, point))
            {
                BreakOff(animal, time);
                return;
            }
            animal.at = point;
            if (within) break;
            animal.distanceAtSegmentStart += segment;
            animal.segmentStart = target;
            animal.waypoint++;
        }
        if (finished) animal.boundDistance = 0;
    }

    static void BreakOff(Animal animal, double time)
    {
        // The hare stays at the last place it could reach. Clearing the crouch makes it gather
        // itself afresh before the next bound.
        animal.route.Clear();
        animal.waypoint = 0;
        animal.crouchTime = 0;
        animal.boundDistance = 0;
        animal.currentPose = animal.idle;
        animal.poseTime = animal.phase + time;
        animal.decide = time + (animal.fleeing ? 0.08 : 0.75);
    }

    /// Slow at both ends.
    static float JumpProgress(float share) => share + MathF.Sin(-MathF.Tau * share) / MathF.Tau;
}
