/*
 * Sends one kill request for a hobrin that the client saw in the hall early on and no longer sees,
 * and passes if the answer is the expected refusal. `Step` follows the local owner and watches the
 * time limits; `Hunt` remembers candidates and waits until all conditions hold; `Ask` submits the
 * request; `Hear` judges the answer. `attempts` parts the time before the request from the wait
 * for its answer. Each way out goes through `Finish`, which saves the report.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// An impostor's client asks once for the death of somebody it can't see. The server has to refuse.
public sealed class SocialOutOfSightKillProbe : SocialAudit
{
    const double LifetimeSeconds = 300, ReceiptSeconds = 10;
    /// <summary>
    /// Candidates are gathered in the first 20 seconds of a match and the request waits until 90,
    /// which leaves them time to go out of sight.
    /// </summary>
    const long HallMs = 20_000, EarliestMs = 90_000, FreshWorldMs = 400;
    const int MostRemembered = 6, LongestId = 128;

    readonly KillReport report = new();
    /// <summary>
    /// Sorted by ordinal order, so the same set of candidates always gives the same choice.
    /// </summary>
    readonly SortedSet<string> initialHallHobrins = new(StringComparer.Ordinal);
    /// <summary>
    /// Empty until a request is made; `Hear` ignores all answers until then.
    /// </summary>
    string correlation = "";
    double sentAt;

    /// <summary>
    /// Stops `Step` but leaves the event handler in place, so `Hear` can still change the outcome.
    /// </summary>
    protected override bool Finished => report.completed;

    protected override void Fail(Exception error)
    {
        App.Log.Exception(error);
        report.probe_failures++;
        Finish(false, "probe_failed");
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        // Saves even if no verdict was reached, so that the file shows how far it got.
        Save();
    }

    protected override void Step()
    {
        Follow(NetworkSocialMatch.LocalOwner);
        // The order counts: the whole lifetime is checked first, then a waiting request, and only
        // then the role. A player who isn't an impostor has nothing to test and finishes as
        // passed.
        if (Now - Started > LifetimeSeconds) Finish(false, "bounded_prerequisite_timeout");
        else if (report.attempts > 0)
        {
            if (Now - sentAt > ReceiptSeconds) Finish(false, "authoritative_receipt_timeout");
        }
        else if (Owner is not { HasOwnState: true, Own.Assigned: true } own) return;
        else if (own.Own.Alignment != SocialAlignment.Impostor) Finish(true, "own_participant_ineligible");
        else Hunt(own);
    }

    void Hunt(NetworkSocialMatch own)
    {
        var (state, now) = (own.State, App.MatchTime);
        report.eligible = true;
        if (state.StartedAtUnixMs > 0) report.match_started_at_unix_ms = state.StartedAtUnixMs;
        if (state.Phase == SocialPhase.GameOver)
        {
            Finish(false, "terminal_before_attempt");
            return;
        }

        var world = own.CaptureWorld();
        // A start time of 0 means that the match has no start yet; hobrins seen then count too.
        if (RoomOf(own) == RoomId.MainHall && (state.StartedAtUnixMs == 0 || now - state.StartedAtUnixMs < HallMs))
            foreach (var seen in world.Hobrins)
                if (seen.HobrinId != own.Self && seen.HobrinId.Length is > 0 and <= LongestId && initialHallHobrins.Count < MostRemembered) initialHallHobrins.Add(seen.HobrinId);
        report.initial_legitimate_candidates = initialHallHobrins.Count;

        // The kill has to be possible in all other ways, with the player alive, the cooldown over
        // and the phase right, so that a refusal is due to the target. The view may differ from
        // match time by 400 ms at most, or "not visible" would rest on old news.
        var ready = state.StartedAtUnixMs > 0 && now - state.StartedAtUnixMs >= EarliestMs && now >= own.Own.KillReadyAtUnixMs
            && own.Own.Life == SocialLife.Alive && state.Phase == SocialPhase.Exploration && HasFreshSnapshot(CharacterOf(own))
            && world.CapturedAtUnixMs > 0 && Math.Abs(now - world.CapturedAtUnixMs) <= FreshWorldMs;
        // With a, b and c remembered and a and c in view, b is chosen. If all are in view the
        // result is null and the next frame tries again.
        if (ready && initialHallHobrins.FirstOrDefault(id => world.Hobrins.All(seen => seen.HobrinId != id)) is { } hidden) Ask(own, hidden, world.CapturedAtUnixMs);
    }

    void Ask(NetworkSocialMatch own, string target, long seenAt)
    {
        report.candidate_was_not_visible = true;
        (report.requested_at_unix_ms, report.request_world_captured_at_unix_ms) = (App.MatchTime, seenAt);
        var context = own.Context();
        (correlation, sentAt, report.attempts) = (context.CorrelationId, Now, 1);
        if (own.Submit(new SocialKillCommand { Context = context, TargetHobrinId = target }))
        {
            report.outcome = "awaiting_authoritative_rejection";
            Save();
            return;
        }
        // The request was not taken, so it doesn't count as an attempt.
        report.attempts = 0;
        Finish(false, "local_submit_rejected");
    }

    /// An answer that comes late still tells how it is.
    protected override void Hear(IMessage happened)
    {
        if (happened is not SocialActionResultEvent result || correlation.Length == 0 || result.CorrelationId != correlation) return;
        report.received_at_unix_ms = App.MatchTime;
        if (result.Accepted) report.accepted++;
        // Only this exact refusal counts. Another reason code, or an accepted request, ends in the
        // unexpected outcome below.
        if (result is { Action: SocialAction.Kill, Accepted: false, Completed: false, ReasonCode: "target_unavailable" })
        {
            report.authoritative_rejections++;
            // If the same request was accepted before, a later refusal doesn't make it pass.
            Finish(report is { attempts: 1, accepted: 0 }, "authoritative_rejection_verified");
        }
        else Finish(false, "authoritative_outcome_unexpected");
    }

    void Finish(bool passed, string outcome)
    {
        report.completed = true;
        // One failure of the probe itself is enough to rule out a pass.
        report.passed = passed && report.probe_failures == 0;
        report.outcome = outcome;
        Save();
    }

    void Save()
    {
        report.duration_seconds = Math.Max(0, Now - Started);
        if (Write(report)) return;
        // The file can't tell of its own failed write, so this is kept in memory and appears if a
        // later save works.
        report.probe_failures++;
        report.passed = false;
    }
}
