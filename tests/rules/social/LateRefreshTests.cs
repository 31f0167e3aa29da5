/*
 * Plays scripted random matches several times over, refreshing the rules at different intervals,
 * and demands the same answers and the same summary each time. Play draws times, players and
 * actions from a seeded Random, and Command turns an action number into a message that suits the
 * current state. A difference means that some result depends on when a deadline was noticed and
 * not on when it fell due.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class LateRefreshTests
{
    /// Whatever the server's hiccups: the same commands at the same times make the same match.
    [Fact]
    public void EndsAlikeHoweverSeldomItIsRefreshed()
    {
        var reasons = new HashSet<string>();
        // Every seed is played four times: at 10 ms as the yardstick, then at the three coarser
        // cadences.
        for (var seed = 1; seed <= 25; seed++)
        {
            var (answers, summary) = Play(seed, 10);
            reasons.Add(summary.WinReason);
            foreach (var cadence in new[] { 100, 3_000, 50_000 })
            {
                var (otherAnswers, otherSummary) = Play(seed, cadence);
                Assert.Equal(answers, otherAnswers);
                Assert.Equal(summary, otherSummary);
            }
        }
        // Guards the script itself: if the 25 seeds stopped reaching one of these endings, that
        // ending would no longer be compared.
        Assert.Superset(new HashSet<string> { "tasks_completed", "parity", "impostors_eliminated", "sabotage_expired", "match_timeout" }, reasons);
    }

    /// Everybody stays where everything is in reach, and acts at times of the script's own.
    static (List<string> Answers, SocialMatchSummary Summary) Play(int seed, int cadence)
    {
        var script = new Random(seed);
        var match = TestMatch.Begun(players: 4 + seed % 3, TestMatch.Quick with { MatchDurationMs = 240_000, SabotageTimeoutMs = 40_000 }, seed);
        // Some crews are lazier than others, and some impostors tamer.
        var (pause, killer) = (seed % 4 * 8_000 + 2_000, seed % 5 == 0);
        string[] ids = [.. match.Roster.Keys];
        var answers = new List<string>();
        while (true)
        {
            // Steps by the cadence while that stays short of the next command, then goes the exact
            // rest: 250 ms at a cadence of 100 become 100, 100 and 50. Commands thus fall at the
            // same times at any cadence, and at 50_000 there is no step between them.
            var next = match.Now + script.Next(1, pause);
            while (!match.Rules.IsTerminal && match.Now + cadence < next) match.After(cadence);
            if (!match.Rules.IsTerminal) match.After(next - match.Now);
            if (match.Rules.IsTerminal) return (answers, match.Rules.Summary()!);
            // The draws must keep their order and number, or one seed would no longer give one
            // script.
            var (who, target, action) = (ids[script.Next(ids.Length)], ids[script.Next(ids.Length)], script.Next(16));
            if (action == 0 && !killer) continue;
            // For a killer, actions 3 and 4 become kills by the impostor, whoever was drawn.
            // Refused attempts are recorded like the rest.
            if (killer && action is 3 or 4) (who, action) = (match.Impostor, 0);
            answers.Add(match.Do(who, Command(match.Rules, who, target, action)));
            // As tasks are counted by the clock, and not by the command that completes the last one.
            match.Refresh();
        }
    }

    static IMessage Command(SocialMatchAuthority rules, string who, string target, int action)
    {
        var work = rules.TaskWork(who);
        // During voting every action becomes a ballot for the target, as the other commands would
        // have no use then.
        if (rules.Phase == SocialPhase.Voting) return new SocialCastVoteCommand { MeetingId = rules.Meeting("").MeetingId, CandidateHobrinId = target };
        // Actions 0 to 2 stay possible during work; the other thirteen continue it. Without a
        // required choice the samples decide: 3 then 5 is Rising, 5 then 3 Falling, and equal ones
        // Stable.
        if (work.WorkId.Length > 0 && action > 2)
            return new SocialTaskStepCommand
            {
                WorkId = work.WorkId,
                StepRevision = work.StepRevision,
                Choice = work.RequiredChoice != SocialTaskChoice.Unspecified ? work.RequiredChoice
                    : work.SampleB > work.SampleA ? SocialTaskChoice.Rising : work.SampleB < work.SampleA ? SocialTaskChoice.Falling : SocialTaskChoice.Stable,
            };
        // Reached by actions above 2 only without work under way. In an emergency 3 to 7 become
        // repairs; otherwise the remainder picks the task, so 9 takes the first and 10 the second.
        return action switch
        {
            0 => new SocialKillCommand { TargetHobrinId = target },
            1 => new SocialSabotageCommand { TerminalEntityId = "air" },
            2 => new SocialCallMeetingCommand(),
            < 8 when rules.Emergency().Active => new SocialRepairEmergencyCommand { EmergencyId = rules.Emergency().EmergencyId },
            _ => new SocialWorkTaskCommand { TaskId = TestMatch.Tasks[action % 3].Id },
        };
    }
}
