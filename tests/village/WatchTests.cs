/*
 * Plays whole watches, from their start to the dawn that decides them, with people placed by each
 * test. Begin starts a watch in the village at hand and names the monster, while F3 has a new
 * village made, so tiny.Village must be read again after it. The tests then set wounds, orders,
 * exiles or the time, let frames pass and read vigil and watchResult. Others look at single parts
 * of a night: the hunter's routes and strikes, what witnesses remember, what holds somebody fast,
 * and the line of advice.
 */
using Hobrin.Presentation;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public class WatchTests
{
    /// The baker is the monster.
    static QuarnVillage Begin(TinyVillage tiny)
    {
        var village = tiny.Village;
        // The watch is begun first and the monster named after it, so that the choice made here is
        // the one that stays. With vampireNight off the monster's night body is the werewolf,
        // which tests compare by name.
        village.Watch.BeginWatch(duel: false);
        village.Hunter.Begin(village.Cast.residents[0]);
        village.Watch.vampireNight = false;
        return village;
    }

    static void ToDawn(TinyVillage tiny)
    {
        // Dawn is a crossing and not a time: the clock has to pass 0.25 during a frame. Setting it
        // to 0.3 would skip the decision.
        tiny.Village.Clock.timeOfDay = 0.2499;
        tiny.Tick(5);
    }

    [Fact]
    public void Nothing_of_a_village_outlives_the_next_watch()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 200, 300)));
        // Taken inside a function of its own, so that no local variable of this test holds the old
        // village and keeps it from being collected.
        var before = Leave();
        // The new village takes over during these frames. Collecting earlier could find the old
        // one still in use.
        tiny.Tick(3);
        GC.Collect();
        Assert.False(before.IsAlive);

        WeakReference Leave()
        {
            var village = new WeakReference(tiny.Village);
            tiny.Press(Key.F3);
            return village;
        }
    }

    [Fact]
    public void F3_begins_a_watch_in_a_village_made_anew()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 200, 300)));
        var before = tiny.Village;
        // Tab picks the next trade, 1, and the new village has to take it over.
        tiny.Press(Key.Tab);
        tiny.Press(Key.F3);
        tiny.Tick(2);
        var village = tiny.Village;
        Assert.NotSame(before, village);
        Assert.Equal((Vigil.OnWatch, 1, 1), (village.Watch.vigil, village.Watch.watchDay, village.Cast.Acting.profession));
        // Only the two people of the layout may be chosen. The list also holds the traveller's own
        // resident, which Take(2) leaves out.
        Assert.Contains(village.Cast.watchHunter, village.Cast.residents.Take(2));
        Assert.False(village.Cast.Acting.carriesWolfMark);
        // During a watch neither key does anything: the village stays the same one, and so does
        // the trade.
        tiny.Press(Key.F3);
        tiny.Press(Key.Tab);
        Assert.Same(village, tiny.Village);
        Assert.Equal(1, village.Cast.Acting.profession);
        Assert.Equal("", tiny.Log);
    }

    [Fact]
    public void Without_anybody_who_could_be_the_monster_there_is_no_watch()
    {
        // Nobody but the traveller lives here, so the watch does not begin and vigil keeps its
        // resting value.
        using var tiny = new TinyVillage();
        tiny.Village.Watch.BeginWatch(duel: false);
        Assert.Equal(Vigil.Free, tiny.Village.Watch.vigil);
    }

    /// <summary>
    /// An open wound at dawn loses the watch, unless the wounded one was exiled or bandaged. A
    /// wounded monster wins it, and so do two orders. When nothing is decided the watch goes on
    /// into day 2.
    /// </summary>
    [Theory]
    [InlineData("wounded", Vigil.WolfWins, "К рассвету в деревне остались неперевязанные раны")]
    [InlineData("exiled", Vigil.OnWatch, "")]
    [InlineData("bandaged", Vigil.OnWatch, "")]
    [InlineData("one order", Vigil.OnWatch, "")]
    [InlineData("two orders", Vigil.VillageWins, "Заказы готовы, все жители пережили ночь")]
    [InlineData("hunter wounded", Vigil.VillageWins, "Дозор остановил монстра")]
    public void Dawn_decides(string night, Vigil vigil, string result)
    {
        // The miller stands 20 from the traveller, near enough to be bandaged without a step.
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 420, 300)));
        var village = Begin(tiny);
        var (hunter, miller) = (village.Cast.residents[0], village.Cast.residents[1]);
        village.Clock.timeOfDay = 0.6;
        if (night is "wounded" or "exiled" or "bandaged") village.Conditions.WoundResident(miller);
        if (night == "exiled") village.Council.councilExiles.Add(miller);
        if (night == "hunter wounded") village.Conditions.WoundResident(hunter);
        if (night.EndsWith("orders") || night == "one order") village.Watch.RecordWatchCraft();
        // Together with the call above this makes four orders, so going past the two that are
        // needed must win as well.
        if (night == "two orders") for (var i = 0; i < 3; i++) village.Watch.RecordWatchCraft();
        if (night == "bandaged")
        {
            tiny.Press(Key.R);
            Assert.Equal("Перевязка завершена · Мельник", village.Messages.runeMessage);
            // The one bandage carried from the start is used up.
            Assert.Equal(0, village.Satchels.ItemCount(QuarnItem.Bandage));
        }
        ToDawn(tiny);
        Assert.Equal((vigil, result), (village.Watch.vigil, village.Watch.watchResult));
        if (vigil == Vigil.OnWatch) Assert.Equal(2, village.Watch.watchDay);
        Assert.Equal("", tiny.Log);
    }

    /// In the village as it is shipped, by keys alone but for the way to the door and the length of the night.
    [Fact]
    public void Two_orders_at_the_bench_win_the_watch()
    {
        using var tiny = new TinyVillage(real: true);
        tiny.Press(Key.F3);
        tiny.Tick(2);
        var village = tiny.App.Scenes.First<QuarnVillage>()!;
        var hands = new BenchPlayer(village, () => tiny.Tick());
        for (var order = 1; order <= 2; order++)
        {
            // The target is read anew for each order and so is its door, since the traveller has
            // to stand there before the bench opens.
            village.Cast.Acting.feet = village.Benches.workTarget!.door;
            tiny.Tick(2);
            Assert.True(hands.Open());
            hands.Finish();
            // The second order does not end the watch. Only the dawn below turns it into a
            // victory.
            Assert.Equal((Vigil.OnWatch, order), (village.Watch.vigil, village.Watch.watchJobs));
            // Moves time past the rest of the bench without running the frames, during which the
            // day would go on as well.
            village.Clock.Now += 33;
            tiny.Tick(2);
        }
        village.Clock.timeOfDay = 0.2499;
        tiny.Tick(5);
        Assert.Equal((Vigil.VillageWins, "Деревня устояла"), (village.Watch.vigil, new WatchTexts(village).WatchCaption));
        Assert.Equal("", tiny.Log);
    }

    [Fact]
    public void Held_twice_as_a_beast_the_monster_gives_up()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 420, 300)));
        var village = Begin(tiny);
        var (hunter, me) = (village.Cast.residents[0], village.Cast.Acting.localResident);
        // Holding the monster in its human shape does not count towards its defeat. The ten frames
        // are 0.2 seconds, so the snare of 0.1 is over before the next one.
        village.Conditions.Restrain(hunter, me, QuarnItem.Snare, village.Clock.Now, 0.1);
        tiny.Tick(10);
        Assert.Equal(0, village.Conditions.WolfRepels(hunter));
        village.Hunter.hunterIsWolf = true;
        for (var i = 1; i <= 2; i++)
        {
            Assert.Equal(Vigil.OnWatch, village.Watch.vigil);
            // The second call meets somebody already held and must not count. Otherwise the first
            // round would make two and the watch would be over when the second begins.
            village.Conditions.Restrain(hunter, me, QuarnItem.Snare, village.Clock.Now, 0.1);
            village.Conditions.Restrain(hunter, me, QuarnItem.Snare, village.Clock.Now, 0.1);
            tiny.Tick(10);
        }
        Assert.Equal((Vigil.VillageWins, "Дозор дважды остановил монстра"), (village.Watch.vigil, village.Watch.watchResult));
        var at = village.Cast.Acting.feet;
        tiny.App.Input.Keyboard!.Press(Key.D);
        tiny.Tick(10);
        // Once the watch is decided the traveller no longer walks, though the key is held.
        Assert.Equal(at, village.Cast.Acting.feet);
    }

    [Fact]
    public void An_exile_sees_in_the_fog_whom_he_watches()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 700, 300)));
        var village = Begin(tiny);
        // Marks the patrol of this day as already drawn, so none is sent out to disturb the scene.
        village.Patrols.patrolRolledDay = village.Watch.watchDay;
        village.Clock.timeOfDay = 0.82;
        tiny.Tick();
        // Set after a frame of the night has run, so that nothing decided in that frame replaces
        // the fog.
        village.Sky.nightWeather = NightWeather.Fog;
        var exile = village.Cast.Acting.localResident;
        village.Council.councilExiles.Add(exile);
        village.Satchels.Owner(exile).lost = true;
        tiny.Tick(300);
        Assert.InRange(village.Sky.weatherWeights.Y, 0.5f, 1);
        // The fog is at least half in, and the one watched is far from the exile's own place at x
        // 400, yet is drawn in full.
        Assert.Equal(1, village.Council.ObservedSurvivor()!.figure.Color.Alpha);
    }

    [Fact]
    public void The_hunter_gathers_runes_by_day_and_strikes_by_night_who_stands_in_the_dark()
    {
        // Three sites give the three runes needed. The carpenter has a torch 10 away, and the
        // miller has none, which is the only difference the night should make.
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 300, 300), ("Miller", 600, 400), ("Carpenter", 600, 200), ("OilTorch", 600, 210)), change: draft =>
            draft.Clearings = """{"step":4,"sites":[{"x":500,"y":100,"zone":"A"},{"x":100,"y":500,"zone":"B"},{"x":500,"y":500,"zone":"C"}]}""");
        var village = Begin(tiny);
        var (hunter, miller, carpenter) = (village.Cast.residents[0], village.Cast.residents[1], village.Cast.residents[2]);
        var torch = village.Fires.torches[0];
        village.Fires.SetTorchLit(torch, true);
        // An errand that never comes due keeps the carpenter beside the torch.
        village.Satchels.Owner(carpenter).nextErrand = double.PositiveInfinity;
        // It never sees the traveller, who lies there already.
        village.Conditions.WoundResident(village.Cast.Acting.localResident);
        tiny.Tick(1200);
        // Twenty-four seconds are enough for all three altars. By day the hunter keeps its human
        // shape and wounds nobody, even with its runes complete.
        Assert.Equal((3, false), (village.Hunter.hunterRunes, village.Hunter.hunterIsWolf));
        Assert.All(village.Altars.stones, stone => Assert.Equal(StonePhase.Spent, stone.phase));
        Assert.False(village.Conditions.IsWoundedResident(miller));

        // No guards go out tonight.
        village.Patrols.patrolRolledDay = village.Watch.watchDay;
        village.Clock.timeOfDay = 0.76;
        tiny.Tick();
        // One frame after dusk the change has begun, as the runes are already there.
        Assert.True(village.Hunter.ChangingShape);
        tiny.Tick(700);
        Assert.Equal((true, false), (village.Conditions.IsWoundedResident(miller), village.Conditions.IsWoundedResident(carpenter)));
        Assert.Equal("Werewolf", hunter.role.name);
        // Without its light the carpenter is prey like the miller. This shows that it was the
        // torch that held the beast off, not the distance.
        village.Fires.SetTorchLit(torch, false);
        tiny.Tick(700);
        Assert.True(village.Conditions.IsWoundedResident(carpenter));
        Assert.Equal("", tiny.Log);
    }

    [Fact]
    public void Who_knows_the_suspect_remembers_the_attack_others_only_a_beast()
    {
        // Seen from the baker, the others stand 30, 90 and 200 away: near enough to know him, near
        // enough to see a beast, and too far to see anything.
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 130, 300), ("Carpenter", 190, 300), ("Herbalist", 300, 300)));
        var village = Begin(tiny);
        var (people, memory) = (village.Cast.residents, village.Witnesses);
        memory.RememberCouncilWitness(people[0], CouncilSight.Change);
        memory.RememberCouncilWitness(people[0], CouncilSight.Rune);
        memory.RememberCouncilWitness(people[0], CouncilSight.Attack);
        // Three sights leave one memory for each witness, and for the miller it is the attack. The
        // carpenter's names no suspect.
        Assert.Equal([(people[1], new Witness(people[0], CouncilSight.Attack)), (people[2], new Witness(null, CouncilSight.UnknownWolf))],
            memory.councilWitnesses.Select(one => (one.Key, one.Value)));
    }

    /// <summary>
    /// A dazzle lasts 4.2 seconds: at 0.8 it still stops all movement, at 0.9 it only slows, and at
    /// 4.3 it is over. A snare stops one entirely, while somebody fed and bleeding still walks, at
    /// less than full speed.
    /// </summary>
    [Theory]
    [InlineData(0.8, 0, 0, false, 0)]
    [InlineData(0.9, 0, 0, false, 0.58f)]
    [InlineData(4.3, 0, 0, false, 1)]
    [InlineData(4.3, 22, 0, true, 0.7552f)]
    [InlineData(4.3, 0, 7, false, 0)]
    public void Conditions_slow_and_stop(double sinceDazzle, double fed, double snared, bool bleeding, float scale)
    {
        using var tiny = new TinyVillage();
        var village = tiny.Village;
        var me = village.Cast.Acting.localResident;
        var (owner, now) = (village.Satchels.Owner(me), village.Clock.Now);
        (owner.dazzledUntil, owner.fedEnd, owner.snareEnd, owner.wounded, owner.patrolBleeding) = (now + 4.2 - sinceDazzle, now + fed, now + snared, bleeding, bleeding);
        Assert.Equal(scale, village.Conditions.ResidentMovementScale(me), 1e-5f);
        // Acting depends on the same number as walking: whoever can move at all, however slowly,
        // can also act.
        Assert.Equal(scale > 0, village.Conditions.ResidentCanAct(me));
    }

    /// Without news a line says what counts now.
    [Fact]
    public void Every_moment_of_a_watch_says_what_to_do()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 200, 300)));
        Assert.Equal("F3 · начать дозор", Advice());
        tiny.Press(Key.F3);
        tiny.Tick();
        // Read after F3, which has replaced the village. The traveller of the old one would no
        // longer change the advice.
        var (village, who) = (tiny.Village, tiny.Village.Cast.Acting);
        Assert.StartsWith("Заказы 0/2", Advice(), StringComparison.Ordinal);
        village.Clock.timeOfDay = 0.4;
        Assert.StartsWith("Заказы · верстак", Advice(), StringComparison.Ordinal);
        village.Watch.watchJobs = 1;
        // With one order done and no trouble about, there is nothing to say at this hour.
        Assert.Null(Advice());
        // With the only bandage gone, the wounded neighbour 12 away cannot be helped, and the line
        // names what is missing.
        village.Satchels.TakeItem(QuarnItem.Bandage, 1);
        village.Cast.residents[0].at = who.feet + new Vector2(12, 0);
        village.Conditions.WoundResident(village.Cast.residents[0]);
        Assert.Equal("Раненому нужна льняная повязка", Advice());
        village.Conditions.ClearWound(village.Cast.residents[0]);
        village.Conditions.Restrain(who.localResident, village.Cast.residents[0], QuarnItem.Snare, village.Clock.Now, 1);
        Assert.StartsWith("Вы в силке", Advice(), StringComparison.Ordinal);
        // Lets the snare of one second run out; otherwise it would go before the news of the
        // council.
        tiny.Tick(60);
        village.Clock.timeOfDay = 0.65;
        Assert.Equal("Сход открыт · к звоннице", Advice());
        village.Clock.timeOfDay = 0.8;
        Assert.StartsWith("Ночь охоты", Advice(), StringComparison.Ordinal);
        // Too far to be helped from here, so the line gives the direction and the place instead.
        village.Cast.residents[1].at = who.feet - new Vector2(200, 0);
        village.Conditions.WoundResident(village.Cast.residents[1]);
        Assert.Equal("Раненый ждёт повязки · З, Лесной дом травницы", Advice());
        // The other one is still wounded, but the traveller's own wound goes first. Likewise
        // bleeding below takes the place of the plain wound.
        village.Conditions.WoundResident(who.localResident);
        Assert.Equal("Вы ранены · F2 — позвать спутника", Advice());
        village.Satchels.Owner(who.localResident).patrolBleeding = true;
        Assert.Equal("Вы ранены · остановите кровь до рассвета", Advice());
        village.Conditions.ClearWound(who.localResident);
        village.Council.councilExiles.Add(who.localResident);
        Assert.StartsWith("Вас изгнали · Наблюдение", Advice(), StringComparison.Ordinal);
        // Exile outranks the rest and must be lifted before the lines of the monster can show.
        village.Council.councilExiles.Clear();

        (who.carriesWolfMark, village.Cast.rivalTraveller) = (true, who.localResident);
        // This watch was begun by F3 and not by Begin, so the kind of monster is not fixed and
        // either word is right.
        Assert.Matches("^Вы (оборотень|вампир) · Руны 0/3 · Ближайшая: ", Advice());
        who.runeCount = 3;
        Assert.Equal("Печать полна · T — принять облик", Advice());
        // The same full seal gives another line by day, since the change needs the night.
        village.Clock.timeOfDay = 0.5;
        Assert.Equal("Печать полна · дождитесь ночи", Advice());

        string? Advice() => new WatchTexts(tiny.Village).Advice;
    }

    [Fact]
    public void Two_share_a_keyboard_and_one_of_them_can_be_the_monster()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300)));
        var (village, keys) = (tiny.Village, tiny.App.Input.Keyboard!);
        var first = village.Cast.Acting;
        // F2 brings the second traveller in and hands the lead over at once, so the first becomes
        // the other one.
        tiny.Press(Key.F2);
        var second = village.Cast.Acting;
        Assert.NotSame(first, second);
        Assert.Same(first, village.Cast.secondTraveller);
        Assert.Equal((1, "Baker"), (second.profession, second.localResident.role.name));

        // WASD leads the active one, IJKL the other; each has pockets of its own.
        keys.Press(Key.D);
        keys.Press(Key.K);
        var (one, other) = (second.feet, first.feet);
        tiny.Tick(50);
        keys.Release(Key.D);
        keys.Release(Key.K);
        Assert.Equal(78, second.feet.X - one.X, 0.1f);
        Assert.Equal(78, first.feet.Y - other.Y, 0.1f);
        // The keypad serves the pockets of the other traveller and the digits those of the active
        // one: the second slot holds bread, the first oil.
        tiny.Press(Key.Keypad2);
        tiny.Press(Key.Digit1);
        Assert.Equal(QuarnItem.Bread, village.Satchels.Owner(first.localResident).bag.Equipped);
        Assert.Equal(QuarnItem.Oil, village.Satchels.Owner(second.localResident).bag.Equipped);

        // Held together with F3, Shift begins a duel, in which the monster is one of the two
        // travellers and not a resident.
        keys.Press(Key.LeftShift);
        tiny.Press(Key.F3);
        tiny.Tick();
        var (watch, cast) = (tiny.Village.Watch, tiny.Village.Cast);
        // Both keep their trades and their order in the new village.
        Assert.Equal((Vigil.OnWatch, 1, 0), (watch.vigil, cast.Acting.profession, cast.secondTraveller!.profession));
        Assert.Null(cast.watchHunter);
        // Either of them may be drawn, so the check asks for exactly one with the mark, who must
        // also be the rival.
        Assert.Single(new[] { cast.Acting, cast.secondTraveller }, who => who.carriesWolfMark && who.localResident == cast.rivalTraveller);
        Assert.Equal("", tiny.Log);
    }

    /// <summary>
    /// The box lies across the straight way to the miller at (600, 400). In the first row that line
    /// is at y 397.4 when x is 590, just inside the upper edge at 397.
    /// </summary>
    [Theory]
    [InlineData(534, 383, 574, 397, 17, 17)]
    [InlineData(539, 370, 593, 382, 13, 17)]
    [InlineData(555, 409, 587, 396, 6, 21)]
    public void The_monster_reaches_who_stands_behind_a_corner(int x, int y, int left, int top, int width, int height)
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", x, y), ("Miller", 600, 400)));
        var village = Begin(tiny);
        village.Hunter.hunterIsWolf = true;
        village.Ground.Block(at => at.X >= left && at.X < left + width && at.Y >= top && at.Y < top + height);
        // The block tells only where one can stand. The cells under it are closed here to match,
        // or routes would lead through the box.
        for (var node = 0; node < village.Ground.trail.Length; node++)
            if (!village.Ground.CanStand(village.Ground.TrailPoint(node))) village.Ground.trail[node] = 0;
        // Only the hunter is stepped, for five seconds at 60 frames each, so the miller stays
        // where he is and cannot walk into reach.
        for (var frame = 0; frame < 300; frame++) village.Hunter.StepWatchHunter(frame / 60.0, 1 / 60.0);
        Assert.True(village.Conditions.IsWoundedResident(village.Cast.residents[1]));
    }

    [Fact]
    public void A_traveller_as_the_beast_strikes_the_nearest_and_rests()
    {
        // The three stand 20, 28 and about 29.02 from the traveller at (400, 300), so the
        // carpenter is just out of reach.
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 420, 300), ("Miller", 428, 300), ("Carpenter", 429, 301)));
        var village = tiny.Village;
        var who = village.Cast.Acting;
        (who.wolfForm, who.morph) = (true, 1);
        village.Clock.timeOfDay = 0.9;
        // Without errands they keep those distances through the frames between the strikes.
        foreach (var person in village.Cast.residents) village.Satchels.Owner(person).nextErrand = double.PositiveInfinity;
        IEnumerable<string> Wounded() => village.Cast.residents.Where(village.Conditions.IsWoundedResident).Select(person => person.role.name);
        tiny.Press(Key.Space);
        Assert.Equal("Пекарь ранен · помощь до рассвета", village.Messages.runeMessage);
        // Pressed at once, a second strike does nothing. The beast has to rest, and the 60 frames
        // below give it that time.
        tiny.Press(Key.Space);
        Assert.Equal(["Baker"], Wounded());
        tiny.Tick(60);
        tiny.Press(Key.Space);
        tiny.Tick(60);
        tiny.Press(Key.Space);
        // The second strike passes over the wounded baker and takes the next nearest. The third
        // finds nobody left within reach.
        Assert.Equal(["Baker", "Miller"], Wounded());
    }
}
