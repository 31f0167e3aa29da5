/*
 * Runs the checks step by step and writes their outcome to the report. The basic commands go
 * first; after them, the ballot and cancel checks advance side by side. Hear stores numbered
 * copies of the server's answers, and the checks fetch theirs with Take in a later step. When all
 * checks are complete, time runs out or an exception comes, Finish closes whatever is open.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// Sends the server commands that are wrong or contradict each other, and checks that it answers each as it should.
public sealed partial class SocialProtocolFaultProbe : SocialAudit
{
    const double LifetimeSeconds = 300, ReceiptTimeoutSeconds = 10, PauseSeconds = 0.75, SaveSeconds = 0.5;
    /// <summary>
    /// Beyond this the oldest receipt is dropped, whether or not a check has fetched it.
    /// </summary>
    const int MostReceipts = 64;
    const string LocallyRefused = "local_submit_rejected";

    readonly record struct Receipt(long Sequence, SocialActionResultEvent Value);

    readonly ProtocolFaultReport report = new();
    readonly List<Receipt> receipts = [];
    /// <summary>
    /// Only ever rises. A check notes its value before sending and accepts only receipts with a
    /// higher one.
    /// </summary>
    long sequence;
    double nextSend, nextSave;

    /// The one request that the basic requests or the ballots wait for. Only answers after `pendingAfter` are its own.
    string pendingCorrelation = "";
    long pendingAfter;
    double sentAt;

    bool TimedOut => Now - sentAt >= ReceiptTimeoutSeconds;

    protected override bool Finished => report.completed;

    /// <summary>
    /// One exception ends the whole probe, and the counted failure keeps it from passing.
    /// </summary>
    protected override void Fail(Exception error)
    {
        App.Log.Exception(error);
        report.probe_failures++;
        Finish("probe_failed");
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Save();
    }

    protected override void Hear(IMessage happened)
    {
        if (happened is not SocialActionResultEvent result) return;
        receipts.Add(new(++sequence, result.Clone()));
        if (receipts.Count > MostReceipts) receipts.RemoveAt(0);
        if (result.CorrelationId == workCorrelation && workStarted && !cancelSubmitted) ackBeforeCancel = true;
    }

    protected override void Step()
    {
        Follow(NetworkSocialMatch.LocalOwner);
        // Tested before the owner, so that the probe ends in time even without a seat or with a
        // dead player, when no check advances.
        if (Now - Started >= LifetimeSeconds)
        {
            Finish("bounded_prerequisite_or_receipt_timeout");
            return;
        }
        if (Owner is { HasOwnState: true, Own.Life: SocialLife.Alive } own)
        {
            if (basicStage < BasicChecks) AskBasics(own);
            else
            {
                CheckBallot(own);
                CheckCancel(own);
            }
        }
        // With nothing left open, the empty reason isn't used by any check.
        if (Array.TrueForAll(report.checks, check => check.completed)) Finish("");
        else if (Now >= nextSave)
        {
            nextSave = Now + SaveSeconds;
            Save();
        }
    }

    /// Remembers what is asked, so that its answer is found, and asks it.
    bool Ask(NetworkSocialMatch own, SocialActionContext context, IMessage command)
    {
        (pendingCorrelation, pendingAfter, sentAt) = (context.CorrelationId, sequence, Now);
        // The request is noted before this call, so an answer that arrives during it already
        // counts as newer.
        return Send(own, command);
    }

    bool Send(NetworkSocialMatch own, IMessage command)
    {
        if (!own.Submit(command)) return false;
        report.requests_submitted++;
        return true;
    }

    /// <summary>
    /// The id alone isn't enough: the replayed kill has the same one as the first, and only the
    /// sequence tells their answers apart.
    /// </summary>
    SocialActionResultEvent? TakePending() => Take(receipt => receipt.Sequence > pendingAfter && receipt.Value.CorrelationId == pendingCorrelation);

    /// <summary>
    /// Hands out the oldest match and removes it, so that no receipt answers two questions.
    /// </summary>
    SocialActionResultEvent? Take(Predicate<Receipt> wanted)
    {
        var at = receipts.FindIndex(wanted);
        if (at < 0) return null;
        var found = receipts[at].Value;
        receipts.RemoveAt(at);
        report.matching_action_results++;
        return found;
    }

    /// What is still open has failed, and `why` says by what.
    void Finish(string why)
    {
        foreach (var check in report.checks)
            if (!check.completed) check.Complete(false, why);
        report.completed = true;
        report.passed = report.probe_failures == 0 && Array.TrueForAll(report.checks, check => check.passed);
        Save();
    }

    void Save()
    {
        report.duration_seconds = Now - Started;
        if (Write(report)) return;
        report.probe_failures++;
        // A report that couldn't be written doesn't count as passed.
        report.passed = false;
    }
}
