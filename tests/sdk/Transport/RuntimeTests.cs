/*
 * Runs the game's end and the runtime's end of the bridge in one process and checks how sessions
 * begin, go on and end. Several tests go through Play, which starts an AgentRuntime with a script
 * for its side, connects a HobrinBridgeClient for a TestGame, and then runs the test's own part
 * beside the script. The two parts share captured locals and, where the messages themselves
 * matter, an AgentJournal. Two tests go below the client: one to the bare gRPC call, one to the
 * transport.
 */
using System.Diagnostics;
using System.Runtime.CompilerServices;
using Grpc.Core;
using Grpc.Net.Client;
using Hobrin.Protocol.Core.V1;
using Hobrin.Protocol.Standard.Communication.V1;
using Hobrin.Protocol.Standard.V1;
using Microsoft.Extensions.Configuration;
using Pelmora.Local;

namespace Hobrin;

/// The whole bridge, over real streams, against the stand-in runtime.
public class RuntimeTests
{
    /// <summary>
    /// Play gives it to both ends, so they agree. The test of refusal gives the runtime another,
    /// and A_status_becomes_a_code puts it into a status to see that it does not come out again.
    /// </summary>
    const string Token = Rig.Token;

    /// A proxy must not be asked for the way to this machine. This one would answer nothing, and all of these tests fail.
    [ModuleInitializer]
    internal static void NameAProxy() => Environment.SetEnvironmentVariable("http_proxy", "http://127.0.0.1:9");

    /// Lets a game and a runtime's script play until the game's end of the story is told.
    static Task Play(Func<AgentSession, Task> script, Func<HobrinBridgeClient, TestGame, Task> play,
        HobrinBridgeOptions? options = null) => GameThread.Run(async () =>
    {
        var (host, address) = await AgentRuntime.Start(new AgentRuntime(Token, script));
        await using var _ = host;
        var game = new TestGame();
        using var client = new HobrinBridgeClient(game, () => new GrpcHobrinTransport(), options);
        await client.StartAsync(new BridgeEndpoint(address, Token));
        await play(client, game);
    });

    /// <summary>
    /// Pumps the client about every five milliseconds, with the clock in seconds, until the
    /// condition holds. The condition is looked at first, so one that holds already needs no Pump.
    /// After 50 seconds the assertion ends the wait.
    /// </summary>
    static async Task PumpUntil(HobrinBridgeClient client, Func<bool> holds)
    {
        var watch = Stopwatch.StartNew();
        while (!holds())
        {
            Assert.InRange(watch.Elapsed.TotalSeconds, 0, 50);
            client.Pump(Environment.TickCount64 / 1000.0);
            await Task.Delay(5);
        }
    }

    /// <summary>
    /// The two sides take turns. The script waits for an observation and orders a move; the play
    /// pumps until that is done and publishes a message; the script hears it and sends a stale
    /// order; the play stops the client once that is answered.
    /// </summary>
    [Fact]
    public async Task An_agent_sees_steers_and_hears()
    {
        var journal = new AgentJournal();
        CommandResult? moved = null, late = null;
        GameEventEnvelope? heard = null;
        await Play(async session =>
        {
            await session.Accept();
            var beating = session.KeepAlive();
            var keeping = journal.Keep(session);
            await journal.Find(message => message.Observation?.Observations.Count > 0);
            var id = await session.Command("hobrin.standard.locomotion2d", new Locomotion2DCommand { DesiredMoveX = 1 });
            moved = (await journal.Find(message => message.CommandResult?.CommandId == id)).CommandResult;
            heard = (await journal.Find(message => message.Event is not null)).Event;
            // Order only makes the command, so its time of issue can be set two seconds back
            // before Say sends it. The game must answer it with CommandTimedOut.
            var old = session.Order("say", new SendMessageCommand { Text = "late" });
            old.IssuedAtUnixMs -= 2000;
            await session.Say(new() { Command = old });
            late = (await journal.Find(message => message.CommandResult?.CommandId == old.CommandId)).CommandResult;
            await keeping;
            await beating;
        }, async (client, game) =>
        {
            await PumpUntil(client, () => game.Done.Count == 1);
            game.Received.Publish(new() { Text = "привет" }, TestGame.Self, 0);
            await PumpUntil(client, () => late is not null);
            Assert.Equal(HobrinConnectionState.Connected, client.State);
            await client.StopAsync();
        });
        Assert.Equal((CommandStatus.Accepted, "CommandTimedOut", "привет"), (moved!.Status, late!.Error.Code, heard!.Payload.Unpack<MessageReceivedEvent>().Text));
        // Keep starts after Accept, and the first message it hears must bear number 3. Three
        // messages must read 3, 4, 5, so one that is lost, doubled or swapped fails here.
        Assert.Equal(Enumerable.Range(3, journal.Heard.Count).Select(n => (ulong)n), journal.Heard.Select(entry => entry.Message.Sequence));
    }

    /// The write side often fails before the call has learnt of the refusal. It must be final all the same.
    [Fact]
    public Task A_refused_token_is_final_every_time() => GameThread.Run(async () =>
    {
        var welcomed = 0;
        var (host, address) = await AgentRuntime.Start(new AgentRuntime("another token", _ => { Interlocked.Increment(ref welcomed); return Task.CompletedTask; }));
        await using var _ = host;
        var endings = new Dictionary<string, int>();
        // One round would show only one order of events. Endings are counted by code, CanRetry and
        // message, so a single round that differs adds a second key and fails the check below.
        for (var round = 0; round < 400; round++)
        {
            using var client = new HobrinBridgeClient(new TestGame(), () => new GrpcHobrinTransport());
            await client.StartAsync(new BridgeEndpoint(address, Token));
            await Rig.Until(() => client.State == HobrinConnectionState.Error);
            var ending = $"{client.LastErrorCode} {client.CanRetry} {client.LastErrorMessage}";
            endings[ending] = endings.GetValueOrDefault(ending) + 1;
        }
        Assert.Equal(["BridgeAuthenticationFailed False Runtime rejected the bridge credential."], endings.Keys);
        Assert.Equal(0, welcomed);
    });

    [Theory]
    [InlineData(StatusCode.PermissionDenied, "BridgeAuthenticationFailed", false)]
    [InlineData(StatusCode.ResourceExhausted, "BridgeProtocolRejected", false)]
    [InlineData(StatusCode.Unimplemented, "BridgeProtocolRejected", false)]
    [InlineData(StatusCode.Internal, "RuntimeUnavailable", true)]
    [InlineData(StatusCode.OK, "TransportClosed", true)]
    public async Task A_status_becomes_a_code(StatusCode status, string code, bool retry)
    {
        // The script never accepts the session but ends the call at once, by throwing the status
        // or, for OK, by returning. The token stands in the status detail, so the last check shows
        // that the client's message does not repeat it.
        for (var round = 0; round < 20; round++)
            await Play(_ => status == StatusCode.OK ? Task.CompletedTask : throw new RpcException(new Status(status, Token)), async (client, _) =>
            {
                await Rig.Until(() => client.State == HobrinConnectionState.Error);
                Assert.Equal((code, retry), (client.LastErrorCode, client.CanRetry));
                Assert.DoesNotContain(Token, client.LastErrorMessage);
            });
    }

    /// <summary>
    /// The name picks what Mischief.Play does, and the code is what the client must then report.
    /// Three of the names are also compared as text in the test below, so rename them in both
    /// places.
    /// </summary>
    public static TheoryData<string, string> Misdeeds => new()
    {
        { "refuse-token", "BridgeAuthenticationFailed" },
        { "unavailable", "RuntimeUnavailable" },
        { "say-nothing", "HandshakeTimedOut" },
        { "fall-silent", "PeerTimedOut" },
        { "refuse", "HandshakeRejected" },
        { "other-version", "HandshakeRejected" },
        { "command-first", "UnexpectedMessage" },
        { "hello-twice", "HandshakeRejected" },
        { "other-session", "InvalidStreamOrder" },
        { "out-of-order", "InvalidStreamOrder" },
        { "no-body", "UnexpectedMessage" },
        { "oversized", "BridgeProtocolRejected" },
        { "disconnect", "RuntimeDisconnected" },
        { "error", "ProtocolError" },
        { "hang-up", "TransportClosed" },
        { "never-read", "BufferOverflow" },
    };

    [Theory, MemberData(nameof(Misdeeds))]
    public Task A_bad_runtime_ends_its_own_session(string name, string code) => Play(session => Mischief.Play(name, session), async (client, game) =>
    {
        // Only never-read publishes anything: 100,000 letters at each look at the condition, until
        // more is waiting than the client will hold. The other cases must not overflow before
        // their own fault shows.
        var text = name == "never-read" ? new string('x', 100_000) : "";
        await PumpUntil(client, () =>
        {
            if (text != "") game.Received.Publish(new() { Text = text }, TestGame.Self, 0);
            return game.Disconnects > 0;
        });
        // The wait ends at the first disconnect, and there must be just that one. The limits of 60
        // seconds lie beyond the 50 that PumpUntil allows, so a timeout cannot come first where
        // another code is expected.
        Assert.Equal((HobrinConnectionState.Error, code, 1), (client.State, client.LastErrorCode, game.Disconnects));
        // Only silence is ended by the clock. All else must come before it, however busy the machine is.
    }, new() { HandshakeTimeoutSeconds = name == "say-nothing" ? 1 : 60, HeartbeatIntervalSeconds = 0.5, PeerTimeoutSeconds = name == "fall-silent" ? 1.5 : 60 });

    [Fact]
    public Task The_stroller_gets_about_however_seldom_it_sees_where_it_is() => Play(Stroller.Play, async (client, game) =>
    {
        game.Place = () => new() { X = 1, Y = 1 };      // a wall on every side
        await PumpUntil(client, () => game.Done.ToHashSet().Count > 2);
    }, new() { ObservationRateHz = 1 });

    /// Settings files would be watched, and with them every folder below the one it was started in.
    [Fact]
    public async Task A_runtime_does_not_care_where_it_is_started()
    {
        var (host, _) = await AgentRuntime.Start(new AgentRuntime(Token, _ => Task.CompletedTask));
        await using var _ = host;
        // Providers that read settings from files derive from FileConfigurationProvider. The cast
        // is needed because IConfiguration does not show its providers.
        Assert.DoesNotContain(((IConfigurationRoot)host.Configuration).Providers, provider => provider is FileConfigurationProvider);
    }

    [Fact]
    public async Task A_game_that_will_say_no_more_is_let_go()
    {
        var (host, address) = await AgentRuntime.Start(new AgentRuntime(Token, Stroller.Play));
        await using var _ = host;
        // A bare call lets the request side be closed alone. Without UseProxy = false the handler
        // would take the proxy that NameAProxy sets and never reach the runtime.
        using var channel = GrpcChannel.ForAddress(address, new() { HttpHandler = new SocketsHttpHandler { UseProxy = false } });
        using var call = new HobrinBridge.HobrinBridgeClient(channel).Connect(new Metadata { { "x-hobrin-bridge-token", Token } });
        await call.RequestStream.CompleteAsync();
        using var late = new CancellationTokenSource(TimeSpan.FromSeconds(5));
        // GetStatus may be asked only when the call is over, so the answers are read to their end
        // first. If the runtime kept the stream open, MoveNext would throw after five seconds.
        while (await call.ResponseStream.MoveNext(late.Token)) { }
        Assert.Equal(StatusCode.OK, call.GetStatus().StatusCode);
    }

    [Fact]
    public Task A_runtime_that_is_to_end_does_not_wait_for_its_games() => GameThread.Run(async () =>
    {
        var (host, address) = await AgentRuntime.Start(new AgentRuntime(Token, Stroller.Play));
        await using var _ = host;
        using var client = new HobrinBridgeClient(new TestGame(), () => new GrpcHobrinTransport());
        await client.StartAsync(new BridgeEndpoint(address, Token));
        await PumpUntil(client, () => client.State == HobrinConnectionState.Connected);
        // The client is still connected and nobody has stopped it, so the host has an open stream
        // to end by itself. The client must take that as worth another try.
        await host.StopAsync().WaitAsync(TimeSpan.FromSeconds(15));
        await Rig.Until(() => client.State == HobrinConnectionState.Error);
        Assert.True(client.CanRetry);
    });

    [Theory, InlineData("short"), InlineData("a token of the right length, with spaces")]
    public async Task A_token_that_no_game_can_send_is_not_served(string token)
    {
        // The variable belongs to the whole process, so the finally removes it again, or a later
        // start could read this token.
        Environment.SetEnvironmentVariable("HOBRIN_BRIDGE_TOKEN", token);
        try
        {
            await using var host = await LocalAgent.Start(new() { AgentPort = 0 });
            Assert.Null(host);
        }
        finally { Environment.SetEnvironmentVariable("HOBRIN_BRIDGE_TOKEN", null); }
    }

    [Theory, InlineData(HobrinProtocol.MaxMessageBytes, "RuntimeDisconnected"), InlineData(HobrinProtocol.MaxMessageBytes + 1, "BridgeProtocolRejected")]
    public Task Messages_have_a_size_limit(int bytes, string code) => Play(async session =>
    {
        await session.Accept();
        // With a million letters the length prefixes already take three bytes, as they do up to
        // 2,097,151. From there each x adds exactly one byte, so the gap to the wanted size can be
        // filled in one go. A limit below the starting size would make the count negative and
        // throw.
        var message = new RuntimeToGame { SessionId = session.Id, Sequence = 9, Disconnect = new() { Reason = new('x', 1_000_000) } };
        message.Disconnect.Reason += new string('x', bytes - message.CalculateSize());
        Assert.Equal(bytes, message.CalculateSize());
        await session.SayUnchecked(message);
        // Stays until the game has left. A script that returns ends the call, and the client could
        // report that end instead.
        while (await session.Hear() is not null) { }
    }, async (client, _) =>
    {
        await Rig.Until(() => client.State == HobrinConnectionState.Error);
        Assert.Equal(code, client.LastErrorCode);
    });

    [Fact]
    public Task Nobody_there_is_worth_another_try() => GameThread.Run(async () =>
    {
        using var client = new HobrinBridgeClient(new TestGame(), () => new GrpcHobrinTransport());
        await client.StartAsync(new BridgeEndpoint("http://127.0.0.1:9", Token));
        await Rig.Until(() => client.State == HobrinConnectionState.Error);
        Assert.Equal(("RuntimeUnavailable", true), (client.LastErrorCode, client.CanRetry));
    });

    [Fact]
    public async Task A_transport_is_open_between_connect_and_abort()
    {
        var journal = new AgentJournal();
        var ended = new TaskCompletionSource();
        var (host, address) = await AgentRuntime.Start(new AgentRuntime(Token, async session =>
        {
            await journal.Keep(session);
            ended.SetResult();
        }));
        await using var _ = host;
        var endpoint = new BridgeEndpoint(address, Token);
        using var transport = new GrpcHobrinTransport();
        // None of these failures may use the transport up. After a null endpoint, a token
        // cancelled beforehand, a receive without a stream and a needless disconnect, the same
        // instance must still connect.
        Assert.Equal("endpoint", (await Assert.ThrowsAsync<ArgumentNullException>(() => transport.ConnectAsync(null!, default))).ParamName);
        await Assert.ThrowsAnyAsync<OperationCanceledException>(() => transport.ConnectAsync(endpoint, new(true)));
        Assert.Equal("TransportClosed", (await Assert.ThrowsAsync<HobrinTransportException>(() => transport.ReceiveAsync(default))).Code);
        await transport.DisconnectAsync(default);

        await transport.ConnectAsync(endpoint, default);
        Assert.Equal("Transport is already connected.", (await Assert.ThrowsAsync<InvalidOperationException>(() => transport.ConnectAsync(endpoint, default))).Message);
        await transport.SendAsync(new() { Heartbeat = new() }, default);
        await journal.Find(message => message.Heartbeat is not null);
        // The runtime sends nothing, so this receive is still waiting when Abort comes and must
        // end as cancelled. A second Abort must change nothing, and ended is set only once the
        // runtime's own listening is over.
        var waiting = transport.ReceiveAsync(default);
        transport.Abort();
        transport.Abort();
        await Assert.ThrowsAnyAsync<OperationCanceledException>(() => waiting);
        await ended.Task.WaitAsync(TimeSpan.FromSeconds(5));
        var closed = await Assert.ThrowsAsync<HobrinTransportException>(() => transport.SendAsync(new(), default));
        Assert.Equal(("TransportClosed", "The local bridge stream is closed.", true), (closed.Code, closed.Message, closed.Retryable));
    }
}
