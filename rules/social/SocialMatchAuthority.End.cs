/*
 * Closes the match and keeps its history. Other methods add entries through Record and raise the
 * counters in summary while the match runs. Finish settles the result once, fills in the players
 * and sends each player a copy; from then on Summary hands out copies too.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// The end of the match, and the record of it that is kept from the start.
public sealed partial class SocialMatchAuthority
{
    const int MaxReplay = 256;

    readonly SocialMatchSummary summary;

    /// None before the match is over.
    public SocialMatchSummary? Summary() => IsTerminal ? summary.Clone() : null;

    void Finish(SocialAlignment winner, string reason)
    {
        // The first result stands; later calls change nothing.
        if (IsTerminal) return;
        CancelAllWork("match_over");
        state.WinningSide = winner;
        state.WinReason = reason;
        ClearEmergency();
        // Entered before the summary is copied for the players, so that it is part of what they
        // receive.
        Record("match_ended", "", "", reason);
        Transition(SocialPhase.GameOver, 0);

        summary.WinningSide = winner;
        summary.WinReason = reason;
        // Capped at the planned end, since the call may come late: started at 1_000_000 with its
        // end at 1_900_000, a match finished at 1_900_250 lasted 900_000. One that never started
        // lasted 0.
        summary.DurationMs = Started ? Math.Max(0, Math.Min(now, state.EndsAtUnixMs) - state.StartedAtUnixMs) : 0;
        summary.CrewTasksCompleted = (uint)completedTasks.Count;
        // Late spectators and others who were not dealt in are left out. FindAll makes a new list,
        // so sorting it does not disturb the order of players.
        var assigned = players.FindAll(each => each.Assigned);
        assigned.Sort(ByJoinOrder);
        // Survival runs to the elimination, or to now for those still in. If nobody wins, the side
        // is Unspecified and TeamWon is false for all.
        foreach (var player in assigned)
            summary.Players.Add(new SocialFinalPlayer
            {
                HobrinId = player.Id,
                DisplayName = player.Name,
                Alignment = player.Alignment,
                Duty = player.Duty,
                Life = player.Life,
                SurvivalMs = Math.Max(0, (player.EliminatedAt > 0 ? player.EliminatedAt : now) - state.StartedAtUnixMs),
                TeamWon = winner != SocialAlignment.Unspecified && winner == player.Alignment,
                Survived = player.IsAlive,
            });
        foreach (var player in players) Tell(player, new SocialMatchEndedEvent { Summary = summary.Clone() });
    }

    void Record(string kind, string hobrin, string target, string outcome)
    {
        // Past 256 entries the history stops and is marked as cut short, while the counters in
        // summary go on.
        if (summary.Replay.Count >= MaxReplay)
        {
            summary.ReplayTruncated = true;
            return;
        }
        summary.Replay.Add(new SocialReplayEntry
        {
            Sequence = (ulong)summary.Replay.Count + 1,
            ElapsedMs = Started ? Math.Max(0, now - state.StartedAtUnixMs) : 0,
            Kind = kind,
            HobrinId = hobrin,
            TargetId = target,
            Outcome = outcome,
        });
    }
}
