using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// Commands with one mistake each, one after the other.
partial class SocialProtocolFaultProbe
{
    const int WrongMatch = 0, Expired = 1, StalePhase = 2, SelfTarget = 3, Replay = 4, OtherType = 5, BasicChecks = 6;

    static readonly string[] expectedReasons = ["match_mismatch", "action_expired", "phase_changed", "target_unavailable", "target_unavailable", "correlation_conflict"];

    int stage;

    /// The command that is sent twice, and the server's first answer to it.
    SocialKillCommand? selfKill;
    SocialActionResultEvent? firstReply;

    void AskBasics(NetworkSocialMatch own)
    {
        if (pendingCorrelation.Length > 0)
        {
            var answer = TakePending();
            if (answer is null && !TimedOut) return;
            var right = answer is { Accepted: false, Completed: false } && answer.ReasonCode == expectedReasons[stage]
                && answer.Action == (stage == OtherType ? SocialAction.CancelWork : SocialAction.Kill);
            if (stage == SelfTarget && right) firstReply = answer;
            if (stage == Replay) right = right && answer!.Equals(firstReply);
            EndStage(right, right ? "authoritative_outcome_verified" : "authoritative_outcome_missing_or_unexpected");
            nextSend = Now + PauseSeconds;
        }
        else if (Now >= nextSend)
        {
            var (context, command) = Wrong(own);
            if (!Ask(own, context, command)) EndStage(false, LocallyRefused);
        }
    }

    (SocialActionContext Context, IMessage Command) Wrong(NetworkSocialMatch own)
    {
        if (stage == Replay) return (selfKill!.Context, selfKill);
        if (stage == OtherType)
        {
            var taken = selfKill!.Context.Clone();
            return (taken, new SocialCancelWorkCommand { Context = taken, WorkId = taken.CorrelationId });
        }
        var context = own.Context();
        if (stage == WrongMatch) context.MatchId = Ids.New();
        if (stage == Expired) context.ExpiresAtUnixMs = App.MatchTime - 1000;
        if (stage == StalePhase) context.PhaseRevision = own.State.PhaseRevision - 1;
        var kill = new SocialKillCommand { Context = context, TargetHobrinId = own.Self };
        if (stage == SelfTarget) selfKill = kill.Clone();
        return (context, kill);
    }

    void EndStage(bool passed, string outcome)
    {
        report.checks[stage++].Complete(passed, outcome);
        pendingCorrelation = "";
    }
}
