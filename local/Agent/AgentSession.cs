using Google.Protobuf;
using Google.Protobuf.WellKnownTypes;
using Grpc.Core;
using Hobrin.Protocol.Core.V1;

namespace Pelmora.Local;

/// One game's stream, from the runtime's end. Read from one place; say from as many as you like.
public sealed class AgentSession(IAsyncStreamReader<GameToRuntime> game, IServerStreamWriter<RuntimeToGame> answers, CancellationToken gone)
{
    readonly SemaphoreSlim writing = new(1);
    ulong sequence;
    ulong command;
    volatile bool left;

    public string Id { get; private set; } = "";
    public CapabilityManifest Manifest { get; private set; } = new();

    /// Cancelled when the game has gone.
    public CancellationToken Gone => gone;

    /// The game's next message, or none once it has gone.
    public async Task<GameToRuntime?> Hear()
    {
        try { left = !await game.MoveNext(); }
        catch (Exception broken) when (broken is IOException or OperationCanceledException or RpcException) { left = true; }
        if (left) return null;
        Id = game.Current.SessionId;
        if (game.Current.Manifest is { } manifest) Manifest = manifest;
        return game.Current;
    }

    /// Hears hello and manifest and agrees to them.
    public async Task Accept()
    {
        await Hear();
        await Hear();
        await Say(new() { Hello = new() { Accepted = true, ProtocolVersion = new() { Major = 1 } } });
    }

    /// One writer at a time, numbered under the same lock: messages and commands rise on the wire.
    public async Task Say(RuntimeToGame message)
    {
        await writing.WaitAsync();
        try
        {
            message.SessionId = Id;
            message.Sequence = ++sequence;
            if (message.Command is { } order) order.CommandId = ++command;
            await answers.WriteAsync(message);
        }
        finally { writing.Release(); }
    }

    /// Sends a message just as it is, for whoever wants to break a rule.
    public async Task SayUnchecked(RuntimeToGame message)
    {
        await writing.WaitAsync();
        try { await answers.WriteAsync(message); }
        finally { writing.Release(); }
    }

    /// Sends a command for the game's own character and returns its id.
    public async Task<ulong> Command(string capability, IMessage payload, uint ttlMs = 1000)
    {
        var order = Order(capability, payload, ttlMs);
        await Say(new() { Command = order });
        return order.CommandId;
    }

    public CommandEnvelope Order(string capability, IMessage payload, uint ttlMs = 1000)
    {
        var offer = Manifest.Capabilities.First(offered => offered.CapabilityId == capability);
        return new()
        {
            CapabilityId = capability,
            ExtensionId = offer.ExtensionId,
            ExtensionVersion = offer.Version,
            TargetHobrinId = Manifest.SelfHobrinId,
            Payload = Any.Pack(payload),
            IssuedAtUnixMs = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(),
            TtlMs = ttlMs,
        };
    }

    /// Says something every second: after three silent ones the game gives the session up.
    public Task KeepAlive() => Repeat(TimeSpan.FromSeconds(1), () => Say(new() { Heartbeat = new() }));

    /// Takes the same step again and again, until the game has gone.
    public async Task Repeat(TimeSpan pause, Func<Task> step)
    {
        using var timer = new PeriodicTimer(pause);
        try { while (await timer.WaitForNextTickAsync(gone) && !left) await step(); }
        catch (Exception broken) when (broken is IOException or InvalidOperationException or OperationCanceledException or RpcException) { }
    }
}
