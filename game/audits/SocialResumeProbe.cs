/*
 * Checks that a client which loses its connection during exploration gets the same seat back under
 * a higher connection generation. Until the loss, Step calls Prepare, which notes the seat and
 * starts CheckBusy once. When that has set the ready time, NoteLoss accepts a disconnect, and Step
 * turns to resuming and then to Compare. Compare passes the audit only after the state is
 * complete, the character rests and Hear has seen a command of the old generation refused.
 */
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// Loses its connection in the middle of a match and comes back to the same seat. Whoever started it watches the report,
/// and cuts the line when its stage is "ready_for_udp_blackhole".
public sealed class SocialResumeProbe : SocialAudit
{
    const double LifetimeSeconds = 220, RetrySeconds = 2, ArmSeconds = 3, StillSeconds = 2, SaveSeconds = 0.25;
    const float StandingSpeedSquared = 0.0025f;
    /// <summary>
    /// Rest needs both this many samples and StillSeconds, so neither a few quick frames nor one
    /// long gap is enough.
    /// </summary>
    const int StillFrames = 4;

    /// With a shorter cooldown a kill could spoil the audit.
    const uint ShortestCooldownMs = 120_000;

    /// What has to be the same afterwards.
    sealed record Seat(string Hobrin, string Match, SocialAlignment Alignment, CrewRole Duty);

    readonly ResumeReport report = new();
    MatchSession? session;
    /// <summary>
    /// The seat and generation as last seen before the loss; Compare depends on both.
    /// </summary>
    Seat? before;
    ulong generation;
    /// <summary>
    /// The last ready command from the waiting phase, kept to be sent again after the resume.
    /// </summary>
    SocialReadyCommand? oldIntent;
    bool busyCheckStarted, staleSent;
    double nextReady, nextResume, nextSave, stableSince;

    protected override bool Finished => report.completed;

    protected override void Fail(Exception error)
    {
        App.Log.Exception(error);
        Finish(false, "probe_failed");
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        // The session is null if none was ever found, and then there is nothing to unsubscribe
        // from.
        if (session is not null) session.Disconnected -= NoteLoss;
    }

    protected override void Step()
    {
        if (Now - Started > LifetimeSeconds)
        {
            Finish(false, "bounded_prerequisite_or_reconnect_timeout");
            return;
        }
        if (session is null)
        {
            // Looked for at each step until there is one, then kept, so the handler is added only
            // once.
            session = App.Scenes.First<MatchSession>();
            if (session is null) return;
            session.Disconnected += NoteLoss;
        }
        Follow(NetworkSocialMatch.LocalOwner);
        var own = Owner is { HasOwnState: true } ? Owner : null;
        // This flag is never taken back, so after the loss Prepare can't overwrite the seat that
        // is to be compared.
        if (report.disconnect_observed)
        {
            if (session.IsConnected && own is not null) Compare(own);
            else if (session.CanResume && Now >= nextResume)
            {
                // Attempts are at least RetrySeconds apart: after one at 30.0, the next comes at
                // 32.0 or later.
                nextResume = Now + RetrySeconds;
                report.reconnect_attempts++;
                session.ResumeConnection();
            }
        }
        else if (own is null) return;
        else Prepare(own, session);
        // Finish has saved the final report already.
        if (report.completed || Now < nextSave) return;
        nextSave = Now + SaveSeconds;
        Save();
    }

    void Prepare(NetworkSocialMatch own, MatchSession match)
    {
        if (Now < nextReady) return;
        if (own.State.Phase == SocialPhase.WaitingForPlayers)
        {
            nextReady = Now + RetrySeconds;
            // Each try has a fresh context, and only the latest command is kept.
            oldIntent = new() { Context = own.Context(), Ready = true };
            own.Submit(oldIntent);
        }
        if (own is not { State.Phase: SocialPhase.Exploration, Own.Life: SocialLife.Alive } || !match.HasPrivateResumeCredential) return;

        report.credential_memory_ready = true;
        report.public_kill_cooldown_ms = own.State.KillCooldownMs;
        // In milliseconds, so the least is two minutes: 90000 would end the audit here.
        if (report.public_kill_cooldown_ms < ShortestCooldownMs)
        {
            Finish(false, "public_cooldown_profile_too_short");
            return;
        }
        // Noted anew at each step up to the loss, which is why it stands before the return for a
        // check already begun.
        before = SeatOf(own);
        generation = own.Own.ConnectionGeneration;
        if (busyCheckStarted) return;
        busyCheckStarted = true;
        StartRoutine(CheckBusy(match));
    }

    /// A seat whose player is there can't be taken.
    IEnumerator<IWait> CheckBusy(MatchSession match)
    {
        yield return Wait.Seconds(ArmSeconds);
        // Waits for the inner routine to end, because its callback sets the flag that is read
        // below.
        yield return StartRoutine(match.ProbeConnectedResumeRejected(rejected => report.connected_resume_rejected = rejected));
        // The time limit may have ended the audit during the wait. Going on would replace the
        // final stage with the ready one.
        if (report.completed) yield break;
        if (report.connected_resume_rejected)
        {
            (report.stage, report.ready_at_unix_ms) = ("ready_for_udp_blackhole", App.Clock.UtcMs);
            Save();
        }
        else Finish(false, "connected_resume_not_rejected");
    }

    void NoteLoss(string reason)
    {
        // A loss before the ready time is set doesn't count, and Step goes on preparing. A further
        // loss before the end replaces the time and stage.
        if (report.ready_at_unix_ms == 0 || report.completed) return;
        (report.disconnect_observed, report.disconnected_at_unix_ms, report.stage) = (true, App.Clock.UtcMs, "transport_disconnected");
        Save();
    }

    /// <summary>
    /// Runs at each step after the resume until the audit ends, so the values in the report follow
    /// the latest state.
    /// </summary>
    void Compare(NetworkSocialMatch own)
    {
        var seat = SeatOf(own);
        report.same_hobrin = seat.Hobrin == before!.Hobrin;
        report.same_match = seat.Match == before.Match;
        report.same_private_assignment = (seat.Alignment, seat.Duty) == (before.Alignment, before.Duty);
        report.alive_preserved = own.Own.Life == SocialLife.Alive;
        report.higher_generation = own.Own.ConnectionGeneration > generation;
        report.resumed_during_exploration = own.State.Phase == SocialPhase.Exploration;
        // Tasks, work and waiting players must name both the old hobrin and the old match; meeting
        // and emergency are compared by match only.
        report.hydrated = IsOurs(own.Tasks.RecipientHobrinId, own.Tasks.MatchId) && IsOurs(own.TaskWork.RecipientHobrinId, own.TaskWork.MatchId)
            && IsOurs(own.Waiting.RecipientHobrinId, own.Waiting.MatchId) && own.Meeting.MatchId == before.Match && own.Emergency.MatchId == before.Match;

        // A wrong seat, life, generation or phase ends the audit at once, whereas missing state
        // below is waited for until the time limit.
        if (report is not { same_hobrin: true, same_match: true, same_private_assignment: true, alive_preserved: true, higher_generation: true, resumed_during_exploration: true })
        {
            Finish(false, "resumed_identity_life_or_generation_mismatch");
            return;
        }
        if (!report.hydrated) return;
        report.stage = "resumed_hydrated";
        // Keeps the first moment at which all state was there, though this line is reached again
        // at later steps.
        if (report.resumed_at_unix_ms == 0) report.resumed_at_unix_ms = App.Clock.UtcMs;
        if (!staleSent) SendStale(own);
        FollowStillness(own);
        // The two may come true in either order, as the refusal arrives through Hear.
        if (report is { own_client_stopped: true, stale_generation_rejected: true }) Finish(true, "authoritative_resume_verified");

        bool IsOurs(string recipient, string match) => recipient == before.Hobrin && match == before.Match;
    }

    /// As if a command of the lost connection had arrived only now.
    void SendStale(NetworkSocialMatch own)
    {
        // Set before sending, since Hear ignores every refusal until then.
        staleSent = true;
        // Whoever never saw the waiting phase has no old command, and gets one with a current
        // context.
        oldIntent ??= new() { Context = own.Context(), Ready = true };
        // Makes even a current context stale: if the generation was 3 and is now 4, the command
        // says 3.
        oldIntent.Context.ConnectionGeneration = generation;
        own.Submit(oldIntent);
    }

    void FollowStillness(NetworkSocialMatch own)
    {
        // A single moving sample starts both the count and the time again.
        if (!StandsStill(CharacterOf(own), StandingSpeedSquared))
        {
            (stableSince, report.stationary_samples, report.stationary_seconds) = (0, 0, 0);
            return;
        }
        // The first resting sample gives zero seconds. From 50.0 on, the time is enough at 52.0 if
        // four samples have come.
        if (stableSince == 0) stableSince = Now;
        report.stationary_samples++;
        report.stationary_seconds = Now - stableSince;
        report.own_client_stopped = report.stationary_samples >= StillFrames && report.stationary_seconds >= StillSeconds;
    }

    protected override void Hear(IMessage happened)
    {
        // The correlation id ties the refusal to the stale command, so that another refused ready
        // command can't pass for it.
        if (staleSent && happened is SocialActionResultEvent { Action: SocialAction.Ready, Accepted: false, Completed: false, ReasonCode: "connection_changed" } result
            && result.CorrelationId == oldIntent!.Context.CorrelationId) report.stale_generation_rejected = true;
    }

    static Seat SeatOf(NetworkSocialMatch own) => new(own.Self, own.State.MatchId, own.Own.Alignment, own.Own.Duty);

    /// <summary>
    /// Completes the report for good or ill; that this code still runs is what the last flag
    /// records.
    /// </summary>
    void Finish(bool passed, string reason)
    {
        (report.completed, report.passed, report.reason_code, report.stage, report.process_kept_alive) = (true, passed, reason, "completed", true);
        Save();
    }

    void Save()
    {
        (report.created_at_unix_ms, report.duration_seconds) = (App.Clock.UtcMs, Now - Started);
        Write(report, end: "");
    }
}
