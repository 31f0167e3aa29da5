/*
 * Drives a connected client from both ends: a test sends commands or publishes events, pumps the
 * game by hand, then compares results, frames and counters. Each test plays inside GameThread.Run,
 * so what follows an await comes back to the same thread as the pumps. Handlers run during a pump,
 * so the order of Order, Pump and the reads that follow matters. Setting rig.Runtime.Sending to an
 * unfinished task holds up the sender, which is how queues are made to fill.
 */
using Google.Protobuf;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

public class TrafficTests
{
    /// <summary>
    /// Move is delivered as Latest and Say as Ordered, so Move 3 replaces the waiting Move 1, while
    /// Say 4 and the second Say 5 come after id 5 and are refused before any pump.
    /// </summary>
    [Fact]
    public Task Each_command_gets_one_result_in_order() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Connect();
        // The handler is given the text TestGame.Do has already written to Done, so the refused
        // "say no" still shows up there.
        rig.Game.Handle = (_, what) => what == "say no" ? CommandOutcome.Rejected("No", "No.") : CommandOutcome.Accepted();
        await rig.Order(TestGame.Move(1, 1), TestGame.Say(2, "a"), TestGame.Move(3, 3), TestGame.Say(5, "no"), TestGame.Say(4, "late"),
            TestGame.Say(5, "again"), TestGame.Say(0, "nameless"), TestGame.Say(0, "nameless"));
        rig.Pump();

        var results = new List<(ulong, string)>();
        for (var i = 0; i < 8; i++)
            if (await rig.Result() is var result) results.Add((result.CommandId, result.Error?.Code ?? ""));
        Assert.Equal(
        [
            (1, "CommandSuperseded"), (4, "CommandOutOfOrder"), (5, "CommandOutOfOrder"),   // answered on arrival
            (2, ""), (3, ""), (5, "No"), (0, "MalformedCommand"), (0, "MalformedCommand"),
        ], results);
        // The two commands with id 0 are answered in the pump but stop short of the game's
        // handler, so they leave no trace here.
        Assert.Equal(["say a", "move 3", "say no"], rig.Game.Done);
        var counts = rig.Client.Diagnostics;
        // Of eight commands sent, the two out of order are not counted as received. The other six
        // split into five dispatched (2, 3, 5, 0, 0) and one superseded (1).
        Assert.Equal((6, 5, 1), (counts.CommandsReceived, counts.CommandsDispatched, counts.CommandsSuperseded));
    });

    [Fact]
    public Task A_latest_value_for_somebody_else_replaces_nothing() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Connect();
        // The same Latest capability as Move 1, but aimed at another id. If replacement went by
        // capability alone, command 1 would be superseded by one that is itself refused.
        var stray = TestGame.Move(2, 2);
        stray.TargetHobrinId = "other";
        await rig.Order(TestGame.Move(1, 1), stray);
        rig.Pump();
        // The "is var" pattern matches whatever comes, so it only names the result and lets two of
        // its values be compared at once.
        Assert.Equal((1ul, CommandStatus.Accepted), await rig.Result() is var first ? (first.CommandId, first.Status) : default);
        Assert.Equal((2ul, "HobrinNotControlled"), await rig.Result() is var second ? (second.CommandId, second.Error.Code) : default);
    });

    [Fact]
    public Task A_pump_hands_over_so_many_commands_and_a_full_queue_ends_the_session() => GameThread.Run(async () =>
    {
        using var rig = new Rig(new() { QueueCapacity = 512 });
        await rig.Connect();
        await rig.Order([.. Enumerable.Range(1, 300).Select(id => TestGame.Say((ulong)id, "x"))]);
        // One pump takes at most 128 commands, so 300 need three pumps: 128, 128 and 44. The
        // fourth finds nothing left.
        foreach (var done in new[] { 128, 256, 300, 300 })
        {
            rig.Pump();
            Assert.Equal(done, rig.Game.Done.Count);
        }
        // The queue is empty again, so 513 commands (ids 301 to 813) are one more than its 512
        // places.
        await rig.Order([.. Enumerable.Range(301, 513).Select(id => TestGame.Say((ulong)id, "x"))]);
        Assert.Equal(("BufferOverflow", "Runtime command buffer is full.", false), (rig.Client.LastErrorCode, rig.Client.LastErrorMessage, rig.Client.CanRetry));
        // The command that overflowed counts as received, 300 + 513 = 813, and the end of the
        // session empties the queue.
        Assert.Equal((813, 0), (rig.Client.Diagnostics.CommandsReceived, rig.Client.Diagnostics.PendingCommands));
    });

    [Fact]
    public Task A_full_send_queue_ends_the_session() => GameThread.Run(async () =>
    {
        using var rig = new Rig(new() { QueueCapacity = 4 });
        await rig.Connect();
        rig.Runtime.Sending = _ => new TaskCompletionSource().Task;     // a runtime that stops reading
        rig.Game.Received.Publish(new(), "x", 0);
        // The first event must have left the queue for the stalled send before counting starts.
        // Otherwise it would take one of the four places and the overflow would come one event
        // early.
        await Rig.Until(() => rig.Client.Diagnostics.PendingReliableMessages == 0);
        for (var i = 0; i < 4; i++) rig.Game.Received.Publish(new(), "x", 0);
        Assert.Equal((HobrinConnectionState.Connected, 4), (rig.Client.State, rig.Client.Diagnostics.PendingReliableMessages));
        rig.Game.Received.Publish(new(), "x", 0);
        Assert.Equal(("BufferOverflow", "Reliable HOBRIN message buffer is full.", 1), (rig.Client.LastErrorCode, rig.Client.LastErrorMessage, rig.Game.Disconnects));
        // Publishing after the session has ended must not throw into the game.
        rig.Game.Received.Publish(new(), "x", 0);
    });

    [Fact]
    public Task Frames_keep_their_rate_and_only_the_newest_waits() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Connect();
        var captured = 0;
        rig.Game.Motion = () => { captured++; return new() { VelocityX = captured }; };
        var held = new TaskCompletionSource();
        rig.Runtime.Sending = _ => held.Task;
        // Sixty pumps make one second of game time, and the rate lets only 12 to 15 of them
        // capture. With the send held, a new frame replaces the one that waits.
        for (var frame = 0; frame < 60; frame++) rig.Pump(1 / 60.0);
        Assert.InRange(captured, 12, 15);
        held.SetResult();
        // Only frames use up revisions here, so the last one's revision equals the number
        // captured, and the loop stops there.
        var sent = new List<ObservationFrame>();
        while (sent.LastOrDefault()?.Revision != (ulong)captured) sent.Add((await rig.Heard(GameToRuntime.BodyOneofCase.Observation)).Observation);
        // A captured frame is either sent or coalesced: with 13 captured and 2 sent, 11 must be
        // counted as coalesced.
        var counts = rig.Client.Diagnostics;
        Assert.Equal((captured, captured - sent.Count), (counts.ObservationsCaptured, counts.ObservationsCoalesced));
        Assert.InRange(sent.Count, 1, 3);
    });

    [Fact]
    public Task No_frame_is_older_than_the_event_before_it() => GameThread.Run(async () =>
    {
        using var rig = new Rig(new() { ObservationRateHz = 60 });
        // Published before the connection, this event takes no revision, so the first frame still
        // gets 1.
        rig.Game.Received.Publish(new(), "x", 99);      // nobody listens yet
        await rig.Connect();
        var held = new TaskCompletionSource();
        // Only the heartbeat is held back, and whatever is queued behind it has to wait for it.
        rig.Runtime.Sending = message => message.Heartbeat is null ? Task.CompletedTask : held.Task;
        rig.Pump(1);                                    // the heartbeat is being written; frame 1 waits, or was quicker
        await Rig.Until(() => rig.Client.Diagnostics.PendingReliableMessages == 0);
        rig.Pump(0.1);                                  // frame 2 takes its place
        rig.Game.Received.Publish(new() { Text = "a" }, "x", 99);       // 3, and frame 2 goes
        // Here the game publishes in the middle of a capture: the frame already has revision 4
        // when the event takes 5, so sending the frame afterwards would go back in time.
        rig.Game.Motion = () => { rig.Game.Received.Publish(new() { Text = "b" }, "x", 99); return new(); };
        rig.Pump(0.1);                                  // frame 4 is overtaken by event 5
        rig.Game.Motion = () => null;
        rig.Pump(0.1);                                  // frame 6: nothing to report is no reason for silence
        held.SetResult();

        var revisions = new List<ulong>();
        while (revisions.LastOrDefault() != 6)
        {
            var message = await rig.Runtime.Heard();
            if (message.Observation is { } frame) revisions.Add(frame.Revision);
            if (message.Event is { } happened) revisions.Add(happened.Revision);
            if (message.Observation is { Revision: 6 } empty) Assert.Empty(empty.Observations);
        }
        // Whether frame 1 slipped out ahead of the heartbeat depends on timing, so revisions below
        // 3 are skipped. Frame 4 must be missing.
        Assert.Equal([3, 5, 6], revisions.SkipWhile(revision => revision < 3));
        // Sorting and removing duplicates changes nothing only if the revisions strictly rise.
        Assert.Equal(revisions.Order().Distinct(), revisions);
    });

    [Fact]
    public Task Frames_up_to_the_limit_are_sent() => GameThread.Run(async () =>
    {
        using var rig = new Rig(new() { ObservationRateHz = 60 });
        await rig.Connect();
        var text = new Protocol.Standard.V1.Motion2DObservation();
        // The lambda reads the variable at each capture, so a later Fill shows up in the next
        // frame.
        rig.Game.Motion = () => text;
        // Unknown fields are kept, so one of them can fill a frame to the byte.
        void Fill(int bytes) => text = Protocol.Standard.V1.Motion2DObservation.Parser.ParseFrom(
            (byte[])[0xa2, 0x06, (byte)(bytes & 0x7f | 0x80), (byte)(bytes >> 7 & 0x7f | 0x80), (byte)(bytes >> 14), .. new byte[bytes]]);
        // Fill writes the length in three bytes of seven bits each, which holds for sizes below
        // 2,097,152. 1,000,000 becomes 0xc0, 0x84, 0x3d.
        Fill(1_000_000);
        rig.Pump(1);
        var frame = (await rig.Heard(GameToRuntime.BodyOneofCase.Observation)).Observation;
        var limit = HobrinProtocol.MaxMessageBytes - 128;
        // The first frame shows how many bytes are added around the filling. That overhead stays
        // the same, so adding the distance to the limit lands exactly on it, and one byte more
        // goes over.
        Fill(1_000_000 + limit - frame.CalculateSize());
        rig.Pump(1);
        Assert.Equal(limit, (await rig.Heard(GameToRuntime.BodyOneofCase.Observation)).Observation.CalculateSize());
        Fill(1_000_000 + limit - frame.CalculateSize() + 1);
        rig.Pump(1);
        Assert.Equal(("MessageTooLarge", "Observation frame exceeds the message size limit."), (rig.Client.LastErrorCode, rig.Client.LastErrorMessage));
    });

    [Fact]
    public Task A_capture_that_fails_ends_the_session() => GameThread.Run(async () =>
    {
        using var rig = new Rig();
        await rig.Connect();
        // The exception rises out of the capture inside Pump. It must reach GameFailed and end the
        // session without a retry, not escape to the caller of Pump.
        rig.Game.Motion = () => throw new InvalidOperationException("The game's own mistake.");
        List<string> told = [];
        rig.Client.GameFailed += error => told.Add(error.Message);
        rig.Pump(1);
        Assert.Equal(["The game's own mistake."], told);
        Assert.Equal(("GameAdapterFailed", false, 1), (rig.Client.LastErrorCode, rig.Client.CanRetry, rig.Game.Disconnects));
        Assert.True(rig.Client.Diagnostics.MaxPumpMilliseconds >= 0);
    });
}
