using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Net;

namespace Pelmora.Match;

/// A participant's character on the network. The server owns the truth and moves it from the owner's input; the owner
/// draws it where his prediction has it; everybody else sees what the server publishes.
[Priority(-50)]
public sealed partial class NetworkCharacter : NetComponent, ICharacterMotionState
{
    /// Whom the client calls when its own character has spawned.
    sealed class Listeners { public Action<NetworkCharacter>? Spawned; }

    Replicated<Vector2> velocity = null!;
    Replicated<byte> facing = null!;
    Replicated<string> hobrinId = null!;
    Replicated<string> playerName = null!;
    Replicated<byte> cosmeticIndex = null!;

    HobrinCharacter hobrin = null!;
    CharacterMotor2D motor = null!;
    PlayerInputSource? keyboard;
    CapsuleCollider? capsule;
    ISocialChannel? channel;
    SceneObject? visual;
    MatchSession? session;

    public string AuthoritativeHobrinId => hobrinId.Value;
    public string PlayerName => playerName.Value;
    public int CosmeticIndex => cosmeticIndex.Value;

    public Vector2 AuthoritativePosition => IsServer ? motor.Position : authoritativePosition;
    public Vector2 AuthoritativeVelocity => IsServer ? motor.Velocity : authoritativeVelocity;
    public FacingDirection AuthoritativeFacing => IsServer ? motor.Facing : authoritativeFacing;
    public bool HasAuthoritativeSnapshot => IsServer || hasAuthoritativeSnapshot;
    public double AuthoritativeSnapshotAge => IsServer ? 0 : App.Clock.FrameTime - lastAuthoritativeSnapshotAt;

    /// Where it stands and what it bumps with.
    public CapsuleCollider? Feet => capsule;

    /// What is drawn of the character, and where.
    public SceneObject Visual => visual ?? SceneObject;
    public Vector3 PresentationPosition => Visual.Position;

    /// The middle of what is drawn: the eye is there, and by this point others see it.
    public Vector2 ShownMiddle => new Vector2(PresentationPosition.X, PresentationPosition.Y) + HobrinCharacter.CapsuleOffset;

    /// How it is seen to move.
    public ICharacterMotionState SeenMotion { get; private set; } = null!;

    public Vector2 Velocity => prediction?.Velocity ?? (IsServer ? motor.Velocity : velocity.Value);
    public FacingDirection Facing => prediction?.Facing ?? (IsServer ? motor.Facing : ReadFacing(facing.Value));
    public bool IsMoving => CharacterMotor2D.Moves(Velocity);
    public float MaxSpeed => motor.MaxSpeed;

    /// In a social match the server asks the rules and a player his own channel; until these know of him, he stands still.
    public bool CanMove
    {
        get
        {
            if (session is not { IsSocial: true }) return true;
            return IsServer ? session.SocialRules is { } rules && rules.CanMove(hobrin.HobrinId) : channel is { CanMove: true };
        }
    }

    /// On a client, once for each character of its own: also after a resume.
    public static event Action<NetworkCharacter>? LocalOwnerSpawned
    {
        add => App.Current.State<Listeners>().Spawned += value;
        remove => App.Current.State<Listeners>().Spawned -= value;
    }

    protected override void OnWake()
    {
        velocity = Value("velocity", Formats.Vector2);
        facing = Value("facing", Formats.Byte);
        hobrinId = Value("hobrinId", Formats.Text(64));
        playerName = Value("playerName", Formats.Text(128));
        cosmeticIndex = Value("cosmeticIndex", Formats.Byte);
        submitMovement = ToServer(Delivery.Unreliable, SubmitMovementRpc);
        reconcileOwner = ToOwner(Delivery.Unreliable, ReconcileOwnerRpc);

        SeenMotion = this;
        hobrin = SceneObject.Get<HobrinCharacter>()!;
        motor = SceneObject.Get<CharacterMotor2D>()!;
        keyboard = SceneObject.Get<PlayerInputSource>();
        capsule = SceneObject.Get<CapsuleCollider>();
        channel = SceneObject.Get<ISocialChannel>();
        visual = SceneObject.Child("Visual");
    }

    protected override void OnSpawned()
    {
        session = Object.Network.SceneObject.Get<MatchSession>();
        motor.Enabled = hobrin.Enabled = IsServer;
        if (SceneObject.Get<Body>() is { } body) body.Kind = IsServer ? BodyKind.Dynamic : BodyKind.Kinematic;
        if (keyboard is not null) keyboard.Enabled = IsOwner;
        localCommands = keyboard;
        (hasAuthoritativeSnapshot, authoritativeSnapshotSequence, lastAuthoritativeSnapshotAt, authoritativeVelocity) = (false, 0, LongAgo, default);
        authoritativePosition = new(SceneObject.Position.X, SceneObject.Position.Y);

        if (IsServer) SpawnOnServer();
        if (IsClient) SpawnOnClient();
        if (IsOwner) SpawnForOwner();
    }

    protected override void OnDespawned()
    {
        hobrinId.Changed -= OnIdentity;
        if (keyboard is not null) keyboard.Enabled = false;
        hobrin.SetInputSource(null);
        prediction = null;
        hasAuthoritativeSnapshot = false;
    }

    protected override void OnUpdate()
    {
        if (IsSpawned && IsOwner && IsClient) SendInput();
    }

    protected override void OnFixedStep()
    {
        if (IsSpawned && IsServer) ApplyInput();
    }

    protected override void OnLateUpdate()
    {
        if (!IsSpawned) return;
        if (session is { IsSocial: true })
        {
            if (IsServer && capsule is not null) capsule.IsTrigger = session.SocialRules?.Solid(hobrin.HobrinId) != true;
            if (IsOwner && visual is not null) visual.Active = channel is not { Eliminated: true };
        }
        if (IsServer) Publish();
        if (prediction is { } own && visual is not null) visual.Position = new(own.RenderedPosition, SceneObject.Position.Z);
    }

    /// Whatever number comes over the wire, it is one of the eight.
    static FacingDirection ReadFacing(byte number) => (FacingDirection)(number & 7);

    void SpawnOnClient()
    {
        hobrin.SetMotionState(this);
        SeenMotion = !IsOwner && !IsServer && SceneObject.Get<ReplicatedPlace>() is { } place ? new ShownMotion(this, place) : this;
        hobrinId.Changed += OnIdentity;
        OnIdentity("", hobrinId.Value);
    }

    void OnIdentity(string previous, string current)
    {
        if (current.Length > 0) hobrin.SetIdentity(current);
    }
}
