/*
 * Runs one frame of the village. OnUpdate reads the clock and then takes one path: the plain
 * journey, a frame that online play has dealt with, a sitting council or the living village. The
 * three paths of its own step their rules and end in ShowWorld, which brings the visible side up
 * to date from what they left behind. They share the clock and the acting traveller, whose feet
 * and previousFeet together tell camera and scenery how far he went in this frame. UpdateView,
 * UpdateCamera, UpdateNightSky and ShowWorld also serve the building of the village, with a time
 * step of zero.
 */
using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using Pelmora.Village;

namespace Hobrin.Presentation;

public sealed partial class QuarnVillage
{
    /// Outside every map.
    static readonly Vector2 Nowhere = new(-10000);

    protected override void OnUpdate()
    {
        if (!Built) return;
        ReadClock();
        var (time, dt, keys) = (Clock.Now, Clock.Delta, App.Input.Keyboard);
        Phone?.UpdateMobileResolution();
        Touch?.PollMobileControls();
        if (PlainView)
        {
            // The plain view leaves here, so neither online play nor the council is stepped in it.
            JourneyFrame(time, dt, keys);
            return;
        }
        if (Online.OnlineFrame(time, dt)) return;

        Hud.UpdateFlatHudInput(keys, App.Input.Mouse);
        // Taken before StepCouncil can change the phase. When a council ends in this frame,
        // CouncilActive is already false but this value is not None, so neither branch below runs.
        // One that begins in this frame gets its CouncilFrame at once.
        var before = Council.councilPhase;
        Patrols.ConsiderPatrolNight(time);
        Council.StepCouncil(dt);
        if (Council.CouncilActive) CouncilFrame(time, dt, keys);
        // The frame in which a council ends does nothing more.
        else if (before == CouncilPhase.None) VillageFrame(time, dt, keys);
    }

    /// The plain view: the village lives, and one traveller walks through it.
    void JourneyFrame(double time, double dt, Keyboard? keys)
    {
        var who = Cast.Acting;
        if (App.HasGraphics) villageCamera.Size = QuarnFlatVillage.SharpSize((int)villageCamera.PixelHeight, upright: villageCamera.Aspect < 1);
        UpdateView(dt, keys);
        var before = Clock.timeOfDay;
        Clock.AdvanceDay(dt, skip: Pressed(keys, Keys.SkipTime));
        Fires.FindNearestTorch(who.feet);
        Wishes.Poll(keys);
        // The time of day from both sides of AdvanceDay is compared, so that a dawn is noticed in
        // the frame that crosses it.
        if (VillageClock.DawnBetween(before, Clock.timeOfDay))
        {
            Altars.NewRuneDay(time);
            Steps.EndNight();
        }
        // Must come before MoveTraveller: the difference is this frame's step. From (100, 50) to
        // (102, 50) it is (2, 0); copied afterwards, it would be zero for camera and scenery.
        who.previousFeet = who.feet;
        Steps.MoveTraveller(time, dt, keys);
        UpdateCamera(dt);
        UpdateNightSky(dt, time, preview: Pressed(keys, Keys.SkipWeather));
        Wildlife.UpdateWildlife(who.feet, time, dt);
        Life.UpdateResidents(time, dt);
        Market.UpdateMarketDay();
        ShowWorld(dt, time);
    }

    /// What arrives over the network comes before the frame's own steps, and has its time, too.
    internal void ReadClock()
    {
        Clock.Now = Scene.Time;
        Clock.Delta = App.Clock.Delta;
        Clock.Unscaled = App.Clock.FrameTime;
        Clock.Frame = App.Clock.FrameNumber;
    }

    /// The world waits while the council sits; only the view can be turned.
    void CouncilFrame(double time, double dt, Keyboard? keys)
    {
        Benches.LeaveBench();
        // Without keys the view holds still for the player's input, so that letters typed in the
        // council or the room menu do not turn it.
        UpdateView(dt, Online.OnlineMenuOpen || Council.CouncilTyping ? null : keys);
        PoseSuspendedVillage();
        if (Council.BellCutscene)
        {
            // Equal feet give the camera a step of zero while it follows the cutscene.
            Cast.Acting.previousFeet = Cast.Acting.feet;
            UpdateCamera(dt);
        }
        Altars.Hold(dt);
        Belfry.DrawBelfry(time);
        UpdateNightSky(dt, time, preview: false);
        ShowWorld(dt, time);
    }

    void VillageFrame(double time, double dt, Keyboard? keys)
    {
        var free = !Hud.HudConsumesInput;
        if (free) Steps.UpdateTablePlayers(keys);
        var who = Cast.Acting;
        // The benches get their keys before these are cleared below: a bench that consumes the
        // input is the very one that still needs it.
        Benches.UpdateCrafts(time, dt, free && !Watch.WatchFinished && Conditions.ResidentCanAct(who.localResident) ? keys : null);
        // Asked anew, because the table players and the benches have run since and may have
        // changed who takes the input.
        free = !Hud.HudConsumesInput && !Benches.CraftConsumesInput && !Watch.WatchFinished;
        if (!free) keys = null;
        // Two grades of input: keys turns the view and drives the second traveller, while own
        // drives wishes and walking and is null when the acting resident can't act.
        var own = Conditions.ResidentCanAct(who.localResident) ? keys : null;
        // Remembered from before dawn, so that skipping weather stays barred through the whole
        // frame in which a watch ends. The hunter asks WatchRunning afresh, since Dawn may have
        // settled the watch.
        var watching = Watch.WatchRunning;

        UpdateView(dt, keys);
        Bats.AdvanceBatFlights(time);
        Jobs.SpoilDelivery(who.localResident);
        Wishes.Poll(own);

        var before = Clock.timeOfDay;
        Clock.AdvanceDay(dt, skip: !watching && Pressed(keys, Keys.SkipTime));
        Fires.FindNearestTorch(who.feet);
        if (VillageClock.DawnBetween(before, Clock.timeOfDay)) Dawn(time);

        who.previousFeet = who.feet;
        Steps.MoveTraveller(time, dt, own);
        if (Watch.WatchRunning) Hunter.StepWatchHunter(time, dt);
        Steps.StepSecondTraveller(time, dt, keys);
        FlatView.Pose(View.viewCos, View.viewSin, View.upright);
        FlatView.Zoom(villageCamera, free && App.Input.Mouse is { } mouse ? mouse.Wheel : 0, dt);
        // Comes after both travellers have moved, because the target may depend on both.
        UpdateCamera(dt);

        UpdateNightSky(dt, time, preview: !watching && Pressed(keys, Keys.SkipWeather));
        Wildlife.UpdateWildlife(who.feet, time, dt);
        Life.UpdateResidents(time, dt);
        Patrols.StepPatrols(time, dt);
        WatchInk.DrawNightWatch(time);
        Satchels.UpdateSatchel(time, dt, allowInput: free);
        Watch.CheckWatchVictory();
        Steps.MarkActiveTraveller(time);
        foreach (var person in Cast.residents) Bats.DrawBatTravel(person, time);
        Market.UpdateMarketDay();
        ShowWorld(dt, time);
    }

    void Dawn(double time)
    {
        // The watch is settled before the altars start a new day and the night ends. JourneyFrame
        // does only the latter two, as it steps no watch.
        Watch.ResolveWatchDawn();
        Altars.NewRuneDay(time);
        Steps.EndNight();
    }

    /// Brings everything that is only seen up to date.
    internal void ShowWorld(double dt, double time)
    {
        var who = Cast.Acting;
        var watched = Clearing.CouncilPortraitFigure(Watched);
        // The light centres on the feet of one's own traveller, on the map position of another
        // visible figure, or on Nowhere when nobody is watched or the figure is hidden. This comes
        // first because the inks and fires below read the darkness.
        Sky.UpdateDaylight(time, watched == who.localResident.figure ? who.feet : watched is { Enabled: true } ? View.Pixel(watched.SceneObject.LocalPosition) : Nowhere);
        Figures.ChooseInk(Sky.Darkness);
        Fires.Draw(time, Sky.Darkness, View.cameraFocus, Clearing.CouncilFireInView(), Figures);
        Altars.UpdateAltars(time);
        Scenery.AnimateScenery(time, Sky.weatherWeights, who.feet, who.feet - who.previousFeet);
        // The calls that hand the sky their lights stand between BeginWildLights and
        // UpdateWildLights; a further source belongs there, too.
        Sky.BeginWildLights();
        Altars.ShowCharged(Sky, time);
        Wildlife.ShowFireflies(Sky, time);
        Sky.UpdateWildLights();
        Clearing.UpdateCouncilWorld(time);
        Market.UpdateMarketWorld(time, dt);
        Figures.TrackTravellerInk(watched ?? who.localResident.figure, Conditions.NearestVictim(who.localResident, hidden: true)?.figure);
    }

    /// Whom camera and light follow: an exile watches somebody who still stands.
    internal Resident? Watched => Council.CouncilSpectating ? Council.ObservedSurvivor() : Cast.Acting.localResident;

    /// A council has stopped everybody where he stands; the view may turn all the same.
    internal void PoseSuspendedVillage()
    {
        foreach (var person in Cast.residents)
        {
            if (person.figure.Enabled) Figures.PoseFigure(person.figure, person.at);
            Satchels.DrawItemInHand(person);
            person.breath.Enabled = false;
        }
        // Items and effects are posed for the moment the council began, not for the running time,
        // so they stay as they were.
        Satchels.PoseLooseItems(Council.councilBeganAt);
        Effects.PoseSuspended(Council.councilBeganAt);
        Items.HideFocus();
        Steps.HideBadge();
        Wildlife.PoseSuspended();
        FlatView.Pose(View.viewCos, View.viewSin, View.upright);
    }

    internal void UpdateView(double dt, Keyboard? keys)
    {
        if (!View.UpdateView(dt, keys)) return;
        // Moving flat frames pose only part of what stands; the server, the plain view and a step
        // of zero pose it all.
        if (netHeadlessWorld || PlainView || dt == 0) Scenery.PoseStanding(everything: true);
        Figures.TurnGeometry();
        // With time running, VillageFrame and PoseSuspendedVillage pose the flat view themselves.
        // In the plain view there is none to pose.
        if (dt == 0 && !PlainView) FlatView.Pose(View.viewCos, View.viewSin, View.upright);
    }

    /// <summary>
    /// The target is the bell door while it rings, if its place is known, then the watched survivor
    /// for a spectator, or else the party. A fallen companion no longer counts. The last flag holds
    /// for less than 2.4 seconds after the second traveller's step: one at 10.0 counts until just
    /// before 12.4.
    /// </summary>
    internal void UpdateCamera(double dt)
    {
        var (who, other) = (Cast.Acting, Cast.secondTraveller);
        var companion = other is null || Conditions.ResidentFallen(other.localResident) ? (Vector2?)null : other.feet;
        // While the evening bell rings, one looks up to it.
        var target = Council.councilPhase == CouncilPhase.Ringing && float.IsFinite(Benches.CouncilBellDoor.X) ? Benches.CouncilBellDoor + View.FromScreen(new(0, -22))
            : Council.CouncilSpectating ? Watched?.at ?? who.feet : View.PartyCameraTarget(dt, who.feet, companion, Clock.Now - Steps.lastSecondStep < 2.4);
        View.UpdateCamera(dt, target, who.feet - who.previousFeet, Steps.WalkSpeed);
    }

    /// A guest is told the weather.
    internal void UpdateNightSky(double dt, double time, bool preview) =>
        Sky.UpdateNightSky(dt, time, preview, mayRoll: !(Online.NetGuest && Online.netHasWeather), Cast.Acting.feet);

    /// <summary>
    /// Null keys count as not pressed, which is how callers bar input without a test of their own.
    /// </summary>
    static bool Pressed(Keyboard? keys, Key key) => keys?.Pressed(key) == true;
}
