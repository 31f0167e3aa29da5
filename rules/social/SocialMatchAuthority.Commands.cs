/*
 * Takes one player's command from raw message to reply. Execute brings the clock up to date, reads
 * the heading and lets Answer check form, repeats and gates in that order before Run hands the
 * command to its handler. A handler returns an Outcome, which Result turns into the reply. Replies
 * from handlers are remembered per player and correlation id, so that a resent command gets its
 * old answer instead of acting twice.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// The one door for commands: form, repeats, whether the sender may act at all, then the command's own rules.
public sealed partial class SocialMatchAuthority
{
    const int MaxCommandBytes = 2_048, MaxReplays = 512;
    /// <summary>
    /// A command may expire at most 10 s after it is accepted, while its reply is kept for 30 s.
    /// One run at 100_000 has expired by 110_000 at the latest and is remembered until 130_000, so
    /// an identical resend is either answered from memory or refused as expired. Keep ReplyLife
    /// above LongestExpiry.
    /// </summary>
    const long ReplyLife = 30_000, LongestExpiry = 10_000;

    /// <summary>
    /// Shared by all players, so the limit of 512 counts everybody's replies together. Each key
    /// here is also in replayAges.
    /// </summary>
    readonly Dictionary<(string Hobrin, string Correlation), Replay> replays = [];
    // All live equally long, so the oldest go first.
    readonly Queue<(string Hobrin, string Correlation)> replayAges = [];
    readonly CommandRate rate = new();

    sealed record Replay(byte[] Hash, long Expires, SocialActionResultEvent Reply);

    /// What every command has; `InBounds` tells whether its own fields may be looked at.
    readonly record struct Heading(SocialAction Action, SocialActionContext? Context, bool InBounds = true);

    /// What a handler decides. With a work, the sender also learns where that stands.
    readonly record struct Outcome(bool Accepted, bool Completed, string Reason, Work? Work = null);

    static Outcome Done(string reason, Work? work = null) => new(true, true, reason, work);
    /// <summary>
    /// Accepted but not completed: the reply then carries the id and end time of the work that has
    /// just begun.
    /// </summary>
    static Outcome Begun(string reason, Work work) => new(true, false, reason, work);
    static Outcome Refused(string reason, Work? work = null) => new(false, false, reason, work);

    /// The sender's own result is always the last delivery.
    public IReadOnlyList<Delivery> Execute(string hobrin, IMessage? command, long at)
    {
        // Comes before any check, because the gates and handlers compare against the phase and
        // time that Tick leaves.
        Tick(at);
        // An unknown sender, an unknown command type or a missing context gets no result, as there
        // is nobody to address or no correlation id to answer to. Whatever Tick has queued is
        // still returned.
        if (command is null || Find(hobrin) is not { } caller || HeadingOf(command) is not { Context: { } context } heading) return Told();
        Tell(caller, Answer(caller, command, heading, context));
        return Told();
    }

    SocialActionResultEvent Answer(Player caller, IMessage command, Heading heading, SocialActionContext context)
    {
        // Comes before hashing and storing, so that just well-formed commands of bounded size get
        // that far. These refusals are not remembered.
        if (FormFault(caller, command, heading, context) is { } malformed) return Result(heading, Refused(malformed));

        var key = (caller.Id, context.CorrelationId);
        var hash = CommandHash.Of(command);
        // Looked up before the gates, so a resend gets its first answer even if the phase has
        // changed or the command has expired since, and it takes nothing from the rate. The same
        // id with other content is a conflict, not a repeat.
        if (replays.TryGetValue(key, out var earlier))
            return hash.AsSpan().SequenceEqual(earlier.Hash) ? earlier.Reply.Clone() : Result(heading, Refused("correlation_conflict"));
        // A command barred here leaves no entry, so the same correlation id may be tried again and
        // is judged afresh.
        if (GateFault(caller, context) is { } barred) return Result(heading, Refused(barred));

        var result = Result(heading, Run(caller, command));
        // A handler's refusal is stored as well as a success. The copy keeps the stored reply
        // apart from the one that is delivered.
        replays[key] = new(hash, now + ReplyLife, result.Clone());
        replayAges.Enqueue(key);
        return result;
    }

    string? FormFault(Player caller, IMessage command, Heading heading, SocialActionContext context) =>
        context.MatchId != MatchId ? "match_mismatch"
        : context.ConnectionGeneration != caller.Generation ? "connection_changed"
        : !Identifier(context.CorrelationId) ? "invalid_correlation"
        : command.CalculateSize() > MaxCommandBytes || !heading.InBounds ? "invalid_request"
        : null;

    /// <summary>
    /// The order matters: the rate is taken from after the free checks have passed, so a stale or
    /// late command costs the sender nothing. With now at 50_000, an expiry of 50_001 to 60_000
    /// passes.
    /// </summary>
    string? GateFault(Player caller, SocialActionContext context) =>
        IsTerminal ? "match_over"
        : !caller.Connected || !caller.IsAlive ? "action_unavailable"
        : context.PhaseRevision != state.PhaseRevision ? "phase_changed"
        : context.ExpiresAtUnixMs <= now || context.ExpiresAtUnixMs > now + LongestExpiry ? "action_expired"
        : !rate.Take(caller.Id, now) ? "rate_limited"
        : replays.Count >= MaxReplays ? "request_capacity"
        : null;

    /// <summary>
    /// Must know the same commands as HeadingOf. A type missing there is dropped in Execute; one
    /// missing just here would throw.
    /// </summary>
    Outcome Run(Player caller, IMessage command) => command switch
    {
        SocialReadyCommand ready => SetReady(caller, ready),
        SocialKillCommand kill => Kill(caller, kill),
        SocialReportBodyCommand report => ReportBody(caller, report),
        SocialCallMeetingCommand => CallMeeting(caller),
        SocialCastVoteCommand vote => CastVote(caller, vote),
        SocialWorkTaskCommand work => WorkTask(caller, work),
        SocialSabotageCommand sabotage => Sabotage(caller, sabotage),
        SocialRepairEmergencyCommand repair => RepairEmergency(caller, repair),
        SocialCancelWorkCommand cancel => CancelWork(caller, cancel),
        SocialTaskStepCommand step => StepTask(caller, step),
        _ => throw new ArgumentException("Expected a social command."),
    };

    Outcome SetReady(Player caller, SocialReadyCommand command)
    {
        if (state.Phase != SocialPhase.WaitingForPlayers) return Refused("phase_unavailable");
        caller.Ready = command.Ready;
        waitingRevision++;
        OwnChanged(caller);
        // Tried after each change of readiness; if somebody is still missing it returns without
        // effect, and the reply is the same either way.
        TryStart();
        return Done("ready_updated");
    }

    /// <summary>
    /// Checks the shape of the fields, not whether they name anything real; that is left to the
    /// handlers. A vote must be either a skip with an empty candidate or a candidate without a
    /// skip, which lets CastVote store the candidate field as it is.
    /// </summary>
    static Heading HeadingOf(IMessage command) => command switch
    {
        SocialReadyCommand each => new(SocialAction.Ready, each.Context),
        SocialKillCommand each => new(SocialAction.Kill, each.Context, HobrinIdentifier(each.TargetHobrinId)),
        SocialReportBodyCommand each => new(SocialAction.ReportBody, each.Context, Identifier(each.BodyId)),
        SocialCallMeetingCommand each => new(SocialAction.CallMeeting, each.Context),
        SocialCastVoteCommand each => new(SocialAction.CastVote, each.Context,
            Identifier(each.MeetingId) && (each.Skip ? each.CandidateHobrinId.Length == 0 : HobrinIdentifier(each.CandidateHobrinId))),
        SocialWorkTaskCommand each => new(SocialAction.WorkTask, each.Context, Identifier(each.TaskId)),
        SocialSabotageCommand each => new(SocialAction.Sabotage, each.Context, Identifier(each.TerminalEntityId)),
        SocialRepairEmergencyCommand each => new(SocialAction.RepairEmergency, each.Context, Identifier(each.EmergencyId)),
        SocialCancelWorkCommand each => new(SocialAction.CancelWork, each.Context, Identifier(each.WorkId)),
        SocialTaskStepCommand each => new(SocialAction.TaskStep, each.Context,
            Identifier(each.WorkId) && each.StepRevision != 0 && each.Choice is >= SocialTaskChoice.Confirm and <= SocialTaskChoice.Falling),
        _ => default,
    };

    /// <summary>
    /// Also answers commands whose correlation id was found invalid, so the id is cut before it is
    /// echoed. The context cannot be null here, since Execute has checked it. The phase revision is
    /// read after the handler has run and so includes what the handler changed.
    /// </summary>
    SocialActionResultEvent Result(Heading heading, Outcome outcome)
    {
        var result = new SocialActionResultEvent
        {
            MatchId = MatchId,
            CorrelationId = Cut(heading.Context!.CorrelationId, MaxIdentifier),
            Action = heading.Action,
            Accepted = outcome.Accepted,
            Completed = outcome.Completed,
            ReasonCode = outcome.Reason,
            PhaseRevision = state.PhaseRevision,
        };
        if (outcome.Work is { } work)
        {
            result.WorkId = work.Id;
            result.WorkEndsAtUnixMs = work.Ends;
            result.TaskStepRevision = work.StepRevision;
            result.TaskStepIndex = (uint)work.Step;
        }
        return result;
    }

    /// <summary>
    /// The indexer cannot miss, because a key is queued together with its entry and both are
    /// removed together.
    /// </summary>
    void ForgetReplies()
    {
        while (replayAges.TryPeek(out var oldest) && now >= replays[oldest].Expires) replays.Remove(replayAges.Dequeue());
    }
}
