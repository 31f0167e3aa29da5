/*
 * Starts the match and decides when it is won. TryStart waits until all conditions hold, then
 * deals alignments and duties by two separate shuffles and moves on to role assignment.
 * EvaluateVictory counts the living on each side and calls Finish when one of the endings applies.
 * It has to be called after each change that may decide the match.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// How a match starts and who wins it.
public sealed partial class SocialMatchAuthority
{
    const long RoleAssignmentMs = 1_000;

    /// Deals the roles once everybody in the waiting room is ready. Whoever is not there then stays outside.
    void TryStart()
    {
        var candidates = players.Where(each => each.Connected && each.IsAlive).ToArray();
        // Nothing has been changed yet, so the start can be tried again at any time. Tasks count
        // once per crew member: with 4 candidates, 1 impostor and a threshold of 8, 2 tasks give 6
        // and are too few, while 3 give 9.
        if (candidates.Length < config.MinPlayers || candidates.Length > config.MaxPlayers
            || !Array.TrueForAll(candidates, each => each.Ready && Fresh(each.Pose))
            || tasks.Length < MinTasks || tasks.Length * (candidates.Length - config.ImpostorCount) < config.TaskThreshold
            || !Array.TrueForAll(terminals, each => each.Available)) return;

        // The draws depend on the order in which they begin.
        Array.Sort(candidates, ByJoinOrder);
        // Two separate copies, so a duty says nothing about the alignment: the impostor may be
        // Engineer or Sheriff too.
        Player[] alignments = [.. candidates], duties = [.. candidates];
        Shuffle(alignments);
        Shuffle(duties);
        state.StartedAtUnixMs = now;
        state.EndsAtUnixMs = now + config.MatchDurationMs;
        foreach (var player in candidates)
        {
            player.Assigned = true;
            player.Alignment = SocialAlignment.Crew;
            player.KillReady = now + config.KillCooldownMs;
            player.SabotageReady = now + config.SabotageCooldownMs;
            player.MeetingReady = now;
        }
        // Everybody was made crew above; the front of the shuffled list is now changed.
        foreach (var player in alignments.AsSpan(0, config.ImpostorCount)) player.Alignment = SocialAlignment.Impostor;
        // Needs two candidates at least; the others keep the plain Crew duty.
        duties[0].Duty = CrewRole.Engineer;
        duties[1].Duty = CrewRole.Sheriff;
        Record("match_started", "", "", "assigned");
        Transition(SocialPhase.RoleAssignment, now + RoleAssignmentMs);
    }

    void Shuffle(Player[] values)
    {
        // Works down from the end, so that each place is settled once: four values take draws for
        // i = 3, 2 and 1. The drawn index must lie in 0 to i.
        for (var i = values.Length - 1; i > 0; i--)
        {
            var j = RandomNumber(i + 1);
            (values[i], values[j]) = (values[j], values[i]);
        }
    }

    void EvaluateVictory()
    {
        if (!Started || IsTerminal) return;
        int crew = 0, impostors = 0;
        foreach (var player in players)
        {
            // A dropped player who may still return is alive and so counts for its side.
            if (!player.Assigned || !player.IsAlive) continue;
            if (player.IsImpostor) impostors++;
            else crew++;
        }
        // The order decides when several endings apply: with one impostor and one crew member
        // left, a reached task threshold wins for the crew before parity is looked at.
        if (impostors == 0 && crew == 0) Finish(SocialAlignment.Unspecified, "all_players_lost");
        else if (impostors == 0) Finish(SocialAlignment.Crew, "impostors_eliminated");
        else if (completedTasks.Count >= config.TaskThreshold) Finish(SocialAlignment.Crew, "tasks_completed");
        else if (impostors >= crew) Finish(SocialAlignment.Impostor, "parity");
    }

    /// <summary>
    /// The id settles equal join orders. Without it the sort could leave ties in any order, and the
    /// same draws would deal other roles.
    /// </summary>
    static int ByJoinOrder(Player a, Player b) =>
        a.Pose.JoinOrder != b.Pose.JoinOrder ? a.Pose.JoinOrder.CompareTo(b.Pose.JoinOrder) : string.CompareOrdinal(a.Id, b.Id);
}
