/*
 * Plays scenes between a room server and its guests and compares what the programs hold. A test
 * lets guests join a SharedVillage, presses keys or changes the server's world directly, moves the
 * clock, and reads the state on both sides. Peers are numbered from 1 in order of joining, so
 * guests[i] is peer i + 1. A change on one side needs moved time to reach the other, which is why
 * Seconds or Until stands between cause and check. Walking covers about 78 px a second, from which
 * the walking ranges follow.
 */
using Pelmora.Engine.Input;
using Pelmora.Net;

namespace Pelmora.Village;

/// People who walk through one village.
public class SharedVillageTests
{
    /// <summary>
    /// The resident moved by this program's own player, as that program sees him. ResidentOf gives
    /// the copies that the server and other guests have of him.
    /// </summary>
    static Resident Own(TinyVillage of) => of.Village.Cast.Acting.localResident;

    [Fact]
    public void GuestsSeeEachOtherWalk()
    {
        using var village = new SharedVillage();
        village.Medium.Delay = 0.075;
        village.Medium.Loss = 0.02;
        var (one, two) = (village.Guest("Анна"), village.Guest());
        Assert.Equal((1, 2), (SharedVillage.Session(one).LocalPeer, SharedVillage.Session(two).LocalPeer));
        village.Seconds(1);

        one.App.Input.Keyboard!.Press(Key.D);
        var (start, slowest, fastest, last) = (Own(one).at, float.MaxValue, 0f, 0f);
        var seenFrom = two.Village.Online.ResidentOf(1)!.at;
        // Twenty frames pass unmeasured, so the start of the walk does not count among the slowest
        // steps.
        village.Tick(20);
        for (var frame = 0; frame < 60; frame++)
        {
            var before = Own(one).at;
            village.Tick();
            last = Vector2.Distance(before, Own(one).at);
            (slowest, fastest) = (Math.Min(slowest, last), Math.Max(fastest, last));
        }
        // As smooth as alone, whatever the line does.
        Assert.InRange(slowest, 1.2f, 1.31f);
        // 78 px a second at 60 frames are 1.3 px a frame. Both ranges lie close around that, so a
        // pull backwards or a leap ahead would show.
        Assert.InRange(fastest, 1.29f, 1.4f);
        one.App.Input.Keyboard.Release(Key.D);
        // The last inputs are still under way for 75 ms after the release, so places are compared
        // when everybody has come to rest.
        village.Seconds(1);

        // 80 frames of 1.3 px make 104 px.
        Assert.InRange(Own(one).at.X - start.X, 95, 115);
        Assert.Equal(Own(one).at, village.Server.Village.Online.ResidentOf(1)!.at, (a, b) => Vector2.Distance(a, b) < 0.1f);
        Assert.Equal(Own(one).at, two.Village.Online.ResidentOf(1)!.at, (a, b) => Vector2.Distance(a, b) < 0.5f);
        Assert.True(Vector2.Distance(seenFrom, two.Village.Online.ResidentOf(1)!.at) > 90);
        Assert.InRange(SharedVillage.Online(one).Movement.OnlineMotionStats.maxErrorPixels, 0, 12);
    }

    [Fact]
    public void WhoPushesAgainstAWallStandsStillOnAFastScreenToo()
    {
        using var village = new SharedVillage();
        var one = village.Guest("Анна");
        var wall = Own(one).at.X + 20.4f;
        // Server and guest must have the same wall; otherwise one would let him walk on and the
        // other would hold him back.
        foreach (var each in new[] { village.Server, one }) each.Village.Ground.Block(at => at.X > wall);
        one.App.Input.Keyboard!.Press(Key.D);
        // 144 frames of 1/144 s are one second, in which he would walk 78 px if the wall were not
        // 20.4 px away.
        village.Tick(144, 1.0 / 144);
        var held = Own(one).at;
        Assert.InRange(held.X, wall - 3, wall);
        for (var frame = 0; frame < 20; frame++)
        {
            village.Tick(1, 1.0 / 144);
            // Compared exactly, so trembling by a fraction of a pixel fails as well.
            Assert.Equal(held, Own(one).at);
        }
    }

    [Fact]
    public void AThumbWalksAmongTheOthers()
    {
        using var village = new SharedVillage();
        var (one, _) = (village.Guest("Анна", "-screen-width 1120 -screen-height 620", handheld: true), village.Guest());
        village.Seconds(1);
        var (fingers, start) = (new Fingers(one), Own(one).at);
        var ring = fingers.Input.StickOrigin;
        fingers.Screen.Press(1, fingers.Place(ring));
        // The finger must be seen resting on the stick before it moves, hence the two frames
        // between.
        village.Tick(2);
        fingers.Screen.Move(1, fingers.Place(ring + new Vector2(31, 0)));
        village.Seconds(1);
        fingers.Screen.Release(1, fingers.Place(ring));
        village.Seconds(0.5);
        // Measured on the server, so the thumb's steps have crossed the network and not just his
        // own screen.
        Assert.InRange(village.Server.Village.Online.ResidentOf(1)!.at.X - start.X, 70, 90);
    }

    [Fact]
    public void WhoDropsOutComesBackIntoTheSameBody()
    {
        using var village = new SharedVillage();
        var (one, two) = (village.Guest("Анна"), village.Guest());
        // The object itself is kept, so Assert.Same can later tell the old body from a new one in
        // the same place.
        var body = village.Server.Village.Online.ResidentOf(2);
        two.App.Input.Keyboard!.Press(Key.S);
        village.Seconds(1);
        two.App.Input.Keyboard.Release(Key.S);
        village.Seconds(0.5);
        var at = Own(two).at;
        ((MemoryTransport)two.App.State<RoomService>().Transport!).Cut();
        // The loss has to be noticed first; NetGuest could still be true otherwise, and the next
        // wait would end at once.
        village.Until(() => !SharedVillage.Session(two).IsClientReady);
        Assert.Equal("Возвращаемся в деревню…", SharedVillage.Session(two).Status);
        village.Until(() => two.Village.Online.NetGuest);
        village.Seconds(0.5);
        Assert.Same(body, village.Server.Village.Online.ResidentOf(2));
        Assert.True(Vector2.Distance(at, Own(two).at) < 1);

        // And walks on, though its inputs are counted from 1 again.
        two.App.Input.Keyboard.Press(Key.A);
        village.Seconds(1);
        // Key A leads to the left, so the old place minus the new one is positive, about 78 px.
        Assert.InRange(at.X - body!.at.X, 60, 90);
        Assert.Equal("Анна", one.Village.Online.GetName(1));
    }

    [Fact]
    public void WhoLeavesIsAloneInHisVillageAgain()
    {
        using var village = new SharedVillage();
        var (one, two) = (village.Guest("Анна"), village.Guest());
        // Returns a reference into the menu's own value, so one function both writes the name and
        // reads it back after leaving.
        ref string Name() => ref ((VillageOnline)two.Village.Online).Menu.Value(LobbyField.Name);
        Name() = "Вера";
        two.App.Do(SharedVillage.Session(two).LeaveRoom);
        village.Until(() => village.Server.Village.Online.ResidentOf(2) is null);
        Assert.False(two.Village.Online.NetGuest || two.Village.Online.OnlineMenuOpen);
        Assert.Equal([1], one.Village.Online.Peers);
        // His program must go on with a built village and a resident of its own, not with an empty
        // one.
        Assert.True(Own(two) is not null && two.Village.Built);
        Assert.Equal("Вера", Name());

        // The seat is free for the next one as soon as the service knows that its body is.
        village.Until(() => village.Rooms.List(0).Rooms[0].Players == 1);
        // The freed number 2 is given out again, not 3.
        Assert.Equal(2, SharedVillage.Session(village.Guest("Вера")).LocalPeer);
    }

    /// Nobody comes back from there, and his place would stay taken for a minute.
    [Fact]
    public void WhoClosesTheProgramLeavesTheVillage()
    {
        // With two seats in all, the last guest can get in just when the seat of the one who quit
        // is free.
        using var village = new SharedVillage(capacity: 2);
        var (_, two) = (village.Guest("Анна"), village.Guest());
        two.App.Quit();
        two.Dispose();
        // Ten seconds are well below that minute, so the seat must have been given up on closing
        // and not by running out.
        village.Until(() => village.Rooms.List(0).Rooms[0].Players == 1, 10);
        Assert.Equal(2, SharedVillage.Session(village.Guest()).LocalPeer);
    }

    [Fact]
    public void TheWatchCallsEverybodyFromTheRoomMenu()
    {
        using var village = new SharedVillage();
        var (one, two) = (village.Guest("Анна"), village.Guest());
        village.Seconds(0.5);
        two.App.Input.Keyboard!.Press(Key.F4);
        village.Seconds(0.5);
        Assert.True(two.Village.Online.OnlineMenuOpen);
        // Sent by the first guest, who owns the room; what the same wish does from another guest
        // is tested further below.
        one.App.Do(() => SharedVillage.Online(one).NetSendCommand(NetCommand.NetStart, []));
        village.Until(() => !two.Village.Online.OnlineMenuOpen, 5);
        Assert.Equal(Vigil.OnWatch, two.Village.Watch.vigil);
    }

    /// Nobody waits for a room that the service no longer knows.
    [Theory]
    [InlineData(false, 80, 1)]
    [InlineData(true, 20, 0)]
    public void DeadServerIsToldAndTheMenuWorksAgain(bool known, double within, int rooms)
    {
        // A service that knows of the end must free the guest within 20 s; with a silent one he
        // may hope for up to 80 s. Afterwards the silent service still lists the room, as nobody
        // has told it, while the other lists none.
        using var village = new SharedVillage();
        var one = village.Guest("Анна");
        village.Server.App.Quit();
        // Long before the line counts as lost the guest reads why everybody stands still.
        village.Until(() => one.Village.Online.VillageSilent, 2);
        // Silence is shown while the session still counts as connected: telling the player and
        // giving up are separate steps.
        Assert.True(SharedVillage.Session(one).IsClientReady);
        village.Server.Dispose();
        if (known) village.Close();
        village.Silent = !known;
        village.Until(() => SharedVillage.Session(one) is { Busy: false, IsClientReady: false }, within);
        village.Seconds(0.1);
        Assert.False(one.Village.Online.WaitingForOnlineWorld);
        Assert.True(one.Village.Online.OnlineMenuOpen);
        // Six more seconds show that the reason stays readable.
        village.Seconds(6);
        Assert.Equal("Время возвращения истекло", SharedVillage.Session(one).Status);
        village.Silent = false;
        one.App.Do(SharedVillage.Session(one).RefreshRooms);
        village.Until(() => SharedVillage.Session(one).Rooms.Count == rooms);
    }

    /// Nobody comes in meanwhile, and no player could tell why.
    [Fact]
    public void RoomServerSaysThatItsServiceIsAway()
    {
        // The initializer sets Silent after the constructor has run, so the room is ready before
        // the service goes away.
        using var village = new SharedVillage { Silent = true };
        village.Until(() => village.Server.Log.Contains("takes no reports: Нет связи с деревней"), 5);
    }

    /// One sky for all, whoever comes when.
    [Theory]
    [InlineData(NightWeather.Rain)]
    [InlineData(NightWeather.Fog)]
    [InlineData(NightWeather.Blizzard)]
    [InlineData(NightWeather.Thunderstorm)]
    public void EverybodyHasTheServersWeather(NightWeather weather)
    {
        using var village = new SharedVillage();
        var (one, server) = (village.Guest("Анна"), village.Server.Village);
        // Set first so that the server makes its own choice for the night. Replacing that choice
        // afterwards frees the test from chance.
        server.Clock.timeOfDay = 0.7199;
        village.Until(() => server.Sky.nightSelected);
        server.Sky.nightWeather = weather;
        server.Clock.timeOfDay = 0.8;
        // He joins after the choice and must be told of it, while the first guest was there when
        // it was made.
        var two = village.Guest();
        village.Seconds(2);
        foreach (var guest in new[] { one, two })
        {
            Assert.Equal(weather, guest.Village.Sky.nightWeather);
            Assert.Equal(1, guest.Village.Sky.weatherWeights[(int)weather], 0.01f);
            // Compared exactly: guests must hold the server's own numbers. The tolerance above is
            // for how far the blend has come.
            Assert.Equal(server.Sky.weatherWeights, guest.Village.Sky.weatherWeights);
        }
    }

    [Fact]
    public void EightPlayHereAndTheNinthIsTold()
    {
        using var village = new SharedVillage();
        // Three given names and the numbers 4 to 8 make eight guests. ToArray lets them join once
        // and in this order.
        var guests = new[] { "Гость1", "محمد", "Анна🐺" }.Concat(Enumerable.Range(4, 5).Select(number => $"Гость{number}")).Select(name => village.Guest(name)).ToArray();
        Assert.Equal(8, village.Server.Village.Online.Peers.Select(peer => village.Server.Village.Online.ResidentOf(peer)).Distinct().Count());
        // The default layout has seven people, at 0 to 6, so index 7 is the first body added for a
        // guest.
        Assert.Same(village.Server.Village.Cast.residents[7], village.Server.Village.Online.ResidentOf(1));
        village.Seconds(0.5);
        Assert.All(guests, guest => Assert.Equal(8, guest.Village.Online.Peers.Count));
        // Signs that are not accepted are dropped from a name: the second has nothing left and
        // becomes Путник, the third loses its emoji.
        Assert.Equal(["Путник", "Анна"], new[] { 2, 3 }.Select(guests[0].Village.Online.GetName));
        // The code must be found in lower case too. Alone is used because Guest would wait for an
        // entry that does not come.
        var late = village.Alone($"--quarn-join {village.Code.ToLowerInvariant()} --quarn-name Девятый");
        village.Until(() => late.Log.Contains("В деревне нет мест"));
        Assert.Equal("В деревне нет мест", SharedVillage.Session(late).Status);
        late.App.Do(SharedVillage.Session(late).AskAnew);
        Assert.Equal("", SharedVillage.Session(late).Status);
    }

    /// Whatever arrives, the village goes on for everybody else.
    [Fact]
    public void BrokenMessagesCostTheirSenderOnly()
    {
        using var village = new SharedVillage();
        var (one, two) = (village.Guest("Анна"), village.Guest());
        // The fixed seed sends the same noise in every run, so a failure can be repeated.
        var random = new Random(5);
        var at = village.Server.Village.Online.ResidentOf(2)!.at;
        for (var i = 0; i < 600; i++)
        {
            var data = new byte[random.Next(1, 60)];
            random.NextBytes(data);
            // Pure noise would hardly ever name the current watch. Bytes 1 to 8 of a command hold
            // watch and number, so clearing them in about half of the messages gives those watch 0
            // and can carry them further into the server. A message of one byte has nothing to
            // clear.
            if (random.Next(2) == 0) data.AsSpan(1, Math.Min(8, data.Length - 1)).Clear();
            two.App.Do(() =>
            {
                SharedVillage.Session(two).SendCommand(data);
                SharedVillage.Session(two).SendMove(data);
            });
            village.Tick();
        }
        Assert.DoesNotContain("Exception", village.Server.Log);
        // 600 ticks are 10 s, in which walking covers 780 px. Noise that passes for inputs may
        // move him, but no faster than that.
        Assert.True(Vector2.Distance(at, village.Server.Village.Online.ResidentOf(2)!.at) < 600 / 60f * 78);
        one.App.Input.Keyboard!.Press(Key.D);
        var before = Own(one).at;
        village.Seconds(1);
        Assert.InRange(Own(one).at.X - before.X, 60, 90);
    }

    /// Somebody may join, lay down what everybody is given, and leave, all day long.
    [Fact]
    public void LitterSilencesNoVillage()
    {
        using var village = new SharedVillage();
        var (one, satchels) = (village.Guest("Анна"), village.Server.Village.Satchels);
        var bread = satchels.looseItems.Where(item => item.kind == QuarnItem.Bread).Sum(item => item.count);
        // Sixty to a row and 10 px apart, in 50 rows: x runs from 100 to 690, y from 50 to 540.
        for (var i = 0; i < 3000; i++) satchels.SpawnItem(QuarnItem.Bread, 1, new(100 + i % 60 * 10, 50 + i / 60 * 10));
        village.Seconds(2);
        Assert.False(one.Village.Online.VillageSilent);
        // Counts are summed instead of items, so loaves may lie in heaps, but none may vanish.
        Assert.Equal(bread + 3000, satchels.looseItems.Where(item => item.kind == QuarnItem.Bread).Sum(item => item.count));

        // What somebody else lays down for a friend still lies before his feet.
        satchels.SpawnItem(QuarnItem.Crossbow, 1, new(200, 560));
        Assert.Contains(satchels.looseItems, static item => item.kind == QuarnItem.Crossbow && item.at == new Vector2(200, 560));
    }

    [Fact]
    public void CommandsFollowTheRulesAndCountOnce()
    {
        using var village = new SharedVillage();
        var one = village.Guest("Анна");
        village.Seconds(0.2);
        one.Press(Key.Tab);
        village.Seconds(0.5);
        Assert.Equal(1, village.Server.Village.Cast.TradeOf(village.Server.Village.Online.ResidentOf(1)!));
        Assert.Equal("Baker", Own(one).role.name);

        // The same number again, and one of another watch.
        Span<byte> again = [(byte)NetCommand.NetTrade, 0, 0, 0, 0, 1, 0, 0, 0], old = [(byte)NetCommand.NetTrade, 9, 0, 0, 0, 50, 0, 0, 0];
        // A command is one byte for its kind, four for the watch and four for the number, lowest
        // byte first. The first has number 1, which Tab has used up; the second has a fresh
        // number, 50, but names watch 9.
        SharedVillage.Session(one).SendCommand(again);
        SharedVillage.Session(one).SendCommand(old);
        village.Seconds(0.5);
        // Still the trade that Tab brought, so neither message was carried out.
        Assert.Equal("Baker", Own(one).role.name);
    }

    [Fact]
    public void WhoeverFindsABenchTakenReadsSo()
    {
        using var village = new SharedVillage(real: true);
        var guests = new[] { village.Guest("Анна"), village.Guest() };
        var server = village.Server.Village;
        foreach (var guest in guests)
        {
            var who = server.Online.ResidentOf(SharedVillage.Session(guest).LocalPeer)!;
            // Trade and place are set on the server, whose state counts; the half second after the
            // loop brings them to the guests.
            server.Cast.TravellerOf(who)!.profession = Trade.Baker;
            who.at = server.Benches.worksites.Find(static site => site.trade == Trade.Baker)!.door;
        }
        village.Seconds(0.5);
        foreach (var guest in guests)
        {
            // One after the other, so the first has the bench before the second asks for it.
            guest.App.Input.Keyboard!.Press(Key.G);
            village.Seconds(0.5);
            guest.App.Input.Keyboard.Release(Key.G);
        }
        Assert.Equal([true, false], guests.Select(static guest => guest.Village.Benches.CraftOpen));
        Assert.Equal([null, "Верстак уже занят"], guests.Select(static guest => guest.Village.Messages.Shown));
    }

    [Fact]
    public void WatchIsBegunByTheOwnerAndOnlyTheMonsterKnowsItself()
    {
        using var village = new SharedVillage();
        var guests = new[] { village.Guest("Анна"), village.Guest("Борис"), village.Guest("Вера") };
        guests[1].App.Input.Keyboard!.Press(Key.F3);
        village.Seconds(0.5);
        // The second guest does not own the room, so his key starts nothing.
        Assert.Equal(Vigil.Free, village.Server.Village.Watch.vigil);
        guests[0].App.Input.Keyboard!.Press(Key.F3);
        village.Seconds(1);

        Assert.All(guests, guest => Assert.Equal(Vigil.OnWatch, guest.Village.Watch.vigil));
        var monster = village.Server.Village.Cast.rivalTraveller!;
        // Turns the peer number, which starts at 1, into an index into guests.
        var number = village.Server.Village.Online.NetPeerOf(monster) - 1;
        for (var i = 0; i < guests.Length; i++)
        {
            var cast = guests[i].Village.Cast;
            Assert.Equal(i == number, cast.Acting.carriesWolfMark);
            // Whoever is not the monster must have no rival in his program at all, not merely none
            // on his screen.
            Assert.Equal(i == number, cast.rivalTraveller is not null);
            // The monster's program marks one resident; in the others nobody is marked.
            Assert.Equal(i == number ? 1 : 0, cast.residents.Count(person => cast.TravellerOf(person) is { carriesWolfMark: true }));
        }
        // Everybody walks on in the new watch, and nobody new comes in.
        var before = Own(guests[1]).at;
        guests[1].App.Input.Keyboard!.Press(Key.S);
        village.Seconds(1);
        Assert.InRange(Vector2.Distance(before, Own(guests[1]).at), 60, 90);
        // The service learns of the start with some delay, and whoever joined before that could
        // still be let in.
        village.Until(() => village.Rooms.List(0).Rooms[0].Started);
        var late = village.Alone();
        late.App.Do(() => SharedVillage.Session(late).JoinRoom(village.Code, "Поздний"));
        village.Until(() => SharedVillage.Session(late) is { Busy: false });
        Assert.Equal("Дозор уже идёт", SharedVillage.Session(late).Status);
    }

    /// All read whose night it was, and whoever takes an exile's seat is none.
    [Fact]
    public void AfterAWatchNobodyIsAnExileOrInTheDark()
    {
        using var village = new SharedVillage();
        var guests = new[] { village.Guest("Анна"), village.Guest("Борис"), village.Guest("Вера") };
        guests[0].App.Input.Keyboard!.Press(Key.F3);
        village.Seconds(1);
        var server = village.Server.Village;
        var exile = server.Online.ResidentOf(2)!;
        // Leaves behind what the end of a watch has to clear: peer 2 exiled and his bag's owner
        // lost, on a vampire night.
        server.Council.councilExiles.Add(exile);
        server.Satchels.Owner(exile).lost = server.Watch.vampireNight = true;
        server.Watch.EndWatch(Vigil.WolfWins, "Конец");
        village.Seconds(1);
        Assert.All(guests, guest => Assert.True(guest.Village.Watch.vampireNight));

        village.Until(() => !village.Rooms.List(0).Rooms[0].Started);
        guests[1].App.Do(SharedVillage.Session(guests[1]).LeaveRoom);
        // The body on the server and the seat at the service are freed at different moments, and
        // the next guest needs both.
        village.Until(() => server.Online.ResidentOf(2) is null && village.Rooms.List(0).Rooms[0].Players == 2);
        var next = village.Guest("Глеб");
        village.Seconds(1);
        // He gets the very body that was exiled, so a leftover entry in the list of exiles would
        // make him a mere spectator.
        Assert.Same(exile, server.Online.ResidentOf(2));
        Assert.False(next.Village.Council.CouncilSpectating);
    }

    [Fact]
    public void WhoIsOutOfSightTravelsWithoutHisPlace()
    {
        using var village = new SharedVillage(TinyVillage.People(("Lamplighter", 60, 60), ("Baker", 390, 310), ("Miller", 420, 320)));
        var one = village.Guest("Анна");
        var hidden = village.Server.Village.Cast.residents[1];
        // Home and destination are moved too, or he could walk away from this spot before the
        // check.
        hidden.at = village.Server.Village.Satchels.Owner(hidden).home = village.Server.Village.Satchels.Owner(hidden).destination = new(760, 560);
        village.Server.Village.Online.ResidentOf(1)!.at = new(40, 40);
        village.Seconds(1);
        Assert.False(one.Village.Online.InSight(one.Village.Cast.residents[1]));
        Assert.False(one.Village.Cast.residents[1].figure.Enabled);
        Assert.True(one.Village.Online.InSight(one.Village.Cast.residents[0]));
        // The guest's copy is more than 100 px off, so the true place was withheld and not just
        // left undrawn.
        Assert.True(Vector2.Distance(new(760, 560), one.Village.Cast.residents[1].at) > 100);
    }

    /// As alone, and no more: not who it is, where exactly, or who has done it. Whoever has done it needs no help.
    [Fact]
    public void AGuestHearsInWhichPartOfTheVillageSomebodyLiesWounded()
    {
        using var village = new SharedVillage(TinyVillage.People(("Lamplighter", 60, 60), ("Baker", 390, 310), ("Miller", 420, 320)));
        var guests = new[] { village.Guest("Анна"), village.Guest() };
        guests[0].App.Input.Keyboard!.Press(Key.F3);
        village.Seconds(1);
        var server = village.Server.Village;
        var monster = server.Online.NetPeerOf(server.Cast.rivalTraveller!) - 1;
        // Both guests stand in the far corner, so neither can see the wounded resident.
        foreach (var peer in server.Online.Peers) server.Online.ResidentOf(peer)!.at = new(40, 40);
        // NetPeerOf gives 0 for somebody whom no guest plays, so this is a villager.
        var hurt = server.Cast.residents.First(person => server.Online.NetPeerOf(person) == 0);
        hurt.at = new(760, 560);
        server.Conditions.WoundResident(hurt);
        // There are two guests, so 1 - monster is the index of the other one.
        village.Until(() => Advice(1 - monster) == "Раненый ждёт повязки · ЮВ, Масляный двор", 8);
        Assert.DoesNotContain("Раненый ждёт", Advice(monster));
        Assert.Null(guests[1 - monster].Village.Messages.Shown);
        var copy = guests[1 - monster].Village.Cast.residents[server.Cast.residents.IndexOf(hurt)];
        // The copy looks unhurt even to the guest who is advised; the part of the village is all
        // he learns.
        Assert.False(guests[1 - monster].Village.Conditions.IsWoundedResident(copy));
        Assert.True(Vector2.Distance(hurt.at, copy.at) > 100);

        server.Conditions.ClearWound(hurt);
        village.Seconds(1);
        Assert.DoesNotContain("Раненый ждёт", Advice(1 - monster));

        string Advice(int guest) => new WatchTexts(guests[guest].Village).Advice ?? "";
    }

    [Fact]
    public void TheBellLeadsAGuestToSomebodyOutOfHisSight()
    {
        using var village = new SharedVillage(TinyVillage.People(("Lamplighter", 60, 60), ("Baker", 390, 310), ("Miller", 420, 320)));
        var (one, server) = (village.Guest("Анна"), village.Server.Village);
        var hurt = server.Cast.residents[1];
        hurt.at = new(760, 560);
        server.Conditions.WoundResident(hurt);
        server.Online.ResidentOf(1)!.at = new(40, 40);
        // bellUntil is compared with craftTime, so 40 more keeps the bell ringing beyond the check
        // without anybody pulling it.
        server.Belfry.bellUntil = server.Benches.craftTime + 40;
        village.Seconds(0.5);
        Assert.False(one.Village.Online.InSight(one.Village.Cast.residents[1]));
        Assert.True(one.Village.Belfry.CraftBellSignal(out var point, out var label));
        // The bell gives the exact place, unlike the advice above, though the resident himself
        // stays out of sight.
        Assert.Equal((new(760, 560), "Раненый"), (point, label));
    }

    /// Nobody aims at where somebody was before he flew away, nor reads there which trade the vampire has.
    [Fact]
    public void WhoHasFlownOutOfSightIsNoTarget()
    {
        using var village = new SharedVillage(real: true);
        var guests = new[] { village.Guest("Анна"), village.Guest() };
        village.Server.App.Do(SharedVillage.Online(village.Server).NetStartWatch);
        var server = village.Server.Village;
        (server.Watch.vampireNight, server.Clock.timeOfDay, server.Patrols.patrolRolledDay) = (true, 0.85, 1);
        var vampire = server.Cast.rivalTraveller!;
        var peer = server.Online.NetPeerOf(vampire);
        // With peers 1 and 2 the other one is 3 - peer, at index 2 - peer: if the vampire is peer
        // 1, the hero is peer 2 at index 1.
        var (hero, guest) = (server.Online.ResidentOf(3 - peer)!, guests[2 - peer]);
        var who = server.Cast.TravellerOf(vampire)!;
        (who.wolfForm, who.morph, vampire.at) = (true, 1, RoostPositions[0]);
        hero.at = vampire.at + new Vector2(40, 0);
        var bag = server.Satchels.Owner(hero).bag;
        bag.Add(QuarnItem.Crossbow, 1);
        // A weapon in hand is what makes the hero aim; he stands 40 px from the vampire.
        bag.Active = Array.IndexOf(bag.contents, QuarnItem.Crossbow);
        village.Seconds(2);
        var copy = guest.Village.Cast.residents[server.Cast.residents.IndexOf(vampire)];
        // He must be a target first, or losing him at the end would prove nothing.
        Assert.Same(copy, guest.Village.Items.Owner.focus);
        // The flight starts in the name of the vampire's peer, as though his own command had
        // arrived. Its result is checked inside, where it is at hand.
        server.Online.WithNetPeer(peer, () => Assert.True(server.Bats.StartBatFlight(3)));
        village.Seconds(4);
        Assert.False(guest.Village.Online.InSight(copy));
        Assert.NotSame(copy, guest.Village.Items.Owner.focus);
    }
}
