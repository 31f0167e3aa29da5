using Google.Protobuf;
using Hobrin;
using Hobrin.Protocol.Core.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// A social match for an agent: what the server chose to tell this player, and the commands that a person has, too.
sealed class PelmoraSocialBindings(PelmoraGameAdapter game)
{
    HobrinEventPublisher<SocialActionResultEvent>? actionResult;
    HobrinEventPublisher<SocialMatchChangedEvent>? matchChanged;
    HobrinEventPublisher<SocialOwnStateChangedEvent>? ownStateChanged;
    HobrinEventPublisher<SocialMeetingChangedEvent>? meetingChanged;
    HobrinEventPublisher<SocialEmergencyChangedEvent>? emergencyChanged;
    HobrinEventPublisher<SocialVisibleAttackEvent>? visibleAttack;
    HobrinEventPublisher<SocialVisibleActivityEvent>? visibleActivity;
    HobrinEventPublisher<SocialMatchEndedEvent>? matchEnded;
    HobrinEventPublisher<SocialKillPresentationEvent>? killPresentation;

    public void Register(IHobrinExtensionRegistrar registry)
    {
        Projection("social-match", match => match.State);
        Projection("social-own-state", match => match.Own);
        Projection("social-visible-world", match => match.CaptureWorld());
        Projection("social-meeting", match => match.Meeting);
        Projection("social-tasks", match => match.Tasks);
        Projection("social-emergency", match => match.Emergency);
        Projection("social-postgame", match => match.Postgame);
        Observation("social-waiting-players", "Own-targeted public readiness roster; explicitly empty outside WaitingForPlayers.",
            match => IsOurs(match, match.Waiting.MatchId, match.Waiting.RecipientHobrinId) ? match.Waiting : null);
        Observation("social-task-work", "Own authoritative work prompt and timing; an empty work ID explicitly clears the previous work.",
            match => IsOurs(match, match.TaskWork.MatchId, match.TaskWork.RecipientHobrinId) ? match.TaskWork : null);

        Request<SocialReadyCommand>("social-ready");
        Request<SocialKillCommand>("social-kill");
        Request<SocialReportBodyCommand>("social-report-body");
        Request<SocialCallMeetingCommand>("social-call-meeting");
        Request<SocialCastVoteCommand>("social-cast-vote");
        Request<SocialWorkTaskCommand>("social-work-task");
        Request<SocialSabotageCommand>("social-sabotage");
        Request<SocialRepairEmergencyCommand>("social-repair-emergency");
        Request<SocialCancelWorkCommand>("social-cancel-work");
        Command<SocialTaskStepCommand>("social-task-step",
            "Submit the displayed own work step with its exact revision and current connection generation; await the authoritative receipt.");

        actionResult = Event<SocialActionResultEvent>("social-action-result");
        matchChanged = Event<SocialMatchChangedEvent>("social-match-changed");
        ownStateChanged = Event<SocialOwnStateChangedEvent>("social-own-state-changed");
        meetingChanged = Event<SocialMeetingChangedEvent>("social-meeting-changed");
        emergencyChanged = Event<SocialEmergencyChangedEvent>("social-emergency-changed");
        visibleAttack = Event<SocialVisibleAttackEvent>("social-visible-attack");
        visibleActivity = Event<SocialVisibleActivityEvent>("social-visible-activity");
        matchEnded = Event<SocialMatchEndedEvent>("social-match-ended");
        killPresentation = registry.RegisterEvent<SocialKillPresentationEvent>("pelmora.social-kill-presentation",
            "Own-targeted cosmetic presentation for an already-permitted attack; no additional witness or attacker disclosure.");

        void Projection<T>(string name, Func<NetworkSocialMatch, T?> read) where T : class, IMessage<T>, new() =>
            Observation(name, $"Recipient-permitted authoritative {name} projection; private session data.", read);

        void Observation<T>(string name, string description, Func<NetworkSocialMatch, T?> read) where T : class, IMessage<T>, new() =>
            registry.RegisterObservation("pelmora." + name, description,
                _ => game.HasFreshState && game.Social is { HasOwnState: true } match ? Shown(read(match)) : null);

        void Request<T>(string name) where T : class, IMessage<T>, new() =>
            Command<T>(name, $"Request {name} through authoritative life, phase, permission and physical validation.");

        void Command<T>(string name, string description) where T : class, IMessage<T>, new() =>
            registry.RegisterCommand<T>("pelmora." + name, description, (_, command) => game.SubmitSocial(command), CommandDelivery.Ordered);

        HobrinEventPublisher<T> Event<T>(string name) where T : class, IMessage<T>, new() =>
            registry.RegisterEvent<T>("pelmora." + name, $"Authoritative recipient-permitted {name} event.");
    }

    public void Publish(IMessage message)
    {
        Shown(message);
        if (game.Social is not { } match) return;
        var self = game.SelfHobrinId;
        var phase = match.State.PhaseRevision;
        switch (message)
        {
            case SocialActionResultEvent happened: actionResult?.Publish(happened, self, happened.PhaseRevision); break;
            case SocialMatchChangedEvent happened: matchChanged?.Publish(happened, self, happened.State?.ServerRevision ?? 0); break;
            case SocialOwnStateChangedEvent happened: ownStateChanged?.Publish(happened, self, happened.State?.ServerRevision ?? 0); break;
            case SocialMeetingChangedEvent happened: meetingChanged?.Publish(happened, self, happened.State?.PhaseRevision ?? 0); break;
            case SocialEmergencyChangedEvent happened: emergencyChanged?.Publish(happened, self, happened.State?.ServerRevision ?? 0); break;
            case SocialVisibleAttackEvent happened: visibleAttack?.Publish(happened, self, happened.ObservedRevision); break;
            case SocialVisibleActivityEvent happened: visibleActivity?.Publish(happened, self, happened.ObservedRevision); break;
            case SocialMatchEndedEvent happened: matchEnded?.Publish(happened, self, phase); break;
            case SocialKillPresentationEvent happened when IsOurs(match, happened.MatchId, happened.RecipientHobrinId):
                killPresentation?.Publish(happened, self, phase);
                break;
        }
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
