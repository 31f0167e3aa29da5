/*
 * Checks the rules of the satchel's pockets through a short notation: Of reads a line of text into
 * a satchel, a test calls one operation, and Text writes the pockets back for comparison. Of fills
 * pockets with the restore methods, so the starting state does not depend on Add or Select.
 */
using static Pelmora.Village.QuarnItem;

namespace Pelmora.Village;

public class QuarnSatchelTests
{
    /// Pockets are written "Oil4 - Bolt12", a star marks the one in hand.
    static QuarnSatchel Of(string pockets)
    {
        var satchel = new QuarnSatchel();
        var words = pockets.Split(' ');
        for (var i = 0; i < words.Length; i++)
        {
            var word = words[i].Trim('*');
            if (word == "-") continue;
            // Cutting the digits off the end leaves the kind, and the rest is the count: "Bolt12"
            // becomes Bolt and 12.
            var kind = word.TrimEnd("0123456789".ToCharArray());
            satchel.RestorePocket(i, Enum.Parse<QuarnItem>(kind), int.Parse(word[kind.Length..]));
            if (words[i][0] == '*') satchel.RestoreSelection(i);
        }
        return satchel;
    }

    /// <summary>
    /// With nothing in hand Active is -1, which matches no pocket, so no star is written.
    /// </summary>
    static string Text(QuarnSatchel satchel) => string.Join(' ', Enumerable.Range(0, QuarnSatchel.Size).Select(i =>
        (satchel.Active == i ? "*" : "") + (satchel.Item(i) == None ? "-" : $"{satchel.Item(i)}{satchel.Count(i)}")));

    /// <summary>
    /// A pocket holds 12 Bolt, 6 Oil or 1 Crossbow. Adding 3 Oil to "- - - Oil4 -" puts 2 into the
    /// begun pocket and the last 1 into the first empty one. The result is the number that found
    /// room, 0 for None or a negative quantity.
    /// </summary>
    [Theory]
    [InlineData("- - - - -", Bolt, 30, 30, "Bolt12 Bolt12 Bolt6 - -")]
    [InlineData("- - - - -", Crossbow, 2, 2, "Crossbow1 Crossbow1 - - -")]
    [InlineData("- - - Oil4 -", Oil, 3, 3, "Oil1 - - Oil6 -")]
    [InlineData("Oil6 Bread1 Flour1 Cloth1 Glass1", Bandage, 1, 0, "Oil6 Bread1 Flour1 Cloth1 Glass1")]
    [InlineData("- - - - -", None, 1, 0, "- - - - -")]
    [InlineData("- - - - -", Oil, -1, 0, "- - - - -")]
    public void Add_fills_pockets_of_the_kind_before_empty_ones(string before, QuarnItem kind, int quantity, int added, string after)
    {
        var satchel = Of(before);
        Assert.Equal(added, satchel.Add(kind, quantity));
        Assert.Equal(after, Text(satchel));
    }

    /// <summary>
    /// Taking 3 from "Oil4 - *Oil2" empties the hand first and then takes 1 from pocket 0, and an
    /// emptied hand is no longer selected.
    /// </summary>
    [Theory]
    [InlineData("Oil4 - - - -", 5, false, "Oil4 - - - -")]
    [InlineData("Oil4 - *Oil2 - -", 2, true, "Oil4 - - - -")]
    [InlineData("Oil4 - *Oil2 - -", 3, true, "Oil3 - - - -")]
    [InlineData("Oil4 - *Bread2 - Oil1", 5, true, "- - *Bread2 - -")]
    public void Take_is_all_or_nothing_and_begins_with_the_hand(string before, int wanted, bool taken, string after)
    {
        var satchel = Of(before);
        Assert.Equal(taken, satchel.Take(Oil, wanted));
        Assert.Equal(after, Text(satchel));
    }

    /// <summary>
    /// Equal kinds merge up to the limit: 4 onto 4 leaves 2 behind, and the hand stays with them.
    /// If nothing is left behind, the hand goes along. A full target is exchanged instead, and an
    /// empty source or a pocket out of range changes nothing.
    /// </summary>
    [Theory]
    [InlineData("*Oil4 - - - -", 0, 3, "- - - *Oil4 -")]
    [InlineData("*Oil4 Oil4 - - -", 0, 1, "*Oil2 Oil6 - - -")]
    [InlineData("*Oil2 Oil4 - - -", 0, 1, "- *Oil6 - - -")]
    [InlineData("Oil2 *Oil6 - - -", 0, 1, "*Oil6 Oil2 - - -")]
    [InlineData("Oil2 *Bread1 - - -", 0, 1, "*Bread1 Oil2 - - -")]
    [InlineData("Oil2 - - - -", 1, 0, "Oil2 - - - -")]
    [InlineData("Oil2 - - - -", 0, 5, "Oil2 - - - -")]
    public void Move_merges_or_exchanges_and_the_hand_follows(string before, int from, int to, string after)
    {
        var satchel = Of(before);
        satchel.Move(from, to);
        Assert.Equal(after, Text(satchel));
    }

    [Fact]
    public void Selecting()
    {
        var satchel = Of("- Oil1 - - *Bread1");
        // From pocket 4 the search wraps round and skips the empty pocket 0.
        satchel.SelectNext();
        Assert.Equal(1, satchel.Active);
        // Selecting the pocket already in hand puts it away.
        satchel.Select(1);
        Assert.Equal(-1, satchel.Active);
        satchel.SelectNext();
        Assert.Equal(1, satchel.Active);
        satchel.Select(7);
        Assert.Equal(-1, satchel.Active);
        Assert.Equal(None, satchel.Equipped);
    }

    [Fact]
    public void Restored_pockets_keep_the_limits()
    {
        var satchel = Of("Crossbow5 Oil0 SunPowder9 - -");
        Assert.Equal("Crossbow1 - SunPowder2 - -", Text(satchel));
        Assert.Equal(0, satchel.RoomFor(None));
        // Three pockets are empty, as Oil0 restores nothing, and each takes 6.
        Assert.Equal(18, satchel.RoomFor(Oil));
        Assert.Equal(6, QuarnSatchel.Limit((QuarnItem)99));
    }
}
