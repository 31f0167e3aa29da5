/*
 * Admits the commands of the incident game, from choosing a role to filing the report, and returns
 * the events they cause. Execute lets Tick advance the engine, has FormFault check the command,
 * and answers a known correlation id through Repeat; a new command goes to Handle, which picks the
 * handler by type and incident state. The last reply to the caller is then stored in replays with
 * the hash of its command. CacheReply and ForgetReplies change that store afterwards, the first to
 * bring a reply up to date, the second to drop entries.
 */
using System.Text;
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

// The one door for commands: form, repeats, rate, then the handler.
public sealed partial class IncidentAuthority
{
    /// <summary>
    /// CommandBytes and ExplanationBytes are encoded sizes, CircuitLength counts characters, and
    /// EvidenceIds is the number of ids in one report.
    /// </summary>
    const int CommandBytes = 4096, CircuitLength = 32, EvidenceIds = 8, ExplanationBytes = 512;

    readonly Dictionary<(string Hobrin, string Correlation), Replay> replays = [];
    readonly CommandRate rate = new();

    sealed record Replay(byte[] Hash, IMessage Reply, long Expires)
    {
        /// Evidence is read again only by the duty holder it belongs to.
        public bool IsPrivate => Reply is DiagnosticEvidenceEvent or SecurityEvidenceEvent;

        /// <summary>
        /// The 0 for other replies has no effect in Repeat, which asks for the expiry of private
        /// ones alone.
        /// </summary>
        public long EvidenceExpires => Reply switch
        {
            DiagnosticEvidenceEvent reply => reply.ExpiresAtUnixMs,
            SecurityEvidenceEvent reply => reply.ExpiresAtUnixMs,
            _ => 0,
        };
    }

    /// <summary>
    /// Incident stays null for commands that belong to no incident, which lets them pass the length
    /// check in FormFault.
    /// </summary>
    readonly record struct Heading(string Correlation, string Match, string? Incident = null);

    public IReadOnlyList<Delivery> Execute(string participantId, IMessage? command, long now)
    {
        var deliveries = new List<Delivery>();
        Tick(now, deliveries);
        // Tick has already run, so a null command or an unknown participant still moves the engine
        // on and may return its events.
        if (command is null || !hobrins.TryGetValue(participantId, out var caller)) return deliveries;

        var heading = HeadingOf(command);
        var fault = FormFault(command, heading);
        var key = (participantId, heading.Correlation);
        // Refusals from here down to the rate limit are not stored, so the id stays free for
        // another try. Repeats are answered before the rate is charged. From the rate on, lastNow
        // is used instead of now, because Tick does not let time go back.
        if (fault.Length > 0) deliveries.Add(new(participantId, Rejection(participantId, command, fault)));
        else if (CommandHash.Of(command) is var hash && replays.TryGetValue(key, out var stored))
            deliveries.Add(new(participantId, Repeat(participantId, command, hash, stored)));
        else if (!Limits.MakeRoom(replays, participantId, static each => each.Expires))
            deliveries.Add(new(participantId, Rejection(participantId, command, "request_capacity")));
        else if (!rate.Take(participantId, lastNow)) deliveries.Add(new(participantId, Rejection(participantId, command, "rate_limited")));
        else
        {
            var before = deliveries.Count;
            Handle(caller, command, heading, lastNow, deliveries);
            // The search covers the whole list, so a hit below `before` is an event queued by Tick
            // and not the answer; -1 for no hit fails the same test.
            var reply = deliveries.FindLastIndex(each => each.Recipient == participantId && IsReply(each.Payload));
            // An incident ends at its detection plus the same IncidentTtlMs, so a reply given
            // during an incident does not expire before that incident does.
            if (reply >= before) replays[key] = new(hash, Limits.Copy(deliveries[reply].Payload), lastNow + scenario.IncidentTtlMs);
        }
        return deliveries;
    }

    void Handle(Participant caller, IMessage command, Heading heading, long at, List<Delivery> deliveries)
    {
        switch (command)
        {
            // Roles and overrides carry no incident id and so come before the test for one.
            case SelectRoleCommand select: SelectRole(caller.Id, select, at, deliveries); return;
            case MaintenanceOverrideCommand adjust: Override(caller, adjust, at, deliveries); return;
        }
        // While IncidentId is empty, a command with an empty id would match it; the length test
        // prevents that.
        var known = IncidentId.Length > 0 && heading.Incident == IncidentId;
        switch (command)
        {
            // The two cancels reach their handlers even when the incident is no longer active; the
            // four cases after them need it active. What matches no case falls through to the
            // refusal below.
            case CancelCoolingRepairCommand cancel when known: CancelRepair(caller, cancel, deliveries); return;
            case CancelInvestigationCommand cancel when known: CancelInvestigation(caller, cancel, deliveries); return;
            case InspectCoolingCommand inspect when known && Active: InspectCooling(caller, inspect, at, deliveries); return;
            case InspectSecurityRecordsCommand inspect when known && Active: InspectSecurity(caller, inspect, at, deliveries); return;
            case SubmitInvestigationReportCommand report when known && Active: FileReport(caller, report, at, deliveries); return;
            case RepairCoolingCommand repair when known && Active: StartRepair(caller, repair, at, deliveries); return;
        }
        // The reason goes from the general to the particular: a repair sent for an expired
        // incident is known but not active, and so gets incident_expired.
        var reason = !known ? "incident_not_found"
            : Active ? "invalid_action"
            : state.IncidentStatus == IncidentStatus.Expired ? "incident_expired" : "incident_not_active";
        deliveries.Add(new(caller.Id, Rejection(caller.Id, command, reason)));
    }

    IMessage Repeat(string id, IMessage command, byte[] hash, Replay stored)
    {
        if (!hash.AsSpan().SequenceEqual(stored.Hash)) return Rejection(id, command, "correlation_conflict");
        // Stored evidence is checked against the present, not against the time it was given: the
        // incident must be active, the evidence unexpired, and the caller must still hold the
        // duty. Someone who has since lost the engineer's role gets evidence_unavailable for the
        // same command. The equal hash makes sure that the command's type fits the stored reply.
        var mayRead = !stored.IsPrivate
            || Active && lastNow < stored.EvidenceExpires && (command is InspectCoolingCommand ? IsEngineer(id) : IsSheriff(id));
        return mayRead ? Limits.Copy(stored.Reply) : Rejection(id, command, "evidence_unavailable");
    }

    string FormFault(IMessage command, Heading heading)
    {
        if (heading.Match != MatchId) return "match_mismatch";
        if (!Limits.IsIdentifier(heading.Correlation)) return "invalid_correlation";
        // A missing incident id compares as null and counts as no fault. A command that is too
        // large as a whole gets the same reason as an overlong id.
        if (command.CalculateSize() > CommandBytes || heading.Incident?.Length > Limits.Identifier
            || command is RepairCoolingCommand { DiagnosticEvidenceId.Length: > Limits.Identifier }
            || command is MaintenanceOverrideCommand { CircuitRef.Length: > CircuitLength }) return "invalid_identifier";
        // The count is tested first, so the ids of an overfull list are not examined one by one.
        if (command is SubmitInvestigationReportCommand report && (report.SupportingEvidenceIds.Count > EvidenceIds
            || !report.SupportingEvidenceIds.All(Limits.IsIdentifier) || Encoding.UTF8.GetByteCount(report.Explanation) > ExplanationBytes))
            return "invalid_report_payload";
        return "";
    }

    static Heading HeadingOf(IMessage command) => command switch
    {
        SelectRoleCommand each => new(each.CorrelationId, each.MatchId),
        MaintenanceOverrideCommand each => new(each.CorrelationId, each.MatchId),
        InspectCoolingCommand each => new(each.CorrelationId, each.MatchId, each.IncidentId),
        InspectSecurityRecordsCommand each => new(each.CorrelationId, each.MatchId, each.IncidentId),
        RepairCoolingCommand each => new(each.CorrelationId, each.MatchId, each.IncidentId),
        CancelCoolingRepairCommand each => new(each.CorrelationId, each.MatchId, each.IncidentId),
        CancelInvestigationCommand each => new(each.CorrelationId, each.MatchId, each.IncidentId),
        SubmitInvestigationReportCommand each => new(each.CorrelationId, each.MatchId, each.IncidentId),
        _ => new("", ""),
    };

    /// <summary>
    /// A reply type missing here would not be stored, and a repeat of its command would run the
    /// handler a second time.
    /// </summary>
    static bool IsReply(IMessage message) => message is RoleResultEvent or DiagnosticEvidenceEvent or SecurityEvidenceEvent
        or RepairResultEvent or InvestigationResultEvent or IncidentActionResultEvent;

    /// <summary>
    /// Each command is refused with the event type its sender waits for, so a client can match the
    /// answer by type and correlation id.
    /// </summary>
    IMessage Rejection(string id, IMessage command, string reason)
    {
        // The correlation id may be what failed in FormFault, so it is bounded before it goes
        // back.
        var correlation = Limits.Bound(HeadingOf(command).Correlation);
        return command switch
        {
            SelectRoleCommand => RoleResult(id, correlation, reason),
            InspectCoolingCommand => DiagnosticReply(correlation, id, reason),
            InspectSecurityRecordsCommand => SecurityReply(correlation, id, reason),
            RepairCoolingCommand => Repair(correlation, false, reason, false),
            SubmitInvestigationReportCommand => Investigation(correlation, false, reason),
            _ => ActionResult(command, correlation, reason),
        };
    }

    /// Exchanges the stored reply of an earlier command, so that its repeat learns the latest.
    void CacheReply(string id, string correlation, IMessage reply)
    {
        var key = (id, correlation);
        // Execute stores a reply after Handle has returned, so a call for the command still being
        // handled finds nothing here and has no effect.
        if (replays.TryGetValue(key, out var stored)) replays[key] = stored with { Reply = Limits.Copy(reply) };
    }

    void ForgetReplies(Func<KeyValuePair<(string Hobrin, string Correlation), Replay>, bool> old)
    {
        // Removing during the enumeration is allowed for a .NET dictionary; adding would break it.
        foreach (var stored in replays)
            if (old(stored)) replays.Remove(stored.Key);
    }
}
