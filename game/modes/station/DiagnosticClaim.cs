using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Modes.StationModes;

/// The engineer's findings as they stand in a message: one line of JSON that people and agents can read.
sealed class DiagnosticClaim
{
    public string kind = "", evidence_id = "", incident_id = "", match_id = "", circuit_ref = "";
    public long[] window = [];
    public ulong[] controller_revision = [];
    public double pressure_delta;

    public static string Write(DiagnosticEvidence evidence) => Json.Write(new DiagnosticClaim
    {
        kind = "diagnostic_claim", evidence_id = evidence.Provenance.EvidenceId, incident_id = evidence.Provenance.IncidentId,
        match_id = evidence.Provenance.MatchId, circuit_ref = evidence.CircuitRef,
        window = [evidence.FailureWindowStartUnixMs, evidence.FailureWindowEndUnixMs],
        controller_revision = [evidence.ControllerRevisionBefore, evidence.ControllerRevisionAfter],
        // Adding zero: there is no "-0" to be read.
        pressure_delta = evidence.Samples.Count < 2 ? 0 : Math.Round(evidence.Samples[^1].Pressure - evidence.Samples[0].Pressure, 4) + 0.0,
    });

    /// None for a message that says something else.
    public static DiagnosticClaim? Read(string message) =>
        Json.TryRead<DiagnosticClaim>(message, out var claim) && claim.kind == "diagnostic_claim" ? claim : null;
}
