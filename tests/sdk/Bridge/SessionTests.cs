/*
 * Takes a HobrinBridgeClient through whole sessions and checks its state, its error and what the
 * game is told. A typical test starts the client, takes hello and manifest off the FakeTransport,
 * answers as the runtime and then pumps. The client reads on other threads, so tests wait with
 * Rig.Until before they look at the outcome. The bodies run in GameThread.Run because the client
 * refuses to be started or pumped on a thread other than the one that created it. Timeouts are
 * reached by moving the rig's Clock, not by waiting.
 */
using Google.Protobuf;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

public class SessionTests
{
    [Fact]
    public Task Opens_with_hello_and_manifest_and_numbers_on_without_gaps() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        var ids = new HashSet<string>();
        // Three sessions on one client: a repeated id would make ids.Add return false, and the
        // sequence has to start at 1 again.
        for (var round = 0; round < 3; round++)
        {
            await rig.Client.StartAsync(Rig.Endpoint);
            Assert.Equal(HobrinConnectionState.Connecting, rig.Client.State);
            var hello = await rig.Runtime.Heard();
            var manifest = await rig.Runtime.Heard();
            Assert.True(ids.Add(hello.SessionId) && JoinTicketCodec.IsId(hello.SessionId));
            Assert.Equal((hello.SessionId, hello.SessionId), (manifest.SessionId, rig.Client.SessionId));
            Assert.Equal((1ul, 2ul), (hello.Sequence, manifest.Sequence));
            Assert.Equal(("pelmora", "1.2.3", TestGame.Self, HobrinProtocol.Version),
                (hello.Hello.GameId, hello.Hello.GameVersion, hello.Hello.SelfHobrinId, hello.Hello.ProtocolVersion));
            // The comparison minds the order, so the manifest has to list its entries
            // alphabetically, as here.
            Assert.Equal(["heard", "hobrin.standard.locomotion2d", "hobrin.standard.transform2d", "motion", "say"], manifest.Manifest.Capabilities.Select(c => c.CapabilityId));
            Assert.Equal(["hobrin.standard", "hobrin.standard.communication"], manifest.Manifest.Extensions.Select(e => e.ExtensionId));

            rig.Pump();
            Assert.True(rig.Runtime.HeardNothing);      // nothing flows before the runtime has accepted
            // A heartbeat before the hello is allowed. It takes sequence 1 and the hello 2, which
            // is why the client's own heartbeat reports 2 as the last received.
            rig.Runtime.Say(new() { Heartbeat = new() });
            rig.Runtime.SayHello();
            await Rig.Until(() => rig.Client.State == HobrinConnectionState.Connected);
            rig.Pump(1);
            // The pump brings one heartbeat and one observation, numbered on from the manifest's
            // 2. Which comes first is left open, so they are found by their body below.
            GameToRuntime[] both = [await rig.Runtime.Heard(), await rig.Runtime.Heard()];
            Assert.Equal([3ul, 4ul], both.Select(message => message.Sequence));
            Assert.Equal(2ul, both.Single(message => message.Heartbeat is not null).Heartbeat.LastReceivedSequence);
            Assert.Equal(1ul, both.Single(message => message.Observation is not null).Observation.Revision);
            rig.Client.Abort();
            Assert.Equal(HobrinConnectionState.Disconnected, rig.Client.State);
        }
        // No pump follows the last Abort, so an Abort on the game thread has to tell the game
        // before the next session starts or the test ends.
        Assert.Equal(3, rig.Game.Disconnects);
    });

    /// <summary>
    /// Shared by several cases, so "refuses" alters a clone from the copy constructor and leaves
    /// this one accepted.
    /// </summary>
    static readonly RuntimeHello Good = new() { Accepted = true, ProtocolVersion = HobrinProtocol.Version };

    /// <summary>
    /// The first column picks a branch of the switch in the test below. Where the runtime's text
    /// holds the token, the expected text has [redacted] in its place, once for each occurrence.
    /// </summary>
    public static TheoryData<string, bool, string, string, bool> Endings => new()
    {
        // what the runtime does, after its hello or before, then code, message and whether to try again
        { "refuses", false, "HandshakeRejected", "HOBRIN Runtime rejected or repeated the protocol handshake.", false },
        { "minor 1", false, "HandshakeRejected", "HOBRIN Runtime rejected or repeated the protocol handshake.", false },
        { "no version", false, "HandshakeRejected", "HOBRIN Runtime rejected or repeated the protocol handshake.", false },
        { "hello", true, "HandshakeRejected", "HOBRIN Runtime rejected or repeated the protocol handshake.", false },
        { "upper case", true, "InvalidStreamOrder", "Runtime session/sequence is invalid.", false },
        { "sequence 0", false, "InvalidStreamOrder", "Runtime session/sequence is invalid.", false },
        { "sequence again", true, "InvalidStreamOrder", "Runtime session/sequence is invalid.", false },
        { "command", false, "UnexpectedMessage", "Command arrived before handshake acceptance.", false },
        { "empty", true, "UnexpectedMessage", "Runtime message has no recognized body.", false },
        { "disconnect", true, "RuntimeDisconnected", "bye [redacted]![redacted]", true },
        { "error", true, "ProtocolError", "", false },
        { "error with token", true, "x[redacted]", "[redacted]", false },
        { "end", true, "TransportClosed", "HOBRIN Runtime closed its stream.", true },
        { "too large", true, "MessageTooLarge", "Incoming message exceeds the message size limit.", false },
        { "broken", true, "TransportReadFailed", "HOBRIN Runtime stream could not be read.", true },
        { "cancelled", true, "TransportReadFailed", "HOBRIN Runtime stream could not be read.", true },
        { "unavailable", true, "Gone", "why [redacted]", false },
    };

    [Theory, MemberData(nameof(Endings))]
    public Task Every_ending_is_told_once_with_its_reason(string what, bool accepted, string code, string message, bool retry) => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Client.StartAsync(Rig.Endpoint);
        await rig.Runtime.Heard();
        await rig.Runtime.Heard();
        if (accepted) rig.Runtime.SayHello();
        // Without a hello the state is Connecting already, so this returns at once; with one it
        // waits for the reader to take it in.
        await Rig.Until(() => rig.Client.State == (accepted ? HobrinConnectionState.Connected : HobrinConnectionState.Connecting));
        // Taken before the offending message, to show below that a message refused for its order
        // or its size is not counted.
        var counted = rig.Client.Diagnostics.MessagesReceived;
        var id = rig.Client.SessionId;

        switch (what)
        {
            case "refuses": rig.Runtime.Say(new() { Hello = new(Good) { Accepted = false } }); break;
            case "minor 1": rig.Runtime.Say(new() { Hello = new() { Accepted = true, ProtocolVersion = new() { Major = 1, Minor = 1 } } }); break;
            case "no version": rig.Runtime.Say(new() { Hello = new() { Accepted = true } }); break;
            // The second hello carries the correct sequence 2, so only the repetition can be what
            // ends the session.
            case "hello": rig.Runtime.SayHello(); break;
            case "upper case":
                // An id made of digits alone would survive the change to upper case, so it gets an
                // "x" to be wrong in any case. Sequence 2 is the right one after the hello.
                rig.Runtime.SayUnchecked(new() { SessionId = id.ToUpperInvariant() + (id.Any(char.IsLetter) ? "" : "x"), Sequence = 2, Heartbeat = new() });
                break;
            // Sequence is left out and so is 0, the protobuf default, while the first valid number
            // is 1.
            case "sequence 0": rig.Runtime.SayUnchecked(new() { SessionId = id, Hello = Good }); break;
            // The hello has used up 1 already.
            case "sequence again": rig.Runtime.SayUnchecked(new() { SessionId = id, Sequence = 1, Heartbeat = new() }); break;
            // Say gives it the valid sequence 1, so the command is refused for coming too early
            // and not for its number.
            case "command": rig.Runtime.Say(new() { Command = TestGame.Say(1, "x") }); break;
            case "empty": rig.Runtime.Say(new()); break;
            case "disconnect": rig.Runtime.Say(new() { Disconnect = new() { Reason = $"bye {Rig.Token}!{Rig.Token}" } }); break;
            // An error without a code is reported as "ProtocolError", with its empty message kept.
            case "error": rig.Runtime.Say(new() { Error = new() }); break;
            // The code is redacted as well as the message: "x" and the token become "x[redacted]".
            case "error with token": rig.Runtime.Say(new() { Error = new() { Code = "x" + Rig.Token, Message = Rig.Token } }); break;
            case "end": rig.Runtime.SayUnchecked(null); break;
            // The reason alone fills the limit, one byte for each letter, so the other fields push
            // the message over it.
            case "too large": rig.Runtime.Say(new() { Disconnect = new() { Reason = new('x', HobrinProtocol.MaxMessageBytes) } }); break;
            // The exception's text is the token, but the client reports a fixed sentence and
            // nothing from the exception.
            case "broken": rig.Runtime.Fail(new IOException(Rig.Token)); break;
            // A cancellation that the client did not ask for counts as a failed read, not as a
            // quiet stop.
            case "cancelled": rig.Runtime.Fail(new OperationCanceledException()); break;
            // This exception type brings its own code and retry flag, which are passed on; its
            // message is still redacted.
            case "unavailable": rig.Runtime.Fail(new HobrinTransportException("Gone", $"why {Rig.Token}", retryable: false)); break;
        }
        await Rig.Until(() => rig.Client.State == HobrinConnectionState.Error);

        Assert.Equal((code, message, retry), (rig.Client.LastErrorCode, rig.Client.LastErrorMessage, rig.Client.CanRetry));
        if (code is "InvalidStreamOrder" or "MessageTooLarge") Assert.Equal(counted, rig.Client.Diagnostics.MessagesReceived);
        Assert.Equal(0, rig.Game.Disconnects);      // found on another thread: the game hears of it in its own time
        // The first pump tells the game, the second shows that it is not told again.
        rig.Pump();
        rig.Pump();
        Assert.Equal(1, rig.Game.Disconnects);
        await rig.Client.StopAsync();
        Assert.Equal(1, rig.Game.Disconnects);
        // Stopping clears the error but keeps the session id, so it can still be read afterwards.
        Assert.Equal((HobrinConnectionState.Disconnected, "", "", false, id),
            (rig.Client.State, rig.Client.LastErrorCode, rig.Client.LastErrorMessage, rig.Client.CanRetry, rig.Client.SessionId));
        Assert.Equal(1, rig.Runtime.Disposals);
    });

    [Fact]
    public Task A_start_that_fails_says_why() => GameThread.Run(async () =>
    {
        using (var none = new Rig(make: () => null))
        {
            // A failed start does not throw: the reason is left in the client's properties, and
            // the game has been told by the time the task ends, without a pump.
            await none.Client.StartAsync(Rig.Endpoint);
            Assert.Equal(("TransportUnavailable", "Transport factory returned no transport.", true),
                (none.Client.LastErrorCode, none.Client.LastErrorMessage, none.Client.CanRetry));
            Assert.Equal(1, none.Game.Disconnects);
        }
        foreach (var (raised, code, message, retry) in new (Exception, string, string, bool)[]
        {
            (new IOException(), "TransportUnavailable", "Could not connect to the local HOBRIN Runtime.", true),
            (new HobrinTransportException("Bad", "It is bad.", false), "Bad", "It is bad.", false),
        })
        {
            // The yield makes the connection fail after ConnectAsync has returned its task, not
            // within the call.
            using var rig = new Rig(make: () => new() { Connecting = async _ => { await Task.Yield(); throw raised; } });
            await rig.Client.StartAsync(Rig.Endpoint);
            Assert.Equal((code, message, retry), (rig.Client.LastErrorCode, rig.Client.LastErrorMessage, rig.Client.CanRetry));
            await rig.Client.StartAsync(Rig.Endpoint);      // a failed session is no obstacle
            await rig.Client.StopAsync();
            // Two failed starts make two reports; the stop after them adds no third.
            Assert.Equal(2, rig.Game.Disconnects);
            await Rig.Until(() => rig.Transports.All(transport => transport.Disposals == 1));
        }
    });

    [Fact]
    public Task Misuse_raises_and_changes_nothing() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Connect();
        var id = rig.Client.SessionId;
        // The refusal must come through the task. Thrown from the call itself, it would end the
        // test here.
        var again = rig.Client.StartAsync(Rig.Endpoint);
        Assert.Equal("Bridge is already starting or connected.", (await Assert.ThrowsAsync<InvalidOperationException>(() => again)).Message);
        // A session is running, yet the complaint is about the argument: null is checked before
        // the state.
        Assert.Equal("endpoint", (await Assert.ThrowsAsync<ArgumentNullException>(() => rig.Client.StartAsync(null!))).ParamName);
        const string wrongThread = "HobrinBridgeClient must be pumped/started on its creating game thread.";
        // Task.Run moves the call to a pool thread, which is not the one that created the client.
        Assert.Equal(wrongThread, (await Assert.ThrowsAsync<InvalidOperationException>(() => Task.Run(() => rig.Client.StartAsync(Rig.Endpoint)))).Message);
        Assert.Equal(wrongThread, (await Assert.ThrowsAsync<InvalidOperationException>(() => Task.Run(() => rig.Client.Pump(1)))).Message);
        Assert.Equal(wrongThread, (await Assert.ThrowsAsync<InvalidOperationException>(() => Task.Run(() => rig.Game.Received.Publish(new(), "x", 0)))).Message);
        rig.Client.Pump(10.5);
        // The same time twice is fine; only going back, as from 10.5 to 10, is refused.
        rig.Client.Pump(10.5);
        Assert.StartsWith("Pump time must be monotonic.", Assert.Throws<ArgumentException>(() => rig.Client.Pump(10)).Message);
        Assert.Throws<ArgumentOutOfRangeException>(() => rig.Client.Pump(double.NaN));
        // After all these refusals the same session is still up.
        Assert.Equal((HobrinConnectionState.Connected, id), (rig.Client.State, rig.Client.SessionId));

        rig.Client.Abort();
        await rig.Client.StartAsync(Rig.Endpoint);
        rig.Client.Pump(0);     // a new session takes any time
        rig.Client.Dispose();
        rig.Client.Dispose();
        // On a disposed client Pump and Publish do nothing, even with a time or thread state that
        // no longer fits a session; only StartAsync raises.
        rig.Client.Pump(0);
        rig.Game.Received.Publish(new(), "x", 0);
        Assert.Equal("HobrinBridgeClient", (await Assert.ThrowsAsync<ObjectDisposedException>(() => rig.Client.StartAsync(Rig.Endpoint))).ObjectName);
        // One for the Abort and one for the first Dispose, which ended the second session; the
        // second Dispose adds none.
        Assert.Equal(2, rig.Game.Disconnects);
    });

    [Fact]
    public Task Silence_ends_a_session() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Client.StartAsync(Rig.Endpoint);
        // The handshake limit lies between 4.9 and 5.1 seconds on the Clock. Pump's own time
        // stands still here, as rig.Pump() adds 0.
        rig.Clock.Pass(4.9);
        rig.Pump();
        Assert.Equal(HobrinConnectionState.Connecting, rig.Client.State);
        rig.Clock.Pass(0.2);
        rig.Pump();
        Assert.Equal(("HandshakeTimedOut", true, 1), (rig.Client.LastErrorCode, rig.Client.CanRetry, rig.Game.Disconnects));

        await rig.Connect();
        rig.Clock.Pass(2);
        // With no commands, Order sends just one heartbeat, which starts the count of silence
        // afresh. At the next check 4.9 seconds have passed since the connection but only 2.9
        // since the heartbeat; at the last it is 3.1, and the session ends.
        await rig.Order();
        rig.Clock.Pass(2.9);
        rig.Pump();
        Assert.Equal(HobrinConnectionState.Connected, rig.Client.State);
        rig.Clock.Pass(0.2);
        rig.Pump();
        Assert.Equal(("PeerTimedOut", true, 2), (rig.Client.LastErrorCode, rig.Client.CanRetry, rig.Game.Disconnects));
    });

    [Fact]
    public Task The_game_may_stop_and_start_the_client_from_its_callbacks() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        Task? restart = null;
        // The first report aborts and restarts from within the callback; the second, caused by the
        // Abort at the end, throws, and that exception must not reach the caller.
        rig.Game.WhenDisconnected = () =>
        {
            if (restart is not null) throw new InvalidOperationException("The game's own mistake.");
            rig.Client.Abort();
            restart = rig.Client.StartAsync(Rig.Endpoint);
        };
        await rig.Connect();
        rig.Game.Handle = (_, _) => { rig.Client.Abort(); return CommandOutcome.Accepted(); };
        // Both commands are waiting before the pump. The first one's handler ends the session, so
        // the second must not be carried out although it has arrived.
        await rig.Order(TestGame.Say(1, "stop"), TestGame.Say(2, "never"));
        rig.Pump();
        await restart!;
        Assert.Equal(["say stop"], rig.Game.Done);
        // The Abort inside the callback makes no second report, and the new session is left
        // untouched by the rest of the pump.
        Assert.Equal((HobrinConnectionState.Connecting, 1, 2), (rig.Client.State, rig.Game.Disconnects, rig.Transports.Count));
        rig.Client.Abort();
        Assert.Equal(2, rig.Game.Disconnects);
    });

    [Fact]
    public Task A_start_does_not_pass_over_one_made_when_the_game_heard_of_the_end() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Connect();
        Task? inner = null;
        // The restart happens while the client is still telling the game of the old session's end.
        rig.Game.WhenDisconnected = () => inner = rig.Client.StartAsync(Rig.Endpoint);
        rig.Runtime.SayUnchecked(null);
        await Rig.Until(() => rig.Client.State == HobrinConnectionState.Error);
        // Nothing has pumped, so this start first tells the game of the end. The callback starts a
        // session of its own, and the outer start then finds the client busy and raises instead of
        // replacing it.
        await Assert.ThrowsAsync<InvalidOperationException>(() => rig.Client.StartAsync(Rig.Endpoint));
        await inner!;
        // The first session's transport and the inner start's; the refused start made none.
        Assert.Equal(2, rig.Transports.Count);
    });

    [Fact]
    public Task A_transport_that_never_closes_costs_half_a_second() => GameThread.Run(async () =>
    {
        // The task is never completed, so waiting for a polite disconnect could go on for ever.
        var rig = new Rig(make: () => new() { Disconnecting = () => new TaskCompletionSource().Task });
        await rig.Connect();
        var watch = System.Diagnostics.Stopwatch.StartNew();
        rig.Client.Dispose();
        // The lower bound shows that Dispose gives the transport some time to close, the upper one
        // that it gives up.
        Assert.InRange(watch.Elapsed.TotalSeconds, 0.3, 2);
        await Rig.Until(() => rig.Runtime.Disposals == 1);
    });

    [Fact]
    public Task A_transport_that_is_always_ready_does_not_hold_the_game() => GameThread.Run(async () =>
    {
        var game = new TestGame();
        using var client = new HobrinBridgeClient(game, () => new Chatterbox());
        var watch = System.Diagnostics.Stopwatch.StartNew();
        await client.StartAsync(Rig.Endpoint);
        // Reads here complete without waiting. A read loop run on the game thread would never hand
        // control back, and the start would not return.
        Assert.InRange(watch.Elapsed.TotalSeconds, 0, 1);
        await Rig.Until(() => client.Diagnostics.MessagesReceived > 1000);
        await client.StopAsync();
    });

    /// <summary>
    /// Has a heartbeat ready whenever it is asked, numbered without gaps so that the client has no
    /// reason to end the session. It never sends a hello; heartbeats are accepted and counted
    /// before one.
    /// </summary>
    sealed class Chatterbox : IHobrinTransport
    {
        /// <summary>
        /// The client chooses the session id, so the first receive has to wait until a message has
        /// been sent.
        /// </summary>
        readonly TaskCompletionSource<string> session = new();
        ulong sequence;

        public Task ConnectAsync(BridgeEndpoint endpoint, CancellationToken cancellation) => Task.CompletedTask;
        public Task SendAsync(GameToRuntime message, CancellationToken cancellation)
        {
            // Later sends find the result already set; SetResult would throw on the second.
            session.TrySetResult(message.SessionId);
            return Task.CompletedTask;
        }
        public async Task<RuntimeToGame?> ReceiveAsync(CancellationToken cancellation) =>
            new() { SessionId = await session.Task.WaitAsync(cancellation), Sequence = ++sequence, Heartbeat = new() };
        public Task DisconnectAsync(CancellationToken cancellation) => Task.CompletedTask;
        public void Abort() { }
        public void Dispose() { }
    }

    /// Stops come from any thread at any moment of a start; foreign code always finds the locks free.
    [Fact]
    public Task A_stop_at_any_moment_leaves_nothing_behind() => GameThread.Run(async () =>
    {
        // The fixed seed repeats the rolls, but how the threads interleave still differs from run
        // to run.
        var dice = new Random(7);
        var (rounds, held) = (0, 0);
        HobrinBridgeClient? client = null;
        // If a lock were held while a transport runs, another thread could not read the state.
        void LocksAreFree() { if (!Task.Run(() => (client!.State, client.Diagnostics)).Wait(60_000)) Interlocked.Increment(ref held); }
        var transports = new List<FakeTransport>();
        var game = new TestGame();
        client = new HobrinBridgeClient(game, () =>
        {
            if (dice.Next(4) == 0) Thread.SpinWait(dice.Next(20_000));
            // 0 connects at once, 1 goes on after a yield, 2 waits for a timer that a stop can
            // cancel, so stops can strike at different stages of the start.
            var pause = dice.Next(3);
            var made = new FakeTransport
            {
                Connecting = async stop =>
                {
                    if (pause == 1) await Task.Yield();
                    if (pause == 2) await Task.Delay(1, stop);
                },
                Disconnecting = () => { LocksAreFree(); return Task.CompletedTask; },
            };
            transports.Add(made);
            return made;
        });
        // Each round waits for other threads a dozen times: a busy machine plays fewer.
        for (var watch = System.Diagnostics.Stopwatch.StartNew(); rounds < 400 && watch.Elapsed.TotalSeconds < 10; rounds++)
        {
            // Rolled here and not in the task, because Random must not be used from two threads at
            // once.
            var wait = dice.Next(30_000);
            var stop = Task.Run(async () =>
            {
                Thread.SpinWait(wait);
                await client.StopAsync();
            });
            // The stop may overtake this start at any point, and the start still has to finish
            // without an exception.
            await client.StartAsync(Rig.Endpoint);
            client.Pump(rounds);
            await stop;
            // The other stop may have run before the start had begun and found nothing to end, so
            // this one makes sure that the round's session is over.
            await client.StopAsync();
        }
        client.Pump(rounds);
        client.Dispose();
        // Clean-up may finish on other threads after Dispose. A second disposal would make this
        // wait fail too, as the count must be exactly 1.
        await Rig.Until(() => transports.All(transport => transport.Disposals == 1 && transport.Aborts > 0));
        // Each round makes one transport and one report, whether the stop hit early or late; held
        // stays 0 if other threads could read the state during disconnects.
        Assert.Equal((rounds, rounds, 0), (transports.Count, game.Disconnects, held));
    });
}
