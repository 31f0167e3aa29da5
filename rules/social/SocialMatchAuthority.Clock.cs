/*
 * Moves the match through time. Tick advances the clock, clears what has lapsed, tries to start a
 * waiting match, then has PassDeadline handle due deadlines one by one before victory is judged.
 * They share `now`, which PassDeadline sets back to the deadline in hand, so that its handlers
 * work at the time it was due.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// The rules clock. A deadline counts at its own time, however late it is noticed.
public sealed partial class SocialMatchAuthority
{
    const int MaxDeadlines = 32;
    const long Never = long.MaxValue;

    long waitingSince = -1;

    void Tick(long at)
    {
        // An earlier time than the last leaves the clock standing, so it doesn't run back from
        // tick to tick.
        now = Math.Max(now, at);
        if (waitingSince < 0) waitingSince = now;
        ForgetReplies();
        if (IsTerminal) return;
        foreach (var player in players)
            if (player is { Connected: false, TransportLostUntil: > 0 } && now >= player.TransportLostUntil) Forfeit(player, "reconnect_expired");
        // Comes before the deadlines, so that work no longer valid is ended as interrupted and not
        // as due.
        foreach (var player in players)
            if (player.Work is { } work && !WorkValid(work)) EndWork(work, false, "work_interrupted");
        if (state.Phase == SocialPhase.WaitingForPlayers)
        {
            if (now - waitingSince >= config.WaitingTimeoutMs)
            {
                Finish(SocialAlignment.Unspecified, "waiting_timeout");
                return;
            }
            TryStart();
        }
        // One deadline can lead to the next: a tick at 2000 may end a discussion due at 1000, then
        // a vote due at 1500. After 32 the rest wait for a later tick.
        for (var passed = 0; passed < MaxDeadlines && PassDeadline(); passed++) { }
        EvaluateVictory();
    }

    /// Handles the earliest deadline that has come, at the time it was due; of equal ones the first in this order.
    bool PassDeadline()
    {
        if (IsTerminal) return false;
        var match = Started ? state.EndsAtUnixMs : Never;
        var emergencyEnd = emergency is { Active: true, PausedForMeeting: false } ? emergency.EndsAtUnixMs : Never;
        // Zero stands for a phase without an end of its own, as Exploration is given below.
        var phase = state.PhaseEndsAtUnixMs > 0 ? state.PhaseEndsAtUnixMs : Never;
        var work = Never;
        foreach (var player in players) work = Math.Min(work, player.Work?.Ends ?? Never);
        var next = Math.Min(Math.Min(match, emergencyEnd), Math.Min(phase, work));
        if (next == Never || next > now) return false;

        var reached = now;
        now = next;
        try
        {
            if (next == match) Finish(SocialAlignment.Unspecified, "match_timeout");
            else if (next == emergencyEnd) Finish(SocialAlignment.Impostor, "sabotage_expired");
            else if (next == phase) EndPhase(next);
            else EndDueWork(next);
        }
        finally
        {
            // Put back even when a handler throws; otherwise the clock would stay at the old
            // deadline.
            now = reached;
        }
        return true;
    }

    void EndPhase(long deadline)
    {
        switch (state.Phase)
        {
            case SocialPhase.RoleAssignment:
                Transition(SocialPhase.Exploration, 0);
                break;
            case SocialPhase.Discussion:
                Transition(SocialPhase.Voting, meeting.VotingEndsAtUnixMs);
                break;
            case SocialPhase.Voting:
                ResolveVote(deadline);
                break;
            case SocialPhase.VoteResolution:
                ResumeEmergency(deadline);
                Transition(SocialPhase.Exploration, 0);
                break;
        }
    }
}
