/*
 * Checks the bench puzzles without a village, by stepping one WorkProgress through BenchPuzzles.
 * Begin sets up a trade, numbered 0 to 5 here, and Step passes time, fresh presses and held keys
 * to StepWork. What happened is read both from the returned WorkStep and from work itself. Where a
 * test needs a known puzzle, it overwrites what was drawn right after Begin.
 */
namespace Pelmora.Village;

public class BenchPuzzleTests
{
    /// <summary>
    /// xUnit makes a new instance for each case, so no work is left over from another, and the seed
    /// below makes the draws repeatable.
    /// </summary>
    readonly WorkProgress work = new();
    readonly Random random = new(7);

    WorkStep Step(double dt = 0, CraftButtons press = 0, CraftHeld hold = 0) => BenchPuzzles.StepWork(work, dt, press, hold, random);

    void Begin(int trade, int orders = 0) => BenchPuzzles.BeginWork(work, new(trade, default) { orders = orders }, random);

    /// Pours until the measure holds that much, and lets go.
    WorkStep PourTo(float measure)
    {
        while (work.measure < measure) Step(0.01, hold: CraftHeld.Pour);
        // Letting go is what gets the measure judged, so the result of this empty step is the one
        // that counts.
        return Step(0.01);
    }

    [Theory]
    [InlineData(0.40f, 0.76f)]
    [InlineData(0.60f, 0.35f)]
    public void Oil_must_meet_two_marks(float first, float second)
    {
        Begin(0);
        work.oilMark = first;
        Assert.False(PourTo(first - 0.2f).finished);
        // A measure 0.2 short is thrown away and the stage stays. Further down, 0.08 short is near
        // enough, and the second mark follows from the first.
        Assert.Equal(("Не до метки", 0, 0f), (work.workHint, work.stage, work.measure));
        PourTo(first + 0.2f);
        Assert.Equal("Перелив", work.workHint);
        PourTo(first - 0.08f);
        Assert.Equal(("Второй фитиль", 1, second), (work.workHint, work.stage, work.oilMark));
        Assert.True(PourTo(second).finished);
    }

    [Fact]
    public void A_loaf_is_cut_along_its_pattern()
    {
        for (var round = 0; round < 50; round++)
        {
            Begin(1);
            Assert.InRange(work.cutLength, 4, 6);
            Assert.Equal(work.cutLength, work.pattern[..work.cutLength].Distinct().Count());
            Assert.False(Step(press: CraftButtons.Undo).finished);
            Assert.Equal(1, work.cutCount);
            // Two ways at once make no cut and leave no hint.
            Step(press: CraftButtons.Left | CraftButtons.Up);
            Assert.Equal((1, null), (work.cutCount, work.workHint));
            var done = false;
            for (var i = 1; i < work.cutLength; i++)
            {
                Assert.False(done);
                var way = Way(work.pattern[i - 1], work.pattern[i]);
                done = Step(press: way).finished;
                if (i != 1) continue;
                Step(press: CraftButtons.Undo);
                Assert.Equal(1, work.cutCount);
                done = Step(press: way).finished;
            }
            Assert.True(done);
        }

        // The cells are numbered row by row, three to a row: from 4, right is 5, left is 3, down
        // is 7 and up is 1.
        static CraftButtons Way(int from, int to) => (to - from) switch { 1 => CraftButtons.Right, -1 => CraftButtons.Left, 3 => CraftButtons.Down, _ => CraftButtons.Up };
    }

    [Fact]
    public void A_cut_beside_the_pattern_is_not_made()
    {
        Begin(1);
        (work.pattern[0], work.cut[0], work.pattern[1]) = (0, 0, 1);
        // Up from cell 0 leaves the board and is passed over in silence. Down leads to cell 3,
        // which is on the board but not next in the pattern, so it brings the hint.
        Step(press: CraftButtons.Up);
        Assert.Null(work.workHint);
        Step(press: CraftButtons.Down);
        Assert.Equal((1, "Сверь надрез"), (work.cutCount, work.workHint));
        Step(1.7);
        Assert.Null(work.workHint);
    }

    [Fact]
    public void Herbs_are_done_when_a_pinch_makes_the_mixture()
    {
        Begin(2);
        new[] { 1, 2, 1 }.CopyTo(work.herbWanted, 0);
        Step(press: CraftButtons.Press);
        // A move counts before the pinch in the same step. The first press gives 1, 0, 0, and
        // these three give 1, 3, 0: the one too many does go in. The next step makes 1, 3, 1, and
        // the undo after it 1, 2, 1, which is right but not finished, since only a pinch finishes.
        for (var i = 0; i < 3; i++) Step(press: i == 0 ? CraftButtons.Right | CraftButtons.Press : CraftButtons.Press);
        Assert.Equal("Лишняя щепоть", work.workHint);
        Step(press: CraftButtons.Right | CraftButtons.Press);
        Assert.False(Step(press: CraftButtons.Left | CraftButtons.Undo).finished);
        Assert.Equal([1, 2, 1], work.herbIn);
        Step(press: CraftButtons.Undo);
        Assert.True(Step(press: CraftButtons.Press).finished);
    }

    /// Whatever the frames are, the same water runs: a guest and its server agree.
    [Fact]
    public void The_mill_runs_in_steps_of_its_own()
    {
        var (seconds, grist) = (0.0, new List<float>());
        foreach (var frame in new[] { 1 / 120.0, 0.05 })
        {
            BenchPuzzles.BeginWork(work, new(3, default), new(5));
            // Both runs stop short of three seconds and are then brought to tick 360 in small
            // steps, so they are compared at the same tick. The grist must be equal to the last
            // bit.
            for (seconds = 0; seconds < 2.99; seconds += frame) Step(frame);
            while (work.millTick < 360) Step(1 / 240.0);
            grist.Add(work.grist);
        }
        Assert.Equal(grist[0], grist[1]);

        // Somebody who follows the stream is done in a few seconds; at the end of the scale nobody ever is.
        BenchPuzzles.BeginWork(work, new(3, default), new(5));
        for (seconds = 0; seconds < 30 && !Step(0.02, hold: work.millGate < BenchPuzzles.MillStream(work) ? CraftHeld.Right : CraftHeld.Left).finished;) seconds += 0.02;
        Assert.InRange(seconds, 4.3, 12);
        BenchPuzzles.BeginWork(work, new(3, default), new(5));
        // Holding left keeps the gate at the end of its scale, away from the stream, so no grist
        // may gather.
        for (seconds = 0; seconds < 30; seconds += 0.02) Assert.False(Step(0.02, hold: CraftHeld.Left).finished);
        Assert.Equal(0, work.grist);
    }

    [Fact]
    public void A_peal_is_heard_and_then_repeated()
    {
        Begin(4, orders: 1);
        Assert.Equal(4, work.cutLength);
        Assert.Equal(work.pattern[..4], Listen());
        // Any rope but the right one will do: 2 becomes 0. The peal must then be played again from
        // its start.
        Step(press: Rope((work.pattern[0] + 1) % 3));
        Assert.Equal("Слушай снова", work.workHint);
        Assert.Equal(work.pattern[..4], Listen());
        // This press asks to hear the peal again. The right rope pulled while it plays must not
        // count, so the stage stays 0.
        BenchPuzzles.StepWork(work, 0, CraftButtons.Press, 0, random);
        Step(press: Rope(work.pattern[0]));
        Assert.Equal(0, work.stage);
        Listen();
        for (var i = 0; i < 4; i++) Assert.Equal(new(i == 3, work.pattern[i]), Step(0.1, Rope(work.pattern[i])));

        static CraftButtons Rope(int which) => which switch { 0 => CraftButtons.Left, 1 => CraftButtons.Down, _ => CraftButtons.Right };

        List<int> Listen()
        {
            var heard = new List<int>();
            // A step in which no rope sounds gives no number from 0 up and is left out.
            while (BenchPuzzles.Listening(work))
                if (Step(0.02).rope is >= 0 and var rope) heard.Add(rope);
            return heard;
        }
    }

    [Fact]
    public void A_comb_fits_twice()
    {
        for (var round = 0; round < 20; round++)
        {
            Begin(5, orders: round);
            Assert.Equal([1, 2, 3, 4], work.mortise.Order());
            Assert.Equal(round % 2 == 1, work.timberBow);
            // The comb must never fit as it first lies, whatever the draw.
            Step(press: CraftButtons.Press);
            Assert.Equal("Шипы упираются", work.workHint);
            Assert.False(Fit());
            // After the first fit it must not already lie right for the second, so Fit has to turn
            // it again.
            Assert.NotEqual(work.pattern[1], work.choice);
            Assert.True(Fit());
        }

        bool Fit()
        {
            while (work.choice != work.pattern[work.stage]) Step(press: CraftButtons.Right);
            return Step(press: CraftButtons.Press).finished;
        }
    }

    [Fact]
    public void Work_rests_while_the_sheet_is_open()
    {
        Begin(3);
        // A whole second goes into both calls, yet neither the age of the work nor the mill may
        // move.
        work.workHelp = true;
        Step(1, hold: CraftHeld.Right);
        BenchPuzzles.AdvanceWorkDisplay(work, 1, CraftHeld.Right);
        Assert.Equal((0.0, 0), (work.workAge, work.millTick));
    }
}
