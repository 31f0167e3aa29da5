/*
 * Follows a sabotage from its start to repair, expiry or a pause for a meeting. Sabotaged brings a
 * match to a running emergency at terminal air, and Repair sends a repair for whichever emergency
 * is current. The tests then move the clock, often past a deadline in one jump, and check that
 * results are dated by the deadline and not by the moment it was noticed.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class EmergencyTests
{
    /// <summary>
    /// The two refusals, a crew member's try and a terminal that cannot be sabotaged, must cost the
    /// impostor nothing, as the third command succeeds right after them.
    /// </summary>
    static TestMatch Sabotaged(int players = 5)
    {
        var match = TestMatch.Begun(players);
        match.After(1_000);
        Assert.Equal("sabotage_unavailable", match.Do(match.Crew[0], new SocialSabotageCommand { TerminalEntityId = "air" }));
        Assert.Equal("sabotage_unavailable", match.Do(match.Impostor, new SocialSabotageCommand { TerminalEntityId = "table" }));
        Assert.Equal("sabotage_started", match.Do(match.Impostor, new SocialSabotageCommand { TerminalEntityId = "air" }));
        return match;
    }

    static string Repair(TestMatch match, string who) => match.Do(who, new SocialRepairEmergencyCommand { EmergencyId = match.Rules.Emergency().EmergencyId });

    [Fact]
    public void EndsTheMatchUnlessRepaired()
    {
        var match = Sabotaged();
        var started = match.Now;
        match.After(149_999);
        Assert.Equal(1, match.Rules.Emergency().RemainingMs);
        // This jump passes the deadline by 4,999 ms. The summary's duration must still end at the
        // deadline, 150,000 ms after the sabotage began.
        match.After(5_000);
        Assert.Equal(("sabotage_expired", SocialAlignment.Impostor), (match.State.WinReason, match.State.WinningSide));
        Assert.Equal(started + 150_000 - match.State.StartedAtUnixMs, match.Rules.Summary()!.DurationMs);
        Assert.False(match.Rules.Emergency().Active);
    }

    [Fact]
    public void IsRepairedByTheFirstToFinish()
    {
        var match = Sabotaged();
        var crew = match.Crew;
        Assert.Equal("repair_unavailable", Repair(match, match.Impostor));
        Assert.Equal("work_started", Repair(match, crew[0]));
        // A repair under way is not reported as task work, so the work id stays empty.
        Assert.Equal("", match.Rules.TaskWork(crew[0]).WorkId);
        match.After(1_000);
        Assert.Equal("work_started", Repair(match, crew[1]));
        var told = match.After(11_000);
        // Both repairs end within this one step, but the emergency is restored once: crew[1] is
        // told so first, and crew[0] merely hears that the work is completed.
        Assert.Equal([(crew[1], "emergency_restored"), (crew[0], "work_completed")],
            told.Where(each => each.Payload is SocialActionResultEvent).Select(each => (each.Recipient, ((SocialActionResultEvent)each.Payload).ReasonCode)));
        var emergency = match.Rules.Emergency();
        // An emergency that is over keeps its terminal, so Active is what tells whether it still
        // runs.
        Assert.Equal((false, 0L, "air"), (emergency.Active, emergency.RemainingMs, emergency.TerminalEntityId));
        Assert.Equal("repair_unavailable", Repair(match, crew[2]));
    }

    [Fact]
    public void WaitsForMeetings()
    {
        var match = Sabotaged();
        match.After(110_000);
        // The meeting has to cut this repair short. If it went on afterwards, it would restore the
        // emergency and the expiry below would never come.
        Repair(match, match.Crew[1]);
        match.Do(match.Crew[0], new SocialCallMeetingCommand());
        match.After(5_500);
        var emergency = match.Rules.Emergency();
        // While paused there is no deadline, hence 0, and the rest is frozen at 150,000 - 110,000
        // = 40,000 ms.
        Assert.Equal((true, 0L, 40_000L), (emergency.PausedForMeeting, emergency.EndsAtUnixMs, emergency.RemainingMs));
        // Noticed late, it goes on from the end of the vote all the same.
        match.After(2_500);
        // 5,500 + 2,500 = 8,000 ms have passed since the call and the meeting takes 6,000, so
        // 2,000 are charged: 40,000 - 2,000 = 38,000.
        Assert.Equal(38_000, match.Rules.Emergency().RemainingMs);
        match.After(38_000);
        Assert.Equal("sabotage_expired", match.State.WinReason);
    }

    /// Of what falls due in the same millisecond, the end of the match comes first, then the emergency, and repairs last.
    [Theory, InlineData(30_000, false, "match_timeout"), InlineData(10_000, true, "sabotage_expired"), InlineData(10_001, true, "")]
    public void BreaksTies(int timeout, bool repaired, string reason)
    {
        var match = TestMatch.Begun(configuration: TestMatch.Quick with { MatchDurationMs = 60_000, SabotageTimeoutMs = timeout, WorkDurationMs = 10_000 });
        // Jumps to exactly 30,000 ms before the match ends, so a timeout of 30_000 falls due
        // together with the match. With 10_000 the expiry meets the repair, and with 10_001 the
        // repair is one millisecond earlier and saves the match.
        match.After(match.State.EndsAtUnixMs - 30_000 - match.Now);
        match.Do(match.Impostor, new SocialSabotageCommand { TerminalEntityId = "air" });
        if (repaired) Assert.Equal("work_started", Repair(match, match.Crew[0]));
        match.After(timeout);
        Assert.Equal(reason, match.State.WinReason);
    }
}
