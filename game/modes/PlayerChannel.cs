using Google.Protobuf;
using Pelmora.Match;
using Pelmora.Modes.Social;
using Pelmora.Net;

namespace Pelmora.Modes;

/// A player's own line to the rules of a mode: commands go up to the server, what the player may know comes down.
/// Every mode has one on the player object. The server takes commands from the approved owner alone, and not too many.
public abstract class PlayerChannel : NetComponent
{
    public const int LargestCommand = 2048;
    const double CommandBurst = 8, CommandsPerSecond = 4;

    /// How often an owner may tell that nobody drives its character any more.
    protected const double NoticeSeconds = 1;

    NetworkCharacter character = null!;
    PlayerInputSource? keyboard;
    TokenBucket? commands;

    /// The participant that this player object belongs to.
    public string Self => character.AuthoritativeHobrinId;

    /// The own player, driven by a person at the keyboard.
    public bool Human => IsSpawned && IsClient && IsOwner && keyboard is { ActiveAndEnabled: true };

    protected MatchSession? Session => Object.Network is { } network ? network.SceneObject.Get<MatchSession>() : null;
    protected bool IsSocial => SocialVisibilitySystem.IsSocial(Object.Network);
    protected bool IsLocalOwner => IsSpawned && IsOwner && IsClient;
    protected double RealTime => App.Clock.RealTime;

    protected override void OnWake()
    {
        character = SceneObject.Get<NetworkCharacter>()!;
        keyboard = SceneObject.Get<PlayerInputSource>();
    }

    protected override void OnSpawned() => commands = new(CommandBurst, CommandsPerSecond, RealTime);

    /// Whoever calls is the owner, was let in as a player, and has this object as its own.
    protected bool Approves(ulong sender) =>
        IsServer && IsSpawned && sender == OwnerClientId && Session?.TryGetApprovedPlayer(sender, out _) == true
        && Object.Network.PlayerObjectOf(sender) == Object;

    protected bool TakeCommandToken() => commands?.Take(RealTime) == true;

    protected static bool Makes(MessageParser parser, IMessage message) => message.Descriptor.Parser == parser;

    /// None for what is no such message.
    protected static IMessage? Parse(MessageParser parser, byte[] payload)
    {
        try { return parser.ParseFrom(payload); }
        catch (InvalidProtocolBufferException) { return null; }
    }
}
