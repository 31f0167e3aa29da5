/*
 * Plays a small village through its keyboard and frames, then reads the state that results. Each
 * test makes its own TinyVillage, sets clock, place or layout directly, and lets Tick run the
 * rules that react to them. Walking, runes and the change of form, altars, torches, sky and
 * animals are covered. An empty log at the end of a run shows that nothing was reported on the
 * way.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public class VillageTests
{
    [Fact]
    public void A_traveller_walks_relative_to_the_turned_view()
    {
        using var tiny = new TinyVillage();
        var (village, keys) = (tiny.Village, tiny.App.Input.Keyboard!);
        Assert.Equal("", tiny.Log);
        var who = village.Cast.Acting;
        Assert.Equal(new(400, 300), who.feet);

        keys.Press(Key.D);
        tiny.Tick(50);
        // A traveller walks 78 a second, so 50 frames make one second of 0.02 each.
        Assert.Equal(478, who.feet.X, 0.1f);
        Assert.Equal("East", who.heading);

        keys.Release(Key.D);
        // Each press turns the view by 45 degrees. The key has to come up between them to count
        // twice, and the frames after the loop let the turn finish.
        for (var i = 0; i < 2; i++)
        {
            keys.Press(Key.E);
            tiny.Tick();
            keys.Release(Key.E);
            tiny.Tick();
        }
        tiny.Tick(60);
        Assert.Equal(90, village.View.viewAngle);
        Assert.Equal((0, 1), (village.View.viewCos, village.View.viewSin));
        // The heading is the one seen on the screen. The traveller still faces larger x, which now
        // points down the screen.
        Assert.Equal("South", who.heading);

        var before = who.feet;
        keys.Press(Key.D);
        tiny.Tick(50);
        // At 90 degrees the right of the screen is smaller y, so D now walks that way.
        Assert.Equal(before - new Vector2(0, 78), who.feet, Near);
    }

    [Fact]
    public void Diagonal_steps_are_no_longer_and_a_long_frame_walks_a_tenth_of_a_second()
    {
        using var tiny = new TinyVillage();
        var who = tiny.Village.Cast.Acting;
        tiny.App.Input.Keyboard!.Press(Key.D);
        tiny.App.Input.Keyboard.Press(Key.S);
        tiny.Tick(50);
        Assert.Equal(78, Vector2.Distance(new(400, 300), who.feet), 0.1f);
        var before = who.feet;
        tiny.Tick(delta: 2);
        // A frame of two seconds counts as 0.1 for walking: 78 * 0.1 is 7.8.
        Assert.Equal(7.8f, Vector2.Distance(before, who.feet), 0.01f);
    }

    [Fact]
    public void Three_runes_and_a_night_change_the_form_and_dawn_changes_it_back()
    {
        using var tiny = new TinyVillage(TinyVillage.Layout(), change: draft =>
            draft.Clearings = """{"step":4,"sites":[{"x":500,"y":200,"zone":"A"},{"x":500,"y":220,"zone":"B"},{"x":500,"y":240,"zone":"C"}]}""");
        var village = tiny.Village;
        var who = village.Cast.Acting;
        // From here all three altars are within reach, the farthest about 22 away, so the
        // traveller need not walk between presses.
        who.feet = new(510, 220);
        village.Clock.timeOfDay = 0.6;
        for (var rune = 1; rune <= 3; rune++)
        {
            Press(tiny, Key.Space);
            Assert.Equal(rune, who.runeCount);
            Assert.Null(who.action);
        }
        Assert.Equal("Печать полна · дождитесь ночи", village.Messages.runeMessage);
        // A rune taken spends its stone until dawn.
        Assert.All(village.Altars.stones, stone => Assert.Equal(StonePhase.Spent, stone.phase));
        Press(tiny, Key.T);
        Assert.Equal("Для превращения нужна ночь", village.Messages.runeMessage);
        village.Clock.timeOfDay = 0.9;
        Press(tiny, Key.T);
        // The runes are paid when the change begins. The body follows only once morph has reached
        // 1.
        Assert.Equal((true, 0), (who.wolfForm, who.runeCount));
        tiny.Tick(80);
        Assert.Equal((1f, "Werewolf"), (who.morph, village.Steps.CurrentBody.name));
        Assert.Equal(94, village.Steps.WalkSpeed);

        // Five frames carry the clock over 0.25. Dawn ends the wolf form and renews the stones at
        // once, while the old body returns only after the change has run back.
        village.Clock.timeOfDay = 0.2499;
        tiny.Tick(5);
        Assert.False(who.wolfForm);
        Assert.All(village.Altars.stones, stone => Assert.NotEqual(StonePhase.Spent, stone.phase));
        tiny.Tick(80);
        Assert.Equal("Lamplighter", village.Steps.CurrentBody.name);
    }

    [Fact]
    public void No_altar_rises_round_somebody_and_those_that_stand_block_the_way()
    {
        using var tiny = new TinyVillage(change: draft =>
            draft.Clearings = """{"step":4,"sites":[{"x":410,"y":300,"zone":"A"},{"x":200,"y":200,"zone":"B"}]}""");
        // The first site is 10 from the traveller at (400, 300) and stays down; the second has
        // nobody near it.
        Assert.Equal([StonePhase.Dormant, StonePhase.Charged], tiny.Village.Altars.stones.Select(stone => stone.phase));
        Assert.False(tiny.Village.Ground.CanStand(new(200, 200)));
        Assert.True(tiny.Village.Ground.CanStand(new(200, 204)));
    }

    [Fact]
    public void A_torch_within_reach_is_lit_and_warms()
    {
        using var tiny = new TinyVillage(TinyVillage.Layout("""{"asset":"OilTorch","clip":"Unlit","x":430,"y":300,"flip":false}"""));
        var (village, torch) = (tiny.Village, tiny.Village.Fires.torches[0]);
        Press(tiny, Key.F);
        Assert.True(torch.lit);
        // Lighting reaches 30 but warmth only less than that: the torch at x 430 warms x 401 and
        // not x 400.
        Assert.Null(village.Fires.HeatAt(new(400, 300)));
        Assert.Equal(torch, village.Fires.HeatAt(new(401, 300)));
        Assert.Equal(1, village.App.Graphics.Globals.Get("_QuarnTorchCount").X);
        village.Cast.Acting.feet = new(399.9f, 300);
        Press(tiny, Key.F);
        // At 30.1 the key no longer reaches the torch, which stays as it was.
        Assert.True(torch.lit);
    }

    [Fact]
    public void Sixteen_of_many_torches_light_the_village_and_their_order_stays()
    {
        var objects = string.Join(',', Enumerable.Range(0, 20).Select(i => $$"""{"asset":"OilTorch","clip":"Unlit","x":{{700 - 30 * i}},"y":100,"flip":false}"""));
        using var tiny = new TinyVillage(TinyVillage.Layout(objects));
        var fires = tiny.Village.Fires;
        foreach (var torch in fires.torches) fires.SetTorchLit(torch, true);
        tiny.Tick();
        var lights = tiny.App.Graphics.Globals.GetList("_QuarnTorches").ToArray();
        Assert.Equal(16, tiny.App.Graphics.Globals.Get("_QuarnTorchCount").X);
        // Seen from x 400, the torch at 700 is the farthest, 300 to the side, so it is among the
        // four left out.
        Assert.DoesNotContain(lights, light => light.X == 700);
        // Choosing the lights must not sort the list itself, since the first torch is still
        // expected to be the first of the layout.
        Assert.Equal(700, fires.torches[0].position.X);
    }

    [Fact]
    public void Noon_gives_full_colours_and_midnight_darkness()
    {
        using var tiny = new TinyVillage();
        // So long a day holds the clock still during the frame that works out the sky.
        tiny.Village.Clock.dayLengthSeconds = 1e12;
        tiny.Village.Clock.timeOfDay = 0.5;
        tiny.Tick();
        var sky = tiny.App.Graphics.Globals.Get("_QuarnSky");
        // The fourth number is the darkness, 0 at noon and 1 at midnight.
        Assert.True(Vector4.Distance(new(1.7f, 1.57f, 1.41f, 0), sky) < 1e-5f);
        tiny.Village.Clock.timeOfDay = 0;
        tiny.Tick();
        Assert.Equal(1, tiny.App.Graphics.Globals.Get("_QuarnSky").W);
    }

    /// <summary>
    /// Each pair of rows holds the two sides of a border, such as 31 and 32, so a shifted limit
    /// shows at once.
    /// </summary>
    [Theory]
    [InlineData(31, NightWeather.Rain)]
    [InlineData(32, NightWeather.Fog)]
    [InlineData(60, NightWeather.Fog)]
    [InlineData(61, NightWeather.Blizzard)]
    [InlineData(82, NightWeather.Blizzard)]
    [InlineData(83, NightWeather.Thunderstorm)]
    public void Weather_of_a_roll(int roll, NightWeather weather) => Assert.Equal(weather, VillageSky.RolledWeather(roll));

    [Fact]
    public void Animals_live_out_of_sight_until_somebody_comes()
    {
        using var tiny = new TinyVillage();
        var (village, wild) = (tiny.Village, tiny.Village.Wildlife);
        // Those present at the start must be outside the view, with no margin added.
        Assert.All(wild.fauna, animal => Assert.True(village.View.OutsideView(animal.at, 0)));
        tiny.Tick(3000);
        Assert.InRange(wild.fauna.Count, 1, 54);
        Assert.Equal("", tiny.Log);
    }

    static void Press(TinyVillage tiny, Key key)
    {
        // The second frame, with the key up, is needed for the next press of the same key to count
        // as a new one.
        tiny.App.Input.Keyboard!.Press(key);
        tiny.Tick();
        tiny.App.Input.Keyboard.Release(key);
        tiny.Tick();
    }

    static bool Near(Vector2 a, Vector2 b) => Vector2.Distance(a, b) < 0.1f;
}
