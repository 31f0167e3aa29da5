using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Match;

/// A player's way to the rules of a mode and back, on the player's own object. The owner's commands go up, what the rules
/// permit this player comes down. Each mode has a channel of its own kind; the tests of who sends how much are here.
public abstract class PlayerChannel<TSelf> : NetComponent where TSelf : PlayerChannel<TSelf>
{
    /// In bytes.
    public const int LongestCommand = 2048;
    const double NoticeSeconds = 1;

    sealed class Own { public TSelf? Channel; }

    readonly Allowance commands = new(8, 4);
    NetworkCharacter? character;
    PlayerInputSource? keyboard;
    double nextNotice;

    /// The channel of this client's own player.
    public static TSelf? LocalOwner => App.Current.State<Own>().Channel;

    /// The participant whose channel this is.
    public string Self => Character.AuthoritativeHobrinId;

    /// This program's player speaks through this channel, in a sandbox match.
    public bool InSandbox => Owned && !IsSocial;

    /// A person plays here, not an agent.
    public bool Human => Owned && (keyboard ??= SceneObject.Get<PlayerInputSource>()) is { ActiveAndEnabled: true };

    protected NetworkCharacter Character => character ??= SceneObject.Get<NetworkCharacter>()!;
    protected MatchSession? Match => Object.Network is { } network ? network.SceneObject.Get<MatchSession>() : null;
    protected bool IsSocial => Match is { IsSocial: true };

    /// This program's player speaks through this channel.
    protected bool Owned => IsSpawned && IsClient && IsOwner;

    protected override void OnSpawned()
    {
        commands.StartAt(App.Clock.RealTime);
        if (Owned) App.State<Own>().Channel = (TSelf)this;
    }

    protected override void OnDespawned()
    {
        var own = App.State<Own>();
        if (own.Channel == this) own.Channel = null;
    }

    /// On the server: the call came from the approved player whose object this is.
    protected bool Approves(ulong sender) =>
        IsServer && IsSpawned && sender == OwnerClientId && Match?.TryGetApprovedPlayer(sender, out _) == true
        && Object.Network.PlayerObjectOf(sender) == Object;

    /// On the server: takes one command off what this player may send now.
    protected bool TakeCommand() => commands.Take(App.Clock.RealTime);

    /// True at most once a second, for notices that their sender repeats.
    protected bool TakeNotice()
    {
        var now = App.Clock.RealTime;
        if (now < nextNotice) return false;
        nextNotice = now + NoticeSeconds;
        return true;
    }

    /// On the owner's side. True when the command was sent, not when it was accepted.
    protected bool Send(Call request, MessageKinds kinds, IMessage? command)
    {
        if (!Owned || kinds.Of(command) is not { } kind || command!.CalculateSize() > LongestCommand) return false;
        request.Send(request.Begin().Byte(kind).MaybeBytes(command.ToByteArray()));
        return true;
    }

    /// On the server: the command that `Send` sent, or none. What can't be read costs its sender as much as a command.
    protected IMessage? Receive(ulong sender, ref NetReader arguments, MessageKinds kinds) =>
        Approves(sender) && arguments.Byte(out var kind) && arguments.MaybeBytes(out var bytes, LongestCommand) && bytes is not null && TakeCommand()
            ? kinds.Read(kind, bytes) : null;
}
