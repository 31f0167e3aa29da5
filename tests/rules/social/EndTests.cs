/*
 * Checks the summary a match leaves behind: its totals, its players and the replay of what
 * happened. One test plays a short match from kill to ejection and compares the whole record, the
 * other overfills the replay to find its bound. Summary is null until the match has ended.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class EndTests
{
    [Fact]
    public void SumsUpTheMatch()
    {
        var match = TestMatch.Begun(players: 5);
        var (impostor, crew) = (match.Impostor, match.Crew);
        Assert.Null(match.Rules.Summary());
        match.Join("late");
        match.After(4_000);
        match.Kill(crew[0]);
        match.Do(crew[1], new SocialReportBodyCommand { BodyId = match.Rules.BodyStates()[0].BodyId });
        match.After(2_000);
        foreach (var id in crew[1..]) match.Vote(id, impostor);
        // The clock moves without a refresh, so the end is noticed about a minute late. Duration
        // and replay must still say 10,000 ms.
        match.Now += 60_000;
        var told = match.Refresh();

        var summary = match.Rules.Summary()!;
        // Six are told, the five players and the late joiner, though the summary's player list
        // below leaves the latter out.
        Assert.Equal(6, told.Count(each => each.Payload is SocialMatchEndedEvent ended && ended.Summary.Equals(summary)));
        Assert.Equal(("SocialDeduction", "impostors_eliminated", SocialAlignment.Crew, 10_000L),
            (summary.Mode, summary.WinReason, summary.WinningSide, summary.DurationMs));
        Assert.Equal((1u, 1u, 1u, 3u), (summary.Kills, summary.BodyReports, summary.Meetings, summary.Votes));
        Assert.Equal(match.Roster.Keys.Take(5), summary.Players.Select(each => each.HobrinId));
        // A dead crew member still wins with the team, so crew[0] has TeamWon but not Survived.
        // The ejected impostor has neither.
        Assert.All(summary.Players, each => Assert.Equal(
            (each.HobrinId != impostor, each.HobrinId != impostor && each.HobrinId != crew[0]), (each.TeamWon, each.Survived)));
        Assert.Equal(5_000, summary.Players.Single(each => each.HobrinId == crew[0]).SurvivalMs);
        Assert.Equal(
            ["match_started", "phase", "phase", "kill", "meeting", "phase", "phase", "vote", "vote", "vote", "ejection", "phase", "match_ended", "phase"],
            summary.Replay.Select(each => each.Kind));
        // Entry 11 is the phase after the ejection. The kill came at 5,000 ms, and discussion
        // (2,000) and voting (3,000) bring it to 10,000.
        Assert.Equal((10_000L, "VoteResolution"), (summary.Replay[11].ElapsedMs, summary.Replay[11].Outcome));
        Assert.Equal("match_over", match.Do(crew[1], new SocialCallMeetingCommand()));
    }

    [Fact]
    public void KeepsABoundedRecord()
    {
        var match = TestMatch.Begun(configuration: TestMatch.Quick with { WorkDurationMs = 1_000 });
        var (impostor, crew) = (match.Impostor, match.Crew[0]);
        // Each round has to restore the emergency before the next sabotage can start, which is why
        // work takes just 1,000 ms here.
        for (var i = 0; i < 130; i++)
        {
            match.After(1_000);
            Assert.Equal("sabotage_started", match.Do(impostor, new SocialSabotageCommand { TerminalEntityId = "air" }));
            match.Do(crew, new SocialRepairEmergencyCommand { EmergencyId = match.Rules.Emergency().EmergencyId });
            match.After(1_000);
        }
        match.Rules.ControlUnavailable(impostor, match.Now);
        var summary = match.Rules.Summary()!;
        // The earliest entries are kept and later ones dropped: the last sequence number is 256,
        // and the end of the match is missing from the replay although the summary exists.
        Assert.Equal((256, 256ul, true), (summary.Replay.Count, summary.Replay[^1].Sequence, summary.ReplayTruncated));
        Assert.DoesNotContain(summary.Replay, each => each.Kind == "match_ended");
    }
}
