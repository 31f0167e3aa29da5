/*
 * Ties one network character to an agent session. Register creates three extensions and subscribes
 * to the server's events; those events then go out through the extensions, while agent commands
 * come back into Move and the Submit methods. Each command passes a control and freshness check
 * here before it reaches the input source or a network component. Until Register has run, the two
 * extension fields are null and nothing is published. Dispose drops the subscriptions and ends
 * through OnDisconnected.
 */
using Google.Protobuf;
using Hobrin;
using Hobrin.Protocol.Standard.Communication.V1;
using Hobrin.Protocol.Standard.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// The game as an agent meets it, for one character: it sees what the server sent to this player, and what it wants goes
/// the way of a person's commands.
public sealed class PelmoraGameAdapter : IHobrinGameAdapter, IDisposable
{
    /// <summary>
    /// Inclusive limit for HasFreshState: a snapshot aged exactly 0.5 s still counts, one of 0.51 s
    /// does not.
    /// </summary>
    const double FreshSeconds = 0.5;

    readonly AgentInputSource input;
    /// <summary>
    /// Asked again for each command, so a change of control takes effect without registering anew.
    /// </summary>
    readonly Func<bool> agentControlEnabled;
    /// <summary>
    /// Kept from construction on, so Dispose unsubscribes from the same console that Register
    /// subscribed to.
    /// </summary>
    readonly SignalConsole? signalConsole = SignalConsole.Current;
    CommunicationExtension? communicationExtension;
    PelmoraHobrinExtension? pelmoraExtension;

    public PelmoraGameAdapter(NetworkCharacter character, AgentInputSource input, string gameVersion, Func<bool> agentControlEnabled)
    {
        (Character, this.input, this.agentControlEnabled) = (character, input, agentControlEnabled);
        var player = character.SceneObject;
        // A component may be missing. Its commands are then refused and its observations are null.
        Membership = player.Get<NetworkRoomMembership>();
        Cooperation = player.Get<NetworkCooperation>();
        Investigation = player.Get<NetworkInvestigation>();
        Social = player.Get<NetworkSocialMatch>();
        Identity = new("pelmora", gameVersion);
        // Taken once. It is the source of published events and the recipient that social data is
        // compared with, so a later change on the character is not followed.
        SelfHobrinId = character.AuthoritativeHobrinId;
    }

    public GameIdentity Identity { get; }
    public string SelfHobrinId { get; }

    /// An agent is in control, so the match must hear of it when the session ends. A session that never
    /// came about, and a person who takes the character back, are no loss.
    public bool LossCounts { get; set; }

    internal NetworkCharacter Character { get; }
    internal NetworkRoomMembership? Membership { get; }
    internal NetworkCooperation? Cooperation { get; }
    internal NetworkInvestigation? Investigation { get; }
    internal NetworkSocialMatch? Social { get; }

    internal bool IsSocial => SocialVisibilitySystem.IsSocial(Character.Object.Network);

    /// Whether the server's last word on the character is recent enough to see and act by.
    internal bool HasFreshState => Character is { Exists: true, IsSpawned: true, HasAuthoritativeSnapshot: true, AuthoritativeSnapshotAge: <= FreshSeconds };

    public void Register(HobrinCapabilityRegistry registry)
    {
        registry.RegisterExtension(new StandardLocomotionExtension(this));
        registry.RegisterExtension(communicationExtension = new(this));
        // The field is set while the argument is evaluated, so it is filled before
        // RegisterExtension runs and before the subscriptions below can bring an event.
        registry.RegisterExtension(pelmoraExtension = new(this));
        if (Membership is not null) Membership.RoomChanged += OnRoomChanged;
        if (!IsSocial && signalConsole is not null) signalConsole.SignalReceived += OnStationSignal;
        if (Cooperation is not null) Cooperation.PermittedEvent += OnPermittedEvent;
        // Just one of the two is subscribed, so messages of the other kind of match do not reach
        // the agent.
        if (IsSocial && Social is not null) Social.PermittedEvent += OnPermittedEvent;
        else if (Investigation is not null) Investigation.PermittedEvent += OnPermittedEvent;
    }

    public void OnDisconnected()
    {
        // Comes first and without condition, so no movement intent outlives the session.
        input.Clear();
        if (!LossCounts) return;
        // Lowered before the match is told, so a disconnect followed by Dispose reports one loss,
        // not two.
        LossCounts = false;
        if (IsSocial) Social?.RuntimeUnavailable();
        else
        {
            Cooperation?.RuntimeUnavailable();
            Investigation?.RuntimeUnavailable();
        }
    }

    public void Dispose()
    {
        // Removing a handler that was never added does nothing, so the mode that Register chose by
        // need not be asked again here.
        if (Membership is not null) Membership.RoomChanged -= OnRoomChanged;
        if (signalConsole is not null) signalConsole.SignalReceived -= OnStationSignal;
        if (Cooperation is not null) Cooperation.PermittedEvent -= OnPermittedEvent;
        if (Investigation is not null) Investigation.PermittedEvent -= OnPermittedEvent;
        if (Social is not null) Social.PermittedEvent -= OnPermittedEvent;
        OnDisconnected();
    }

    internal CommandOutcome Move(CommandContext context, Locomotion2DCommand command)
    {
        // The order of the checks decides which refusal the agent reads. The two later refusals
        // also clear the input, because an intent applied earlier would otherwise go on.
        if (!agentControlEnabled() || Character is not { Exists: true, IsSpawned: true, IsOwner: true })
            return CommandOutcome.Rejected("HobrinNotControlled", "HOBRIN control is not enabled for this owned hobrin.");
        if (!HasFreshState)
        {
            input.Clear();
            return CommandOutcome.Rejected("AuthoritativeStateUnavailable", "A fresh game-server state is required for agent control.");
        }
        if (!Character.CanMove)
        {
            input.Clear();
            return CommandOutcome.Rejected("MovementUnavailable", "Movement is unavailable in the current authoritative state.");
        }
        return input.Apply(context, command);
    }

    // Accepted means: on its way to the server. What the server makes of it comes back as an event.
    internal CommandOutcome Submit(IMessage command) =>
        Answer(MayAct && Cooperation?.Submit(command) == true, "A fresh owned multiplayer hobrin is required.");

    /// <summary>
    /// A missing component makes the comparison null == true, which is false, and so ends as a
    /// refusal.
    /// </summary>
    internal CommandOutcome SubmitIncident(IMessage command) =>
        Answer(MayAct && Investigation?.Submit(command) == true, "A fresh owned multiplayer hobrin is required.");

    internal CommandOutcome SubmitSocial(IMessage command) =>
        Answer(MayAct && IsSocial && Social?.Submit(command) == true, "A fresh owned social hobrin is required.");

    bool MayAct => agentControlEnabled() && HasFreshState;

    /// <summary>
    /// Lost control, stale state, a missing component and a failed Submit all give the same code;
    /// the caller can't tell them apart.
    /// </summary>
    static CommandOutcome Answer(bool sent, string refusal) =>
        sent ? CommandOutcome.Accepted() : CommandOutcome.Rejected("HobrinNotControlled", refusal);

    void OnRoomChanged(string previous, string current, uint revision) => pelmoraExtension?.Publish(previous, current, revision);
    void OnStationSignal(StationSignalEvent signal) => pelmoraExtension?.Publish(signal);

    void OnPermittedEvent(IMessage message)
    {
        // Chat messages and delivery results belong to the communication extension, the rest to
        // the game's own. A delivery result is published with 0 where a message passes its
        // ServerSequence.
        switch (message)
        {
            case MessageReceivedEvent received: communicationExtension?.Received?.Publish(received, SelfHobrinId, received.ServerSequence); break;
            case MessageDeliveryResultEvent delivery: communicationExtension?.Delivery?.Publish(delivery, SelfHobrinId, 0); break;
            default: pelmoraExtension?.Publish(message); break;
        }
    }
}
