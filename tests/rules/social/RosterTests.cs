/*
 * Tests who gets into a match and what becomes of those who leave it: waiting and dealing roles,
 * refused rosters, lost and resumed connections, the end for lack of players, and latecomers. Each
 * test edits the Roster of a TestMatch, which the rules learn of only at the next Refresh or
 * After. Removing an entry stands for a lost connection, and putting one back with a new
 * generation for an attempt to return. The clock moves only through After, so limits can be tested
 * to the millisecond.
 */
using Pelmora.HobrinProtocol.V1;
using static Pelmora.Rules.Social.SocialMatchAuthority;

namespace Pelmora.Rules.Social;

public class RosterTests
{
    [Fact]
    public void DealsRolesWhenEverybodyIsReady()
    {
        var match = new TestMatch(players: 5);
        // The last player, p4, is held back, so four of five are ready and nothing may begin yet.
        foreach (var id in match.Roster.Keys.SkipLast(1)) match.Do(id, new SocialReadyCommand { Ready = true });
        Assert.Equal(4u, match.Rules.Waiting("p0").ReadyCount);
        Assert.False(match.Rules.Started);

        var told = match.Send("p4", new SocialReadyCommand { Ready = true });
        Assert.Equal(SocialPhase.RoleAssignment, match.Rules.Phase);
        Assert.Equal(match.Now + 1_000, match.State.PhaseEndsAtUnixMs);
        // The own readiness, then the phase for everybody, then each one's own state, then the answer.
        Assert.Equal(["own", .. Enumerable.Repeat("match", 5), .. Enumerable.Repeat("own", 5), "result"], told.Select(each => each.Payload switch
        {
            SocialMatchChangedEvent => "match",
            SocialOwnStateChangedEvent => "own",
            SocialActionResultEvent => "result",
            var other => other.Descriptor.Name,
        }));
        var states = match.Roster.Keys.Select(match.Rules.OwnState).ToArray();
        // Among five players there is exactly one impostor, one engineer and one sheriff,
        // whichever ids they fall on.
        Assert.Single(states, each => each.Alignment == SocialAlignment.Impostor);
        Assert.Single(states, each => each.Duty == CrewRole.Engineer);
        Assert.Single(states, each => each.Duty == CrewRole.Sheriff);
        Assert.All(states, each => Assert.Equal(each.Alignment == SocialAlignment.Impostor, each.KillReadyAtUnixMs > 0));
        // Once roles are dealt, the waiting list has to be empty.
        Assert.Empty(match.Rules.Waiting("p0").Players);
    }

    /// <summary>
    /// Each row spoils one condition for a start before the players report ready; the rest of the
    /// match is in order.
    /// </summary>
    public static TheoryData<string, int, Action<TestMatch>> Hindrances => new()
    {
        { "three players", 3, _ => { } },
        { "seven players", 7, _ => { } },
        { "somebody too fast to be true", 4, match => match.Roster["p0"] = match.Roster["p0"] with { VelocityX = 2_000 } },
        { "somebody nowhere", 4, match => match.Roster["p0"] = match.Roster["p0"] with { X = double.NaN } },
        { "a stale pose", 4, match => match.Roster["p0"] = match.Roster["p0"] with { PoseFresh = false } },
        { "a broken terminal", 4, match => match.Rules.SetWorld([TestMatch.Terminals[0] with { Available = false }, .. TestMatch.Terminals[1..]], TestMatch.Tasks) },
    };

    /// <summary>
    /// The rows hold delegates, which the test runner can't serialize, so they are enumerated only
    /// when the test runs.
    /// </summary>
    [Theory, MemberData(nameof(Hindrances), DisableDiscoveryEnumeration = true)]
    public void WaitsAndGivesUp(string why, int players, Action<TestMatch> hinder)
    {
        var match = new TestMatch(players);
        hinder(match);
        match.Refresh();
        foreach (var id in match.Roster.Keys) match.Do(id, new SocialReadyCommand { Ready = true });
        // The constructor's refresh began the wait, and the clock has stood still since. After
        // 299,999 ms the match still waits; one more makes 300,000 and ends it.
        match.After(299_999);
        Assert.True(match.Rules.Phase == SocialPhase.WaitingForPlayers, why);
        match.After(1);
        var summary = match.Rules.Summary()!;
        // No roles were dealt, so there is no winner, no playing time and no player to list.
        Assert.Equal(("waiting_timeout", SocialAlignment.Unspecified, 0L, 0),
            (summary.WinReason, summary.WinningSide, summary.DurationMs, summary.Players.Count));
        Assert.Equal(["match_ended", "phase"], summary.Replay.Select(each => each.Kind));
        Assert.Equal("GameOver", summary.Replay[^1].Outcome);
    }

    /// A room can hold more people than its match wants: then they must see why it doesn't begin.
    [Fact]
    public void NamesEverybodyWhoWaits() =>
        Assert.Equal(6, new TestMatch(players: 6, TestMatch.Quick with { MaxPlayers = 4 }).Rules.Waiting("p0").Players.Count);

    [Fact]
    public void RefusesAWrongRoster()
    {
        var match = new TestMatch();
        Participant[] four = [.. match.Roster.Values];
        // In turn: a duplicate, a null entry, an id with a space, an id of 129 characters, and 17
        // distinct people.
        Participant[][] wrong =
        [
            [.. four, four[0]], [.. four, null!], [.. four, new() { Id = "a b" }], [.. four, new() { Id = new('a', 129) }],
            [.. Enumerable.Range(0, 17).Select(i => new Participant { Id = $"q{i}" })],
        ];
        // The time given is 8,000,000 ms ahead of the match, far past the 300,000 ms of waiting.
        // As the match still waits with its four players afterwards, a refused roster has changed
        // neither the members nor the clock.
        Assert.All(wrong, roster =>
            Assert.Equal("Expected distinct bounded approved identities.",
                Assert.Throws<ArgumentException>(() => match.Rules.Refresh(roster, 9_000_000)).Message));
        Assert.Equal("approved", Assert.Throws<ArgumentNullException>(() => match.Rules.Refresh(null!, 9_000_000)).ParamName);
        Assert.Equal(4, match.Rules.Waiting("p0").Players.Count);
        Assert.False(match.Rules.IsTerminal);
    }

    [Fact]
    public void KeepsThePlaceOfADroppedPlayer()
    {
        var match = TestMatch.Begun(players: 5);
        var (dropped, other) = (match.Crew[0], match.Crew[1]);
        // Kept from before the move and the drop, as the base for each attempt to return.
        var seat = match.Roster[dropped];
        match.Roster[dropped] = seat with { X = 0.25, VelocityX = 1 };
        match.Refresh();
        Assert.Equal("work_started", match.Do(dropped, new SocialWorkTaskCommand { TaskId = "hold" }));
        match.Roster.Remove(dropped);
        var told = match.After(100);
        // The answer is still addressed to the player who is gone, because the work ended through
        // its absence.
        Assert.Contains(told, each => each.Recipient == dropped && each.Payload is SocialActionResultEvent { ReasonCode: "work_interrupted" });

        var left = match.Rules.VisibleWorld(other, match.Now).Hobrins.Single(each => each.HobrinId == dropped);
        // The others see it where it was last, but at rest: the velocity of 1 is gone. It sees
        // nobody itself.
        Assert.Equal((0.25f, 0f), (left.X, left.VelocityX));
        Assert.Empty(match.Rules.VisibleWorld(dropped, match.Now).Hobrins);
        // A suspended player can still be moved from outside, without getting its seat back.
        match.Rules.RefreshSuspendedPose(new() { Id = dropped, Room = "hall", X = 0.75 });
        Assert.True(match.Rules.IsVisible(other, dropped));
        Assert.Equal(0.75f, match.Rules.VisibleWorld(other, match.Now).Hobrins.Single(each => each.HobrinId == dropped).X);

        // Neither the old generation nor an unproven newer one gets the seat back.
        foreach (var stranger in new[] { seat with { AuthenticatedResume = true }, seat with { ConnectionGeneration = 2 } })
        {
            match.Roster[dropped] = stranger;
            match.After(100);
            Assert.False(match.Rules.CanMove(dropped));
        }
        match.Roster[dropped] = seat with { AuthenticatedResume = true, ConnectionGeneration = 2, ConnectionEpoch = 9 };
        match.After(100);
        Assert.True(match.Rules.CanMove(dropped));
        Assert.Equal(2ul, match.Rules.OwnState(dropped).ConnectionGeneration);
    }

    [Fact]
    public void GivesUpThePlaceAfterTheGrace()
    {
        var match = TestMatch.Begun(players: 5);
        var dropped = match.Crew[0];
        var seat = match.Roster[dropped];
        // A new connection under the same id means that the old one was lost.
        match.Roster[dropped] = seat with { ConnectionEpoch = 9 };
        match.Refresh();
        Assert.False(match.Rules.CanMove(dropped));
        // The grace runs from the refresh that noticed the new epoch: alive after 29,999 ms, out
        // at 30,000. From then on even a proven newer generation comes too late.
        match.After(29_999);
        Assert.Equal(SocialLife.Alive, match.Rules.Life(dropped));
        match.After(1);
        Assert.Equal(SocialLife.Disconnected, match.Rules.Life(dropped));
        match.Roster[dropped] = seat with { AuthenticatedResume = true, ConnectionGeneration = 5 };
        match.Refresh();
        Assert.False(match.Rules.CanMove(dropped));
        Assert.Equal(SocialLife.Disconnected, match.Rules.Life(dropped));
    }

    [Fact]
    public void EndsWithoutItsImpostor()
    {
        var match = TestMatch.Begun();
        // Takes effect at once, without any grace, and each of the four players is told of the
        // end.
        var told = match.Rules.ControlUnavailable(match.Impostor, match.Now);
        Assert.Equal("impostors_eliminated", match.State.WinReason);
        Assert.Equal(4, told.Count(each => each.Payload is SocialMatchEndedEvent));
        Assert.Empty(match.Rules.ControlUnavailable("stranger", match.Now));

        match = TestMatch.Begun();
        var crew = match.Crew;
        foreach (var id in crew.Take(2))
        {
            // The rules must see this flag while the player is still present, hence the refresh
            // before the removal. Without it the two would be suspended for the grace period
            // instead of being out.
            match.Roster[id] = match.Roster[id] with { ResumeEligible = false };
            match.Refresh();
        }
        match.Roster.Remove(crew[0]);
        match.Roster.Remove(crew[1]);
        // Four players less two crew leaves one crew against one impostor, which is parity.
        match.Refresh();
        Assert.Equal("parity", match.State.WinReason);
        Assert.Equal(["connection_lost", "connection_lost"],
            match.Rules.Summary()!.Replay.Where(each => each.Kind == "disconnect").Select(each => each.Outcome));
    }

    [Fact]
    public void LetsLatecomersWatchOnly()
    {
        var match = TestMatch.Begun();
        match.Join("late");
        match.Refresh();
        Assert.Equal(SocialLife.Spectator, match.Rules.OwnState("late").Life);
        Assert.Equal("action_unavailable", match.Do("late", new SocialCallMeetingCommand()));
        // Each round swaps the last guest for a new one; the first removal finds nobody and does
        // nothing. The rules remember those who left: 4 players, the latecomer and guests 0 to 26
        // make 32, and guest 27 is no longer admitted. Revision zero is what a stranger gets.
        for (var i = 0; i < 40; i++)
        {
            match.Roster.Remove($"guest{i - 1}");
            match.Join($"guest{i}");
            match.Refresh();
        }
        Assert.NotEqual(0ul, match.Rules.OwnState("guest26").ServerRevision);
        Assert.Equal(0ul, match.Rules.OwnState("guest27").ServerRevision);
    }

    /// Whoever is away while roles are dealt stays alive but outside: its ballot must not decide the match.
    [Fact]
    public void KeepsOutsidersFromTheVote()
    {
        var match = new TestMatch(players: 5);
        var seat = match.Roster["p4"];
        match.Roster.Remove("p4");
        match.Refresh();
        // Readies only those still in the roster, so roles go to four while p4 is away.
        match.Begin();
        match.Roster["p4"] = seat with { AuthenticatedResume = true, ConnectionGeneration = 2 };
        match.Refresh();
        Assert.Equal((SocialLife.Alive, false), (match.Rules.Life("p4"), match.Rules.Assigned("p4")));
        match.Meet(match.Crew[0]);
        Assert.Equal("ballot_unavailable", match.Vote("p4", match.Impostor));
        // The whole voting time passes without a valid ballot, so nobody is ejected. The refused
        // vote against the impostor would otherwise have been the only one.
        match.After(3_000);
        Assert.Equal("no_ejection", match.Rules.Meeting("").Resolution);
    }
}
