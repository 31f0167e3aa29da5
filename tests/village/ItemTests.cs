/*
 * Plays with items as a player does, by keys and mouse, and checks bags, ground, messages and the
 * people hit. Open sets the daytime and returns the village, the traveller's pockets and the first
 * other resident, who is kept from leaving. Hold then reduces the bag to the one kind under test.
 * Distances matter: people and things are placed just inside or outside a reach, and frames must
 * run before bolts, snares and prints take effect.
 */
using Hobrin.Presentation;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The traveller stands at 400, 300 and looks down the map.
public class ItemTests
{
    static (QuarnVillage Village, PocketOwner Owner, Resident Other) Open(TinyVillage tiny)
    {
        var village = tiny.Village;
        village.Clock.timeOfDay = 0.4;
        var owner = village.Satchels.Owner(village.Cast.Acting.localResident);
        // He stays where he is.
        var other = village.Cast.residents[0];
        // An errand that is never due keeps him in place, so the distances chosen by a test stay
        // true.
        village.Satchels.Owner(other).nextErrand = double.PositiveInfinity;
        return (village, owner, other);
    }

    static void Hold(PocketOwner owner, QuarnItem kind, int count = 1)
    {
        // Every pocket is emptied first, so the kind added next lands in pocket 0, which is then
        // selected.
        for (var i = 0; i < QuarnSatchel.Size; i++) owner.bag.RemoveAt(i, 99);
        owner.bag.Add(kind, count);
        owner.bag.Select(0);
    }

    [Fact]
    public void A_watch_finds_its_equipment_round_the_place_where_it_begins()
    {
        using var tiny = new TinyVillage();
        Assert.Equal([(QuarnItem.WispSalt, 2), (QuarnItem.Crossbow, 1), (QuarnItem.Bolt, 4), (QuarnItem.Snare, 2)],
            tiny.Village.Satchels.looseItems.Select(item => (item.kind, item.count)));
        // Tests that start with a full bag rely on this order; emptying pocket 0, for instance,
        // removes the oil.
        Assert.Equal([QuarnItem.Oil, QuarnItem.Bread, QuarnItem.Bandage], tiny.Village.Satchels.Bag.contents[..3]);
    }

    [Fact]
    public void What_does_not_fit_stays_on_the_ground()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 700, 500)));
        var (village, owner, _) = Open(tiny);
        // Fills the bag: resin and cloth join the three things of the beginning, and the bolts
        // take the pocket that the oil leaves.
        foreach (var kind in new[] { QuarnItem.Resin, QuarnItem.Cloth }) owner.bag.Add(kind, 1);
        owner.bag.RemoveAt(0, 9);
        owner.bag.Add(QuarnItem.Bolt, 5);
        village.Satchels.looseItems.Clear();
        village.Satchels.SpawnItem(QuarnItem.Bolt, 8, new(400, 320));
        // 7.9 units from the first heap, near enough to be joined to it: 8 + 1 = 9.
        village.Satchels.SpawnItem(QuarnItem.Bolt, 1, new(400, 327.9f));
        Assert.Equal(9, Assert.Single(village.Satchels.looseItems).count);
        tiny.Press(Key.Z);
        // The pocket holds 5 bolts and takes 7 more, up to 12. Two stay on the ground, and the
        // next try finds no room.
        Assert.Equal("Подобрано · Тупой болт ×7", village.Messages.runeMessage);
        Assert.Equal(2, Assert.Single(village.Satchels.looseItems).count);
        tiny.Press(Key.Z);
        Assert.Equal("В сумке нет места", village.Messages.runeMessage);
    }

    [Fact]
    public void Nothing_is_buried_by_an_altar()
    {
        using var tiny = new TinyVillage();
        var village = tiny.Village;
        foreach (var stone in village.Altars.stones) stone.phase = StonePhase.Dormant;
        // The index of solid altars must follow the change of phase, or the ground under the
        // sleeping stones would still count as blocked.
        village.Altars.IndexSolidAltars();
        village.Satchels.SpawnItem(QuarnItem.Cloth, 1, village.Altars.stones[0].at);
        village.Altars.RaiseStones();
        // The cloth was laid exactly where a stone rises, so it must have been moved to open
        // ground.
        Assert.True(village.Ground.CanStand(village.Satchels.looseItems[^1].at));
    }

    [Theory]
    [InlineData(QuarnItem.Oil, "Подойдите к погасшему факелу")]
    [InlineData(QuarnItem.Bandage, "Рядом нет раненого")]
    [InlineData(QuarnItem.Bolt, "Выберите арбалет для выстрела")]
    [InlineData(QuarnItem.Crossbow, "Нужен хотя бы один болт")]
    [InlineData(QuarnItem.Copper, "Сырьё для мастерской")]
    [InlineData(QuarnItem.AshSeal, "Нужна цель в пределах видимости")]
    public void What_cannot_be_used_says_why_and_stays(QuarnItem kind, string problem)
    {
        // The Baker is 40 units away, too far for the seal, which works at 20 in the next test. He
        // is also unhurt, so the bandage has no use.
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 440, 300)));
        var (village, owner, _) = Open(tiny);
        Hold(owner, kind);
        Assert.False(village.Items.CanUseHeldItemNow);
        tiny.Press(Key.X);
        Assert.Equal((problem, 1), (village.Messages.runeMessage, owner.bag.Total(kind)));
    }

    [Theory]
    [InlineData(QuarnItem.Bread, "Сытный шаг · на время вы быстрее")]
    [InlineData(QuarnItem.Flour, "Мука покажет следы на дороге")]
    [InlineData(QuarnItem.Snare, "Силок поставлен")]
    [InlineData(QuarnItem.WispSalt, "Соль взяла след · Пекарь")]
    [InlineData(QuarnItem.SunPowder, "Солнечный прах ослепил цель")]
    [InlineData(QuarnItem.MirrorCharm, "Зеркало · человеческое отражение")]
    [InlineData(QuarnItem.AshSeal, "Пепельная печать погасила жизнь")]
    public void What_is_used_is_used_up(QuarnItem kind, string said)
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 420, 300)));
        var (village, owner, other) = Open(tiny);
        Hold(owner, kind);
        tiny.Press(Key.X);
        Assert.Equal((said, 0), (village.Messages.runeMessage, owner.bag.Total(kind)));
        // Of all these items the seal alone fells him; the others must leave him standing.
        Assert.Equal(kind == QuarnItem.AshSeal, village.Conditions.ResidentFallen(other));
        Assert.Equal("", tiny.Log);
    }

    [Fact]
    public void The_crossbow_spends_a_bolt_and_stuns_who_stays_where_he_was()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 490, 300)));
        var (village, owner, other) = Open(tiny);
        Hold(owner, QuarnItem.Crossbow);
        owner.bag.Add(QuarnItem.Bolt, 2);
        tiny.Press(Key.X);
        Assert.Equal("Болт выпущен · Пекарь", village.Messages.runeMessage);
        // Shooting turns the traveller from looking down towards his target on the right.
        Assert.Equal("East", village.Cast.Acting.heading);
        tiny.Press(Key.X);
        // The first shot spent one of two bolts. Pressing again while the bow is drawn must not
        // cost the other.
        Assert.Equal(("Арбалет взводится", 1), (village.Messages.runeMessage, owner.bag.Total(QuarnItem.Bolt)));
        tiny.Tick(20);
        Assert.True(village.Conditions.IsSnaredResident(other));
        Assert.Empty(village.Effects.watchBolts);
        tiny.Tick(80);
        tiny.Press(Key.X);
        // The bow is ready again, but the target is still stunned. The refusal keeps the last
        // bolt, which the shot further down needs.
        Assert.Equal("Цель уже обездвижена", village.Messages.runeMessage);
        tiny.Tick(120);
        Assert.False(village.Conditions.IsSnaredResident(other));
        tiny.Press(Key.X);
        // The bolt flies to where he stood when it was released, so stepping 20 units aside makes
        // it miss.
        other.at += new Vector2(0, 20);
        tiny.Tick(30);
        Assert.False(village.Conditions.IsSnaredResident(other));
    }

    [Fact]
    public void A_snare_spares_its_setter_until_he_has_left_and_comes_back_when_nobody_came()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 700, 500)));
        var (village, owner, other) = Open(tiny);
        var (who, snares) = (village.Cast.Acting, village.Effects.watchSnares);
        // The snare lies directly under its setter, who may stand on it for as long as he likes.
        village.Effects.LayWatchSnare(new(400, 300), who.localResident, village.Clock.Now);
        tiny.Tick(60);
        Assert.False(village.Conditions.IsSnaredResident(who.localResident));
        // Going 20 units away ends his protection, but a frame must see him there. Coming back to
        // within 9 then catches him like anybody else.
        who.feet = new(420, 300);
        tiny.Tick();
        who.feet = new(409, 300);
        tiny.Tick();
        Assert.True(village.Conditions.IsSnaredResident(who.localResident));
        tiny.Tick(151);
        Assert.Empty(snares);

        village.Satchels.looseItems.Clear();
        village.Effects.LayWatchSnare(new(600, 300), other, village.Clock.Now);
        // A hundred long frames make 86 seconds. Nobody came, so the snare ends as a loose item
        // instead of vanishing like the one that caught somebody.
        tiny.Tick(100, 0.86);
        Assert.Empty(snares);
        Assert.Equal(QuarnItem.Snare, Assert.Single(village.Satchels.looseItems).kind);
    }

    [Fact]
    public void The_target_is_the_nearest_and_V_goes_on_to_the_next()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 420, 300), ("Miller", 410, 300), ("Carpenter", 430, 300), ("Herbalist", 480, 300)));
        var (village, owner, _) = Open(tiny);
        // Blocks a point between the traveller and the Herbalist, so that she is out of sight and
        // missing from the round.
        village.Ground.Block(p => p == new Vector2(470, 300));
        Hold(owner, QuarnItem.WispSalt);
        var names = new List<string>();
        for (var i = 0; i < 5; i++)
        {
            tiny.Tick();
            // The name is read before V is pressed, so the first is the nearest by itself: Miller
            // at 10, then Baker at 20 and Carpenter at 30, and round again.
            names.Add(owner.focus!.role.name);
            tiny.Press(Key.V);
        }
        Assert.Equal(["Miller", "Baker", "Carpenter", "Miller", "Baker"], names);
    }

    [Fact]
    public void Marked_people_leave_prints_and_salt_is_stronger_than_flour()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 500)));
        var (village, _, other) = Open(tiny);
        var (effects, me) = (village.Effects, village.Cast.Acting.localResident);
        // Moves the marked resident in one leap and returns how many prints one frame leaves for
        // it. Old prints are cleared and the last step is set to his place, so that just this
        // distance counts.
        int Prints(float distance)
        {
            effects.Tracks.Clear();
            village.Satchels.Owner(other).lastStep = other.at;
            // His destination moves along with him, or he would set out to walk back.
            village.Satchels.Owner(other).destination = other.at += new Vector2(distance, 0);
            tiny.Tick();
            return effects.Tracks.hearthPrints.Count;
        }
        effects.PlaceMark(other, me, QuarnItem.WispSalt, village.Clock.Now, 27);
        effects.PlaceMark(other, me, QuarnItem.Flour, village.Clock.Now, 10);
        // The later flour neither replaces the salt nor adds a print of its own.
        Assert.Equal(QuarnItem.WispSalt, Assert.Single(effects.Tracks.hearthPrints).kind);
        // The numbers fit one print for every 8 units: 20 gives 2 and 100 gives 12. Anything
        // beyond 100 counts as a jump and leaves none.
        Assert.Equal((2, 12, 0), (Prints(20), Prints(100), Prints(101)));
        for (var i = 0; i < 4; i++) Prints(10);

        // An old salt trail gives way to its own newest print, and all prints rest after their time.
        for (var i = 0; i < 40; i++) effects.Tracks.WritePrint(other, other.at, Vector2.UnitX, QuarnItem.WispSalt, village.Clock.Now);
        // Forty were written but 30 remain, which is as many as one trail may keep.
        Assert.Equal(30, effects.Tracks.hearthPrints.Count);
        tiny.Tick(2, 9.6);
        Assert.Empty(effects.Tracks.hearthPrints);
    }

    [Fact]
    public void Pockets_are_dragged_with_the_mouse()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 500)));
        var (village, owner, _) = Open(tiny);
        village.Satchels.looseItems.Clear();
        var (mouse, window) = (tiny.App.Input.Mouse!, tiny.App.Window);
        var screen = new Vector2(window.Width, window.Height);
        var scale = HudKit.HudScale(screen);
        void Move(Vector2 to)
        {
            // HUD units count from the top, the mouse from the bottom of the window, hence the
            // subtraction after scaling.
            mouse.Move(new(to.X * scale, screen.Y - to.Y * scale));
            tiny.Tick();
        }
        // A point 20 units inside the corner of the pocket. The pattern only gives the bounds a
        // name and always matches, so the default is not reached.
        Vector2 Pocket(int slot) => Belt.PocketBounds(Belt.BeltBounds(screen.X / scale, screen.Y / scale), slot) is var it ? new(it.X + 20, it.Y + 20) : default;
        // Every step gets its own frame, because press, movement and release must be seen one
        // after the other to count as a drag.
        void Drag(Vector2 from, Vector2 to)
        {
            Move(from);
            mouse.Press();
            tiny.Tick();
            Move(to);
            mouse.Release();
            tiny.Tick();
        }
        // Released where it was pressed, this is a plain click and selects the pocket.
        Drag(Pocket(0), Pocket(0));
        Assert.Equal(QuarnItem.Oil, owner.bag.Equipped);
        Drag(Pocket(0), Pocket(4));
        // The selection follows the item into its new pocket.
        Assert.Equal((QuarnItem.Oil, 4), (owner.bag.Item(4), owner.bag.Active));
        // Sixty units above the pocket is outside the belt, so letting go there drops the oil on
        // the ground.
        Drag(Pocket(4), Pocket(4) + new Vector2(0, -60));
        Assert.Equal((QuarnItem.Oil, 0), (Assert.Single(village.Satchels.looseItems).kind, owner.bag.Total(QuarnItem.Oil)));
    }
}
