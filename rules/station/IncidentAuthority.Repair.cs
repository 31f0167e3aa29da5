/*
 * Runs the engineer's repair from its start to its completion, interruption or cancellation, and
 * lets a duty holder cancel the whole incident. StartRepair sets `repairCorrelation` and the
 * completion time, and RunRepair, called with the current time, checks the conditions again until
 * the repair ends. Every ending passes through StopRepair, after which the final result goes out
 * under the id of the command that began the repair.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

// The engineer's repair, and the two ways to give up.
public sealed partial class IncidentAuthority
{
    /// <summary>
    /// Id of the command whose repair is running; empty means that none runs.
    /// </summary>
    string repairCorrelation = "";

    /// <summary>
    /// Call it only while a repair runs: StopRepair leaves the completion time at 0, which would
    /// count as reached.
    /// </summary>
    void RunRepair(long at, List<Delivery> deliveries)
    {
        // Taken now because StopRepair clears it and the final result still needs it.
        var correlation = repairCorrelation;
        var goesOn = hobrins.TryGetValue(fixedEngineer, out var engineer) && IsEngineer(fixedEngineer)
            && cooling.Reaches(engineer) && Live(diagnostic?.Provenance, at);
        // Only an unbroken repair waits for its time; a broken condition ends it at once.
        if (goesOn && at < state.RepairCompletesAtUnixMs) return;
        // Must come before ResolveIfReady, or Finish would find the repair still running and store
        // it as failed.
        StopRepair();
        if (goesOn)
        {
            state.CoolingStatus = CoolingStatus.Restored;
            state.Severity = CoolingSeverity.Normal;
        }
        Advance();
        if (goesOn) ResolveIfReady();
        // Built after ResolveIfReady, so it already shows the incident as resolved if the report
        // was validated earlier.
        TellRepairEnd(fixedEngineer, Repair(correlation, goesOn, goesOn ? "cooling_restored" : "repair_interrupted", goesOn), deliveries);
        Broadcast(deliveries, includeRoles: goesOn);
    }

    void StartRepair(Participant caller, RepairCoolingCommand command, long at, List<Delivery> deliveries)
    {
        var restored = false;
        // `restored` is assigned inside the chain, so it is true only when the checks before it
        // passed. A repeat after success is then accepted as "already_restored" and starts
        // nothing.
        var reason = !IsEngineer(caller.Id) ? "engineer_required"
            : !cooling.Available ? "terminal_unavailable"
            : !cooling.Reaches(caller) ? "cooling_out_of_range"
            : !Live(diagnostic?.Provenance, at) || command.DiagnosticEvidenceId != diagnostic!.Provenance.EvidenceId ? "diagnostic_evidence_required"
            : (restored = state.CoolingStatus == CoolingStatus.Restored) ? ""
            : repairCorrelation.Length > 0 ? "repair_in_progress"
            : "";
        if (reason.Length == 0 && !restored)
        {
            repairCorrelation = command.CorrelationId;
            state.CoolingStatus = CoolingStatus.Repairing;
            // With the default 2,000 ms, a repair begun at 10,000 completes at the first RunRepair
            // call at 12,000 or later.
            state.RepairCompletesAtUnixMs = at + scenario.RepairDurationMs;
            Advance();
            Broadcast(deliveries, includeRoles: false);
        }
        var told = reason.Length > 0 ? reason : restored ? "already_restored" : "repair_started";
        deliveries.Add(new(caller.Id, Repair(command.CorrelationId, reason.Length == 0, told, restored)));
    }

    void CancelRepair(Participant caller, CancelCoolingRepairCommand command, List<Delivery> deliveries)
    {
        var reason = IsEngineer(caller.Id) ? "" : "engineer_required";
        // `running` keeps the id past StopRepair. With no repair running, the engineer's command
        // is accepted and changes nothing.
        if (reason.Length == 0 && repairCorrelation is { Length: > 0 } running)
        {
            StopRepair();
            Advance();
            TellRepairEnd(caller.Id, Repair(running, false, "repair_cancelled", false), deliveries);
            Broadcast(deliveries, includeRoles: false);
        }
        deliveries.Add(new(caller.Id, ActionResult(command, command.CorrelationId, reason)));
    }

    void CancelInvestigation(Participant caller, CancelInvestigationCommand command, List<Delivery> deliveries)
    {
        var reason = HoldsDuty(caller.Id) ? "" : "incident_participant_required";
        // Either duty holder may cancel. Once the incident is over the command is still accepted,
        // without effect; a running repair is ended by Finish.
        if (reason.Length == 0 && Active)
        {
            Finish(IncidentStatus.Cancelled, "participant_cancelled");
            Broadcast(deliveries, includeRoles: true);
        }
        deliveries.Add(new(caller.Id, ActionResult(command, command.CorrelationId, reason)));
    }

    void StopRepair()
    {
        repairCorrelation = "";
        state.RepairCompletesAtUnixMs = 0;
        // Only an unfinished repair falls back to Failure, so Finish can call this after a success
        // without undoing Restored.
        if (state.CoolingStatus == CoolingStatus.Repairing) state.CoolingStatus = CoolingStatus.Failure;
    }

    /// A repeat of the command that began the repair gets its end, too.
    void TellRepairEnd(string engineer, RepairResultEvent result, List<Delivery> deliveries)
    {
        CacheReply(engineer, result.CorrelationId, result);
        deliveries.Add(new(engineer, result));
    }

    /// <summary>
    /// Reads status and revision at the moment of the call, so make the state changes and Advance
    /// first.
    /// </summary>
    RepairResultEvent Repair(string correlation, bool accepted, string reason, bool completed) => new()
    {
        CorrelationId = correlation, Accepted = accepted, ReasonCode = reason, Completed = completed, IncidentId = IncidentId,
        CoolingStatus = state.CoolingStatus, IncidentStatus = state.IncidentStatus, ServerRevision = revision, MatchId = MatchId,
    };
}
