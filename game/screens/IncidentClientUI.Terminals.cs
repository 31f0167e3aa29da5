using System.Globalization;
using System.Text;
using Google.Protobuf;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// The cooling's control and the security records: each shows its private source only to the duty that it belongs to.
partial class IncidentClientUI
{
    const int LongestReference = 64, LongestExplanation = 256, MostExplanationBytes = 512;

    /// What the sheet was filled from.
    readonly record struct Seen(IncidentTerminal2D? Terminal, CrewRole Role, CoolingStateObservation? Cooling, IMessage? Evidence, DiagnosticClaim? Claim, bool Sent);

    ScrollView content = null!;
    IncidentTerminal2D? opened;
    Seen shown;
    (string Message, DiagnosticClaim? Claim) told = ("", null);
    string shownIncident = "", selectedRecord = "", engineeringReference = "", explanation = "";
    ProposedOrigin proposed = ProposedOrigin.InsufficientEvidence;

    bool Active => owner.Cooling.IncidentStatus == IncidentStatus.Active;
    bool Has(CrewRole role) => owner.Role.Role == role;

    void FillTerminal(IncidentTerminal2D terminal)
    {
        if (owner.Cooling.IncidentId != shownIncident)
            (shownIncident, selectedRecord, explanation, engineeringReference, shown, proposed) = (owner.Cooling.IncidentId, "", "", "", default, ProposedOrigin.InsufficientEvidence);
        var claim = ToldByEngineer();
        var now = new Seen(terminal, owner.Role.Role, owner.Cooling, owner.Evidence, claim, FindingsArrived);
        if (now == shown) return;
        shown = now;
        content.Refill(() =>
        {
            PelmoraUI.Text(terminal.DisplayName, "heading", content);
            PelmoraUI.Text("Only your assigned private source is available. Messages from others remain claims.", "muted", content);
            if (terminal.Kind == IncidentTerminalKind.Cooling) ShowCooling(owner.Evidence as DiagnosticEvidence);
            else ShowSecurity(owner.Evidence as SecurityEvidence, claim);
        });
    }

    /// The brass button is the next step, here and at the records.
    void ShowCooling(DiagnosticEvidence? evidence)
    {
        var (engineer, sent) = (Active && Has(CrewRole.Engineer), FindingsArrived);
        Act("Inspect private cooling diagnostic", evidence is null ? "primary" : "", engineer, () => new InspectCoolingCommand { IncidentId = shownIncident, CorrelationId = Correlation(), MatchId = owner.Role.MatchId });
        if (evidence is not null)
        {
            PelmoraUI.Text(Describe(evidence), "body", content);
            PelmoraUI.Button("Prepare private findings for Sheriff", () => SendToSheriff(evidence), sent ? "" : "primary", content).Enabled = Active;
            Act("Repair cooling · remain near panel", sent && owner.Cooling.CoolingStatus == CoolingStatus.Failure ? "primary" : "", engineer, () => new RepairCoolingCommand
            {
                IncidentId = shownIncident, DiagnosticEvidenceId = evidence.Provenance.EvidenceId, CorrelationId = Correlation(), MatchId = owner.Role.MatchId,
            });
        }
        Act("Cancel repair", "quiet", engineer, () => new CancelCoolingRepairCommand { IncidentId = shownIncident, CorrelationId = Correlation(), MatchId = owner.Role.MatchId });
        PelmoraUI.Text("Maintenance changes are recorded by the station.", "muted", content);
        foreach (var circuit in (string[])["alpha", "beta"])
            Act("Adjust circuit " + circuit, "", Has(CrewRole.Crew) || Has(CrewRole.Engineer),
                () => new MaintenanceOverrideCommand { CircuitRef = circuit, CorrelationId = Correlation(), MatchId = owner.Role.MatchId });
        OfferToCancel();
    }

    static string Describe(DiagnosticEvidence evidence) => string.Create(CultureInfo.InvariantCulture, $"""
        Evidence {evidence.Provenance.EvidenceId}
        Circuit {evidence.CircuitRef} · wear {evidence.EquipmentWear:0.00}
        Pressure {string.Join(" / ", evidence.Samples.Select(static sample => sample.Pressure.ToString("0.00", CultureInfo.InvariantCulture)))}
        Window {evidence.FailureWindowStartUnixMs} – {evidence.FailureWindowEndUnixMs}
        Controller {evidence.ControllerRevisionBefore} → {evidence.ControllerRevisionAfter}
        """);

    void ShowSecurity(SecurityEvidence? evidence, DiagnosticClaim? claim)
    {
        Act("Inspect private security records", evidence is null ? "primary" : "", Active && Has(CrewRole.Sheriff), () => new InspectSecurityRecordsCommand { IncidentId = shownIncident, CorrelationId = Correlation(), MatchId = owner.Role.MatchId });
        if (evidence is null) return;
        PelmoraUI.Text($"Evidence {evidence.Provenance.EvidenceId}\nCoverage {evidence.CoverageWindowStartUnixMs} – {evidence.CoverageWindowEndUnixMs}\nComplete for listed circuits: {evidence.CompleteForListedCircuits}", "body", content);
        if (claim is { window: [var from, var to], controller_revision: [var before, var after] })
            PelmoraUI.Text($"The Engineer claims: circuit {claim.circuit_ref}, {from} – {to}, controller {before} → {after}. Choose the record that fits. Rest on one to see its controller.", "muted", content);
        ListRecords(evidence);
        var reference = PelmoraUI.Field("Engineer evidence", engineeringReference, text => engineeringReference = text, LongestReference, content);
        if (claim is not null) PelmoraUI.Button("Take it from the message", () => reference.Value = claim.evidence_id, "", content);
        PelmoraUI.Text("If a FlowAdjustment fits, somebody changed the flow by hand: ManualInterference. If a ControllerCheck fits, nobody did: MechanicalFailure.", "muted", content);
        var conclusion = new DropDown("Conclusion", [.. Enum.GetNames<ProposedOrigin>().Skip(1)], proposed.ToString());
        conclusion.Changed += name => proposed = Enum.Parse<ProposedOrigin>(name);
        content.Add(conclusion);
        PelmoraUI.Field("Explanation", explanation, text => explanation = text, LongestExplanation, content);
        PelmoraUI.Button("Submit supported report", () => Report(evidence), "primary", content).Enabled = Active;
        OfferToCancel();
    }

    void ListRecords(SecurityEvidence evidence)
    {
        var buttons = new List<Button>();
        foreach (var record in evidence.Records)
        {
            var button = PelmoraUI.Button($"{record.CircuitRef} · {record.Action}\n{record.WindowStartUnixMs} – {record.WindowEndUnixMs}\n{(record.InteractionConfirmed ? "Observed interaction" : "Controller record")} · {record.SourceEntityId}",
                () => Select(record.RecordId), "record", content);
            (button.Name, button.Tooltip) = (record.RecordId, $"Controller {record.PriorControllerRevision} → {record.ResultingControllerRevision}");
            buttons.Add(button);
        }
        Select(selectedRecord);

        void Select(string id)
        {
            selectedRecord = id;
            foreach (var button in buttons) button.Classes.Set("selected", button.Name == id);
        }
    }

    void Report(SecurityEvidence evidence)
    {
        if (Encoding.UTF8.GetByteCount(explanation) > MostExplanationBytes) PelmoraUI.Toast("Explanation exceeds 512 bytes.");
        else Submit(new SubmitInvestigationReportCommand
        {
            IncidentId = shownIncident, CorrelationId = Correlation(), MatchId = owner.Role.MatchId, ProposedOrigin = proposed, Explanation = explanation,
            SupportingEvidenceIds = { engineeringReference.Trim(), evidence.Provenance.EvidenceId, selectedRecord },
        });
    }

    void OfferToCancel() => Act("Cancel unfinished investigation", "quiet", Active && (Has(CrewRole.Engineer) || Has(CrewRole.Sheriff)),
        () => new CancelInvestigationCommand { IncidentId = shownIncident, CorrelationId = Correlation(), MatchId = owner.Role.MatchId });

    void Act(string text, string classes, bool enabled, Func<IMessage> command) => PelmoraUI.Button(text, () => Submit(command()), classes, content).Enabled = enabled;

    void SendToSheriff(DiagnosticEvidence evidence)
    {
        if (owner.Roster.Entries.Where(static entry => entry.Role == CrewRole.Sheriff).ToList() is [var sheriff])
            communications.PrepareMessage(sheriff.HobrinId, Share(evidence), true, shownIncident);
    }

    public static string Share(DiagnosticEvidence evidence) => DiagnosticClaim.Write(evidence);

    /// What the engineer has written to this sheriff: nobody types 32 signs from memory.
    DiagnosticClaim? ToldByEngineer()
    {
        var message = "";
        if (Active && Has(CrewRole.Sheriff))
            foreach (var entry in owner.Roster.Entries)
                if (entry.Role == CrewRole.Engineer) message = communications.LastPrivateMessage(entry.HobrinId, shownIncident);
        if (message != told.Message) told = (message, DiagnosticClaim.Read(message));
        return told.Claim;
    }
}
