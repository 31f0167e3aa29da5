/*
 * Makes sure that a first ballot is in, sends one that contradicts it, and passes only if the
 * second is refused and the first still stands. CheckBallot goes from Open through AwaitFirst to
 * JudgeSecond, one call per step, guided by two flags. It uses the same pending request as the
 * basic commands, which works because those have all ended before it is first called.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// A second ballot must not replace the first.
partial class SocialProtocolFaultProbe
{
    bool voteStarted, voteSecondSent, ballotSkip;
    string ballotCandidate = "", ballotMeeting = "";
    ulong ballotPhase;

    ProtocolCheck BallotCheck => report.checks[6];

    void CheckBallot(NetworkSocialMatch own)
    {
        if (BallotCheck.completed) return;
        if (!voteStarted) Open(own);
        else if (voteSecondSent) JudgeSecond(own);
        else AwaitFirst(own);
    }

    void Open(NetworkSocialMatch own)
    {
        if (own.State.Phase != SocialPhase.Voting || own.Meeting.MeetingId.Length == 0) return;
        // Set before anything is sent, so that the meeting and phase noted here stay the ones that
        // later steps compare with.
        voteStarted = true;
        (ballotMeeting, ballotPhase) = (own.Meeting.MeetingId, own.State.PhaseRevision);
        // A ballot cast already serves as the first. Nothing is pending then, and AwaitFirst goes
        // straight on to the second.
        if (own.Meeting.OwnBallotSubmitted) return;
        var context = own.Context();
        if (!Ask(own, context, new SocialCastVoteCommand { Context = context, MeetingId = ballotMeeting, Skip = true })) EndBallot(false, LocallyRefused);
    }

    void AwaitFirst(NetworkSocialMatch own)
    {
        if (own.State.Phase != SocialPhase.Voting || own.State.PhaseRevision != ballotPhase || own.Meeting.MeetingId != ballotMeeting)
        {
            EndBallot(false, "voting_ended_before_second_ballot");
            return;
        }
        if (pendingCorrelation.Length > 0)
        {
            var answer = TakePending();
            if (answer is null && !TimedOut) return;
            if (answer is not { Accepted: true, Action: SocialAction.CastVote, ReasonCode: "vote_recorded" })
            {
                EndBallot(false, "initial_ballot_not_accepted");
                return;
            }
            pendingCorrelation = "";
            nextSend = Now + PauseSeconds;
        }
        // The accepted answer isn't enough: the meeting state must show the ballot too, since its
        // content is copied next.
        if (Now < nextSend || !own.Meeting.OwnBallotSubmitted) return;

        (ballotCandidate, ballotSkip, voteSecondSent) = (own.Meeting.OwnCandidateHobrinId, own.Meeting.OwnSkip, true);
        var context = own.Context();
        // Always the opposite: after a skip it names the own hobrin, after a candidate it skips.
        var second = new SocialCastVoteCommand { Context = context, MeetingId = ballotMeeting, Skip = !ballotSkip, CandidateHobrinId = ballotSkip ? own.Self : "" };
        if (!Ask(own, context, second)) EndBallot(false, LocallyRefused);
    }

    void JudgeSecond(NetworkSocialMatch own)
    {
        var answer = TakePending();
        if (answer is null && !TimedOut) return;
        // The refusal must carry the phase of the first ballot, and the state must still hold the
        // same choice.
        var kept = answer is { Accepted: false, Action: SocialAction.CastVote, ReasonCode: "ballot_unavailable" } && answer.PhaseRevision == ballotPhase
            && own.Meeting.OwnBallotSubmitted && own.Meeting.OwnSkip == ballotSkip && own.Meeting.OwnCandidateHobrinId == ballotCandidate;
        EndBallot(kept, kept ? "authoritative_final_ballot_preserved" : "authoritative_ballot_outcome_missing_or_unexpected");
    }

    void EndBallot(bool passed, string outcome)
    {
        BallotCheck.Complete(passed, outcome);
        pendingCorrelation = "";
    }
}
