/*
 * Holds the village's static tables to rules that the compiler cannot check. Most tests walk a
 * whole table or enum, so a new entry is checked without a change here, and several messages name
 * the entry that breaks the rule. The others compare fixed values, which have to be changed
 * together with their table.
 */
namespace Pelmora.Village;

public class TableTests
{
    [Fact]
    public void Every_trade_has_eight_orders_and_only_supplies_name_an_item()
    {
        Assert.All(VillageJobBook, orders => Assert.Equal(8, orders.Length));
        var stops = VillageJobBook.SelectMany(orders => orders).SelectMany(order => order.stops).ToList();
        // The rule runs both ways: a Supply stop must name an item, and any other stop must not.
        Assert.All(stops, stop => Assert.Equal(stop.work == JobWork.Supply, stop.item != QuarnItem.None));
        Assert.All(VillageJobBook.SelectMany(orders => orders), order => Assert.InRange(order.stops.Length, 3, 4));
        // The place serves as an index into VillageJobSites.
        Assert.All(stops, stop => Assert.InRange((int)stop.place, 0, VillageJobSites.Length - 1));
    }

    [Fact]
    public void Every_item_with_a_verb_does_something_or_says_why_not() =>
        Assert.All(ItemFacts.All, item => Assert.True(item.Verb == "" || item.Use is not null || item.Problem is not null, $"Its record in ItemFacts lacks what it does: {item.Kind}"));

    [Fact]
    public void Every_key_does_one_thing() =>
        Assert.All(typeof(Keys).GetFields().GroupBy(field => field.GetRawConstantValue()),
            same => Assert.True(same.Count() == 1, $"In Keys one key does several things, give all but one another: {string.Join(", ", same.Select(field => field.Name))}"));

    [Fact]
    public void Every_command_is_granted() =>
        Assert.All(Enum.GetValues<NetCommand>().Except([NetCommand.NetStart, NetCommand.CraftCommand, NetCommand.NetSpeak, NetCommand.NetVote]),
            command => Assert.True(Array.Exists(Wish.All, wish => wish.Command == command), $"Wish.All lacks what it does: {command}"));

    [Fact]
    public void Patrols_walk_on_trail_cells_of_their_area()
    {
        Assert.Equal([14, 18, 19, 23, 21, 11], PatrolRoutes.Select(route => route.points.Length));
        Assert.All(PatrolRoutes, route => Assert.All(route.points, point =>
        {
            Assert.True(route.Contains(point));
            // Trail cells are 4 pixels wide and high, so points lie on multiples of 4.
            Assert.Equal(Vector2.Zero, new Vector2(point.X % 4, point.Y % 4));
        }));
        Assert.True(PatrolRoutes[0].Contains(new(258, 300)));
        Assert.False(PatrolRoutes[0].Contains(new(620, 450)));
    }

    [Fact]
    public void A_flame_runs_through_twelve_strengths()
    {
        float[] expected = [0.96825f, 0.99524f, 1.00938f, 0.99925f, 0.97537f, 0.96073f, 0.96825f, 0.98717f, 0.99556f, 0.98311f, 0.96106f, 0.95237f];
        for (var i = 0; i < expected.Length; i++) Assert.Equal(expected[i], MobileWickPower[i], 1e-5f);
    }

    [Fact]
    public void Words_follow_their_number_and_whom_they_speak_of()
    {
        int[] numbers = [1, 2, 4, 5, 11, 14, 21, 32, 111, 122];
        // The last digit chooses the form, except that 11 to 14 take the third: 21 and 1 agree, as
        // do 122 and 2, but 111 goes with 5.
        Assert.Equal(["а", "ы", "ы", "", "", "", "а", "ы", "", "ы"], numbers.Select(number => Words.Count(number, "а", "ы", "")));
        Assert.Equal(["Травница ранена"], TradeNames.Select((name, trade) => $"{name} {Words.Of(trade, "ранен")}").Where(text => text.EndsWith('а')));
    }
}
