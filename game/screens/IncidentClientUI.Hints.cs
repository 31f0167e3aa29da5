using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

partial class IncidentClientUI
{
    /// What this player can do next in the investigation, for people who see it for the first time.
    string NextStep()
    {
        var restored = owner.Cooling.CoolingStatus == CoolingStatus.Restored;
        return (owner.Cooling.IncidentStatus, owner.Role.Role) switch
        {
            (IncidentStatus.Active, CrewRole.Engineer) when restored => "Cooling restored. Has the Sheriff got your findings?",
            (IncidentStatus.Active, CrewRole.Engineer) when owner.HasEvidence => "Send your findings to the Sheriff, then repair the cooling.",
            (IncidentStatus.Active, CrewRole.Engineer) => "The cooling fails! Inspect it at the Cooling Control in engineering.",
            (IncidentStatus.Active, CrewRole.Sheriff) when owner.Cooling.ReportValidated => "The cause is proven. The Engineer still has to repair.",
            (IncidentStatus.Active, CrewRole.Sheriff) when owner.HasEvidence => "Find the record that fits the Engineer's findings, and report the cause.",
            (IncidentStatus.Active, CrewRole.Sheriff) => "The cooling fails! Who was it? Inspect the Security Records.",
            (IncidentStatus.Active, _) => "The cooling fails! The Engineer repairs it, the Sheriff looks for the cause.",
            (IncidentStatus.Resolved, _) => "Solved: the cooling runs, and the cause is proven.",
            (IncidentStatus.Expired, _) => "Too late. This investigation is over.",
            (IncidentStatus.Cancelled or IncidentStatus.Failed, _) => "This investigation is over.",
            _ when !Held(CrewRole.Engineer) || !Held(CrewRole.Sheriff) => "Choose a duty. An Engineer and a Sheriff are needed.",
            _ => "Both duties are taken. Watch the cooling.",
        };
    }

    bool Held(CrewRole role)
    {
        foreach (var entry in owner.Roster.Entries)
            if (entry.Role == role) return true;
        return false;
    }
}
