using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// What goes on, and what this player can do next, for people who see it for the first time.
partial class IncidentClientUI
{
    string NextStep() => (owner.Cooling.IncidentStatus, owner.Role.Role) switch
    {
        (IncidentStatus.Active, CrewRole.Engineer) => EngineersStep(),
        (IncidentStatus.Active, CrewRole.Sheriff) => SheriffsStep(),
        (IncidentStatus.Active, _) when Restored => $"{News} {Holder(CrewRole.Sheriff)} looks for the cause.",
        (IncidentStatus.Active, _) => $"{News} {Holder(CrewRole.Engineer)} repairs it, {Holder(CrewRole.Sheriff)} looks for the cause.",
        (IncidentStatus.None or IncidentStatus.Unspecified, _) => QuietStep(),
        _ => HowItEnded() + " The next incident needs a new room.",
    };

    bool Restored => owner.Cooling.CoolingStatus == CoolingStatus.Restored;
    string News => Restored ? "The cooling runs again." : "The cooling fails!";

    string QuietStep() => (Holder(CrewRole.Engineer), Holder(CrewRole.Sheriff)) switch
    {
        _ when owner.LastAction == "configuration_unavailable" => "There are no incidents in this room.",
        (null, null) => "Choose a duty. An Engineer and a Sheriff are needed.",
        ({ } engineer, null) => $"{engineer} {(Has(CrewRole.Engineer) ? "are" : "is")} the Engineer. A Sheriff is still needed.",
        (null, { } sheriff) => $"{sheriff} {(Has(CrewRole.Sheriff) ? "are" : "is")} the Sheriff. An Engineer is still needed.",
        _ when Has(CrewRole.Engineer) => "All is quiet. When the cooling fails, you repair it in engineering, to the south.",
        _ when Has(CrewRole.Sheriff) => "All is quiet. When the cooling fails, you find out why at the Security Records.",
        var (engineer, sheriff) => $"All is quiet. {engineer} is the Engineer, {sheriff} the Sheriff.",
    };

    string EngineersStep()
    {
        var (runs, sent) = (Restored, FindingsArrived);
        return owner.Evidence switch
        {
            _ when owner.Cooling.CoolingStatus == CoolingStatus.Repairing => "Stay at the panel until the cooling runs again.",
            null => "The cooling fails! Inspect it at the Cooling Control in engineering.",
            _ when runs && sent => "The cooling runs again. The Sheriff is looking for the cause.",
            _ when runs => "The cooling runs again. The Sheriff still needs your findings.",
            _ when owner.Cooling.ReportValidated => "The cause is proven. Now repair the cooling.",
            _ when sent => "The Sheriff has your findings. Now repair the cooling.",
            _ => "Send your findings to the Sheriff, then repair the cooling.",
        };
    }

    string SheriffsStep() =>
        owner.Cooling.ReportValidated ? "The cause is proven. The Engineer still has to repair."
        : !owner.HasEvidence ? News + " What was it? Inspect the Security Records."
        : ToldByEngineer() is null ? "Ask the Engineer for the findings."
        : "Find the record that fits the Engineer's findings, and report the cause. The third wrong report ends the incident.";

    string HowItEnded() => owner.Cooling.ReasonCode switch
    {
        "incident_resolved" => "Solved: the cooling runs, and the cause is proven.",
        "incident_expired" => "Too late: time has run out.",
        "report_attempts_exhausted" => "Failed: three reports were wrong.",
        "role_holder_disconnected" => "It is over: the Engineer or the Sheriff has left.",
        "role_holder_control_unavailable" => "It is over: nobody plays the Engineer or the Sheriff any more.",
        "participant_cancelled" => "It is over: the Engineer or the Sheriff has given up.",
        _ => "This investigation is over.",
    };

    /// "You" or the name of whoever has a duty; none while it is free.
    string? Holder(CrewRole role)
    {
        if (role == owner.Role.Role) return "You";
        foreach (var entry in owner.Roster.Entries)
            if (entry.Role == role) return entry.DisplayName;
        return null;
    }

    /// The sheriff's program has confirmed a message with the engineer's evidence.
    bool FindingsArrived => owner.Evidence is DiagnosticEvidence { Provenance.EvidenceId: var id } && communications.HasArrived(id);
}
