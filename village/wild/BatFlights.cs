/*
 * Carries a vampire between roosts in the shape of a bat flock. The constructor settles each roost
 * on standable ground. HandleMonsterInput, for the player, and HuntFromRoost, for the monster that
 * plays itself, both end in LaunchBatFlight, which only writes times and a target into the flier's
 * satchel record. AdvanceBatFlights has to run afterwards to move the flier, and DrawBatTravel
 * reads the same record to fade the figure and show the flock. Roosts are known by their index
 * throughout, with -1 for none.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The vampire's flights: as a flock of bats from one of the five roosts to another.
public sealed class BatFlights
{
    public const double BatFlightSeconds = 1.8;
    const double BatCooldown = 42, BatHandoff = 0.93;
    const float RoostReach = 33, OnFoot = 130, NearPrey = 150;

    readonly QuarnVillage village;
    readonly Vector2[] roosts = new Vector2[RoostPositions.Length];
    readonly bool[] roostOpen = new bool[RoostPositions.Length];
    readonly Motion? flock;

    /// <summary>
    /// Needs the village's Library and Ground to be in place already. A roost with no free ground
    /// round it stays closed for good, as `roostOpen` is written only here.
    /// </summary>
    public BatFlights(QuarnVillage village)
    {
        this.village = village;
        flock = village.Library.Find("BatFlight")?.Find("Flight");
        for (var i = 0; i < roosts.Length; i++) roostOpen[i] = FindGround(RoostPositions[i], out roosts[i]);
    }

    /// The roost that the acting traveller has chosen, -1 for none.
    public int batDestination = -1;

    /// The acting traveller is a vampire and can fly.
    public bool VampireForm => village.Watch.vampireNight && village.Clock.MoonIsUp && village.Cast.Acting is { wolfForm: true, morph: >= 1 };

    /// Roosts by number, -1 for none: the first within reach of a point, the nearest, and the next one to fly to.
    public int RoostAt(Vector2 point)
    {
        for (var i = 0; i < roosts.Length; i++)
            if (roostOpen[i] && Vector2.DistanceSquared(roosts[i], point) <= RoostReach * RoostReach && village.Ground.OpenSegment(point, roosts[i])) return i;
        return -1;
    }

    public int ClosestRoost(Vector2 point)
    {
        // Looks neither at reach nor at a clear path, unlike RoostAt. On a tie the lower number
        // stays, and with no open roost the result is -1.
        var (nearest, closest) = (-1, float.PositiveInfinity);
        for (var i = 0; i < roosts.Length; i++)
        {
            var distance = Vector2.DistanceSquared(roosts[i], point);
            if (roostOpen[i] && distance < closest) (nearest, closest) = (i, distance);
        }
        return nearest;
    }

    public int NextRoost(int from, int current)
    {
        // Goes once round the ring and tries `current` last, so a lone other roost stays chosen.
        // With five roosts and both arguments 2, it tries 3, 4, 0 and 1, then turns down 2 as the
        // start and gives -1.
        for (var i = 1; i <= roosts.Length; i++)
        {
            var next = (Math.Max(current, 0) + i) % roosts.Length;
            if (next != from && CanLand(next)) return next;
        }
        return -1;
    }

    /// V chooses where to fly, X takes off.
    public void HandleMonsterInput(Keyboard? keys)
    {
        var who = village.Cast.Acting;
        if (keys is null || !VampireForm || !village.Conditions.ResidentCanAct(who.localResident)) return;
        var here = RoostAt(who.feet);
        if (here < 0)
        {
            if (keys.Pressed(Keys.Use)) village.Messages.TellRunes("Подойдите к отмеченному месту взлёта");
            return;
        }
        // A missing choice, or one that names the roost underfoot, is replaced first. The aim key
        // therefore only moves on a choice that already stood, and the use key can take off in the
        // same call.
        if (batDestination < 0 || batDestination == here) batDestination = NextRoost(here, here);
        else if (keys.Pressed(Keys.Aim)) batDestination = NextRoost(here, batDestination);
        if (!keys.Pressed(Keys.Use) || batDestination < 0) return;
        // A guest only asks for the flight. Its own flight record is not touched here.
        if (village.Online.NetGuest) village.Online.NetSendCommand(NetBatFlight, [(byte)batDestination]);
        else StartBatFlight(batDestination);
    }

    /// The acting vampire takes off.
    public bool StartBatFlight(int destination)
    {
        if (!VampireForm || !LaunchBatFlight(village.Cast.Acting.localResident, destination, village.Clock.Now)) return false;
        village.Cast.Acting.action = null;
        return true;
    }

    bool LaunchBatFlight(Resident flier, int destination, double time)
    {
        // The range test must come before CanLand, which indexes the roost arrays unchecked.
        if (destination < 0 || destination >= roosts.Length || !CanLand(destination) || !village.Conditions.ResidentCanAct(flier)) return false;
        // The flier has to be at an open roost itself, so both hunter and player must walk to one
        // first.
        var (here, owner) = (RoostAt(flier.at), village.Satchels.Owner(flier));
        if (here < 0 || here == destination || time < owner.flightReady) return false;
        // A launch at 100 changes place from 100.93, ends at 101.8 and allows the next one at 142.
        // The cooldown outlasts the flight, so a second launch cannot overwrite one under way.
        owner.flightStarted = time;
        owner.flightUntil = time + BatFlightSeconds;
        owner.flightReady = time + BatCooldown;
        owner.flightArrived = false;
        owner.flightTarget = roosts[destination];
        // The flier has not moved yet, so it is the people round the place of take-off who
        // remember the change.
        village.Witnesses.RememberCouncilWitness(flier, CouncilSight.Change);
        return true;
    }

    /// The monster that plays itself flies when that brings it close to a prey that is far away.
    public bool HuntFromRoost(Resident hunter, Resident prey, double time)
    {
        if (!village.Watch.vampireNight || !village.Clock.MoonIsUp || !village.Hunter.hunterIsWolf) return false;
        // Within 130 of the prey the hunter stays on foot. Beyond that, the roost closest to the
        // prey must lie within 150 of it.
        if (Vector2.DistanceSquared(hunter.at, prey.at) <= OnFoot * OnFoot) return false;
        var roost = ClosestRoost(prey.at);
        return roost >= 0 && Vector2.DistanceSquared(roosts[roost], prey.at) <= NearPrey * NearPrey && LaunchBatFlight(hunter, roost, time);
    }

    /// In the middle of its flight the flier changes place, unless something has happened to it or to the ground there.
    public void AdvanceBatFlights(double time)
    {
        foreach (var person in village.Cast.residents)
        {
            if (person.pockets is not { } owner) continue;
            // A record with no flight has `flightUntil` at zero or below. The other two tests let
            // each flight through once, after its first 0.93 seconds.
            if (owner.flightUntil <= 0 || owner.flightArrived || time - owner.flightStarted < BatHandoff) continue;
            // Set before the checks below, so a flier who is lost, wounded or without ground to
            // land on stays where it is and is not tried again on a later call.
            owner.flightArrived = true;
            if (owner.lost || owner.wounded || !village.Ground.CanStand(owner.flightTarget)) continue;
            // The stored step positions move along with the body, so none of them still holds the
            // place of take-off.
            person.at = owner.lastStep = owner.trailStep = owner.flightTarget;
            if (village.Cast.TravellerOf(person) is { } traveller) traveller.previousFeet = person.at;
            // The hunter's route was found from the old place and would lead it from there.
            if (person == village.Cast.watchHunter) village.Hunter.ForgetRoute();
            if (person == village.Cast.Acting.localResident)
            {
                village.View.cameraFocus = person.at;
                village.View.StopCamera();
            }
            if (village.Online.NetPeerOf(person) is > 0 and var peer) village.Online.Hurry(peer);
        }
    }

    /// Shows the flock, and the flier fading into it and out of it.
    public void DrawBatTravel(Resident person, double time)
    {
        if (person.pockets is not { } owner) return;
        var age = time - owner.flightStarted;
        // This branch also ends a flight cut short by a disabled figure. The shroud flag makes it
        // give the old opacity back once, and afterwards leaves the figure's colour alone.
        if (flock is null || time >= owner.flightUntil || !person.figure.Enabled)
        {
            if (owner.flightInk is not null) owner.flightInk.Enabled = false;
            if (!owner.flightShrouded) return;
            owner.flightShrouded = false;
            person.figure.Color = person.figure.Color.WithAlpha(owner.beforeFlightAlpha);
            return;
        }
        // The opacity is saved on the first drawn frame only. Saving it again later would store an
        // already faded value, and the figure would not come back fully.
        if (!owner.flightShrouded) (owner.flightShrouded, owner.beforeFlightAlpha) = (true, person.figure.Color.Alpha);
        // The figure is gone by 0.79 seconds, before the change of place at 0.93, and returns
        // between 1.04 and 1.56. The jump itself is thus unseen.
        var hidden = owner.flightArrived ? 1 - Ease((age - 1.04) / 0.52) : Ease((age - 0.28) / 0.51);
        person.figure.Color = person.figure.Color.WithAlpha((1 - hidden) * owner.beforeFlightAlpha);

        // Climbs from 0 to 1 until the handoff, then falls back to 0 at 1.8 seconds. At age 0.465
        // it is 0.5, which gives a height of 10.5 and a scale of 0.93.
        var rise = (float)Math.Clamp(owner.flightArrived ? (BatFlightSeconds - age) / (BatFlightSeconds - BatHandoff) : age / BatHandoff, 0, 1);
        var ink = owner.flightInk ??= village.Figures.Place("Стая у переправы", flock.frames[0], person.at, 0);
        ink.Enabled = true;
        // Held just short of the clip's length, where it would begin anew.
        village.Figures.SetDrawing(ink, flock.At(Math.Min(flock.length - 0.001, rise * flock.length)));
        ink.Color = new(0.89f, 0.83f, 0.96f, Ease((age - 0.03) * 4) * (1 - Ease((age - 1.4) / 0.4)));
        ink.SceneObject.LocalScale = new(0.63f + 0.6f * rise, 0.63f + 0.6f * rise, 1);
        village.Figures.PoseFigure(ink, person.at, 3 + 15 * rise, 20);
    }

    /// From 0 to 1, with a soft beginning and a soft end.
    public static float Ease(double share) => VillageView.Ramp(0, 1, (float)Math.Clamp(share, 0, 1));

    /// <summary>
    /// `roostOpen` tells what was found at the start; the ground is asked again because it may have
    /// been closed since.
    /// </summary>
    bool CanLand(int roost) => roostOpen[roost] && village.Ground.CanStand(roosts[roost]);

    /// The free place nearest to a point, on rings round it.
    bool FindGround(Vector2 about, out Vector2 found)
    {
        // Radius 0 tries the point itself, then come rings 4 apart up to 24 with eight directions
        // each. When all fail, `found` is the point asked for, and the result is false.
        for (var radius = 0; radius <= 24; radius += 4)
            for (var turn = 0; turn < 8; turn++)
            {
                var (sine, cosine) = MathF.SinCos(turn * MathF.PI / 4);
                found = about + radius * new Vector2(cosine, sine);
                if (village.Ground.CanStand(found)) return true;
            }
        found = about;
        return false;
    }
}
