using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// A bridge client with a small game before it and a fake transport behind it.
sealed class Rig : IDisposable
{
    public const string Token = "0123456789abcdef0123456789abcdef";
    public static readonly BridgeEndpoint Endpoint = new("http://127.0.0.1:1", Token);

    double now;

    public TestGame Game { get; } = new();
    public TestClock Clock { get; } = new();
    public HobrinBridgeClient Client { get; }
    public List<FakeTransport> Transports { get; } = [];
    public FakeTransport Runtime => Transports[^1];

    public Rig(HobrinBridgeOptions? options = null, Func<FakeTransport?>? make = null)
    {
        make ??= () => new();
        Client = new(Game, () =>
        {
            var made = make();
            if (made is not null) Transports.Add(made);
            return made;
        }, options, Clock);
    }

    public void Pump(double seconds = 0) => Client.Pump(now += seconds);

    /// A session up to its acceptance, with hello and manifest taken off the wire.
    public async Task Connect()
    {
        await Client.StartAsync(Endpoint);
        await Runtime.Heard();
        await Runtime.Heard();
        Runtime.SayHello();
        await Until(() => Client.State == HobrinConnectionState.Connected);
    }

    /// Waits until the commands have arrived, so that one pump finds them all.
    public async Task Order(params CommandEnvelope[] commands)
    {
        var arrived = Client.Diagnostics.MessagesReceived + commands.Length;
        foreach (var command in commands) Runtime.Say(new() { Command = command });
        await Until(() => Client.Diagnostics.MessagesReceived >= arrived);
        // One more heartbeat makes sure that the reader has finished with the last of them.
        Runtime.Say(new() { Heartbeat = new() });
        await Until(() => Client.Diagnostics.MessagesReceived > arrived || Client.State == HobrinConnectionState.Error);
    }

    public async Task<CommandResult> Result()
    {
        while (true) if ((await Runtime.Heard()).CommandResult is { } result) return result;
    }

    public async Task<GameToRuntime> Heard(GameToRuntime.BodyOneofCase body)
    {
        while (true) if (await Runtime.Heard() is { } message && message.BodyCase == body) return message;
    }

    public static async Task Until(Func<bool> holds)
    {
        for (var waited = 0; !holds(); waited++)
        {
            // Half a minute at least: on a busy machine other threads come late.
            Assert.True(waited < 30_000, "It never came true.");
            await Task.Delay(1);
        }
    }

    public void Dispose() => Client.Dispose();
}
