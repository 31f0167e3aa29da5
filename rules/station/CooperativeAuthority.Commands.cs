/*
 * Takes a participant's message and calibration commands and returns the events that follow from
 * them. Execute first moves time on with Tick, reads the ids with HeadingOf and passes the command
 * through its gates; what gets through goes to Send or Calibrate, which append to the same
 * delivery list. ReplyAmong then finds the answer, which is kept in replays under caller and
 * correlation id, so that a repeat is answered from there instead of being carried out twice.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

// The one door for commands: form, repeats, rate, then messages or the calibration task.
public sealed partial class CooperativeAuthority
{
    const long ReplyLife = 300_000;

    readonly Dictionary<(string Hobrin, string Correlation), Replay> replays = [];
    readonly CommandRate rate = new();

    sealed record Replay(byte[] Hash, IMessage Reply, long Expires);

    readonly record struct Heading(string Correlation, string Match, string Task = "", CalibrationAction Action = CalibrationAction.Unspecified);

    public IReadOnlyList<Delivery> Execute(string participantId, IMessage command, long now)
    {
        var deliveries = new List<Delivery>();
        // Time moves on even for an unknown participant, whose call can thus still return expiry
        // notices addressed to others.
        Tick(now, deliveries);
        if (!hobrins.TryGetValue(participantId, out var caller)) return deliveries;

        var heading = HeadingOf(command);
        // The order matters: a repeat is answered before the rate is charged for it. The `is var
        // hash` test matches in every case and is there to give the later branches the hash.
        // Refusals of this chain are not stored, so the same correlation id can be tried again.
        if (heading.Match != MatchId) Reject("match_mismatch");
        else if (!Limits.IsIdentifier(heading.Correlation)) Reject("invalid_correlation");
        else if (CommandHash.Of(command) is var hash && replays.TryGetValue((participantId, heading.Correlation), out var stored))
        {
            // An id reused with different content is refused, and a stored diagnostic result is
            // not repeated once the task has stopped being active.
            if (!hash.AsSpan().SequenceEqual(stored.Hash)) Reject("correlation_conflict");
            else if (stored.Reply is DiagnosticResultEvent && !Active) Reject("task_not_active");
            else deliveries.Add(new(participantId, Limits.Copy(stored.Reply)));
        }
        else if (!Limits.MakeRoom(replays, participantId, static each => each.Expires)) Reject("request_capacity");
        else if (!rate.Take(participantId, now)) Reject("rate_limited");
        else
        {
            // Tick may already have queued a delivery result for this same caller; searching from
            // here on keeps that from being stored as the answer to this command.
            var before = deliveries.Count;
            if (command is SendMessageCommand message) Send(participantId, message, now, deliveries);
            else Calibrate(caller, command, heading, now, deliveries);
            // A refusal made inside Send is stored like a success, so its repeat gets the same
            // refusal while the entry lives.
            if (ReplyAmong(deliveries, before, participantId) is { } reply)
                replays[(participantId, heading.Correlation)] = new(hash, Limits.Copy(reply), now + ReplyLife);
        }
        return deliveries;

        void Reject(string reason) => deliveries.Add(new(participantId, Rejection(command, heading, reason, now)));
    }

    /// The caller's last answer; of an inspection the one with the code comes last.
    static IMessage? ReplyAmong(List<Delivery> deliveries, int from, string caller)
    {
        for (var i = deliveries.Count - 1; i >= from; i--)
            if (deliveries[i].Recipient == caller && deliveries[i].Payload is MessageDeliveryResultEvent or CalibrationResultEvent or DiagnosticResultEvent)
                return deliveries[i].Payload;
        return null;
    }

    static Heading HeadingOf(IMessage command) => command switch
    {
        SendMessageCommand each => new(each.CorrelationId, each.MatchId, each.TaskId),
        StartCalibrationCommand each => new(each.CorrelationId, each.MatchId, "", CalibrationAction.Start),
        InspectDiagnosticCommand each => new(each.CorrelationId, each.MatchId, each.TaskId, CalibrationAction.InspectDiagnostic),
        SubmitCalibrationCommand each => new(each.CorrelationId, each.MatchId, each.TaskId, CalibrationAction.Submit),
        CancelCalibrationCommand each => new(each.CorrelationId, each.MatchId, each.TaskId, CalibrationAction.Cancel),
        _ => new("", ""),
    };

    IMessage Rejection(IMessage command, Heading heading, string reason, long now)
    {
        // The ids may be the very ones that failed the checks, so they are bounded before they are
        // echoed.
        var (correlation, taskId) = (Limits.Bound(heading.Correlation), Limits.Bound(heading.Task));
        // These are the event types ReplyAmong looks for. A refusal of another type would not be
        // stored, and its repeat would run again.
        return command switch
        {
            SendMessageCommand message => new MessageDeliveryResultEvent
            {
                CorrelationId = correlation, ReasonCode = reason, ServerUnixMs = now, Stage = MessageDeliveryStage.Rejected,
                RecipientHobrinId = Limits.Bound(message.RecipientHobrinId), TaskId = taskId, MatchId = MatchId,
            },
            InspectDiagnosticCommand => new DiagnosticResultEvent
            {
                CorrelationId = correlation, TaskId = taskId, ReasonCode = reason, Sensitive = true, MatchId = MatchId,
            },
            _ => new CalibrationResultEvent
            {
                CorrelationId = correlation, Action = heading.Action, ReasonCode = reason, TaskId = taskId,
                Status = task.Status, ServerRevision = task.ServerRevision, MatchId = MatchId,
            },
        };
    }
}
