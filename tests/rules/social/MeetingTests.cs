/*
 * Checks how meetings are called, voted on and resolved. The ballot table covers who is ejected,
 * the next test covers a candidate who leaves during the vote, and the last one the limits on
 * calling. Votes can be cast once the discussion is over; 3,000 ms later they are counted, and
 * 1,000 ms after that play goes on.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class MeetingTests
{
    // One ballot a sign, of each player in turn: a number names a crew member, "i" the impostor, "-" is a skip, "." no ballot.
    [Theory]
    [InlineData("11022-", "")]
    [InlineData("110-..", "1")]
    [InlineData("11--..", "")]
    [InlineData("1100..", "")]
    [InlineData("1.....", "1")]
    [InlineData("......", "")]
    [InlineData("------", "")]
    [InlineData("0-----", "")]
    [InlineData("10iiii", "i")]
    public void CountsBallots(string ballots, string ejected)
    {
        // The most votes win, and skips compete like a candidate: 110- ejects crew 1 with two
        // against one and one, while 11-- is a tie of two and two and ejects nobody. A single
        // ballot is enough if the others give none.
        var match = TestMatch.Begun(players: 6);
        string Named(char sign) => sign == 'i' ? match.Impostor : match.Crew[sign - '0'];
        match.Meet(match.Crew[0]);
        string[] voters = [.. match.Roster.Keys];
        for (var i = 0; i < voters.Length; i++)
        {
            if (ballots[i] == '.') continue;
            Assert.Equal("vote_recorded", match.Vote(voters[i], ballots[i] == '-' ? "" : Named(ballots[i])));
            // A ballot is final, so even a skip cannot follow it.
            Assert.Equal("ballot_unavailable", match.Vote(voters[i], ""));
        }
        // No count may be seen while voting is still open.
        Assert.Empty(match.Rules.Meeting("p0").Result);
        match.After(3_000);
        // Ejecting the impostor ends the match and with it this phase, so the phase is compared
        // only if the match goes on.
        Assert.Equal(SocialPhase.VoteResolution, match.Rules.IsTerminal ? SocialPhase.VoteResolution : match.Rules.Phase);
        var meeting = match.Rules.Meeting("");
        Assert.Equal(ejected.Length == 0 ? ("no_ejection", "") : ("ejected", Named(ejected[0])), (meeting.Resolution, meeting.EjectedHobrinId));
        // Skips are in the result as well: 11022- must add up to six votes and not five.
        Assert.Equal(ballots.Count(each => each != '.'), meeting.Result.Sum(each => each.Votes));
        Assert.Equal(meeting.Result.OrderBy(each => each.CandidateHobrinId, StringComparer.Ordinal), meeting.Result);
        Assert.Equal(ejected == "i" ? "impostors_eliminated" : "", match.State.WinReason);
    }

    [Fact]
    public void PassesOverWhoLeftMeanwhile()
    {
        var match = TestMatch.Begun(players: 6);
        var crew = match.Crew;
        match.Meet(crew[0]);
        // crew[4] leads with three votes to one and then leaves. The votes stay in the result, but
        // the ejection passes to crew[3], the best of those still there.
        foreach (var voter in new[] { crew[0], crew[1], match.Impostor }) match.Vote(voter, crew[4]);
        match.Vote(crew[2], crew[3]);
        match.Vote(crew[4], match.Impostor);
        var told = match.Rules.ControlUnavailable(crew[4], match.Now);
        Assert.Equal(6, told.Count(each => each.Payload is SocialMeetingChangedEvent));
        match.After(3_000);
        var meeting = match.Rules.Meeting(crew[2]);
        Assert.Equal(crew[3], meeting.EjectedHobrinId);
        // The ballot that crew[4] cast for the impostor is gone with its voter, so the impostor is
        // not listed.
        Assert.Equal([(crew[3], 1u), (crew[4], 3u)], meeting.Result.Select(each => (each.CandidateHobrinId, each.Votes)));
        Assert.Equal((true, false, crew[3]), (meeting.OwnBallotSubmitted, meeting.OwnSkip, meeting.OwnCandidateHobrinId));
        Assert.Equal(SocialLife.Disconnected, meeting.Participants.Single(each => each.HobrinId == crew[4]).Life);
        match.After(1_000);
        Assert.Equal(SocialPhase.Exploration, match.Rules.Phase);
        // The finished meeting can still be read, and carries the revision of the phase that
        // followed it.
        Assert.Equal(match.State.PhaseRevision, match.Rules.Meeting("").PhaseRevision);
    }

    [Fact]
    public void LimitsMeetings()
    {
        var match = TestMatch.Begun(players: 5, TestMatch.Quick with { MeetingLimit = 3, PlayerMeetingLimit = 2, EmergencyCooldownMs = 10_000 });
        void Finish() => match.After(6_000);

        // Same position but another room, so the room alone must be enough to refuse the call.
        match.Move("p0", 0, room: "attic");
        match.Refresh();
        Assert.Equal("meeting_unavailable", match.Do("p0", new SocialCallMeetingCommand()));
        match.Move("p0", 0);
        match.Refresh();
        Assert.Equal("meeting_started", match.Do("p0", new SocialCallMeetingCommand()));
        Finish();
        Assert.Equal("meeting_unavailable", match.Do("p0", new SocialCallMeetingCommand()));
        // 6,000 + 4,000 = 10,000 ms since the first call, which is the whole cooldown: it runs on
        // during the meeting.
        match.After(4_000);
        Assert.Equal("meeting_started", match.Do("p0", new SocialCallMeetingCommand()));
        Finish();
        match.After(10_000);
        // The cooldown is over by now, so it is the personal limit of two that stops p0, while p1
        // may still call the third meeting.
        Assert.Equal("meeting_unavailable", match.Do("p0", new SocialCallMeetingCommand()));
        Assert.Equal(0u, match.Rules.OwnState("p0").RemainingMeetings);
        Assert.Equal("meeting_started", match.Do("p1", new SocialCallMeetingCommand()));
        Finish();
        Assert.Equal("meeting_unavailable", match.Do("p2", new SocialCallMeetingCommand()));
    }
}
