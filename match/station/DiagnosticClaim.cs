using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

/// The engineer's findings as they stand in a message: one line of JSON that people and agents can read.
public sealed class DiagnosticClaim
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

    /// People write something before and after it, or only the evidence's id. None for a message that says something else.
    public static DiagnosticClaim? Read(string message)
    {
        if (message.IndexOf('{') is >= 0 and var from && message.LastIndexOf('}') is var to && to > from
            && Json.TryRead<DiagnosticClaim>(message[from..(to + 1)], out var claim) && claim.kind == "diagnostic_claim") return claim;
        return Ids.In(message) is { Length: > 0 } id ? new() { evidence_id = id.ToString() } : null;
    }
}
