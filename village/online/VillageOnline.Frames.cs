/*
 * Runs one frame of a shared village, on the authority or on a guest. NetAuthorityFrame advances
 * craft, day, residents, patrols and movement and judges the watch, taking no local keys.
 * NetClientFrame reads the local input, turns it into commands and predicted movement, then draws
 * through ShowResidents. Both work on the same village object, and later steps read what earlier
 * ones in the frame have changed, so moving a step changes what the next ones see.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The two frames of a shared village. Their steps are in a binding order.
public sealed partial class VillageOnline
{
    /// <summary>
    /// Worked out anew at each use. NetAuthorityFrame asks twice, because a council or the end of
    /// the watch may arise between the two questions.
    /// </summary>
    bool Resting => !village.Council.CouncilActive && !village.Watch.WatchFinished;

    /// All rules for all seats, and nothing to see.
    void NetAuthorityFrame(QuarnNetSession session, double time, double dt)
    {
        village.Bats.AdvanceBatFlights(time);
        if (village.Council.CouncilActive) village.Council.StepCouncil(dt);
        crafts.PrepareCraftProofDoors();
        village.Benches.NetCraftFrame(time, dt, allowInput: false);
        if (Resting) AdvanceVillage(time, dt);
        village.Patrols.ConsiderPatrolNight(time);
        village.Market.UpdateMarketDay();
        // Remembers the step count, since a frame may pass without a movement step; the comparison
        // below then skips the item effects.
        var walked = movement.Steps;
        movement.NetStepMovement(dt, acceptLocalKeys: false);
        // A gathering of the guards may just have begun.
        if (Resting)
        {
            foreach (var person in village.Cast.residents)
            {
                // The time at a fire counts only while the moon is up, the resident stands still
                // and there is heat where he stands. If one of these fails it falls back to 0, so
                // it measures an unbroken stay.
                var warm = village.Clock.MoonIsUp && !movement.NetResidentMoving(person) && village.Fires.HeatAt(person.at) is not null;
                person.waitAtFire = warm ? person.waitAtFire + dt : 0;
                if (!village.Conditions.CanHold(person)) village.Satchels.Owner(person).bag.Stow();
            }
            village.Patrols.StepPatrols(time, dt);
            // Between two steps nobody has walked into anything.
            if (movement.Steps != walked) village.Effects.UpdateItemEffects(time);
            village.Watch.CheckWatchVictory();
        }
        // Comes last, so that a victory found just above ends the round in the same frame.
        if (village.Watch.WatchFinished) session.SetRoundStarted(false);
    }

    void AdvanceVillage(double time, double dt)
    {
        var clock = village.Clock;
        // Dawn is found by comparing the time before and after the advance, so a long frame that
        // jumps over the moment still counts it.
        var before = clock.timeOfDay;
        clock.AdvanceDay(dt, skip: false);
        if (VillageClock.DawnBetween(before, clock.timeOfDay))
        {
            village.Watch.ResolveWatchDawn();
            village.Altars.NewRuneDay(time);
            // Dawn ends the wolf form of every seated traveller and gives back the runes. The
            // shape itself then returns gradually through morph below.
            foreach (var person in seats.netSeats.Values)
                if (village.Cast.TravellerOf(person) is { } who) (who.runeCount, who.wolfForm) = (0, false);
        }
        foreach (var person in seats.netSeats.Values)
        {
            if (village.Cast.TravellerOf(person) is not { } who) continue;
            village.Jobs.SpoilDelivery(person);
            var change = village.Library[Professions[who.profession]].Clip("Transform").length;
            // morph runs between 0 and 1 by dt / clip length, so a full change takes as long as
            // its clip: with a 2 s clip, a frame of 0.05 s moves it by 0.025.
            who.morph = VillageView.Towards(who.morph, who.wolfForm ? 1 : 0, (float)(dt / change));
            if (who.action is not null && time - who.actionStart >= who.action.length) who.action = null;
            village.Life.Dress(person, village.Steps.BodyOf(who));
        }
        if (village.Cast.watchHunter is not null) village.Hunter.StepWatchHunter(time, dt);
        // Only residents without a player walk errands. The hunter has had his own step just
        // above, and the fallen stay where they are.
        foreach (var person in village.Cast.residents)
            if (person != village.Cast.watchHunter && !seats.NetIsHuman(person) && !village.Conditions.ResidentFallen(person)) village.Life.WalkVillageErrand(person, time, dt);
        village.Altars.UpdateAltars(time);
        village.Wildlife.NetUpdateAnimals(time, dt);
        village.UpdateNightSky(dt, time, preview: false);
    }

    void NetClientFrame(double time, double dt)
    {
        var (keys, mouse, hud) = (village.App.Input.Keyboard, village.App.Input.Mouse, village.Hud);
        hud.UpdateFlatHudInput(keys, mouse);
        var council = village.Council.CouncilActive;
        // Three permissions are kept apart in this frame: free allows commands, own also needs the
        // HUD and bench to leave the input alone, and turning allows the view to move even during
        // a council.
        var free = !OnlineMenuOpen && !council && !village.Benches.CraftOpen;
        if (free && keys?.Pressed(Keys.Watch) == true) NetSendCommand(NetStart, []);
        var who = village.Cast.Acting;
        village.Benches.NetCraftFrame(time, dt, !OnlineMenuOpen && !council && !hud.HudConsumesInput && !village.Watch.WatchFinished && village.Conditions.ResidentCanAct(who.localResident));
        crafts.VerifyCraftFromClient();
        // The bench frame may just have opened a bench, so this is asked again before wishes and
        // walking use it.
        free = free && !village.Benches.CraftOpen;
        var own = free && !hud.HudConsumesInput && !village.Benches.CraftConsumesInput && !village.Watch.WatchFinished;
        if (own && village.Conditions.ResidentCanAct(who.localResident)) village.Wishes.Poll(keys);
        if (keys?.Pressed(Keys.Companion) == true && village.Council.CouncilSpectating && !village.Council.CouncilTyping) village.Council.CycleCouncilObserver();

        var turning = !OnlineMenuOpen && !village.Council.CouncilTyping && !village.Benches.CraftOpen;
        village.UpdateView(dt, turning ? keys : null);
        // Called even when own is false: movement must still advance, only without the local keys.
        movement.NetStepMovement(dt, own);
        if (!council) village.FlatView.Zoom(village.villageCamera, own && mouse is not null ? mouse.Wheel : 0, dt);
        village.FlatView.Pose(village.View.viewCos, village.View.viewSin, village.View.upright);
        village.UpdateCamera(dt);
        village.UpdateNightSky(dt, time, preview: false);
        village.Wildlife.NetDrawAnimals(time, dt);
        if (council) village.PoseSuspendedVillage();
        else ShowResidents(time, dt);
        village.Patrols.StepPatrolPresentation(time, dt);
        village.WatchInk.DrawNightWatch(time);
        village.Altars.FindStones(who.feet);
        village.Fires.FindNearestTorch(who.feet);
        village.ShowWorld(dt, time);
    }

    /// <summary>
    /// Chooses one special pose per resident, the strongest first: lost or incapacitated, then
    /// changing shape, then a running action. A resident with none of these keeps what
    /// UpdateResidents gave him.
    /// </summary>
    void ShowResidents(double time, double dt)
    {
        village.Life.UpdateResidents(time, dt);
        foreach (var person in village.Cast.residents)
        {
            var owner = village.Satchels.Owner(person);
            var who = village.Cast.TravellerOf(person);
            if (owner.lost || village.Conditions.IsIncapacitated(person)) village.Life.ShowCondition(person, time);
            else if (who is { ChangingShape: true }) village.Steps.DrawMonsterMorph(person, village.Library[Professions[who.profession]], who.morph, time);
            else if (who?.action is { } action && time - who.actionStart < action.length)
            {
                // For a wolf the lunge is looked up again by the way he faces now; if his role has
                // no such clip, the received action stays.
                if (who.wolfForm && action.name.StartsWith("Lunge", StringComparison.Ordinal)) action = person.role.Find(Gait.Lunge.Of(person.facing)) ?? action;
                village.Figures.SetDrawing(person.figure, action.At(time - who.actionStart));
            }
            village.Satchels.DrawItemInHand(person);
            village.Bats.DrawBatTravel(person, time);
        }
        village.Items.RefreshFocus(false);
        village.Items.DrawFocus(time);
        snapshots.NetPoseItems(time);
    }
}
