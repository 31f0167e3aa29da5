/*
 * Tests what a player can see and whom it can talk to. Each test starts from a begun TestMatch in
 * which everybody stands at the origin, moves some players or blocks the view, and then asks the
 * rules directly. Moves count only after a Refresh or After, while the sight callback is asked
 * anew at each query.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class SightTests
{
    [Fact]
    public void SeesAsFarAsTheRadiusAndNoFurther()
    {
        // Captured by the callback, so changing it later blocks the view without a refresh.
        var clear = true;
        var match = TestMatch.Begun(canSee: (_, _, _) => clear);
        match.Move("p1", 3.5);
        match.Move("p2", 3.51);
        match.Refresh();
        // The radius is inclusive: 3.5 is seen and 3.51 isn't.
        Assert.Equal((true, false), (match.Rules.IsVisible("p0", "p1"), match.Rules.IsVisible("p0", "p2")));
        Assert.False(match.Rules.IsVisible("p0", "p0"));
        var world = match.Rules.VisibleWorld("p0", 77);
        Assert.Equal(["p1", "p3"], world.Hobrins.Select(each => each.HobrinId));
        Assert.Equal(["air", "bench", "mast", "table"], world.Interactables.Select(each => each.EntityId));
        // In the order of the ids above. Only the mast sets a radius, 1.5; the others show the
        // default of 1.25.
        Assert.Equal([1.25f, 1.25f, 1.5f, 1.25f], world.Interactables.Select(each => each.Radius));
        // Each call for a known player raises the revision by one, so two reads are never equal.
        Assert.Equal(world.ServerRevision + 1, match.Rules.VisibleWorld("p0", 77).ServerRevision);

        clear = false;
        Assert.False(match.Rules.IsVisible("p0", "p1"));
        Assert.Empty(match.Rules.VisibleWorld("p0", 77).Interactables);
        // A blocked view also keeps the player from the task, though the bench is only 0.5 away.
        Assert.Equal("task_unavailable", match.Do("p0", new SocialWorkTaskCommand { TaskId = "hold" }));
    }

    [Fact]
    public void ShowsStrangersNothing()
    {
        var match = TestMatch.Begun();
        // Longer than an id may be; the answer echoes only its first 128 characters.
        var long_ = new string('x', 200);
        var own = match.Rules.OwnState(long_);
        Assert.Equal((128, SocialLife.Spectator, 0ul), (own.HobrinId.Length, own.Life, own.ConnectionGeneration));
        Assert.Equal((0ul, 0), (match.Rules.VisibleWorld(long_, 1).ServerRevision, match.Rules.VisibleWorld(long_, 1).Hobrins.Count));
        Assert.Empty(match.Rules.Tasks(long_).Tasks);
        Assert.Empty(match.Rules.Bodies(long_));
        Assert.Equal(0ul, match.Rules.TaskWork(long_).ServerRevision);
    }

    [Fact]
    public void LetsPlayersTalkWhereTheyMay()
    {
        var match = TestMatch.Begun(players: 6);
        var (impostor, crew) = (match.Impostor, match.Crew);
        // Five is beyond the sight of 3.5, so this player is out of hearing for direct and
        // proximity talk.
        match.Move(crew[1], 5);
        // Passes the new position on and waits out the kill cooldown of 1,000 ms, without which
        // the kill would be refused.
        match.After(1_000);
        match.Kill(crew[0]);
        // Speaker, recipient, channel; in exploration, in a meeting.
        (string, string?, string?, bool, bool)[] cases =
        [
            (crew[2], impostor, "direct", true, false), (crew[2], crew[1], "direct", false, false), (crew[2], "", "direct", false, false),
            (crew[2], "", "proximity", true, false), (crew[2], impostor, "proximity", true, false), (crew[2], crew[1], "proximity", false, false),
            (crew[2], "", "discussion", false, true), (crew[2], crew[1], "discussion", false, true), (crew[2], crew[0], "discussion", false, false),
            (crew[0], "", "proximity", false, false), (crew[0], "", "discussion", false, false), (crew[2], "", "station", false, false),
            (crew[2], null, "proximity", false, false), (crew[2], "", null, false, false),
        ];
        // The same table is checked twice, before and during a meeting. Then only discussion
        // works, at any distance, and the dead player neither speaks nor is spoken to.
        Assert.All(cases, each => Assert.Equal(each.Item4, match.Rules.CanCommunicate(each.Item1, each.Item2, each.Item3)));
        match.Do(crew[2], new SocialCallMeetingCommand());
        Assert.All(cases, each => Assert.Equal(each.Item5, match.Rules.CanCommunicate(each.Item1, each.Item2, each.Item3)));
    }
}
