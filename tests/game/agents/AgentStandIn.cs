/*
 * Takes the runtime's place behind the transport interface, without a network. What the game sends
 * comes in through SendAsync, which keeps the manifest, the latest frame, the events and the
 * results for the test to read, and answers a manifest with an accepted hello and an observation
 * with a heartbeat. These answers and the test's own commands pass through Say into one channel,
 * from which ReceiveAsync hands them to the game. Command can be used only after a manifest has
 * arrived.
 */
using System.Threading.Channels;
using Google.Protobuf;
using Google.Protobuf.WellKnownTypes;
using Hobrin;
using Hobrin.Protocol.Core.V1;

namespace Pelmora.Game;

/// An agent runtime in the same process: it agrees to everything, stays awake, and does what the test says.
sealed class AgentStandIn : IHobrinTransport
{
    /// <summary>
    /// The element may be null: that is the sign for a hang-up, and ReceiveAsync passes it on like
    /// a message.
    /// </summary>
    readonly Channel<RuntimeToGame?> toGame = Channel.CreateUnbounded<RuntimeToGame?>();
    readonly Lock gate = new();
    readonly List<GameEventEnvelope> events = [];
    readonly List<CommandResult> results = [];
    string session = "";
    ulong sequence, commands;

    /// Nobody answers.
    public bool Away { get; init; }

    public CapabilityManifest? Manifest { get; private set; }
    public ObservationFrame? Frame { get; private set; }
    /// <summary>
    /// A copy made under the lock, so a test can go through it while the bridge adds more from
    /// another thread.
    /// </summary>
    public GameEventEnvelope[] Events { get { lock (gate) return [.. events]; } }
    public CommandResult[] Results { get { lock (gate) return [.. results]; } }

    public IEnumerable<string> Seen => Frame?.Observations.Select(each => each.CapabilityId) ?? [];

    public T? See<T>(string capability) where T : class, IMessage, new() =>
        Frame?.Observations.FirstOrDefault(each => each.CapabilityId == capability)?.Payload.Unpack<T>();

    public void Command(string capability, IMessage payload)
    {
        // Throws when the capability isn't offered exactly once. Extension and version are copied
        // from the offer, so the command fits what the game has announced.
        var offer = Manifest!.Capabilities.Single(each => each.CapabilityId == capability);
        Say(new()
        {
            Command = new()
            {
                CommandId = ++commands, CapabilityId = capability, ExtensionId = offer.ExtensionId, ExtensionVersion = offer.Version,
                TargetHobrinId = Manifest.SelfHobrinId, Payload = Any.Pack(payload), IssuedAtUnixMs = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), TtlMs = 5000,
            },
        });
    }

    public void HangUp() => toGame.Writer.TryWrite(null);

    /// <summary>
    /// When away, this throws directly and returns no faulted task. The failure is marked as
    /// retryable, which lets the game try again.
    /// </summary>
    public Task ConnectAsync(BridgeEndpoint endpoint, CancellationToken cancellation) =>
        Away ? throw new HobrinTransportException("RuntimeUnavailable", "Nobody is there.", retryable: true) : Task.CompletedTask;

    public Task SendAsync(GameToRuntime message, CancellationToken cancellation)
    {
        // Taken over before any answer is made, because Say stamps each message with this session.
        session = message.SessionId;
        lock (gate)
        {
            if (message.Event is { } happened) events.Add(happened);
            if (message.CommandResult is { } result) results.Add(result);
        }
        if (message.Manifest is { } manifest)
        {
            Manifest = manifest;
            Say(new() { Hello = new() { Accepted = true, ProtocolVersion = Hobrin.HobrinProtocol.Version } });
        }
        if (message.Observation is { } frame)
        {
            Frame = frame;
            Say(new() { Heartbeat = new() });
        }
        return Task.CompletedTask;
    }

    public async Task<RuntimeToGame?> ReceiveAsync(CancellationToken cancellation) => await toGame.Reader.ReadAsync(cancellation);
    public Task DisconnectAsync(CancellationToken cancellation) => Task.CompletedTask;
    public void Abort() { }
    public void Dispose() { }

    void Say(RuntimeToGame message)
    {
        // Numbering and writing share one lock. Otherwise two threads could put number 2 into the
        // channel ahead of number 1. The first message has number 1.
        lock (gate)
        {
            (message.SessionId, message.Sequence) = (session, ++sequence);
            toGame.Writer.TryWrite(message);
        }
    }
}
