/*
 * Plays a small village tick by tick and checks the bat flight, both by the key and by the
 * hunter's own choice. Tests build the map with Large; those of the traveller then call Vampire to
 * put it on a roost at night. State is written straight into the village before the ticks that are
 * to act on it, so the order of set-up, key and ticks matters.
 */
using Hobrin.Presentation;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Two of the roosts lie on this map: the edge of the woods and the old chapel.
public class BatFlightTests
{
    static (QuarnVillage Village, PocketOwner Owner) Vampire(TinyVillage tiny)
    {
        var village = tiny.Village;
        village.Clock.timeOfDay = 0.9;
        village.Watch.vampireNight = true;
        var who = village.Cast.Acting;
        (who.wolfForm, who.morph, who.feet) = (true, 1, RoostPositions[2]);
        tiny.Tick();
        return (village, village.Satchels.Owner(who.localResident));
    }

    /// <summary>
    /// The order of the two replacements matters: the other way round, 600 would become 800 and
    /// then 1000. They change the whole text, so no place given in people may contain 800 or 600.
    /// </summary>
    static TinyVillage Large(params (string, int, int)[] people) => new(TinyVillage.People(people).Replace("800", "1000").Replace("600", "800"), change: draft => draft.Resize(1000, 800));

    [Fact]
    public void A_vampire_changes_roost_in_the_middle_of_its_flight()
    {
        using var tiny = Large();
        var (village, owner) = Vampire(tiny);
        Assert.Equal(0, village.Bats.batDestination);
        tiny.Press(Key.X);
        Assert.False(village.Conditions.ResidentCanAct(village.Cast.Acting.localResident));
        tiny.Tick(40);
        Assert.Equal(RoostPositions[2], village.Cast.Acting.feet);
        // The change of place falls between 40 and 50 ticks after the key, and control is back by
        // 95.
        tiny.Tick(10);
        Assert.Equal(RoostPositions[0], village.Cast.Acting.feet);
        tiny.Tick(45);
        Assert.True(village.Conditions.ResidentCanAct(village.Cast.Acting.localResident));

        // It must rest before the next one.
        Assert.False(village.Bats.StartBatFlight(2));
        owner.flightReady = village.Clock.Now;
        // The rest is over now, so these are refused for their own sake: 0 is the roost it stands
        // on, and 255 is none. The good one comes last, since it starts a flight.
        Assert.False(village.Bats.StartBatFlight(0));
        Assert.False(village.Bats.StartBatFlight(255));
        Assert.True(village.Bats.StartBatFlight(2));
    }

    [Fact]
    public void Who_is_hit_on_the_way_stays_behind()
    {
        using var tiny = Large();
        var (village, owner) = Vampire(tiny);
        tiny.Press(Key.X);
        tiny.Tick(20);
        // Tick 20 is before the change of place, and the 80 that follow outlast a whole flight.
        owner.wounded = true;
        tiny.Tick(80);
        Assert.Equal(RoostPositions[2], village.Cast.Acting.feet);
    }

    /// It used to follow for a while the way that it had chosen before it took off.
    [Fact]
    public void The_hunter_goes_on_from_where_it_lands()
    {
        using var tiny = Large(("Baker", 355, 443), ("Miller", 851, 381));
        var village = tiny.Village;
        village.Watch.BeginWatch(duel: false);
        var (hunter, miller, me) = (village.Cast.residents[0], village.Cast.residents[1], village.Cast.Acting.localResident);
        village.Hunter.Begin(hunter);
        village.Hunter.hunterIsWolf = village.Watch.vampireNight = true;
        village.Patrols.patrolRolledDay = 1;
        village.Clock.timeOfDay = 0.83;
        village.Satchels.Owner(me).lost = true;
        village.Satchels.Owner(miller).nextErrand = double.PositiveInfinity;
        miller.at = new(851, 380);
        hunter.at = new(355, 442);
        for (var i = 0; i < 500 && (!village.Satchels.Owner(hunter).flightArrived || village.Conditions.IsBatFlying(hunter)); i++) tiny.Tick();
        Assert.InRange(Vector2.Distance(hunter.at, RoostPositions[0]), 0, 5);
        tiny.Tick(25);
        // It may land 5 away from the roost but must end 40 nearer to the miller than the roost
        // is, so it has to cover at least 35 in these 25 ticks.
        Assert.InRange(Vector2.Distance(hunter.at, miller.at), 0, Vector2.Distance(RoostPositions[0], miller.at) - 40);
    }

    [Fact]
    public void Away_from_a_roost_nobody_takes_off()
    {
        using var tiny = Large();
        var (village, owner) = Vampire(tiny);
        village.Cast.Acting.feet += new Vector2(60, 0);
        tiny.Press(Key.X);
        Assert.Equal(("Подойдите к отмеченному месту взлёта", 0.0), (village.Messages.runeMessage, owner.flightUntil));
    }
}
