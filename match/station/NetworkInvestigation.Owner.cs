/*
 * Builds the player's own picture of the investigation from the messages that reach Take. Role,
 * roster, cooling state and view each carry a server revision, and one lower than what is held is
 * ignored. Results go through Record, which notes the reason, counts refusals and raises
 * PermittedEvent. Evidence lives inside the view and is withdrawn when the role or incident
 * changes or the incident ends badly.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// What the owner knows of the investigation. Messages can overtake each other; an older one never replaces a newer one.
partial class NetworkInvestigation
{
    OwnInvestigationViewObservation view = new();

    /// <summary>
    /// Starts as an empty message with revision 0, not null, so the first one to arrive passes the
    /// revision check.
    /// </summary>
    public OwnRoleObservation Role { get; private set; } = new();
    public DutyRosterObservation Roster { get; private set; } = new();
    public CoolingStateObservation Cooling { get; private set; } = new();

    /// The reason code of the last answer.
    public string LastAction { get; private set; } = "";
    public long DiagnosticEvidenceCount { get; private set; }
    public long SecurityEvidenceCount { get; private set; }
    public long RepairCompletedCount { get; private set; }
    public long ReportsValidatedCount { get; private set; }
    public long ReportsRejectedCount { get; private set; }
    /// <summary>
    /// Counts refusals of every kind that Record sees, so a refused report raises both this and
    /// ReportsRejectedCount.
    /// </summary>
    public long RejectedActionsCount { get; private set; }
    public long IncidentsStartedCount { get; private set; }

    /// Hears of every event that the rules permit this player.
    public event Action<IMessage>? PermittedEvent;

    /// All four parts are there, of one match and for this player.
    public bool HasOwnState => Role.HobrinId == Self && Role.MatchId.Length > 0 && Role.Role != CrewRole.Unspecified
        && Roster.MatchId == Role.MatchId && Cooling.MatchId == Role.MatchId && view.MatchId == Role.MatchId && view.RecipientHobrinId == Self;

    /// A copy, with evidence only as long as this player may see it.
    public OwnInvestigationViewObservation CaptureOwnView()
    {
        // Evidence can run out by time alone while the view still holds it, so it is taken out of
        // the copy and the view stays as it is.
        var copy = view.Clone();
        if (Evidence is null) Withdraw(copy);
        return copy;
    }

    /// The own diagnostic or security evidence, while this player may see it. It is not to be changed.
    public IMessage? Evidence =>
        view.RecipientHobrinId != Self || App.MatchTime >= view.ExpiresAtUnixMs ? null
        : Role.Role == CrewRole.Engineer ? view.Diagnostic
        : Role.Role == CrewRole.Sheriff ? view.Security
        : null;
    public bool HasEvidence => Evidence is not null;

    static void Withdraw(OwnInvestigationViewObservation from)
    {
        // Revision and incident id stay, so an older view still can't bring evidence back, but one
        // of equal or higher revision can.
        from.ClearEvidence();
        from.ExpiresAtUnixMs = 0;
    }

    /// <summary>
    /// What is meant for another player or is too old matches no case and is dropped without a
    /// trace.
    /// </summary>
    void Take(IMessage message)
    {
        switch (message)
        {
            case OwnRoleObservation role: Apply(role); break;
            // Equal revisions pass as well, because the server repeats its state at each refresh.
            case DutyRosterObservation roster when roster.ServerRevision >= Roster.ServerRevision: Roster = roster; break;
            case CoolingStateObservation state: Apply(state); break;
            case OwnInvestigationViewObservation next when next.RecipientHobrinId == Self && next.ServerRevision >= view.ServerRevision: view = next; break;
            case IncidentStartedEvent started:
                // An outdated state is ignored in there, but the start is still counted and
                // announced.
                Apply(started.State);
                IncidentsStartedCount++;
                PermittedEvent?.Invoke(started);
                break;
            case IncidentChangedEvent changed:
                Apply(changed.State);
                PermittedEvent?.Invoke(changed);
                break;
            case RoleResultEvent result when result.State?.HobrinId == Self:
                Apply(result.State);
                Record(result, result.Accepted, result.ReasonCode);
                break;
            case DiagnosticEvidenceEvent found when found.RecipientHobrinId == Self:
                if (found.Accepted) DiagnosticEvidenceCount++;
                Record(found, found.Accepted, found.ReasonCode);
                break;
            case SecurityEvidenceEvent found when found.RecipientHobrinId == Self:
                if (found.Accepted) SecurityEvidenceCount++;
                Record(found, found.Accepted, found.ReasonCode);
                break;
            case RepairResultEvent repair:
                // An accepted repair that is not completed yet counts neither as done nor as
                // refused.
                if (repair is { Accepted: true, Completed: true }) RepairCompletedCount++;
                Record(repair, repair.Accepted, repair.ReasonCode);
                break;
            case InvestigationResultEvent report:
                // A report that is accepted but not validated changes neither counter.
                if (!report.Accepted) ReportsRejectedCount++;
                else if (report.ReportValidated) ReportsValidatedCount++;
                Record(report, report.Accepted, report.ReasonCode);
                break;
            case IncidentActionResultEvent result: Record(result, result.Accepted, result.ReasonCode); break;
        }
    }

    void Record(IMessage result, bool accepted, string reason)
    {
        LastAction = reason;
        if (!accepted) RejectedActionsCount++;
        // Comes last, so that listeners already see the new counts and LastAction.
        PermittedEvent?.Invoke(result);
    }

    void Apply(OwnRoleObservation role)
    {
        if (role.HobrinId != Self || role.ServerRevision < Role.ServerRevision) return;
        // Compared before Role is replaced. Without this, an engineer's evidence would stay in the
        // view and show again on a return to that role.
        if (role.Role != Role.Role) Withdraw(view);
        Role = role;
    }

    void Apply(CoolingStateObservation state)
    {
        if (state.ServerRevision < Cooling.ServerRevision) return;
        Cooling = state;
        // The server sends the state ahead of the view, so evidence of the old incident goes first
        // and the view that follows can bring the new one's.
        if (view.IncidentId != state.IncidentId || state.IncidentStatus is IncidentStatus.Expired or IncidentStatus.Cancelled or IncidentStatus.Failed) Withdraw(view);
    }

    /// <summary>
    /// Revisions fall back to 0 with the new messages, so a match that counts from the beginning is
    /// not taken for outdated. The counters and LastAction stay.
    /// </summary>
    void Forget() => (Role, Roster, Cooling, view) = (new(), new(), new(), new());
}
