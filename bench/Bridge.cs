using System.Diagnostics;
using Google.Protobuf;
using Google.Protobuf.WellKnownTypes;
using Grpc.Core;
using Grpc.Net.Client;
using Hobrin;
using Hobrin.Protocol.Core.V1;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Local;

namespace Pelmora.Bench;

/// The agent bridge against a plain gRPC stream that carries the same messages, and what many sessions leave behind.
static class Bridge
{
    const string Token = "0123456789abcdef0123456789abcdef";
    const int Commands = 20_000, InFlight = 100, Frames = 10_000, Rounds = 12, Sessions = 200;

    public static void Run(Report report)
    {
        var clock = Stopwatch.StartNew();
        Compare(report, "commands", Commands, CommandsAnswered, _ => clock.Elapsed.TotalSeconds, PlainAnswers);
        Compare(report, "observations", Frames, FramesHeard, pump => pump * 0.016667, PlainFrames);
        Soak(report);
        Agents.Run(report);
    }

    /// Both ways take turns and the best round of each counts: what else the machine does can only slow them down.
    static void Compare(Report report, string name, int messages, Func<AgentSession, Task<double>> listen,
        Func<int, double> pumpTime, Func<AsyncDuplexStreamingCall<GameToRuntime, RuntimeToGame>, Task> plain)
    {
        double bridged = 0, direct = 0;
        for (var round = 0; round < Rounds; round++)
        {
            bridged = Math.Max(bridged, messages / Serve(listen, (endpoint, done) => Pump(endpoint, done, pumpTime)));
            direct = Math.Max(direct, messages / Serve(listen, (endpoint, done) => Stream(endpoint, done, plain)));
        }
        report.Add($"bridge.{name}", bridged, "1/s", bridged / direct);
        report.Add($"bridge.{name}.plain", direct, "1/s");
    }

    /// Seconds that the runtime measured while the game did its part.
    static double Serve(Func<AgentSession, Task<double>> listen, Action<BridgeEndpoint, Task> play)
    {
        var measured = new TaskCompletionSource<double>(TaskCreationOptions.RunContinuationsAsynchronously);
        var (host, address) = AgentRuntime.Start(new AgentRuntime(Token, async session =>
        {
            await session.Accept();
            var beating = session.KeepAlive();
            measured.SetResult(await listen(session));
            while (await session.Hear() is not null) { }
            await beating;
        })).Result;
        play(new BridgeEndpoint(address, Token), measured.Task);
        host.DisposeAsync().AsTask().Wait();
        return measured.Task.Result;
    }

    /// Pumps when the bridge has taken a message off its queue, as a game that is neither ahead of its stream nor behind it.
    static void Pump(BridgeEndpoint endpoint, Task done, Func<int, double> time)
    {
        using var taken = new SemaphoreSlim(0);
        using var client = new HobrinBridgeClient(new Game(), () => new Watched(taken), new() { ObservationRateHz = 60, QueueCapacity = 256 });
        client.StartAsync(endpoint).Wait();
        for (var pump = 0; !done.IsCompleted; pump++)
        {
            client.Pump(time(pump));
            if (client.State == HobrinConnectionState.Error) throw new InvalidOperationException(client.LastErrorMessage);
            taken.Wait(1);
        }
    }

    internal sealed class Watched(SemaphoreSlim taken) : IHobrinTransport
    {
        readonly GrpcHobrinTransport stream = new();

        public Task ConnectAsync(BridgeEndpoint endpoint, CancellationToken cancellation) => stream.ConnectAsync(endpoint, cancellation);
        public Task SendAsync(GameToRuntime message, CancellationToken cancellation)
        {
            if (taken.CurrentCount == 0) taken.Release();
            return stream.SendAsync(message, cancellation);
        }
        public Task<RuntimeToGame?> ReceiveAsync(CancellationToken cancellation) => stream.ReceiveAsync(cancellation);
        public Task DisconnectAsync(CancellationToken cancellation) => stream.DisconnectAsync(cancellation);
        public void Abort() => stream.Abort();
        public void Dispose() => stream.Dispose();
    }

    static void Stream(BridgeEndpoint endpoint, Task done, Func<AsyncDuplexStreamingCall<GameToRuntime, RuntimeToGame>, Task> play)
    {
        using var channel = GrpcChannel.ForAddress(endpoint.Address, new() { HttpHandler = new SocketsHttpHandler { UseProxy = false }, DisposeHttpClient = true });
        using var call = new HobrinBridge.HobrinBridgeClient(channel).Connect(new Metadata { { "x-hobrin-bridge-token", Token } });
        call.RequestStream.WriteAsync(new() { SessionId = "plain", Hello = new() }).Wait();
        var game = new HobrinCapabilityRegistry();
        new Game().Register(game);
        call.RequestStream.WriteAsync(new() { SessionId = "plain", Manifest = game.BuildManifest(new("bench", "1"), Game.Self) }).Wait();
        var playing = play(call);
        done.Wait();
        call.Dispose();
        try { playing.Wait(); }
        catch (AggregateException) { }      // it was cut off
    }

    static async Task<double> CommandsAnswered(AgentSession session)
    {
        var payload = new SendMessageCommand { Text = "How are the pipes?", ChannelId = "station", CorrelationId = Game.Self };
        using var free = new SemaphoreSlim(InFlight);
        var watch = Stopwatch.StartNew();
        var sending = Task.Run(async () =>
        {
            for (var i = 0; i < Commands; i++)
            {
                await free.WaitAsync();
                await session.Command("say", payload, 5000);
            }
        });
        for (var answered = 0; answered < Commands;)
            if ((await session.Hear())!.CommandResult is not null)
            {
                answered++;
                free.Release();
            }
        await sending;
        return watch.Elapsed.TotalSeconds;
    }

    static async Task PlainAnswers(AsyncDuplexStreamingCall<GameToRuntime, RuntimeToGame> call)
    {
        ulong sequence = 2;
        while (await call.ResponseStream.MoveNext(default))
            if (call.ResponseStream.Current.Command is { } command)
                await call.RequestStream.WriteAsync(new()
                {
                    SessionId = "plain", Sequence = ++sequence, CommandResult = new() { CommandId = command.CommandId, Status = CommandStatus.Accepted },
                });
    }

    static async Task<double> FramesHeard(AgentSession session)
    {
        while ((await session.Hear())!.Observation is null) { }
        var watch = Stopwatch.StartNew();
        for (var heard = 0; heard < Frames;) if ((await session.Hear())!.Observation is not null) heard++;
        return watch.Elapsed.TotalSeconds;
    }

    static async Task PlainFrames(AsyncDuplexStreamingCall<GameToRuntime, RuntimeToGame> call)
    {
        var seen = new ObservationEnvelope { CapabilityId = "heard", ExtensionId = "hobrin.standard.communication", ExtensionVersion = "0.1.0", EntityId = Game.Self };
        for (ulong sequence = 3; ; sequence++)
        {
            seen.Payload = Any.Pack(Game.Heard);
            await call.RequestStream.WriteAsync(new()
            {
                SessionId = "plain", Sequence = sequence, Observation = new() { Revision = sequence, Observations = { seen } },
            });
        }
    }

    static void Soak(Report report)
    {
        var (host, address) = AgentRuntime.Start(new AgentRuntime(Token, async session =>
        {
            await session.Accept();
            await session.Say(new() { Disconnect = new() { Reason = "next" } });
            while (await session.Hear() is not null) { }
        })).Result;
        var endpoint = new BridgeEndpoint(address, Token);
        using var client = new HobrinBridgeClient(new Game(), () => new GrpcHobrinTransport());

        void Restart(int sessions)
        {
            for (var i = 0; i < sessions; i++)
            {
                client.StartAsync(endpoint).Wait();
                while (client.State != HobrinConnectionState.Error) Thread.Sleep(0);
                if (client.LastErrorCode != "RuntimeDisconnected") throw new InvalidOperationException(client.LastErrorMessage);
                client.Pump(0);
            }
            client.StopAsync().Wait();
            Thread.Sleep(1500);
        }

        Held();     // the first look loads libraries, which are handles too
        Restart(Sessions);
        var before = Held();
        Restart(Sessions);
        var after = Held();
        report.Add("bridge.soak.memory", (after.Bytes - before.Bytes) / 1e6, "MB");
        report.Add("bridge.soak.threads", after.Threads - before.Threads, "threads");
        report.Add("bridge.soak.handles", after.Handles - before.Handles, "handles");
        host.DisposeAsync().AsTask().Wait();
    }

    static (long Bytes, int Threads, int Handles) Held()
    {
        for (var i = 0; i < 3; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        using var self = Process.GetCurrentProcess();
        return (GC.GetTotalMemory(true), self.Threads.Count, self.HandleCount);
    }

    /// Takes messages and has always 4 KB to show.
    sealed class Game : IHobrinGameAdapter, IHobrinExtension
    {
        public const string Self = "11111111111111111111111111111111";
        public static readonly MessageReceivedEvent Heard = new() { Text = new('x', 4096) };

        public GameIdentity Identity { get; } = new("bench", "1");
        public string SelfHobrinId => Self;
        public ExtensionPackage Package { get; } = HobrinCommunicationExtensionPackage.Create(true);
        public void Register(HobrinCapabilityRegistry registry) => registry.RegisterExtension(this);
        public void OnDisconnected() { }

        public void Register(IHobrinExtensionRegistrar registry)
        {
            registry.RegisterObservation("heard", "", _ => Heard);
            registry.RegisterCommand<SendMessageCommand>("say", "", (_, _) => CommandOutcome.Accepted(), CommandDelivery.Ordered);
        }
    }
}
