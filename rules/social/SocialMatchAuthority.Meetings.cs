/*
 * Leads a meeting from its call to the count. CallMeeting and ReportBody both end in BeginMeeting,
 * which stops all work, clears the ballots, pauses any emergency and starts the discussion. During
 * voting CastVote stores one ballot with each player, and ResolveVote counts them, ejects at most
 * one player and checks for a winner. The shared meeting object holds no single ballot; Meeting
 * adds the asking player's own to a copy.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// Meetings: talk, secret ballots, and at most one ejection.
public sealed partial class SocialMatchAuthority
{
    const long ResolutionMs = 1_000;

    // Without anybody's ballot: each player's view adds its own.
    SocialMeetingObservation meeting;

    /// <summary>
    /// The id stays after a meeting is over, so the phase has to be checked as well.
    /// </summary>
    bool InMeeting => meeting.MeetingId.Length > 0 && state.Phase is SocialPhase.Discussion or SocialPhase.Voting or SocialPhase.VoteResolution;

    /// The current or last meeting; no id stands for somebody without a ballot.
    public SocialMeetingObservation Meeting(string hobrin)
    {
        var view = meeting.Clone();
        // Null means no ballot and an empty string means a skip, so the two must not be mixed up.
        // An unknown player gets the plain view.
        if (Find(hobrin)?.Ballot is not { } candidate) return view;
        view.OwnBallotSubmitted = true;
        view.OwnSkip = candidate.Length == 0;
        view.OwnCandidateHobrinId = candidate;
        return view;
    }

    void TellMeeting(Player player) => Tell(player, new SocialMeetingChangedEvent { State = Meeting(player.Id) });

    Outcome CallMeeting(Player caller)
    {
        if (state.Phase != SocialPhase.Exploration || summary.Meetings >= config.MeetingLimit || caller.MeetingsUsed >= config.PlayerMeetingLimit
            || now < caller.MeetingReady || !At(caller, Array.Find(terminals, each => each.Kind == MeetingKind))) return Refused("meeting_unavailable");
        caller.MeetingsUsed++;
        caller.MeetingReady = now + config.EmergencyCooldownMs;
        OwnChanged(caller);
        BeginMeeting(caller, "emergency_meeting");
        return Done("meeting_started");
    }

    void BeginMeeting(Player caller, string reason)
    {
        CancelAllWork("phase_changed");
        summary.Meetings++;
        meeting = new()
        {
            MatchId = MatchId,
            MeetingId = NewId(),
            DiscussionEndsAtUnixMs = now + config.DiscussionDurationMs,
            VotingEndsAtUnixMs = now + config.DiscussionDurationMs + config.VotingDurationMs,
        };
        // Cleared here and not at the end of a meeting, so that players can still see their ballot
        // in the last one.
        foreach (var player in players) player.Ballot = null;
        // Taken in the order of ids, so the list shows nothing of who joined when. The dead are
        // listed with their life.
        foreach (var player in playersById)
            if (player.Assigned) meeting.Participants.Add(new SocialMeetingParticipant { HobrinId = player.Id, DisplayName = player.Name, Life = player.Life });
        PauseEmergency();
        Record("meeting", caller.Id, "", reason);
        Transition(SocialPhase.Discussion, meeting.DiscussionEndsAtUnixMs);
    }

    /// Nobody else learns of a ballot before the count. Who was not dealt in, alive or not, has none.
    Outcome CastVote(Player caller, SocialCastVoteCommand command)
    {
        // A ballot cannot be changed once cast. For a skip the candidate is not looked up;
        // HeadingOf has made sure that it is empty.
        if (state.Phase != SocialPhase.Voting || command.MeetingId != meeting.MeetingId || caller.Ballot is not null || !caller.Living
            || !command.Skip && !TargetAlive(Find(command.CandidateHobrinId))) return Refused("ballot_unavailable");
        caller.Ballot = command.CandidateHobrinId;
        summary.Votes++;
        Record("vote", caller.Id, caller.Ballot, command.Skip ? "skip" : "cast");
        return Done("vote_recorded");
    }

    void ResolveVote(long deadline)
    {
        // Ordinal order makes the list of results the same whatever order the voters are in, and
        // puts the skips, under the empty id, first.
        var tallies = new SortedDictionary<string, uint>(StringComparer.Ordinal);
        foreach (var player in players)
            if (player.Ballot is { } candidate) tallies[candidate] = tallies.GetValueOrDefault(candidate) + 1;

        // Who left since is counted, but cannot be ejected any more.
        Player? ejected = null;
        // Skips set the mark to beat. With 2 skips, 2 votes for A and 3 for B, A merely ties and B
        // is ejected; with 3 each for A and B nobody is.
        var most = tallies.GetValueOrDefault("");
        foreach (var (id, votes) in tallies)
        {
            meeting.Result.Add(new SocialVoteTally { CandidateHobrinId = id, Votes = votes });
            // A candidate who is gone does not raise the mark: 4 votes for one who left do not
            // shield another who has 3 against 2 skips.
            if (votes < most || Find(id) is not { } candidate || !TargetAlive(candidate)) continue;
            // A tie clears the earlier leader but keeps the mark, so a later candidate with more
            // votes can still be ejected.
            ejected = votes > most ? candidate : null;
            most = votes;
        }
        meeting.Resolution = ejected is null ? "no_ejection" : "ejected";
        meeting.EjectedHobrinId = ejected?.Id ?? "";
        if (ejected is not null)
        {
            // The resolution is filled in before this and the phase is still Voting, so Eliminate
            // updates the participant and sends everybody a meeting with the result in it.
            Eliminate(ejected, SocialLife.Ejected);
            Record("ejection", ejected.Id, "", "ejected");
        }
        // Counted from the deadline of the vote, not from now, so a late call does not lengthen
        // the phase.
        Transition(SocialPhase.VoteResolution, deadline + ResolutionMs);
        // Must follow the transition: a match finished before it would be moved from GameOver back
        // to VoteResolution.
        EvaluateVictory();
    }
}
