using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

// The owner's side: what this player may know, as it came last.
partial class NetworkSocialMatch
{
    const long CommandLife = 5_000;
    const double WorldSeconds = 0.5, LongAgo = -100;

    double worldReceivedAt = LongAgo;

    public SocialMatchStateObservation State { get; set; } = new();
    public SocialOwnStateObservation Own { get; set; } = new();
    public SocialVisibleWorldObservation World { get; set; } = new();
    public SocialMeetingObservation Meeting { get; set; } = new();
    public SocialOwnTasksObservation Tasks { get; set; } = new();
    public SocialEmergencyStateObservation Emergency { get; set; } = new();
    public SocialPostgameObservation Postgame { get; set; } = new();
    public SocialWaitingPlayersObservation Waiting { get; set; } = new();
    public SocialOwnTaskWorkObservation TaskWork { get; set; } = new();

    /// The reason code of the last answer.
    public string LastAction { get; private set; } = "";

    /// What this player is working on, as far as the answers tell.
    public string ActiveWorkId { get; private set; } = "";
    public bool ExplicitLeaveAcknowledged { get; private set; }

    sealed class Listeners { public Action<IMessage, bool>? Incoming; }

    /// All that this program receives, and whether it came to its own player's channel.
    public static event Action<IMessage, bool>? Incoming
    {
        add => App.Current.State<Listeners>().Incoming += value;
        remove => App.Current.State<Listeners>().Incoming -= value;
    }

    /// Hears of every event that the rules permit this player. Observations are read where they are stored.
    public event Action<IMessage>? PermittedEvent;

    public bool HasOwnState => IsSpawned && Own.HobrinId == Self && Own.MatchId.Length > 0 && Own.ConnectionGeneration != 0
        && State.MatchId == Own.MatchId && World.MatchId == Own.MatchId && World.RecipientHobrinId == Self;

    public bool CanMove => HasOwnState && Own.CanMove;
    public bool Eliminated => Own.Life is SocialLife.Dead or SocialLife.Ejected or SocialLife.Disconnected or SocialLife.Spectator;
    public ulong ConnectionGeneration => Own.ConnectionGeneration;

    /// What is in sight now; it is not to be changed. When no view has come for a while, nobody knows.
    public SocialVisibleWorldObservation CaptureWorld() => App.Clock.RealTime - worldReceivedAt <= WorldSeconds ? World : new()
    {
        MatchId = World.MatchId,
        RecipientHobrinId = World.RecipientHobrinId,
        VisibilityRadius = World.VisibilityRadius,
        CapturedAtUnixMs = World.CapturedAtUnixMs,
        ServerRevision = World.ServerRevision,
    };

    /// For a command that is sent now.
    public SocialActionContext Context() => new()
    {
        MatchId = State.MatchId,
        PhaseRevision = State.PhaseRevision,
        CorrelationId = Ids.New(),
        ExpiresAtUnixMs = App.MatchTime + CommandLife,
        ConnectionGeneration = Own.ConnectionGeneration,
    };

    /// True when the command was sent; the server's answer comes as an event.
    public bool Submit(IMessage? command) => IsSocial && Send(request, commands, command);

    /// The owner's agent has lost its control of the character.
    public void RuntimeUnavailable()
    {
        if (IsSocial && Owned && TakeNotice()) controlUnavailable.Send();
    }

    public void AcknowledgeResumeCredential(ulong generation) => resumeCredentialAck.Send(resumeCredentialAck.Begin().UInt64(generation));

    public void RequestExplicitLeave()
    {
        ExplicitLeaveAcknowledged = false;
        explicitLeave.Send();
    }

    void Forget()
    {
        (State, Own, World, Meeting, Tasks) = (new(), new(), new(), new(), new());
        (Emergency, Postgame, Waiting, TaskWork) = (new(), new(), new(), new());
        ActiveWorkId = "";
        worldReceivedAt = LongAgo;
    }

    void ExplicitLeaveAckRpc(ulong sender, ref NetReader arguments) => ExplicitLeaveAcknowledged = true;

    void ReceiveResumeCredentialRpc(ulong sender, ref NetReader arguments)
    {
        if (!arguments.MaybeText(out var credential) || !arguments.Int64(out var expiry) || !arguments.UInt64(out var generation)) return;
        // A server of the same protocol need not say how long it keeps places: then the credential alone counts.
        Match?.AcceptResumeCredential(Self, generation, credential, expiry, arguments.Int64(out var grace) ? grace : int.MaxValue);
    }

    /// Worlds overtake each other; an older one never replaces a newer one.
    void ReceiveWorldRpc(ulong sender, ref NetReader arguments)
    {
        if (!arguments.MaybeBytes(out var bytes, LongestWorld) || Read((byte)Kind.World, bytes) is not SocialVisibleWorldObservation world) return;
        if (world.MatchId != Match?.MatchId || world.RecipientHobrinId != Self
            || world.ServerRevision <= World.ServerRevision || world.CapturedAtUnixMs < World.CapturedAtUnixMs) return;
        World = world;
        worldReceivedAt = App.Clock.RealTime;
    }

    void ReceivePermittedRpc(ulong sender, ref NetReader arguments)
    {
        if (!arguments.Byte(out var kind) || !arguments.MaybeBytes(out var bytes, LongestPayload)) return;
        if (Read(kind, bytes) is { } message && MessageKinds.MatchOf(message) == Match?.MatchId && Take(message)) PermittedEvent?.Invoke(message);
    }

    /// Whoever listens sees all that comes; only the owner goes on with it.
    IMessage? Read(byte kind, byte[]? bytes)
    {
        if (!IsClient || bytes is null || payloads.Read(kind, bytes) is not { } message) return null;
        App.State<Listeners>().Incoming?.Invoke(message, IsOwner);
        return Owned ? message : null;
    }

    /// True for an event that is this player's. All else replaces what was known before.
    bool Take(IMessage message)
    {
        switch (message)
        {
            case SocialMatchStateObservation state: State = state; return false;
            case SocialOwnStateObservation own when own.HobrinId == Self: Own = own; return false;
            case SocialVisibleWorldObservation world when world.RecipientHobrinId == Self: World = world; return false;
            case SocialMeetingObservation meeting: Meeting = meeting; return false;
            case SocialOwnTasksObservation tasks when tasks.RecipientHobrinId == Self: Tasks = tasks; return false;
            case SocialEmergencyStateObservation emergency: Emergency = emergency; return false;
            case SocialPostgameObservation postgame: Postgame = postgame; return false;
            case SocialWaitingPlayersObservation waiting when waiting.RecipientHobrinId == Self: Waiting = waiting; return false;
            case SocialOwnTaskWorkObservation work when work.RecipientHobrinId == Self: TaskWork = work; return false;

            case SocialActionResultEvent result: Note(result); return true;
            case SocialMatchChangedEvent changed: State = changed.State; return true;
            case SocialMeetingChangedEvent changed: Meeting = changed.State; return true;
            case SocialEmergencyChangedEvent changed: Emergency = changed.State; return true;
            case SocialOwnStateChangedEvent changed when changed.State.HobrinId == Self: Own = changed.State; return true;
            case SocialVisibleAttackEvent attack: return attack.ObserverHobrinId == Self;
            case SocialVisibleActivityEvent activity: return activity.ObserverHobrinId == Self;
            case SocialKillPresentationEvent presentation: return presentation.RecipientHobrinId == Self;
            case SocialMatchEndedEvent ended:
                Postgame = new() { MatchId = ended.Summary.MatchId, Summary = ended.Summary };
                return true;
            default: return false;
        }
    }

    /// A refused step names the running work, which goes on; the work's end always has an answer of its own.
    void Note(SocialActionResultEvent result)
    {
        LastAction = result.ReasonCode;
        if (result.Accepted && !result.Completed)
        {
            if (result.WorkId.Length > 0) ActiveWorkId = result.WorkId;
        }
        else if (result.WorkId == ActiveWorkId && (result.Accepted || result.Action != SocialAction.TaskStep)) ActiveWorkId = "";
    }
}
