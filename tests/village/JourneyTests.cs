/*
 * Plays one traveller through a plain tiny village by key presses and ticks, checking the turning
 * of the view, the taking of a rune, two keys that must change nothing, and dawn. The steps share
 * one village, so their order counts: the rune taken with E is the one that dawn must remove.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The plain view: one traveller, four bearings.
public class JourneyTests
{
    [Fact]
    public void Turns_by_quarters_takes_runes_with_E_and_knows_no_watch()
    {
        using var tiny = new TinyVillage(TinyVillage.People(("Baker", 100, 300), ("Miller", 200, 300)), plain: true);
        var village = tiny.Village;
        tiny.Press(Key.Q);
        tiny.Tick(30);
        Assert.Equal((1, 90f), (village.View.quarterTurn, village.View.viewAngle));
        tiny.App.Input.Keyboard!.Press(Key.LeftShift);
        tiny.Press(Key.Q);
        tiny.Tick(30);
        tiny.App.Input.Keyboard.Release(Key.LeftShift);
        Assert.Equal(0, village.View.quarterTurn);

        var stone = village.Altars.stones.Find(static stone => stone.phase == StonePhase.Charged)!;
        // Feet 12 away from the altar are near enough: Space leaves the count at 0, E makes it 1.
        village.Cast.Acting.feet = stone.at + new Vector2(0, 12);
        tiny.Press(Key.Space);
        Assert.Equal(0, village.Cast.Acting.runeCount);
        tiny.Press(Key.E);
        Assert.Equal((1, StonePhase.Spent, 0), (village.Cast.Acting.runeCount, stone.phase, village.View.quarterTurn));

        tiny.Press(Key.F3);
        tiny.Press(Key.F2);
        Assert.Equal((Vigil.Free, null, village), (village.Watch.vigil, village.Cast.secondTraveller, tiny.Village));

        // At dawn the runes are spent and other altars rise.
        village.Clock.timeOfDay = 0.2499;
        tiny.Tick(5);
        Assert.Equal(0, village.Cast.Acting.runeCount);
        Assert.Equal("", tiny.Log);
    }
}
