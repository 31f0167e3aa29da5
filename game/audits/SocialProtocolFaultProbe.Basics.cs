/*
 * Sends six faulty commands in turn and compares each refusal with the one expected. AskBasics
 * keeps one request open at a time: it waits for the answer or the timeout, closes the stage,
 * pauses, and lets Wrong build the next. The last two stages build on the self-targeted kill, so
 * their order matters.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// Commands with one mistake each, one after the other.
partial class SocialProtocolFaultProbe
{
    /// <summary>
    /// These numbers index both the reasons below and the report's checks, so all three must keep
    /// the same order.
    /// </summary>
    const int WrongMatch = 0, Expired = 1, StalePhase = 2, SelfTarget = 3, Replay = 4, OtherType = 5, BasicChecks = 6;

    static readonly string[] expectedReasons = ["match_mismatch", "action_expired", "phase_changed", "target_unavailable", "target_unavailable", "correlation_conflict"];

    int basicStage;

    /// The command that is sent twice, and the server's first answer to it.
    SocialKillCommand? replayCommand;
    SocialActionResultEvent? originalReply;

    void AskBasics(NetworkSocialMatch own)
    {
        if (pendingCorrelation.Length > 0)
        {
            var answer = TakePending();
            if (answer is null && !TimedOut) return;
            var right = answer is { Accepted: false, Completed: false } && answer.ReasonCode == expectedReasons[basicStage]
                && answer.Action == (basicStage == OtherType ? SocialAction.CancelWork : SocialAction.Kill);
            // If this stage fails, no reply is kept, and the replay stage fails with it.
            if (basicStage == SelfTarget && right) originalReply = answer;
            // The whole message must be equal, not just its reason.
            if (basicStage == Replay) right = right && answer!.Equals(originalReply);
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
        // Sent with its old correlation id, which is what makes it a repeat.
        if (basicStage == Replay) return (replayCommand!.Context, replayCommand);
        if (basicStage == OtherType)
        {
            // The copy keeps the correlation id of the kill, so that one id now stands for two
            // types of command.
            var taken = replayCommand!.Context.Clone();
            return (taken, new SocialCancelWorkCommand { Context = taken, WorkId = taken.CorrelationId });
        }
        var context = own.Context();
        if (basicStage == WrongMatch) context.MatchId = Ids.New();
        if (basicStage == Expired) context.ExpiresAtUnixMs = App.MatchTime - 1000;
        // One behind the current phase: 7 becomes 6.
        if (basicStage == StalePhase) context.PhaseRevision = own.State.PhaseRevision - 1;
        var kill = new SocialKillCommand { Context = context, TargetHobrinId = own.Self };
        if (basicStage == SelfTarget) replayCommand = kill.Clone();
        return (context, kill);
    }

    void EndStage(bool passed, string outcome)
    {
        report.checks[basicStage++].Complete(passed, outcome);
        pendingCorrelation = "";
    }
}
