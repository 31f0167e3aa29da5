/*
 * Gives each of the two duty holders private evidence at a terminal and controls how its ids
 * travel between them. An accepted inspection builds evidence if none is live, stores it in
 * `diagnostic` or `securityEvidence`, and answers with a copy followed by the caller's own view.
 * ValidateEvidenceMessage judges a message before it goes out, and OnDeliveredEvidence notes in
 * `deliveredDiagnosticId` that the sheriff has the diagnostic id. The sheriff's report depends on
 * that note, so inspection, message and delivery must come before it.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

// What the two duty holders find at their terminals, and how its ids may travel between them.
public sealed partial class IncidentAuthority
{
    /// <summary>
    /// Quotes recognises an id of exactly this length and no other, so ids from NewId must keep to
    /// it or quoting goes unnoticed.
    /// </summary>
    const int EvidenceIdLength = 32;

    DiagnosticEvidence? diagnostic;
    SecurityEvidence? securityEvidence;
    /// <summary>
    /// Diagnostic id that reached the sheriff, empty until then. ReferenceFault compares it with
    /// the current diagnostic, so a newly built one has to be sent again.
    /// </summary>
    string deliveredDiagnosticId = "";

    /// The two duty holders may tie messages to the incident.
    public bool AllowsTaskMessage(string participantId, string taskId) =>
        Active && taskId == IncidentId && hobrins.ContainsKey(participantId) && (IsEngineer(participantId) || IsSheriff(participantId));

    /// Why a message that quotes evidence may not be sent; empty when it may.
    public string ValidateEvidenceMessage(string senderId, string recipientId, string channelId, string taskId, string text, bool sensitive)
    {
        var quotesDiagnostic = Quotes(text, diagnostic?.Provenance);
        var quotesSecurity = Quotes(text, securityEvidence?.Provenance);
        // Text that holds neither current id is not this method's concern and passes, with or
        // without an incident. With no evidence stored, Quotes is false for both.
        if (!quotesDiagnostic && !quotesSecurity) return "";
        if (!Active || taskId != IncidentId) return "evidence_incident_unavailable";
        if (!sensitive || channelId != "direct") return "evidence_requires_sensitive_direct";
        // Each half is true by itself when its evidence is not quoted. The diagnostic travels from
        // engineer to sheriff and the security evidence the other way, so a text quoting both
        // would need one sender to hold both duties.
        var permitted = (!quotesDiagnostic || senderId == fixedEngineer && recipientId == fixedSheriff)
            && (!quotesSecurity || senderId == fixedSheriff && recipientId == fixedEngineer);
        return permitted ? "" : "evidence_recipient_not_permitted";
    }

    /// The recipient's client has received this message.
    public void OnDeliveredEvidence(string senderId, string recipientId, string incidentId, string text, long now)
    {
        if (!Active || incidentId != IncidentId || !IsEngineer(senderId) || !IsSheriff(recipientId)) return;
        // Live comes first because it also rules out null. Delivery in the other direction is not
        // recorded, since no report check asks for it.
        if (Live(diagnostic?.Provenance, now) && Quotes(text, diagnostic!.Provenance)) deliveredDiagnosticId = diagnostic.Provenance.EvidenceId;
    }

    void InspectCooling(Participant caller, InspectCoolingCommand command, long at, List<Delivery> deliveries)
    {
        var reason = !IsEngineer(caller.Id) ? "engineer_required"
            : !cooling.Available ? "terminal_unavailable"
            : !cooling.Reaches(caller) ? "cooling_out_of_range"
            : "";
        // Inspecting again while the evidence is live returns the same object with the same id, so
        // a delivery already noted stays valid.
        if (reason.Length == 0 && !Live(diagnostic?.Provenance, at))
        {
            diagnostic = BuildDiagnostic(at);
            deliveredDiagnosticId = "";
        }
        // The reply goes out on refusal too; the refreshed view follows only on success, when
        // there is something new to show.
        deliveries.Add(new(caller.Id, DiagnosticReply(command.CorrelationId, caller.Id, reason)));
        if (reason.Length == 0) deliveries.Add(new(caller.Id, OwnView(caller.Id)));
    }

    void InspectSecurity(Participant caller, InspectSecurityRecordsCommand command, long at, List<Delivery> deliveries)
    {
        var reason = SheriffAtTerminal(caller);
        // Live evidence is kept because its record ids are what a report cites; building it again
        // would give the evidence a new id.
        if (reason.Length == 0 && !Live(securityEvidence?.Provenance, at)) securityEvidence = BuildSecurity(at);
        deliveries.Add(new(caller.Id, SecurityReply(command.CorrelationId, caller.Id, reason)));
        if (reason.Length == 0) deliveries.Add(new(caller.Id, OwnView(caller.Id)));
    }

    /// <summary>
    /// Gives the first obstacle, or empty when there is none. InspectSecurity and FileReport share
    /// it, so the sheriff must be within reach of the terminal for both.
    /// </summary>
    string SheriffAtTerminal(Participant caller) =>
        !IsSheriff(caller.Id) ? "sheriff_required"
        : !security.Available ? "terminal_unavailable"
        : !security.Reaches(caller) ? "security_out_of_range"
        : "";

    DiagnosticEvidence BuildDiagnostic(long at)
    {
        // `Seed & 3` leaves 0 to 3, so the wear runs from 0.55 to 0.85: seed 6 gives 2 and thus
        // 0.75. Correlates later compares both controller revisions with those of the records.
        var evidence = new DiagnosticEvidence
        {
            Provenance = Provenance(fixedEngineer, CrewRole.Engineer, CoolingEntity, at),
            CircuitRef = activeCircuit,
            FailureWindowStartUnixMs = faultWindowStart, FailureWindowEndUnixMs = faultWindowEnd,
            EquipmentWear = 0.55 + 0.1 * (scenario.Seed & 3),
            ControllerRevisionBefore = ControllerRevision(activeCircuit), ControllerRevisionAfter = ControllerRevision(activeCircuit),
        };
        // An inspection before the window's end would give a negative span; at zero, all six
        // samples fall on the window's end with pressure 1.00.
        var span = Math.Max(0, at - faultWindowEnd);
        for (var i = 0; i <= 5; i++)
        {
            // Multiplying before dividing keeps the integer steps even and puts the last sample
            // exactly at the end of the span: a span of 1000 gives 0, 200, 400, 600, 800 and 1000.
            var offset = i * span / 5;
            // The pressure starts at 1.00 and decays towards 0.51; 300 ms after the window it is
            // about 0.69.
            evidence.Samples.Add(new PressureSample { AtUnixMs = faultWindowEnd + offset, Pressure = 0.51 + 0.49 * Math.Exp(-offset / 300.0) });
        }
        return evidence;
    }

    /// Five records, of which exactly one fits the diagnostic evidence: that of the active circuit.
    SecurityEvidence BuildSecurity(long at)
    {
        var evidence = new SecurityEvidence
        {
            Provenance = Provenance(fixedSheriff, CrewRole.Sheriff, SecurityEntity, at),
            CoverageWindowStartUnixMs = faultWindowStart, CoverageWindowEndUnixMs = faultWindowEnd,
            CompleteForListedCircuits = true, CircuitRefs = { circuits },
        };
        foreach (var circuit in circuits)
        {
            // First throws if a circuit has no record, so `history` must hold one for each entry
            // of `circuits`. The clone keeps the new window out of `history`.
            var record = history.First(each => each.CircuitRef == circuit).Clone();
            record.WindowStartUnixMs = faultWindowStart;
            record.WindowEndUnixMs = faultWindowEnd;
            evidence.Records.Add(record);
        }
        evidence.Records.Add(Record("alpha", faultWindowStart - 8_000, AuditAction.Inspect, ""));
        var archived = Record("beta", faultWindowStart, AuditAction.ControllerCheck, "");
        archived.WindowEndUnixMs = faultWindowEnd;
        // Both revisions move by the same 20, so the step between them looks unchanged while the
        // numbers differ; Correlates compares the numbers themselves.
        archived.PriorControllerRevision += 20;
        archived.ResultingControllerRevision += 20;
        archived.SourceEntityId = "cooling-controller-archive-01";
        evidence.Records.Add(archived);
        // An Access action falls to the last arm of the switch in Supported, so citing this record
        // cannot support a report.
        evidence.Records.Add(Record("alpha", faultWindowStart, AuditAction.Access, "", confirmed: false));
        return evidence;
    }

    /// <summary>
    /// The evidence takes its expiry from the incident, so inspecting late gains no extra time.
    /// </summary>
    EvidenceProvenance Provenance(string recipient, CrewRole role, string source, long at) => new()
    {
        EvidenceId = NewId(), IncidentId = IncidentId, SourceEntityId = source, ObservedAtUnixMs = at, ExpiresAtUnixMs = state.ExpiresAtUnixMs,
        ServerRevision = revision, MatchId = MatchId, RecipientHobrinId = recipient, RecipientRole = role, Visibility = EvidenceVisibility.RolePrivate,
    };

    /// <summary>
    /// The expiry moment itself is already too late. Callers rely on a true result to mean not
    /// null.
    /// </summary>
    bool Live(EvidenceProvenance? evidence, long at) =>
        evidence is not null && evidence.MatchId == MatchId && evidence.IncidentId == IncidentId && at < evidence.ExpiresAtUnixMs;

    /// <summary>
    /// Ignores case, so an id retyped in capitals still counts as quoted; the ids in a report must
    /// match exactly.
    /// </summary>
    static bool Quotes(string? text, EvidenceProvenance? evidence) =>
        evidence is { EvidenceId.Length: EvidenceIdLength } && text is not null && text.Contains(evidence.EvidenceId, StringComparison.OrdinalIgnoreCase);

    /// <summary>
    /// An empty reason promises that `diagnostic` is set. The reply holds a clone, so it does not
    /// share the stored evidence; a refusal carries no evidence and an expiry of 0.
    /// </summary>
    DiagnosticEvidenceEvent DiagnosticReply(string correlation, string recipient, string reason)
    {
        var accepted = reason.Length == 0;
        return new()
        {
            CorrelationId = correlation, Accepted = accepted, ReasonCode = accepted ? "evidence_observed" : reason,
            Evidence = accepted ? diagnostic!.Clone() : null, ExpiresAtUnixMs = accepted ? diagnostic!.Provenance.ExpiresAtUnixMs : 0,
            MatchId = MatchId, RecipientHobrinId = recipient, ServerRevision = revision,
        };
    }

    SecurityEvidenceEvent SecurityReply(string correlation, string recipient, string reason)
    {
        var accepted = reason.Length == 0;
        return new()
        {
            CorrelationId = correlation, Accepted = accepted, ReasonCode = accepted ? "evidence_observed" : reason,
            Evidence = accepted ? securityEvidence!.Clone() : null, ExpiresAtUnixMs = accepted ? securityEvidence!.Provenance.ExpiresAtUnixMs : 0,
            MatchId = MatchId, RecipientHobrinId = recipient, ServerRevision = revision,
        };
    }
}
