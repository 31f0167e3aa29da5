using Hobrin.Presentation;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public class WorkTests
{
    /// <summary>
    /// Also used for the torch and the bridge, as a layout describes all its objects alike.
    /// </summary>
    static string House(string asset, int x, int y) => $$"""{"asset":"{{asset}}","clip":"","x":{{x}},"y":{{y}},"flip":false}""";

    /// <summary>
    /// Workshops stand 110 apart in the order of their trades, so the number of a trade is also the
    /// index of its worksite. The torch and the bridge are what two of the trades work on.
    /// </summary>
    static readonly string everyWorkshop = TinyVillage.Layout(string.Join(',', Workshops.Select((name, i) => House(name, 100 + 110 * i, 200)).Append(House("OilTorch", 100, 400)).Append(House("RepairBridge", 600, 500))));

    /// Somebody of this trade stands at its bench.
    static (QuarnVillage Village, PocketOwner Owner, BenchPlayer Hands) Stand(TinyVillage tiny, int trade)
    {
        var village = tiny.Village;
        village.Clock.timeOfDay = 0.3;
        var who = village.Cast.Acting;
        who.profession = trade;
        // The bench that belongs to a trade is found during a frame, so this one must come between
        // setting the trade and reading the door.
        tiny.Tick();
        who.feet = village.Benches.workTarget!.door;
        var owner = village.Satchels.Owner(who.localResident);
        // Removing 99 empties a pocket, so that what is found later can only come from the piece.
        // Coins are left: each owner still has 3.
        for (var i = 0; i < QuarnSatchel.Size; i++) owner.bag.RemoveAt(i, 99);
        village.Satchels.looseItems.Clear();
        tiny.Tick();
        return (village, owner, new(village, () => tiny.Tick()));
    }

    [Theory]
    [InlineData(0, "Дозорный факел зажжён. Масло готово.", "Oil 2", "")]
    [InlineData(1, "Один каравай оставлен у пекарни.", "Bread 1", "Bread 1")]
    [InlineData(2, "У дома оставлена перевязь. Соль готова.", "Bandage 1, WispSalt 1", "Bandage 1")]
    [InlineData(3, "Мука доставлена в пекарню.", "Flour 2", "")]
    [InlineData(4, "Дозор указывает на раненых и руны.", "WispSalt 1", "")]
    [InlineData(5, "Мост открыт. Силки готовы к установке.", "Snare 1", "")]
    public void A_piece_pays_its_worker_and_helps_the_village(int trade, string notice, string carried, string lying)
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, owner, hands) = Stand(tiny, trade);
        Assert.True(hands.Open());
        hands.Finish();
        // Three coins from the start and two for the piece make 5.
        Assert.Equal((notice, 5), (village.Benches.CraftNotice, owner.coins));
        Assert.Equal(carried, List(Enumerable.Range(0, 5).Where(i => owner.bag.Count(i) > 0).Select(i => (owner.bag.Item(i), owner.bag.Count(i)))));
        Assert.Equal(lying, List(village.Satchels.looseItems.Select(item => (item.kind, item.count))));
        // Only the miller's piece brings flour to the bakery, which is worksite 1.
        Assert.Equal(trade == 3 ? 1 : 0, village.Benches.worksites[1].flour);

        // The bench rests.
        Assert.True(village.Benches.CraftOnCooldown);
        Assert.False(hands.Open());
        // Frames of a second each take the clock past the rest in few steps.
        tiny.Tick(33, delta: 1);
        Assert.True(hands.Open());

        static string List(IEnumerable<(QuarnItem Kind, int Count)> items) => string.Join(", ", items.Select(item => $"{item.Kind} {item.Count}"));
    }

    [Fact]
    public void The_millers_flour_gives_a_second_loaf()
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, owner, hands) = Stand(tiny, 1);
        owner.bag.Add(QuarnItem.Flour, 1);
        hands.Open();
        hands.Finish();
        // One flour is used up for the second loaf. Without it the same piece leaves one loaf in
        // the bag.
        Assert.Equal((2, 0), (owner.bag.Total(QuarnItem.Bread), owner.bag.Total(QuarnItem.Flour)));
    }

    [Fact]
    public void A_mended_bridge_can_be_crossed()
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, _, hands) = Stand(tiny, 5);
        var gap = new Vector2(600, 480);
        Assert.False(village.Ground.CanStand(gap));
        // The gap is closed twice over, for feet and for routes. Mending must open both, or people
        // could cross it while no route led there.
        Assert.Equal(0, village.Ground.trail[village.Ground.Node(gap)]);
        hands.Open();
        hands.Finish();
        Assert.True(village.Ground.CanStand(gap));
        Assert.Equal(1, village.Ground.trail[village.Ground.Node(gap)]);
    }

    [Fact]
    public void Who_leaves_a_bench_loses_the_piece_and_nothing_else()
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, owner, hands) = Stand(tiny, 2);
        var (door, who, work) = (village.Benches.workTarget!.door, village.Cast.Acting, village.Benches.work);

        // A bench opens up to 26 from its door and not at 27. Once it is open, being 33 away
        // closes it.
        who.feet = door + new Vector2(0, 27);
        Assert.False(hands.Open());
        who.feet = door + new Vector2(0, 26);
        Assert.True(hands.Open());
        who.feet = door + new Vector2(0, 33);
        tiny.Tick();
        Assert.Null(work.bench);

        who.feet = door;
        Assert.True(hands.Open());
        tiny.App.Input.Keyboard!.Press(Key.A);
        tiny.Tick();
        // At an open bench A chooses instead of walking: from choice 0 it goes round to the last,
        // 2, and the feet stay put.
        Assert.Equal((door, 2), (who.feet, work.choice));
        tiny.Press(Key.Escape);
        Assert.Null(work.bench);

        tiny.App.Input.Keyboard.Release(Key.A);
        Assert.True(hands.Open());
        // A council that begins takes people from their benches as well.
        village.Council.councilPhase = CouncilPhase.Discussion;
        tiny.Tick();
        Assert.Null(work.bench);
        // Four benches were opened and none finished, so the coins are the 3 of the start and no
        // order is counted.
        Assert.Equal((3, 0), (owner.coins, village.Benches.workTarget!.orders));
    }

    [Fact]
    public void Two_pieces_are_the_work_of_a_watch()
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, _, hands) = Stand(tiny, 5);
        // Set directly, without beginning a watch, so the village and its workshops stay as they
        // are.
        village.Watch.vigil = Vigil.OnWatch;
        for (var done = 1; done <= 3; done++)
        {
            Assert.True(hands.Open());
            hands.Finish();
            // The third piece is still made, but the count of the watch stops at 2.
            Assert.Equal(Math.Min(done, 2), village.Watch.watchJobs);
            // Ends the bench's rest at once, so the next piece can begin.
            village.Benches.workTarget!.ready = 0;
        }
        Assert.Equal(1, village.Satchels.Bag.Total(QuarnItem.Crossbow));
    }

    [Fact]
    public void The_mouse_opens_the_sheet_and_closes_the_bench()
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, _, hands) = Stand(tiny, 3);
        var (mouse, work) = (tiny.App.Input.Mouse!, village.Benches.work);
        var (w, h) = (tiny.App.Window.Width, tiny.App.Window.Height);
        var scale = HudKit.HudScale(new(w, h));
        Assert.True(hands.Open());
        Click(400, 20, 215);
        Assert.True(work.workHelp);
        // The open sheet makes the board 20 taller. As the board is centred, the same button has
        // to be looked for with the new height.
        Click(440, 20, 235);
        Assert.Null(work.bench);

        // A point of the board, which is 466 wide and lies in the middle.
        void Click(float x, float y, float tall)
        {
            // Board points are in units of the interface, so they are scaled to pixels; y is
            // turned over because the mouse counts from the bottom. In a window 1280 units wide
            // the board begins at (1280 - 466) / 2 = 407.
            mouse.Move(new((MathF.Round((w / scale - 466) / 2) + x) * scale, h - (MathF.Round((h / scale - tall) / 2) + y) * scale));
            mouse.Press();
            tiny.Tick();
            mouse.Release();
            tiny.Tick();
        }
    }

    [Fact]
    public void A_guest_sends_what_changes_and_lets_go_when_it_looks_away()
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, _, _) = Stand(tiny, 0);
        var (benches, keys, server) = (village.Benches, tiny.App.Input.Keyboard!, new Guest());
        village.Online = server;
        keys.Press(Key.G);
        Frame();
        // A guest only asks. Its bench stays closed until the server agrees.
        Assert.Equal(["CraftCommand: 0"], server.Sent);

        // The server's answer.
        BenchPuzzles.BeginWork(benches.work, benches.workTarget!, new(1));
        keys.Press(Key.Space);
        for (var i = 0; i < 20; i++) Frame();
        // The guest's own measure moves on during the 20 frames without waiting for the server.
        Assert.InRange(benches.work.measure, 0.1f, 0.2f);
        server.OnlineMenuOpen = true;
        for (var i = 0; i < 3; i++) Frame();
        // A held key is sent once and not in each frame. Opening the menu sends one more message
        // that lets go of it, and the later frames send nothing.
        Assert.Equal(["CraftCommand: 0", "CraftCommand: 1 16 4", "CraftCommand: 1 0 0"], server.Sent);
        Assert.Equal(0, benches.work.stage);

        void Frame()
        {
            tiny.Tick();
            // As the guest takes over the frame, the bench has to be stepped here by hand.
            benches.NetCraftFrame(village.Clock.Now, 0.02, true);
        }
    }

    /// Its frames are its own.
    sealed class Guest : IVillageOnline
    {
        public readonly List<string> Sent = [];
        public bool OnlineMenuOpen { get; set; }
        public bool NetGuest => true;
        public bool OnlineFrame(double time, double dt) => true;
        public void NetSendCommand(NetCommand command, ReadOnlySpan<byte> payload) => Sent.Add($"{command}: {string.Join(' ', payload.ToArray())}");
    }

    /// What guests send to the server for their benches.
    [Fact]
    public void Two_guests_never_share_a_bench()
    {
        using var tiny = new TinyVillage(everyWorkshop);
        var (village, owner, _) = Stand(tiny, 2);
        village.Cast.AddSecondTraveller();
        var second = village.Cast.secondTraveller!;
        second.profession = 2;
        // Both have the same trade and place, so both want the same bench.
        second.feet = village.Cast.Acting.feet;
        village.Online = new TwoGuests(village, [village.Cast.Acting, second]);
        var benches = village.Benches;

        // Peer 2 asks first and gets it; peer 1 is turned away. The server's own work stays empty,
        // as each guest's progress is kept under its peer number.
        benches.NetCraftCommand(2, [(byte)WorkMessage.Begin]);
        benches.NetCraftCommand(1, [(byte)WorkMessage.Begin]);
        Assert.Equal((false, true), (benches.NetCrafting(1), benches.NetCrafting(2)));
        Assert.Null(benches.work.bench);

        var work = benches.netWorkers[2].progress;
        // Messages that are empty, cut short, out of range or of an unknown kind must leave the
        // progress untouched.
        foreach (var bad in new byte[][] { [], [1], [1, 128, 0], [1, 2, 8], [9] }) benches.NetCraftCommand(2, bad);
        Assert.Equal((0, 0), (work.choice, work.herbIn[0]));
        // Presses until the chosen herb has its wanted count, then moves right to the next. The
        // limit of 30 ends the loop even if the piece is never finished.
        for (var i = 0; i < 30 && benches.NetCrafting(2); i++)
            benches.NetCraftCommand(2, [1, (byte)(work.herbIn[work.choice] < work.herbWanted[work.choice] ? CraftButtons.Press : CraftButtons.Right), 0]);
        // Only the one who did the work is paid: 3 + 2 for the second, while the first keeps 3.
        Assert.Equal((3, 5), (owner.coins, village.Satchels.Owner(second.localResident).coins));

        benches.workTarget!.ready = 0;
        benches.NetCraftCommand(1, [(byte)WorkMessage.Begin]);
        Assert.True(benches.NetCrafting(1));
        village.Cast.Acting.feet += new Vector2(0, 40);
        // The distance is tested in the server's frame, not when the feet move, so the bench
        // closes only here.
        benches.NetCraftFrame(village.Clock.Now, 0.02, false);
        Assert.False(benches.NetCrafting(1));
    }

    sealed class TwoGuests(QuarnVillage village, Traveller[] seats) : IVillageOnline
    {
        public bool NetAuthority => true;
        public bool NetMayAct(int peer) => true;
        /// <summary>
        /// Peers count from 1 and seats from 0. The rule runs with that peer's traveller as the
        /// acting one, so the same code serves guests and the local player.
        /// </summary>
        public void WithNetPeer(int peer, Action rule) => village.Cast.As(seats[peer - 1], rule);
    }
}
