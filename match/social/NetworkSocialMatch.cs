/*
 * Sets up the two-way channel between a social player and the server: which messages it carries,
 * how they are numbered, and which handler takes each call. Commands go to the server through
 * `request`; observations and events come back through `receivePermitted`, or `receiveWorld` for
 * what is in sight. OnWake must run before any call is sent, and OnDespawned clears what both
 * sides remember.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// A social player's channel. It rests in all other modes.
public sealed partial class NetworkSocialMatch : PlayerChannel<NetworkSocialMatch>, ISocialChannel
{
    /// <summary>
    /// In bytes. Deliver throws above the first, and the owner's readers are given both as their
    /// limits.
    /// </summary>
    const int LongestPayload = 65_536, LongestWorld = 16_384;

    /// Numbered as the actions are.
    static readonly MessageKinds commands = new((byte)SocialAction.Ready, SocialReadyCommand.Descriptor, SocialKillCommand.Descriptor,
        SocialReportBodyCommand.Descriptor, SocialCallMeetingCommand.Descriptor, SocialCastVoteCommand.Descriptor, SocialWorkTaskCommand.Descriptor,
        SocialSabotageCommand.Descriptor, SocialRepairEmergencyCommand.Descriptor, SocialCancelWorkCommand.Descriptor, SocialTaskStepCommand.Descriptor);

    /// In the order of `Kind`.
    static readonly MessageKinds payloads = new((byte)Kind.Match, SocialMatchStateObservation.Descriptor, SocialOwnStateObservation.Descriptor,
        SocialVisibleWorldObservation.Descriptor, SocialMeetingObservation.Descriptor, SocialOwnTasksObservation.Descriptor,
        SocialEmergencyStateObservation.Descriptor, SocialPostgameObservation.Descriptor, SocialActionResultEvent.Descriptor,
        SocialMatchChangedEvent.Descriptor, SocialOwnStateChangedEvent.Descriptor, SocialMeetingChangedEvent.Descriptor,
        SocialEmergencyChangedEvent.Descriptor, SocialVisibleAttackEvent.Descriptor, SocialVisibleActivityEvent.Descriptor,
        SocialMatchEndedEvent.Descriptor, SocialWaitingPlayersObservation.Descriptor, SocialOwnTaskWorkObservation.Descriptor,
        SocialKillPresentationEvent.Descriptor);

    /// <summary>
    /// The number travels with the message and picks its type by position in `payloads`: World is
    /// 2, the third descriptor there. A new kind must take the same place in both lists, and one
    /// put in the middle renumbers all that follow.
    /// </summary>
    public enum Kind : byte
    {
        Match, Own, World, Meeting, Tasks, Emergency, Postgame, ActionResult, MatchChanged, OwnStateChanged, MeetingChanged,
        EmergencyChanged, VisibleAttack, VisibleActivity, MatchEnded, Waiting, TaskWork, KillPresentation,
    }

    Call request = null!, controlUnavailable = null!, explicitLeave = null!, resumeCredentialAck = null!;
    Call receivePermitted = null!, receiveWorld = null!, receiveResumeCredential = null!, explicitLeaveAck = null!;

    protected override void OnWake()
    {
        request = ToServer(Delivery.Reliable, RequestRpc);
        controlUnavailable = ToServer(Delivery.Reliable, ControlUnavailableRpc);
        explicitLeave = ToServer(Delivery.Reliable, ExplicitLeaveRpc);
        resumeCredentialAck = ToServer(Delivery.Reliable, ResumeCredentialAckRpc);
        receivePermitted = ToOwner(Delivery.Reliable, ReceivePermittedRpc);
        // A lost world is made good by the next one, and the receiver drops those that come out of
        // order, so nothing has to wait for a resend.
        receiveWorld = ToOwner(Delivery.Unreliable, ReceiveWorldRpc);
        receiveResumeCredential = ToOwner(Delivery.Reliable, ReceiveResumeCredentialRpc);
        explicitLeaveAck = ToOwner(Delivery.Reliable, ExplicitLeaveAckRpc);
    }

    protected override void OnDespawned()
    {
        base.OnDespawned();
        Forget();
        // Without this, a channel spawned again would hold back unchanged observations that its
        // owner has just forgotten or never had.
        sent.Clear();
    }
}
