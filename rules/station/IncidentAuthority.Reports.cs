/*
 * Judges the sheriff's report on the cause of the failure. FileReport first checks place, pause
 * and hypothesis, then ReferenceFault checks the cited ids, and Supported weighs the cited record
 * against the evidence and the hidden origin. A supported report validates and may resolve the
 * incident; the third unsupported one fails it.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

// The sheriff's report: who or what made the cooling fail.
public sealed partial class IncidentAuthority
{
    /// <summary>
    /// Milliseconds between reports that were accepted or judged: after one at 5,000 the next is
    /// heard from 7,000 on.
    /// </summary>
    const long ReportPause = 2_000;
    const int ReportAttempts = 3;

    long nextReport;
    int reportAttempts;

    void FileReport(Participant caller, SubmitInvestigationReportCommand command, long at, List<Delivery> deliveries)
    {
        var reason = SheriffAtTerminal(caller) is { Length: > 0 } elsewhere ? elsewhere
            : state.ReportValidated ? "report_already_validated"
            : at < nextReport ? "report_cooldown"
            : command.ProposedOrigin is not (ProposedOrigin.MechanicalFailure or ProposedOrigin.ManualInterference or ProposedOrigin.InsufficientEvidence)
                ? "invalid_hypothesis"
            : "";
        // Admitting insufficient evidence needs no references and costs the pause, but no attempt.
        if (reason.Length == 0 && command.ProposedOrigin == ProposedOrigin.InsufficientEvidence)
        {
            nextReport = at + ReportPause;
            deliveries.Add(new(caller.Id, Investigation(command.CorrelationId, true, "insufficient_evidence")));
            return;
        }
        // A fault in the references costs neither pause nor attempt, so the sheriff can correct
        // them and file again at once.
        if (reason.Length == 0) reason = ReferenceFault(command, at);
        if (reason.Length == 0)
        {
            nextReport = at + ReportPause;
            if (Supported(command))
            {
                // Set before ResolveIfReady, which reads it. If the cooling is not yet restored,
                // the incident stays active and RunRepair resolves it later.
                state.ReportValidated = true;
                Advance();
                ResolveIfReady();
                Broadcast(deliveries, includeRoles: true);
                deliveries.Add(new(caller.Id, Investigation(command.CorrelationId, true, "report_validated")));
                return;
            }
            reason = "report_not_supported";
            // Counts unsupported reports only. The third ends the incident, yet the sheriff's
            // reply still says "report_not_supported", now with the failed status.
            if (++reportAttempts == ReportAttempts)
            {
                Finish(IncidentStatus.Failed, "report_attempts_exhausted");
                Broadcast(deliveries, includeRoles: true);
            }
        }
        deliveries.Add(new(caller.Id, Investigation(command.CorrelationId, false, reason)));
    }

    string ReferenceFault(SubmitInvestigationReportCommand command, long at)
    {
        // Also guarantees that both fields are set, which the lines below and Supported rely on.
        if (!Live(diagnostic?.Provenance, at) || !Live(securityEvidence?.Provenance, at)) return "evidence_required";
        if (deliveredDiagnosticId != diagnostic!.Provenance.EvidenceId) return "diagnostic_reference_not_delivered";
        var ids = command.SupportingEvidenceIds;
        // Three different ids, two of them the current evidence. The third is not examined here,
        // so a wrong one passes on to Supported and costs an attempt.
        return ids.Count == 3 && ids.Distinct(StringComparer.Ordinal).Count() == 3
            && ids.Contains(diagnostic.Provenance.EvidenceId) && ids.Contains(securityEvidence!.Provenance.EvidenceId)
            ? "" : "invalid_evidence_references";
    }

    /// <summary>
    /// Call it only after ReferenceFault returned empty; otherwise the evidence may be null or
    /// First may find no third id.
    /// </summary>
    bool Supported(SubmitInvestigationReportCommand command)
    {
        var (found, records) = (diagnostic!, securityEvidence!);
        var third = command.SupportingEvidenceIds.First(id => id != found.Provenance.EvidenceId && id != records.Provenance.EvidenceId);
        var cited = records.Records.FirstOrDefault(record => record.RecordId == third);
        // The listed records must cover the whole failure window, or a missing record would prove
        // nothing.
        if (cited is null || !Correlates(cited) || !records.CompleteForListedCircuits || !records.CircuitRefs.Contains(found.CircuitRef)
            || records.CoverageWindowStartUnixMs > found.FailureWindowStartUnixMs || found.FailureWindowEndUnixMs > records.CoverageWindowEndUnixMs)
            return false;
        // An inspection or check supports a mechanical failure only if no named flow adjustment
        // also correlates. A flow adjustment supports interference only if it names a hobrin. In
        // both cases the hidden origin must agree with the proposal.
        return cited.Action switch
        {
            AuditAction.Inspect or AuditAction.ControllerCheck => hiddenOrigin == HiddenOrigin.Mechanical
                && command.ProposedOrigin == ProposedOrigin.MechanicalFailure
                && !records.Records.Any(record => record.Action == AuditAction.FlowAdjustment && record.HobrinId.Length > 0 && Correlates(record)),
            AuditAction.FlowAdjustment => hiddenOrigin == HiddenOrigin.Manual
                && command.ProposedOrigin == ProposedOrigin.ManualInterference && cited.HobrinId.Length > 0,
            _ => false,
        };

        // The windows need only touch: for a failure from 10,000 to 12,000, a record ending at
        // 10,000 counts and one ending at 9,999 does not. Both revisions must match exactly.
        bool Correlates(MaintenanceRecord record) => record.InteractionConfirmed && record.CircuitRef == found.CircuitRef
            && found.FailureWindowEndUnixMs >= record.WindowStartUnixMs && record.WindowEndUnixMs >= found.FailureWindowStartUnixMs
            && record.PriorControllerRevision == found.ControllerRevisionBefore && record.ResultingControllerRevision == found.ControllerRevisionAfter;
    }

    InvestigationResultEvent Investigation(string correlation, bool accepted, string reason) => new()
    {
        CorrelationId = correlation, Accepted = accepted, ReasonCode = reason, IncidentId = IncidentId, ReportValidated = state.ReportValidated,
        IncidentStatus = state.IncidentStatus, ServerRevision = revision, MatchId = MatchId,
    };
}
