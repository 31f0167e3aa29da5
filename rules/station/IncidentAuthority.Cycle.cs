/*
 * Drives the engine through time and decides when an incident begins. Tick, which Execute calls
 * before anything else, drops old replies, runs the idle cycle while the engine is waiting, and
 * expires an active incident or continues its repair. RunCycle counts from the moment both duties
 * are held and calls Begin at the end of the delay if there is a cause, either an override of the
 * active circuit or the natural fault. Override and Begin write the maintenance records in
 * history, which ResetCycle clears together with the rest of the cycle.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

// The clock of the engine, the idle cycle before an incident, and the covert override that can cause one.
public sealed partial class IncidentAuthority
{
    const int MaxHistoryEntries = 64;
    const long ShortestCycle = 1_000, OverridePause = 2_000, DetectionGrain = 10_000;

    readonly List<MaintenanceRecord> history = [];
    bool pendingManual;
    /// <summary>
    /// A readyAt of -1 means that no cycle is being counted.
    /// </summary>
    long readyAt = -1, nextMaintenance;
    long faultWindowStart, faultWindowEnd;
    HiddenOrigin hiddenOrigin;

    /// Never sent to anybody.
    enum HiddenOrigin { Mechanical, Manual }

    /// The engine's time never runs backwards.
    void Tick(long now, List<Delivery> deliveries)
    {
        // After a call with 5_000, a call with 4_000 still works at 5_000. The local copy is what
        // the lambda below captures.
        var at = lastNow = Math.Max(lastNow, now);
        ForgetReplies(stored => stored.Value.Expires <= at);
        if (Waiting) RunCycle(at, deliveries);
        // Active is read after RunCycle, which may just have begun an incident. As its life counts
        // from the end of the cycle, a very late tick can begin and expire it in one call.
        if (!Active) return;
        // Expiry comes before the repair, so a repair due at the same moment is not completed any
        // more.
        if (at >= state.ExpiresAtUnixMs)
        {
            Finish(IncidentStatus.Expired, "incident_expired");
            Broadcast(deliveries, includeRoles: true);
        }
        else if (repairCorrelation.Length > 0) RunRepair(at, deliveries);
    }

    void RunCycle(long at, List<Delivery> deliveries)
    {
        // Losing a duty holder restarts the count from zero and discards the overrides made so
        // far.
        if (!DutiesHeld)
        {
            ResetCycle();
            return;
        }
        if (readyAt < 0) readyAt = at;
        // With readyAt at 10_000, a delay of 500 is raised to 1_000 and ends at 11_000, while a
        // delay of 30_000 ends at 40_000.
        var end = readyAt + Math.Max(ShortestCycle, scenario.NaturalDelayMs);
        if (at < end) return;
        if ((pendingManual || scenario.NaturalEnabled) && cooling.Available && security.Available)
        {
            // The computed end is passed on, not the time of this tick, so the incident's times do
            // not depend on how late the tick came.
            Begin(pendingManual ? HiddenOrigin.Manual : HiddenOrigin.Mechanical, end);
            Broadcast(deliveries, includeRoles: true, started: true);
            return;
        }
        // Without a cause, or with a terminal unavailable, a fresh cycle starts now. ResetCycle
        // sets readyAt to -1, so it has to be set after that call.
        ResetCycle();
        readyAt = at;
    }

    /// Every override of the cycle is forgotten with it.
    void ResetCycle()
    {
        pendingManual = false;
        readyAt = -1;
        history.Clear();
        nextMaintenance = 0;
    }

    void Begin(HiddenOrigin origin, long detected)
    {
        hiddenOrigin = origin;
        // The holders are noted as they are at the start, apart from any later change of roles.
        fixedEngineer = Holder(CrewRole.Engineer);
        fixedSheriff = Holder(CrewRole.Sheriff);
        faultWindowStart = readyAt;
        faultWindowEnd = detected;
        state.IncidentId = NewId();
        state.IncidentStatus = IncidentStatus.Active;
        state.CoolingStatus = CoolingStatus.Failure;
        state.Severity = CoolingSeverity.Elevated;
        // Integer division rounds down to ten seconds: 47_300 is shown as 40_000. The expiry below
        // uses the exact time.
        state.DetectedAtUnixMs = detected / DetectionGrain * DetectionGrain;
        state.ExpiresAtUnixMs = detected + scenario.IncidentTtlMs;
        state.ReasonCode = "cooling_failure";
        // Circuits without an override get a controller check, so an untouched circuit has a
        // record as well.
        foreach (var circuit in circuits)
            if (!Overridden(circuit)) Remember(Record(circuit, detected, AuditAction.ControllerCheck, ""));
        Advance();
    }

    void Override(Participant caller, MaintenanceOverrideCommand command, long at, List<Delivery> deliveries)
    {
        // The first obstacle found is reported. The pause applies to all callers together: after
        // an override at 5_000 the next is possible from 7_000, and then on another circuit, since
        // each can be adjusted once per cycle.
        var reason = Role(caller.Id) == CrewRole.Sheriff ? "maintenance_permission_required"
            : !cooling.Available ? "terminal_unavailable"
            : !cooling.Reaches(caller) ? "cooling_out_of_range"
            : !circuits.Contains(command.CircuitRef) ? "invalid_circuit"
            : !Waiting ? "incident_conflict"
            : at < nextMaintenance ? "maintenance_cooldown"
            : !DutiesHeld ? "duty_roles_required"
            : Overridden(command.CircuitRef) ? "maintenance_cycle_capacity"
            : "";
        if (reason.Length == 0)
        {
            nextMaintenance = at + OverridePause;
            Remember(Record(command.CircuitRef, at, AuditAction.FlowAdjustment, caller.Id));
            // An earlier hit is kept when a later override goes to another circuit. The reply is
            // the same either way and does not tell whether the active circuit was met.
            pendingManual |= command.CircuitRef == activeCircuit;
        }
        deliveries.Add(new(caller.Id, ActionResult(command, command.CorrelationId, reason)));
    }

    bool Overridden(string circuit) =>
        history.Exists(record => record.CircuitRef == circuit && record.Action == AuditAction.FlowAdjustment);

    void Remember(MaintenanceRecord record)
    {
        history.Add(record);
        // The oldest record gives way once the list has grown past its limit.
        if (history.Count > MaxHistoryEntries) history.RemoveAt(0);
    }

    /// <summary>
    /// An empty participant marks a record of the controller itself, which then stands as the
    /// source instead of the cooling entity.
    /// </summary>
    MaintenanceRecord Record(string circuit, long at, AuditAction action, string participant, bool confirmed = true) => new()
    {
        RecordId = NewId(),
        SourceEntityId = participant.Length > 0 ? CoolingEntity : "engineering-controller-01",
        CircuitRef = circuit, WindowStartUnixMs = at, WindowEndUnixMs = at, Action = action, HobrinId = participant, InteractionConfirmed = confirmed,
        PriorControllerRevision = ControllerRevision(circuit), ResultingControllerRevision = ControllerRevision(circuit),
    };

    /// <summary>
    /// The cast applies before the remainder, which thus lies between 0 and 9: a Seed of 27 gives
    /// 107, and 117 for beta.
    /// </summary>
    ulong ControllerRevision(string circuit) => 100 + (uint)scenario.Seed % 10 + (circuit == "beta" ? 10u : 0u);

    /// <summary>
    /// An empty reason means success. The statuses are read from state here, so a change must be
    /// made before this call to show in the reply.
    /// </summary>
    IncidentActionResultEvent ActionResult(IMessage command, string correlation, string reason) => new()
    {
        CorrelationId = Limits.Bound(correlation),
        Action = command switch
        {
            MaintenanceOverrideCommand => IncidentAction.MaintenanceOverride,
            CancelCoolingRepairCommand => IncidentAction.CancelRepair,
            _ => IncidentAction.CancelInvestigation,
        },
        Accepted = reason.Length == 0, ReasonCode = reason.Length == 0 ? "accepted" : reason,
        IncidentId = IncidentId, CoolingStatus = state.CoolingStatus, IncidentStatus = state.IncidentStatus, MatchId = MatchId, ServerRevision = revision,
    };
}
