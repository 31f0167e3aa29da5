/*
 * Checks the motion protocol by itself, without a village or a network. Inputs builds packets with
 * WriteInputs, and Inbox decides which of them count and how many steps they yield. State packets
 * are written and read back row by row, and Track and Playout turn received poses and ticks into a
 * place and a time to show. Time is passed in as a number, so no test waits for a clock.
 */
using static Pelmora.Village.QuarnMotion;

namespace Pelmora.Village;

public class QuarnMotionTests
{
    /// <summary>
    /// Room for ten bytes and 36 inputs of two bytes: 10 + 72 = 82. Inputs returns a slice of this
    /// one array, so a packet is valid until the next call overwrites it.
    /// </summary>
    readonly byte[] packet = new byte[82];
    readonly Input[] ring = new Input[History];

    ReadOnlySpan<byte> Inputs(int seq, int repeat = 4, int epoch = 0, Axis axis = default)
    {
        // Fills up to 41 inputs, more than the 36 that fit into a packet. Numbers begin at 1, so a
        // small seq fills fewer.
        for (var i = Math.Max(1, seq - 40); i <= seq; i++) ring[i % History] = new(i, axis, default, 0, 0);
        return packet.AsSpan(0, WriteInputs(packet, ring, seq, epoch, repeat));
    }

    /// <summary>
    /// Directions are scaled to 127, and longer ones are first shortened to length 1: (3, 4)
    /// becomes (0.6, 0.8), then 76.2 and 101.6, sent as 76 and 102.
    /// </summary>
    [Theory]
    [InlineData(1, 0, 127, 0)]
    [InlineData(0.5f, 0, 64, 0)]
    [InlineData(-0.5f, 0, -64, 0)]
    [InlineData(3, 4, 76, 102)]
    [InlineData(0, 0, 0, 0)]
    public void DirectionsTravelInTwoBytes(float x, float y, sbyte byteX, sbyte byteY) => Assert.Equal(new Axis(byteX, byteY), Axis.Of(new(x, y)));

    /// <summary>
    /// The length is 10 + 2 * inputs. At seq 2 just two inputs exist, giving 14; a wish for 50 is
    /// cut to 36, giving 82; a wish for 0 still sends one, giving 12.
    /// </summary>
    [Theory]
    [InlineData(2, 4, 14)]
    [InlineData(100, 50, 82)]
    [InlineData(100, 0, 12)]
    public void PacketsRepeatWhatMayBeLost(int seq, int repeat, int length) => Assert.Equal(length, Inputs(seq, repeat).Length);

    [Fact]
    public void OnlyWholeNewPacketsOfThisWatchCount()
    {
        var inbox = new Inbox();
        Assert.False(inbox.Offer(Inputs(10)[..11], 0, 0));
        Assert.False(inbox.Offer(Inputs(10)[..^1], 0, 0));
        Assert.False(inbox.Offer(Inputs(10, epoch: 3), 0, 0));
        packet[5] = 37;
        Assert.False(inbox.Offer(packet, 0, 0));
        Assert.Equal((0, 0), (inbox.ack, inbox.latest));

        Assert.True(inbox.Offer(Inputs(10), 0, 0));
        // The packet carries inputs 7 to 10, so ack starts at 10 - 4 = 6 and nothing older is
        // waited for.
        Assert.Equal((6, 10), (inbox.ack, inbox.latest));
        // 513 ahead of the latest is too far. Of the next two, 6 is not beyond ack, and the number
        // near int.MaxValue is again a leap.
        Assert.False(inbox.Offer(Inputs(10 + 513), 0, 0));
        Assert.False(inbox.Offer(Inputs(6), 0, 0));
        Assert.False(inbox.Offer(Inputs(int.MaxValue - 5), 0, 0));
    }

    [Fact]
    public void NobodyGetsMoreStepsThanTicksHavePassed()
    {
        var (inbox, steps, given) = (new Inbox(), new Axis[3], 0);
        var seq = 0;
        for (var tick = 1; tick <= 300; tick++)
        {
            // A guest whose clock runs twice as fast, and whose line stalls now and then.
            seq += 2;
            // Nothing is delivered in ten ticks out of twenty. About twenty inputs pile up
            // meanwhile, and the 36 in the next packet cover them.
            if (tick / 10 % 2 == 0) inbox.Offer(Inputs(seq, 36, axis: new(127, 0)), 0, tick / 30.0);
            given += inbox.ReadTick(steps, 78, tick / 30.0);
            Assert.True(given <= tick);
        }
        Assert.True(given > 200);
    }

    [Fact]
    public void LostInputsAreGuessedTwice()
    {
        var inbox = new Inbox();
        inbox.Offer(Inputs(4, 4, axis: new(127, 0)), 0, 0);
        for (var i = 0; i < 4; i++) inbox.Consume(0.02, 0);
        Assert.Equal(20, inbox.residenceMs, 0.01);
        inbox.Offer(Inputs(8, 1, axis: new(127, 0)), 0, 0);
        // Just input 8 arrived, so 5, 6 and 7 are missing: the last direction is repeated for 5
        // and 6, 7 is a standstill, and 8 is real again.
        Assert.Equal([127, 127, 0, 127], Enumerable.Range(0, 4).Select(_ => (int)inbox.Consume(0, 0).x));
    }

    [Fact]
    public void StatesAreCheckedBeforeTheyCount()
    {
        var state = new byte[Header + Row];
        BeginState(state, 5, 1, 2);
        WriteRow(state, 0, new(7, 0, new(100, 200), new(0, 1), true));
        Assert.True(ReadHeader(state, 2, out var tick, out _, out var count));
        Assert.True(ReadRow(state, 0, tick, out var pose));
        // The row was written with tick 0 and comes back with 5, because the tick is taken from
        // the header.
        Assert.Equal((1, new Pose(7, 5, new(100, 200), new(0, 1), true)), (count, pose));

        Assert.False(ReadHeader(state, 3, out _, out _, out _));
        Assert.False(ReadHeader(state.AsSpan(..^1), 2, out _, out _, out _));
        foreach (var bad in new Pose[] { new(0, 0, new(1, 1), default, false), new(49, 0, new(1, 1), default, false), new(1, 0, new(-1, 1), default, false), new(1, 0, new(1, 65536), default, false), new(1, 0, new(float.NaN, 1), default, false) })
        {
            WriteRow(state, 0, bad);
            Assert.False(ReadRow(state, 0, 5, out _));
        }
    }

    /// <summary>
    /// The poses are 6 px a tick apart. Tick 10.5 gives 20 + 3 = 23, and 12.5 runs on to 32 + 3 =
    /// 35. Tick 30 gives 38, as running on ends after one tick, and 5 gets the first pose
    /// unchanged. The second pose for tick 12 is ignored.
    /// </summary>
    [Theory]
    [InlineData(5, 20)]
    [InlineData(10.5, 23)]
    [InlineData(12.5, 35)]
    [InlineData(30, 38)]
    public void OthersAreShownBetweenTheirPoses(double tick, float x)
    {
        var track = new Track();
        track.Push(new(1, 10, new(20, 0), Vector2.UnitX, true));
        track.Push(new(1, 12, new(32, 0), Vector2.UnitX, true));
        track.Push(new(1, 12, new(99, 0), Vector2.UnitX, true));
        Assert.True(track.Sample(tick, out var pose));
        Assert.Equal(x, pose.at.X, 0.01);
    }

    [Fact]
    public void JumpsAreNotWalked()
    {
        var track = new Track();
        track.Push(new(1, 10, new(20, 0), Vector2.UnitX, true));
        track.Push(new(1, 11, new(53, 0), Vector2.UnitX, true));
        // 33 px in one tick is no walk. With a single pose in the track there is nothing to draw a
        // path between.
        Assert.Equal(1, track.count);
    }

    [Fact]
    public void TheClockOfOthersStaysCalmOnAnUnsteadyLine()
    {
        var (clock, random) = (new Playout(), new Random(1));
        var last = double.NegativeInfinity;
        for (var tick = 1; tick < 600; tick++)
        {
            var now = tick / 30.0 + 0.075 + 0.02 * random.NextDouble();
            Assert.True(clock.Receive(tick, now));
            Assert.False(clock.Receive(tick, now));
            var shown = clock.At(tick / 30.0 + 0.1);
            // One tick passes between two calls, so the shown time should advance by about 1. The
            // first 60 ticks are left for settling, which also keeps out the infinite first
            // difference.
            if (tick > 60) Assert.InRange(shown - last, 0.4, 1.6);
            last = shown;
        }
        Assert.InRange(clock.DelayTicks, 1.15, 4);
    }
}
