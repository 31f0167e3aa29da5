/*
 * Plays whole councils and patrols in the start scene and checks their effect on the watch, the
 * residents and the ground. The constructor brings the village to an evening on which the bell may
 * be rung, and each test goes on from there. Time passes only through Tick, so Press, Ring, Until
 * and SendAway all move the same clock. A usual test rings, waits for a phase, acts by keyboard or
 * directly on the seats, and waits until the phase is None again.
 */
using Hobrin.Presentation;
using Pelmora.Engine;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The shipped village without a window: only there the fire has its place.
public sealed class CouncilTests : IDisposable
{
    readonly MovedTime time = new();
    readonly App app;
    readonly QuarnVillage village;
    readonly StringWriter log = new();

    public CouncilTests()
    {
        app = new(new() { Arguments = ["--batch", "--no-graphics"], Environment = new Dictionary<string, string>(), Time = time, Output = log });
        StartScenes.Register(app);
        app.Start(StartScenes.Flat);
        // One frame has to pass before the scene is looked up.
        Tick(0.02);
        village = app.Scenes.First<QuarnVillage>()!;
        village.Watch.BeginWatch(duel: false);
        // The patrols count as already rolled for this day, so that none breaks into the council
        // under test.
        village.Patrols.patrolRolledDay = 1;
        // Evening: at 0.4 the bell is still refused.
        village.Clock.timeOfDay = 0.65;
    }

    public void Dispose() => app.Dispose();

    Council Council => village.Council;
    Traveller Me => village.Cast.Acting;

    /// <summary>
    /// Runs frames of 0.02 seconds, at least one for any positive time. Rounding in the subtraction
    /// may add a frame, so tests should not depend on an exact count.
    /// </summary>
    void Tick(double seconds)
    {
        for (; seconds > 0; seconds -= 0.02)
        {
            time.Move(0.02);
            app.Tick();
        }
    }

    void Until(CouncilPhase phase)
    {
        // Gives up after 3000 frames, which is 60 seconds of play, so a council that hangs fails
        // the test instead of blocking it. A phase already reached costs no frame.
        for (var i = 0; i < 3000 && Council.councilPhase != phase; i++) Tick(0.02);
        Assert.Equal(phase, Council.councilPhase);
    }

    /// <summary>
    /// The key is down for one frame and up for the next, so the game sees both edges and the same
    /// key can be pressed again.
    /// </summary>
    void Press(Key key)
    {
        app.Input.Keyboard!.Press(key);
        Tick(0.02);
        app.Input.Keyboard.Release(key);
        Tick(0.02);
    }

    void Ring()
    {
        Me.feet = village.Benches.CouncilBellDoor;
        // The new place takes effect in a frame, so one must run before asking whether the bell
        // can be rung.
        Tick(0.02);
        Assert.True(Council.CouncilCanRing);
        Press(Key.C);
        Assert.Equal(CouncilPhase.Ringing, Council.councilPhase);
    }

    /// The player names somebody with the keyboard, and everybody follows.
    void SendAway(Resident person)
    {
        Until(CouncilPhase.Voting);
        var index = Council.SeatFor(person)!.number - 1;
        // Digit keys follow each other, so the seat with index 2 is chosen by the key 3. Enter
        // then casts the ballot.
        Press(Key.Digit1 + index);
        Press(Key.Enter);
        Assert.Equal(index, Council.CouncilLocalSeat!.ballot);
        // The condemned keeps his own ballot, since nobody names himself. All the others are
        // overwritten, which makes the majority certain.
        foreach (var seat in Council.CouncilSeats)
            if (seat.person != person) seat.ballot = index;
        Until(CouncilPhase.Verdict);
        Assert.Same(person, Council.CouncilCondemned!.person);
        Until(CouncilPhase.None);
    }

    [Fact]
    public void The_village_sends_the_monster_away()
    {
        var hunter = village.Cast.watchHunter!;
        // Fixes the kind of monster, as the text of the result names the werewolf.
        village.Watch.vampireNight = false;
        Ring();
        Until(CouncilPhase.Discussion);
        Assert.True(village.Clearing.CouncilClearingOccupied);
        Assert.False(Me.localResident.figure.Enabled);
        // Everybody but the player speaks and votes by himself.
        Assert.Same(Council.CouncilLocalSeat, Assert.Single(Council.CouncilSeats, seat => seat.isTraveller));
        // Enter opens the line for typing and the second Enter sends it. The W between them must
        // leave no trace in the text, because letters arrive through Write and not through key
        // presses.
        Press(Key.Enter);
        app.Input.Keyboard!.Write("Я <видел> волка");
        Tick(0.02);
        Press(Key.W);
        Press(Key.Enter);
        Assert.Equal("Я видел волка", Council.CouncilLocalSeat!.spoken);
        // A second line directly after the first is refused.
        Assert.False(Council.CouncilSpeak("Слишком скоро"));
        SendAway(hunter);
        Assert.Equal((Vigil.VillageWins, "На сходе изгнали оборотня"), (village.Watch.vigil, village.Watch.watchResult));
        Assert.False(hunter.figure.Enabled);
        Assert.True(Me.localResident.figure.Enabled);
        Assert.Equal("", log.ToString());
    }

    [Fact]
    public void An_exile_stays_out_and_nobody_is_walled_in_by_his_platform()
    {
        // Neither monster nor player: sending one of these away leaves the watch running, which
        // the second council needs.
        var others = village.Cast.residents.Where(person => person != village.Cast.watchHunter && person != Me.localResident).ToList();
        Ring();
        SendAway(others[0]);
        Assert.Equal(Vigil.OnWatch, village.Watch.vigil);
        Assert.True(village.Conditions.ResidentFallen(others[0]));
        Assert.False(Council.CouncilBellOpen);

        // The next platform rises where somebody lies, and something.
        var place = CouncilClearing.CouncilBayAt(1);
        var item = village.Satchels.LayOut(QuarnItem.WispSalt, 1, place);
        village.Satchels.looseItems.Add(item);
        others[1].at = place;
        // The bell has been used for this day; the next council needs a new one.
        village.Watch.watchDay++;
        // By day the monster strikes nobody while the bell rests.
        village.Clock.timeOfDay = 0.3;
        Tick(60);
        village.Clock.timeOfDay = 0.65;
        village.Patrols.patrolRolledDay = village.Watch.watchDay;
        // A minute has passed and he may have walked off, so he is put back just before the bell.
        others[1].at = place;
        Ring();
        Assert.Null(Council.SeatFor(others[0]));
        SendAway(others[2]);
        Assert.Equal(2, village.Clearing.councilBays.Count);
        Assert.True(village.Ground.CanStand(others[1].at));
        // The item's place is read after the council, as the platform may have pushed it aside. It
        // must lie where the player can stand and pick it up.
        Me.feet = item.at;
        Assert.True(village.Ground.CanStand(Me.feet));
        Assert.Same(item, village.Satchels.NearestLooseItem());
        Assert.Equal("", log.ToString());
    }

    [Fact]
    public void A_key_that_does_nothing_says_why()
    {
        village.Clock.timeOfDay = 0.4;
        Press(Key.C);
        Assert.Equal("Звон откроется к вечеру", village.Messages.Shown);
    }

    [Fact]
    public void Whoever_loses_his_player_votes_all_the_same()
    {
        Ring();
        Until(CouncilPhase.Voting);
        // Fifteen seconds do not end the vote, because the seat of a player is waited for.
        Tick(15);
        Assert.Equal(CouncilPhase.Voting, Council.councilPhase);
        // From here on the seat belongs to a villager, who votes by himself, and the last missing
        // ballot brings the verdict at once.
        Council.CouncilLocalSeat!.isTraveller = false;
        Tick(0.1);
        Assert.Equal(CouncilPhase.Verdict, Council.councilPhase);
    }

    [Fact]
    public void A_cooldown_waits_for_the_council()
    {
        Ring();
        var owner = village.Satchels.Owner(Me.localResident);
        var (began, now) = (Council.councilBeganAt, village.Clock.Now);
        (owner.shotReady, owner.lungeReady) = (began + 5, began - 1);
        Until(CouncilPhase.Verdict);
        Until(CouncilPhase.None);
        // The sum comes to the present time plus 5: the whole length of the council is added, so
        // the same five seconds remain. The expired cooldown is left as it was.
        Assert.Equal(village.Clock.Now - began + began + 5, owner.shotReady, 0.1);
        Assert.Equal(began - 1, owner.lungeReady);
        // Makes sure that the council was long enough for the shift to be seen beyond the
        // tolerance of 0.1.
        Assert.True(village.Clock.Now - now > 20);
    }

    [Fact]
    public void Guards_set_out_in_pairs_see_what_their_fans_show_and_go_home_at_dawn()
    {
        var places = village.Cast.residents.Select(person => person.at).ToList();
        village.Patrols.RingPatrolBell(5);
        Until(CouncilPhase.PatrolBriefing);
        Assert.True(village.Clearing.CouncilClearingOccupied);
        Until(CouncilPhase.None);
        Assert.All(village.Cast.residents, person => Assert.True(village.Ground.CanStand(person.at)));
        // Only the player goes on from the fire, with no monster beside him.
        Assert.Equal([Me.localResident], village.Cast.residents.Where((person, i) => Vector2.Distance(person.at, places[i]) > 5));
        var guards = village.Patrols.patrols;
        Assert.Equal(12, guards.Count);
        // Without a monster nobody else can harm the player while the guards are observed.
        village.Cast.watchHunter = null;

        Tick(8.5);
        // The guard must see farther than 50 units, so that a player 40 units ahead stands inside
        // the fan and not behind an obstacle.
        var guard = guards.First(each => each.phase == PatrolPhase.Walk && Vector2.Distance(village.Patrols.PatrolSightTip(each, each.look), each.position) > 50);
        // Beside the fan nobody is seen.
        Me.feet = guard.position - 20 * guard.look;
        Tick(0.3);
        Assert.Null(guard.target);
        Me.feet = guard.position + 40 * guard.look;
        Tick(0.5);
        // Guards walk in pairs, yet just one of them takes up the target.
        Assert.Single(guards, each => each.target == Me.localResident);
        Tick(1.5);
        // The blow makes him bleed but does not fell him.
        Assert.True(village.Satchels.Owner(Me.localResident).patrolBleeding);
        Assert.True(village.Conditions.ResidentCanAct(Me.localResident));

        // Just short of dawn, so that the next few frames cross it and the crossing itself sends
        // the guards home.
        village.Clock.timeOfDay = 0.2499;
        Tick(0.3);
        Assert.Empty(guards);
        Assert.Equal("", log.ToString());
    }
}
