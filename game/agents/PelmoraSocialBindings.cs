/*
 * Gives an agent its view of a social match and its commands in it. Observations are read from
 * NetworkSocialMatch on request, commands leave through SubmitSocial, and server messages come in
 * through Publish and go on to AgentEvents. Whatever is read or published passes through Shown
 * first, so the privacy probe gets it too. IsOurs filters data that could stem from another match
 * or be meant for another player.
 */
using Google.Protobuf;
using Hobrin;
using Hobrin.Protocol.Core.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// A social match for an agent: what the server chose to tell this player, and the commands that a person has, too.
sealed class PelmoraSocialBindings(PelmoraGameAdapter game)
{
    public void Register(IHobrinExtensionRegistrar registry, AgentEvents events)
    {
        // A projection may return null; it has no check of match or recipient beyond the common
        // gate in Observation.
        Projection("social-match", match => match.State);
        Projection("social-own-state", match => match.Own);
        Projection("social-visible-world", match => match.CaptureWorld());
        Projection("social-meeting", match => match.Meeting);
        Projection("social-tasks", match => match.Tasks);
        Projection("social-emergency", match => match.Emergency);
        Projection("social-postgame", match => match.Postgame);
        // The roster counts just if both match and recipient fit. With State.MatchId "b", a roster
        // of match "a" gives null.
        Observation("social-waiting-players", "Own-targeted public readiness roster; explicitly empty outside WaitingForPlayers.",
            match => IsOurs(match, match.Waiting.MatchId, match.Waiting.RecipientHobrinId) ? match.Waiting : null);
        Observation("social-task-work", "Own authoritative work prompt and timing; an empty work ID explicitly clears the previous work.",
            match => IsOurs(match, match.TaskWork.MatchId, match.TaskWork.RecipientHobrinId) ? match.TaskWork : null);

        // Request builds the description from the name, so "social-kill" reads "Request
        // social-kill through ...".
        Request<SocialReadyCommand>("social-ready");
        Request<SocialKillCommand>("social-kill");
        Request<SocialReportBodyCommand>("social-report-body");
        Request<SocialCallMeetingCommand>("social-call-meeting");
        Request<SocialCastVoteCommand>("social-cast-vote");
        Request<SocialWorkTaskCommand>("social-work-task");
        Request<SocialSabotageCommand>("social-sabotage");
        Request<SocialRepairEmergencyCommand>("social-repair-emergency");
        Request<SocialCancelWorkCommand>("social-cancel-work");
        // Calls Command directly because the agent must be told about the revision and connection
        // generation, which the common text leaves out.
        Command<SocialTaskStepCommand>("social-task-step",
            "Submit the displayed own work step with its exact revision and current connection generation; await the authoritative receipt.");

        // Events publish different counters: the phase, server or observed revision. Don't compare
        // the numbers across event types.
        Event<SocialActionResultEvent>("social-action-result", happened => happened.PhaseRevision);
        Event<SocialMatchChangedEvent>("social-match-changed", happened => happened.State?.ServerRevision ?? 0);
        Event<SocialOwnStateChangedEvent>("social-own-state-changed", happened => happened.State?.ServerRevision ?? 0);
        Event<SocialMeetingChangedEvent>("social-meeting-changed", happened => happened.State?.PhaseRevision ?? 0);
        Event<SocialEmergencyChangedEvent>("social-emergency-changed", happened => happened.State?.ServerRevision ?? 0);
        Event<SocialVisibleAttackEvent>("social-visible-attack", happened => happened.ObservedRevision);
        Event<SocialVisibleActivityEvent>("social-visible-activity", happened => happened.ObservedRevision);
        // Takes no revision from the message but reads the phase revision of the current match
        // when the selector is called.
        Event<SocialMatchEndedEvent>("social-match-ended", _ => Phase);
        events.Add<SocialKillPresentationEvent>("social-kill-presentation",
            "Own-targeted cosmetic presentation for an already-permitted attack; no additional witness or attacker disclosure.", _ => Phase);

        void Projection<T>(string name, Func<NetworkSocialMatch, T?> read) where T : class, IMessage<T>, new() =>
            Observation(name, $"Recipient-permitted authoritative {name} projection; private session data.", read);

        // Shown wraps the result of read, so the probe sees what the agent gets, even a null. If
        // the gate fails, neither is called.
        void Observation<T>(string name, string description, Func<NetworkSocialMatch, T?> read) where T : class, IMessage<T>, new() =>
            registry.RegisterObservation("pelmora." + name, description,
                _ => game.HasFreshState && game.Social is { HasOwnState: true } match ? Shown(read(match)) : null);

        void Request<T>(string name) where T : class, IMessage<T>, new() =>
            Command<T>(name, $"Request {name} through authoritative life, phase, permission and physical validation.");

        void Command<T>(string name, string description) where T : class, IMessage<T>, new() =>
            registry.RegisterCommand<T>("pelmora." + name, description, (_, command) => game.SubmitSocial(command), CommandDelivery.Ordered);

        void Event<T>(string name, Func<T, ulong> revision) where T : class, IMessage<T>, new() =>
            events.Add(name, $"Authoritative recipient-permitted {name} event.", revision);
    }

    /// <summary>
    /// 0 when there is no social component.
    /// </summary>
    ulong Phase => game.Social?.State.PhaseRevision ?? 0;

    public void Publish(IMessage message, AgentEvents events)
    {
        // Stands before the filter, so the probe also sees messages that are then dropped.
        Shown(message);
        // && binds tighter than ||: without a match everything is dropped, while the match and
        // recipient test applies to kill presentations alone. Other messages pass.
        if (game.Social is not { } match || message is SocialKillPresentationEvent kill && !IsOurs(match, kill.MatchId, kill.RecipientHobrinId)) return;
        events.Publish(message);
    }

    /// The privacy audit sees all that an agent is told.
    static T Shown<T>(T message) where T : IMessage?
    {
        SocialPrivacyProbe.ObserveAdapterCapture(message);
        return message;
    }

    /// Of this match and for this player, not left over from another.
    bool IsOurs(NetworkSocialMatch match, string matchId, string recipient) => matchId == match.State.MatchId && recipient == game.SelfHobrinId;
}
