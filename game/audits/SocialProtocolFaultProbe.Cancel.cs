/*
 * Orders a task and takes it back within the same step, then checks that the work began, was
 * interrupted and is gone. CheckCancel waits for a moment when a task is in reach and the
 * character rests, and OrderAndCancel sends both commands once. JudgeCancel gathers the answers
 * over later steps by their own two correlation ids, so this check can run beside the ballot's
 * pending request.
 */
using System.Numerics;
using Pelmora.Engine.Collision;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// Whoever takes an order back before he has heard that it began has nothing to do afterwards.
partial class SocialProtocolFaultProbe
{
    /// <summary>
    /// The square of a speed of 0.05.
    /// </summary>
    const float StandingSpeedSquared = 0.0025f;

    string workCorrelation = "", cancelCorrelation = "";
    long workAfter;
    double workSentAt;
    bool workStarted, cancelSubmitted, ackBeforeCancel;
    bool workAccepted, workInterrupted, workCompleted, cancelAccepted;

    ProtocolCheck CancelCheck => report.checks[7];

    void CheckCancel(NetworkSocialMatch own)
    {
        if (CancelCheck.completed) return;
        if (workStarted) JudgeCancel(own);
        else if (own.State.Phase == SocialPhase.Exploration && own.ActiveWorkId.Length == 0 && Now >= nextSend
            && StandsStill(CharacterOf(own), StandingSpeedSquared) && TaskInReach(own) is { } task) OrderAndCancel(own, task.TaskId);
    }

    static SocialTask? TaskInReach(NetworkSocialMatch own)
    {
        var center = CharacterOf(own).AuthoritativePosition + own.SceneObject.Get<CapsuleCollider>()!.Offset;
        var around = own.CaptureWorld().Interactables;
        // The smaller radius decides: with 1.5 for the terminal and 2 for the match, a distance of
        // 1.8 is too far.
        return own.Tasks.Tasks.FirstOrDefault(task => !task.Completed && around.Any(each => each.EntityId == task.TerminalEntityId
            && Vector2.Distance(center, new(each.X, each.Y)) <= Math.Min(each.Radius, own.State.InteractionRadius)));
    }

    void OrderAndCancel(NetworkSocialMatch own, string task)
    {
        // Both contexts are made first, because the cancel command names the work by the order's
        // correlation id.
        var (order, cancel) = (own.Context(), own.Context());
        (workCorrelation, cancelCorrelation) = (order.CorrelationId, cancel.CorrelationId);
        (workStarted, workSentAt, workAfter) = (true, Now, sequence);
        if (Send(own, new SocialWorkTaskCommand { Context = order, TaskId = task }))
        {
            // Set before the cancel is sent. Until then, Hear takes any answer to the order as one
            // that came too early and spoils the check.
            cancelSubmitted = true;
            if (Send(own, new SocialCancelWorkCommand { Context = cancel, WorkId = workCorrelation })) return;
        }
        CancelCheck.Complete(false, LocallyRefused);
    }

    void JudgeCancel(NetworkSocialMatch own)
    {
        // Take removes what it finds, so the loop ends once no answer to either command is left.
        while (Take(each => each.Sequence > workAfter && (each.Value.CorrelationId == workCorrelation || each.Value.CorrelationId == cancelCorrelation)) is { } result)
        {
            if (result.CorrelationId == cancelCorrelation)
                cancelAccepted |= result is { Action: SocialAction.CancelWork, Accepted: true, Completed: true, ReasonCode: "work_cancelled" };
            else
            {
                workCompleted |= result.Completed;
                workAccepted |= result is { Action: SocialAction.WorkTask, Accepted: true, Completed: false, ReasonCode: "work_started" };
                // The order is answered twice under one id, first as started and then as
                // cancelled, so each answer sets its own flag.
                workInterrupted |= result is { Action: SocialAction.WorkTask, Accepted: false, Completed: false, ReasonCode: "work_cancelled" };
            }
        }
        var heardAll = workAccepted && workInterrupted && cancelAccepted;
        var spoiled = workCompleted || ackBeforeCancel;
        // A completed order or an early answer ends the check at once; otherwise it waits for all
        // three answers, at most ReceiptTimeoutSeconds.
        if (!heardAll && !spoiled && Now - workSentAt < ReceiptTimeoutSeconds) return;
        var stopped = heardAll && !spoiled && own.ActiveWorkId.Length == 0;
        CancelCheck.Complete(stopped, stopped ? "ordinary_work_cancelled_before_start_ack" : "authoritative_cancel_outcome_missing_or_unexpected");
    }
}
