/*
 * Checks what SocialMatchAuthority accepts when it is built and when SetWorld hands it terminals
 * and tasks. Each table row holds one configuration or world with its expected verdict, and a
 * refusal must carry the exact message, so rewording a message in the rules breaks these tests.
 * TestMatch supplies a valid id, terminals and tasks, which the world rows then alter. The last
 * test begins a match first, because SetWorld takes fewer changes once roles are dealt.
 */
using Pelmora.HobrinProtocol.V1;
using static Pelmora.Rules.Social.SocialMatchAuthority;

namespace Pelmora.Rules.Social;

public class ConstructionTests
{
    const string Refused = "Invalid bounded social match configuration.";

    /// <summary>
    /// The first flag is the verdict without a seed, the second the verdict with one. They differ
    /// only for DiscussionDurationMs = 5_000, which passes just with a seed. VisibilityRadius may
    /// equal KillDistance (2.0 and 2.0) but not fall below it (1.9).
    /// </summary>
    public static TheoryData<Configuration, bool, bool> Configurations => new()
    {
        { new(), true, true },
        { new() { KillDistance = 2.0, VisibilityRadius = 2.0 }, true, true },
        { new() { KillDistance = 2.0, VisibilityRadius = 1.9 }, false, false },
        { new() { KillDistance = double.NaN }, false, false },
        { new() { InteractionRadius = double.PositiveInfinity }, false, false },
        { new() { DiscussionDurationMs = 5_000 }, false, true },
        { new() { SabotageTimeoutMs = 9_999 }, false, false },
        { new() { MatchDurationMs = 30_000 }, false, false },
        { new() { MinPlayers = 3 }, false, false },
        { new() { MinPlayers = 6, MaxPlayers = 5 }, false, false },
        { new() { MaxPlayers = 99 }, false, false },
        { new() { ImpostorCount = 2 }, false, false },
        { new() { PlayerMeetingLimit = 3, MeetingLimit = 2 }, false, false },
    };

    [Theory, MemberData(nameof(Configurations), DisableDiscoveryEnumeration = true)]
    public void BoundsItsConfiguration(Configuration configuration, bool normal, bool seeded)
    {
        // The cast makes the tuples hold a nullable int, so that null can stand beside 7 and means
        // no seed.
        foreach (var (seed, accepted) in new[] { ((int?)null, normal), (7, seeded) })
        {
            var error = Record.Exception(() => new SocialMatchAuthority(TestMatch.Id, configuration, seed));
            // Record.Exception gives null when nothing is thrown, so null is the expected message
            // of an accepted configuration.
            Assert.Equal(accepted ? null : Refused, error?.Message);
        }
    }

    /// <summary>
    /// A GUID with dashes, 31 digits, 32 signs ending in g, and null. Assert.Throws wants exactly
    /// ArgumentException, so an ArgumentNullException would fail, and so would naming the
    /// parameter, which .NET appends to the message.
    /// </summary>
    [Theory]
    [InlineData("01234567-89ab-cdef-0123-456789abcdef"), InlineData("0123456789abcdef0123456789abcde"), InlineData("0123456789abcdef0123456789abcdeg"), InlineData(null)]
    public void WantsAMatchId(string? id) =>
        Assert.Equal("Expected server match GUID.", Assert.Throws<ArgumentException>(() => new SocialMatchAuthority(id!)).Message);

    public static TheoryData<string, Terminal[], TaskDefinition[], bool> Worlds
    {
        get
        {
            Terminal[] terminals = TestMatch.Terminals;
            TaskDefinition[] tasks = TestMatch.Tasks;
            // Ids run t0, t1 and so on, so added terminals never clash with one another and the
            // two counting rows differ in nothing but the count.
            Terminal Task(int i) => new() { Id = $"t{i}", Kind = "task", Room = "hall" };
            // Limits are tried from both sides: 4 + 12 = 16 terminals pass and 4 + 13 = 17 do not,
            // a Radius of 5 passes and 5.5 does not. Three tasks pass, while two, or 3 + 3 = 6
            // with distinct ids, are refused.
            return new()
            {
                { "the test station", terminals, tasks, true },
                { "sixteen terminals", [.. terminals, .. Enumerable.Range(0, 12).Select(Task)], tasks, true },
                { "seventeen terminals", [.. terminals, .. Enumerable.Range(0, 13).Select(Task)], tasks, false },
                { "two tasks", terminals, tasks[..2], false },
                { "six tasks", terminals, [.. tasks, .. tasks.Select(each => each with { Id = each.Id + "2" })], false },
                { "equal task ids", terminals, [.. tasks, tasks[0]], false },
                { "equal terminal ids", [.. terminals, terminals[2]], tasks, false },
                { "two meeting tables", [.. terminals, terminals[0] with { Id = "table2" }], tasks, false },
                { "no life support", [.. terminals.Where(each => each.Kind != "life-support")], tasks, false },
                { "a task at the meeting table", terminals, [.. tasks[..2], tasks[2] with { TerminalId = "table" }], false },
                { "a task without mechanic", terminals, [.. tasks[..2], tasks[2] with { Mechanic = SocialTaskMechanic.Unspecified }], false },
                { "a radius of 5", [.. terminals[..3], terminals[3] with { Radius = 5 }], tasks, true },
                { "a radius of 5.5", [.. terminals[..3], terminals[3] with { Radius = 5.5 }], tasks, false },
                { "an id with a space", [.. terminals, Task(0) with { Id = "a b" }], tasks, false },
                { "a terminal nowhere", [.. terminals, Task(0) with { X = double.NaN }], tasks, false },
                { "a missing terminal", [.. terminals, null!], tasks, false },
            };
        }
    }

    [Theory, MemberData(nameof(Worlds), DisableDiscoveryEnumeration = true)]
    public void BoundsItsWorld(string world, Terminal[] terminals, TaskDefinition[] tasks, bool accepted)
    {
        var error = Record.Exception(() => new SocialMatchAuthority(TestMatch.Id).SetWorld(terminals, tasks));
        // The pattern binds tighter than ==, so accepted is compared with (error is null). The
        // row's name serves as the failure message, as the arrays would not tell which row failed.
        Assert.True(accepted == error is null, world);
        if (!accepted) Assert.Equal("Expected bounded authored social terminals and tasks.", error!.Message);
    }

    [Theory, InlineData(9, true), InlineData(10, false)]
    public void WantsEnoughTasksForTheThreshold(int threshold, bool accepted)
    {
        // Built outside Record.Exception, so the constructor has to take a threshold of 10 as
        // well. The refusal must come from SetWorld, where the tasks to count against it are first
        // known.
        var rules = new SocialMatchAuthority(TestMatch.Id, new() { TaskThreshold = threshold });
        var error = Record.Exception(() => rules.SetWorld(TestMatch.Terminals, TestMatch.Tasks));
        Assert.Equal(accepted ? null : "Task threshold exceeds the minimum admitted Crew assignment capacity.", error?.Message);
    }

    [Fact]
    public void KeepsItsTasksOnceRolesAreDealt()
    {
        var match = TestMatch.Begun();
        // The same ids in another order, with other positions and availability, are still accepted
        // after the deal, and the new X must show in the tasks p0 already holds.
        match.Rules.SetWorld(TestMatch.Terminals.Reverse().Select(each => each with { X = 3, Available = false }), TestMatch.Tasks.Reverse());
        Assert.All(match.Rules.Tasks("p0").Tasks, each => Assert.Equal(3, each.X));

        // Only the third task's mechanic changes here; its id and terminal stay. That alone counts
        // as another identity and is refused.
        TaskDefinition[] other = [.. TestMatch.Tasks[..2], TestMatch.Tasks[2] with { Mechanic = SocialTaskMechanic.MaintenanceHold }];
        var error = Assert.Throws<InvalidOperationException>(() => match.Rules.SetWorld(TestMatch.Terminals, other));
        Assert.Equal("Social world identities are immutable after assignment.", error.Message);
    }
}
