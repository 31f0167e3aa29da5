/*
 * Registers the game's own observations, commands and events, and later publishes what the adapter
 * hands over. Register asks for the kind of match once: a social match gets the room capabilities
 * and the social bindings, any other gets station signals, calibration and the investigation
 * bindings. Both bindings add their event types to the same AgentEvents, through which Publish
 * sends server messages. Register must therefore run before any Publish; earlier calls are
 * dropped.
 */
using Google.Protobuf;
using Hobrin;
using Hobrin.Protocol.Core.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// This game's own capabilities. The mode of the match decides, once, which of them there are.
sealed class PelmoraHobrinExtension(PelmoraGameAdapter game) : IHobrinExtension
{
    readonly PelmoraSocialBindings social = new(game);
    readonly PelmoraInvestigationBindings investigation = new(game);
    /// <summary>
    /// The last room handed out, reused by Room until the room ID changes.
    /// </summary>
    RoomMembershipObservation room = new();
    HobrinEventPublisher<RoomChangedEvent>? changed;
    HobrinEventPublisher<StationSignalEvent>? stationSignal;
    AgentEvents? events;

    public ExtensionPackage Package { get; } = PelmoraExtensionPackage.Create(required: true);

    // The channels replace what they hold and never change it, so an agent's frames can be written from their own objects.
    public void Register(IHobrinExtensionRegistrar registry)
    {
        registry.RegisterObservation("pelmora.room-membership", "Server-determined room containing this hobrin.", _ => Room());
        // Needed by both branches below, and by Publish, which ignores messages while it is null.
        events = new(registry, game.SelfHobrinId);
        changed = registry.RegisterEvent<RoomChangedEvent>("pelmora.room-changed", "Authoritative room membership changed.");
        // The return leaves stationSignal null in a social match, so publishing a station signal
        // there does nothing.
        if (game.IsSocial)
        {
            social.Register(registry, events);
            return;
        }

        stationSignal = registry.RegisterEvent<StationSignalEvent>("pelmora.station-signal",
            "Server-validated station-wide training console signal with explicit audience and stable signal identity.");
        // The delegate checks freshness at each read, so the agent gets null and not an old task
        // state.
        registry.RegisterObservation("pelmora.calibration-state", "Private assignment state for this hobrin; no authorization secret.",
            _ => game.HasFreshState ? game.Cooperation?.TaskState : null);
        registry.RegisterObservation("pelmora.calibration-progress", "Public calibration progress without participant identities or secrets.",
            _ => game.HasFreshState ? game.Cooperation?.Progress : null);
        Command<StartCalibrationCommand>("start-calibration", "Assign two distinct hobrins at the Main Hall diagnostic terminal.");
        Command<InspectDiagnosticCommand>("inspect-diagnostic", "Read a short-lived private authorization as the assigned nearby Coordinator.");
        Command<SubmitCalibrationCommand>("submit-calibration", "Assigned nearby Technician submits authorization after actual private communication.");
        Command<CancelCalibrationCommand>("cancel-calibration", "Cancel this hobrin's nonterminal cooperative task.");
        events.Add<CalibrationAssignmentEvent>("calibration-assignment", "Private server assignment for this participant.", happened => happened.ServerRevision);
        // The revision sits in the nested State here, which a message can lack; 0 then stands in
        // for it.
        events.Add<CalibrationTaskChangedEvent>("calibration-changed", "Private authoritative task transition.", happened => happened.State?.ServerRevision ?? 0);
        events.Add<DiagnosticResultEvent>("diagnostic-result", "Private sensitive short-lived diagnostic result. Never persist authorization.", happened => happened.ServerRevision);
        events.Add<CalibrationResultEvent>("calibration-result", "Server-confirmed action acceptance or structured rejection.", happened => happened.ServerRevision);
        investigation.Register(registry, events);

        // Adds the common prefix and sends each command type through game.Submit:
        // "start-calibration" becomes "pelmora.start-calibration".
        void Command<T>(string name, string description) where T : class, IMessage<T>, new() =>
            registry.RegisterCommand<T>("pelmora." + name, description, (_, command) => game.Submit(command), CommandDelivery.Ordered);
    }

    RoomMembershipObservation? Room()
    {
        // The pattern fails just for a missing Membership, since var also matches a null room ID.
        if (game.Membership is not { CurrentRoomId: var current }) return null;
        // Replaces the object and leaves the old one unchanged, because an earlier frame may still
        // hold it. Two reads in "hall" return one object; a move to "lab" makes a second, and the
        // first still says "hall".
        if (room.RoomId != current) room = new() { RoomId = current };
        return room;
    }

    public void Publish(string previous, string current, uint revision) =>
        changed?.Publish(new() { PreviousRoomId = previous, CurrentRoomId = current }, game.SelfHobrinId, revision);

    /// <summary>
    /// The source is the hobrin named in the signal, whereas a room change is published under the
    /// own ID.
    /// </summary>
    public void Publish(StationSignalEvent signal) => stationSignal?.Publish(signal, signal.SourceHobrinId, signal.ServerRevision);

    public void Publish(IMessage message)
    {
        if (events is null) return;
        // The social path goes through its bindings, which show the message to the privacy probe
        // and can drop it.
        if (game.IsSocial) social.Publish(message, events);
        else events.Publish(message);
    }
}
