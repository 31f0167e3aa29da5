/*
 * Gives an agent the duty and incident part of a match that is not social. PelmoraHobrinExtension
 * calls Register once and passes the AgentEvents that it later publishes through. Observations
 * read the NetworkInvestigation component at the moment they are asked for, commands go out
 * through SubmitIncident, and the server's answers return as the events added here. The two local
 * functions at the end hold the rules that the entries share.
 */
using Google.Protobuf;
using Hobrin;
using Hobrin.Protocol.Core.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// Duties, incidents and their investigation for an agent.
sealed class PelmoraInvestigationBindings(PelmoraGameAdapter game)
{
    public void Register(IHobrinExtensionRegistrar registry, AgentEvents events)
    {
        // The delegates may use duty without a null check, because Observation calls them just
        // when the component exists and has its own state.
        Observation("own-role", "Own server-assigned duty, independent of calibration assignment.", duty => duty.Role);
        Observation("duty-roster", "Public connected crew duties; no hidden alignment.", duty => duty.Roster);
        Observation("cooling-state", "Public alarm and repair/report progress; no cause or private evidence.", duty => duty.Cooling);
        // Captured anew at each read that passes the gate, not once at registration.
        Observation("own-investigation-view", "Only the current owner's role-permitted short-lived source evidence, or an explicit empty view.",
            duty => duty.CaptureOwnView());

        // Duty, distance and lease conditions are told to the agent in these texts and are not
        // tested here. Accepted means sent; whether the server agreed is seen in the result events
        // below.
        Command<SelectRoleCommand>("select-role", "Request a public unique duty; locked during active investigations.");
        Command<InspectCoolingCommand>("inspect-cooling", "Assigned nearby Engineer requests private diagnostic evidence.");
        Command<InspectSecurityRecordsCommand>("inspect-security-records", "Assigned nearby Sheriff requests private security records.");
        Command<RepairCoolingCommand>("repair-cooling", "Begin a server-timed physical repair using own current diagnostic; completion is a separate event.");
        Command<CancelCoolingRepairCommand>("cancel-cooling-repair", "Cancel the caller's active repair lease.");
        Command<MaintenanceOverrideCommand>("maintenance-override", "Nearby authorized crew adjusts a public circuit at the maintenance panel.");
        Command<SubmitInvestigationReportCommand>("submit-investigation-report",
            "Nearby Sheriff submits a supported origin report with permitted cross-role citations.");
        Command<CancelInvestigationCommand>("cancel-investigation", "An assigned participant cancels the unfinished investigation.");

        // The last argument picks the revision to publish with. Results carry it themselves.
        events.Add<RoleResultEvent>("role-result", "Authoritative role request outcome.", happened => happened.ServerRevision);
        // Here it is taken from the nested State, with 0 if the message has none.
        events.Add<IncidentStartedEvent>("incident-started", "Public alarm; contains no hidden cause.", happened => happened.State?.ServerRevision ?? 0);
        events.Add<IncidentChangedEvent>("incident-changed", "Public server lifecycle transition.", happened => happened.State?.ServerRevision ?? 0);
        events.Add<DiagnosticEvidenceEvent>("diagnostic-evidence", "Private expiring Engineering evidence with source provenance.", happened => happened.ServerRevision);
        events.Add<SecurityEvidenceEvent>("security-evidence", "Private expiring Sheriff evidence with explicit coverage provenance.", happened => happened.ServerRevision);
        events.Add<RepairResultEvent>("repair-result", "Server repair outcome; completed alone confirms physical restoration.", happened => happened.ServerRevision);
        events.Add<InvestigationResultEvent>("investigation-result", "Server report validation outcome without revealing an answer on rejection.", happened => happened.ServerRevision);
        events.Add<IncidentActionResultEvent>("incident-action-result", "Server maintenance/cancellation outcome.", happened => happened.ServerRevision);

        // Three things must hold at each read: a fresh snapshot, an Investigation component, and
        // HasOwnState on it. If one fails, the observation is null and read is not called, so a
        // new entry needs no checks of its own.
        void Observation<T>(string name, string description, Func<NetworkInvestigation, T> read) where T : class, IMessage<T>, new() =>
            registry.RegisterObservation("pelmora." + name, description,
                _ => game.HasFreshState && game.Investigation is { HasOwnState: true } duty ? read(duty) : null);

        // Every command type shares one handler, so a new command needs just its type, name and
        // text. Delivery is Ordered, unlike the Latest used for movement.
        void Command<T>(string name, string description) where T : class, IMessage<T>, new() =>
            registry.RegisterCommand<T>("pelmora." + name, description, (_, command) => game.SubmitIncident(command), CommandDelivery.Ordered);
    }
}
