/*
 * Checks the rules of the council without running a village: counting ballots, choosing them,
 * cleaning typed lines, composing what villagers say and giving names. Seats makes bare seats for
 * the voting tests, and the rules read and change those seats directly. Where chance plays a part,
 * a test runs through a fixed range of seeds and compares all outcomes found with those allowed,
 * so its result is repeatable.
 */
using static Pelmora.Village.CouncilRules;

namespace Pelmora.Village;

public class CouncilRulesTests
{
    /// <summary>
    /// Seat numbers begin at 1, while ballots and accusations hold indices from 0. Index 7, for
    /// example, gets number 8, trade 1 and the second name of that trade. The person is null, so
    /// rules tested with these seats must not touch it.
    /// </summary>
    static List<CouncilSeat> Seats(int count) => [.. Enumerable.Range(0, count).Select(i => new CouncilSeat(null!, CouncilNames[i % 6][i / 6], i + 1) { trade = i % 6 })];

    /// Ballots by seat: -2 is uncast, -1 white.
    [Theory]
    [InlineData("1 0 1 0 -1", "0 1")]
    [InlineData("1 -1 1 -1", "")]
    [InlineData("1 -2 -2 -2", "")]
    [InlineData("2 2 1 1 2", "2")]
    [InlineData("-1 -1 -1", "")]
    public void Who_goes_has_more_stones_than_there_are_white_ones(string ballots, string leaders)
    {
        // Empty entries are dropped so that "" gives an empty set, meaning that nobody goes,
        // instead of failing in int.Parse.
        var possible = leaders.Split(' ', StringSplitOptions.RemoveEmptyEntries).Select(int.Parse).ToHashSet();
        var drawn = new HashSet<int>();
        // A tie is settled by the random source. Forty seeds are enough for each leader to be
        // drawn at least once, which the comparison after the loop demands.
        for (var seed = 0; seed < 40; seed++)
        {
            var cast = ballots.Split(' ').Select(int.Parse).ToArray();
            var seats = Seats(cast.Length);
            for (var i = 0; i < cast.Length; i++) seats[i].ballot = cast[i];
            // Counting also fills in the uncast ballots. In "1 -2 -2 -2" they weigh as white,
            // three against one, and nobody goes. In "1 -1 1 -1" two stones against two white ones
            // are not enough, and that is no tie either.
            var condemned = CountCouncilBallots(seats, new(seed), out var tie);
            Assert.Equal(possible.Count > 1, tie);
            Assert.DoesNotContain(seats, seat => seat.ballot == Uncast);
            if (condemned is not null) drawn.Add(condemned.number - 1);
        }
        Assert.Equal(possible.Order(), drawn.Order());
    }

    [Fact]
    public void Villagers_follow_their_own_accusation_then_that_of_most_others_and_never_name_themselves()
    {
        var seats = Seats(5);
        (seats[0].accusation, seats[1].accusation, seats[2].accusation) = (3, 3, 4);
        for (var seed = 0; seed < 40; seed++)
        {
            Assert.Equal(3, ChooseBallot(seats[0], seats, new(seed)));
            // Seat 4 accuses nobody, so it joins the majority: index 3 is accused twice and index
            // 4 once.
            Assert.Equal(3, ChooseBallot(seats[4], seats, new(seed)));
        }
        // Accused by one only: half of the stones are white.
        var single = Enumerable.Range(0, 200).Select(seed => ChooseBallot(seats[3], seats, new(seed))).ToList();
        // Seat 3 may not name itself, which leaves index 4 with its single accuser. Abstain is -1
        // and therefore sorts first.
        Assert.Equal([Abstain, 4], single.Distinct().Order());
        // About 100 of the 200 are expected; the wide range allows for chance without accepting a
        // clear bias.
        Assert.InRange(single.Count(ballot => ballot == Abstain), 60, 140);
    }

    /// <summary>
    /// Angle brackets and control characters go, but the letters between the brackets stay, so a
    /// tag becomes harmless text: "&lt;b&gt;" leaves "b".
    /// </summary>
    [Theory]
    [InlineData("  Это <b>он</b>\u0007!  ", "Это bон/b!")]
    [InlineData(" <> ", "")]
    public void A_line_is_cleaned(string typed, string said) => Assert.Equal(said, Clean(typed));

    [Fact]
    public void A_line_ends_after_ninety_characters_and_never_in_half_a_letter()
    {
        Assert.Equal(new string('я', 90), Clean("  " + new string('я', 120)));
        // The flame takes two chars, so 89 letters and the flame make 91. A plain cut at 90 would
        // keep half of the pair; the whole sign is dropped instead.
        Assert.Equal(new string('я', 89), Clean(new string('я', 89) + "🔥"));
    }

    [Fact]
    public void Villagers_tell_what_they_saw()
    {
        var (own, other) = (new CouncilSeat(Someone(), "Илья", 1), new CouncilSeat(Someone(), "Лука", 2));
        List<CouncilSeat> seats = [own, other];
        Assert.Equal("Лука — я видел, как проступили клыки!", LineOf(own, seats, new(other.person, CouncilSight.Change), false, new(1)));
        // Speaking also records the accusation as an index: the speaker now accuses seat 1, while
        // the other seat still holds -1 for nobody.
        Assert.Equal((1, -1), (own.accusation, other.accusation));
        Assert.Equal("Я видел шерсть в темноте. Лица не разглядел.", LineOf(other, seats, new(null, CouncilSight.UnknownWolf), false, new(1)));
        // The suspect is not there any more.
        Assert.Equal(CouncilAlibis[0], LineOf(own, seats, new(Someone(), CouncilSight.Rune), false, new(1)));
        // Trade 2 speaks of itself in the feminine, so the verb endings change with the trade
        // alone.
        other.trade = 2;
        Assert.Equal("Я видела шерсть в темноте. Лица не разглядела.", LineOf(other, seats, new(null, CouncilSight.UnknownWolf), false, new(1)));
        other.trade = 0;
        var monster = Enumerable.Range(0, 50).Select(seed => LineOf(other, seats, null, true, new(seed))).Distinct().Order();
        // Without a sighting the monster either turns suspicion on another seat or gives an alibi.
        // Both sides are sorted, since the order in which seeds find the lines means nothing.
        Assert.Equal(new[] { "А где был Илья перед звоном?", CouncilAlibis[0] }.Order(), monster);
        own.ownName = true;
        // What the seat of a player who has left says fits a man and a woman.
        foreach (var sight in Enum.GetValues<CouncilSight>())
        {
            string Line(int trade)
            {
                own.trade = trade;
                return LineOf(own, seats, new(other.person, sight), false, new(1));
            }
            Assert.Equal(Line(0), Line(2));
        }
        Assert.Contains(Enumerable.Range(0, 50), seed => LineOf(other, seats, null, true, new(seed)) == "Илья, а где вы были перед звоном?");

        // No constructor runs, so the fields keep their defaults. The object serves as an identity
        // by which a seat is found.
        static Resident Someone() => (Resident)System.Runtime.CompilerServices.RuntimeHelpers.GetUninitializedObject(typeof(Resident));
    }

    [Fact]
    public void Names_are_never_taken_twice()
    {
        // The first trade has three names; the fourth seat falls back on the trade and its number,
        // index 3 giving 4.
        Assert.Equal(["Тихон", "Фонарщик 4"], [NameOf(0, 2), NameOf(0, 3)]);
        // A clash is found regardless of case and settled by adding the number. The first name
        // clashes although the list passed is empty, so other names than those listed count too.
        Assert.Equal(["марта · 3", "Аня · 3", "Оля"], [PlayerName("марта", 3, []), PlayerName("Аня", 3, ["АНЯ"]), PlayerName("Оля", 3, ["Аня"])]);
    }
}
