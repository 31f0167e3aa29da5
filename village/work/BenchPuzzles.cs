/*
 * Runs the craft puzzles as static rules over a WorkProgress, which holds their whole state, so
 * the same rules serve the traveller's own bench and each guest's on a server. BeginWork has to
 * come first: it clears what the last work left and lets the trade set its puzzle. StepWork then
 * moves workAge on and hands the keys to the trade's Step, whose WorkStep tells Benches when to
 * finish and which rope to sound. Hints, peal and water are timed by workAge, which stands still
 * while the sheet is open.
 */
namespace Pelmora.Village;

/// What a step of work has led to. The last stroke of a peal does both.
public readonly record struct WorkStep(bool finished, int rope = -1)
{
    /// Only the bell's work has ropes.
    public static implicit operator WorkStep(bool finished) => new(finished);
}

/// The six puzzles. They know only the bench that they work on.
public static class BenchPuzzles
{
    /// Seconds from note to note, the share of them that a note sounds, and the pause after a peal.
    public const double NoteSeconds = 0.58;
    /// <summary>
    /// Of the 0.58 seconds of a note about 0.44 sound; the rest is silence that parts it from the
    /// next.
    /// </summary>
    const double NoteSounds = 0.76, PealPause = 0.2;

    public const double MillStep = 1 / 120.0;
    public const float MillBandHalf = 0.11f;
    /// <summary>
    /// For one mill step each. At 120 steps a second the grist gains 0.23 a second in the band and
    /// loses 0.145 outside it, so a full one takes about 4.35 seconds without a miss.
    /// </summary>
    const float Grinding = 0.0019166667f, Spilling = 0.0012083334f;

    const double HintSeconds = 1.65;
    const float OilTolerance = 0.09f;
    const int Pinches = 4, LoafSide = 3, ShortestCut = 4;

    /// Opens a bench with a new puzzle.
    public static void BeginWork(WorkProgress work, Worksite site, Random random)
    {
        work.bench = site;
        work.workHelp = work.pouring = false;
        work.stage = work.choice = 0;
        work.workAge = 0;
        work.grist = work.measure = 0;
        work.workHint = null;
        // From 0.33 up to 0.73. Even with the tolerance that stays below 1, so a measure run full
        // misses the mark.
        work.oilMark = (float)(random.NextDouble() * 0.4 + 0.33);
        work.struckAt = -10;
        // After an odd number of orders the crossbow is proposed, else the snare. FitTenons can
        // turn this over, and MakeTool reads it at the end.
        work.timberBow = site.orders % 2 == 1;
        // Comes last because the puzzles build on the values above: StartPeal begins at workAge,
        // and CutMortises sets a choice that the reset would wipe out.
        Trade.All[site.trade].Begin?.Invoke(work, random);
    }

    /// Works on for `dt` seconds with the keys pressed and held. While the sheet is open nothing happens.
    public static WorkStep StepWork(WorkProgress work, double dt, CraftButtons buttons, CraftHeld held, Random random)
    {
        if (work.workHelp || work.bench is not { } bench) return new(false);
        work.workAge += dt;
        // The old hint goes before the step, so that one shown by this step keeps its full time.
        if (work.workAge >= work.hintUntil) work.workHint = null;
        return Trade.All[bench.trade].Step(work, dt, buttons, held, random);
    }

    /// A guest's copy of its bench runs ahead of the server's until the next word from there. It never finishes a work.
    public static void AdvanceWorkDisplay(WorkProgress work, double dt, CraftHeld held)
    {
        if (work.workHelp || work.bench is not { } bench) return;
        // A long frame moves the display by a tenth of a second at most, and a negative one not at
        // all.
        dt = Math.Clamp(dt, 0, 0.1);
        work.workAge += dt;
        Trade.All[bench.trade].GoOn?.Invoke(work, dt, held);
    }

    /// The note of the peal that sounds now, -1 for none.
    public static int ListeningNote(WorkProgress work)
    {
        var at = (work.workAge - work.replayFrom) / NoteSeconds;
        // One second into the peal gives 1.72: note 1, still sounding as 0.72 is below 0.76. At
        // 1.1 seconds it is 1.90, the silence after that note.
        var note = Math.Floor(at);
        return note >= 0 && note < work.cutLength && at - note < NoteSounds ? (int)note : -1;
    }

    /// The peal is still being played: the ropes wait.
    public static bool Listening(WorkProgress work) => work.workAge - work.replayFrom < work.cutLength * NoteSeconds + PealPause;

    /// Where the middle of the stream runs, from 0 to 1.
    public static float MillStream(WorkProgress work) => MillStreamAt(work, work.millTick * MillStep);
    /// <summary>
    /// Measured at the last mill step and not at workAge, because millGate was set for that moment.
    /// </summary>
    public static bool MillInBand(WorkProgress work) => Math.Abs(work.millGate - MillStream(work)) <= MillBandHalf;

    /// <summary>
    /// A number instead of a flag, so that opposite keys can be subtracted and cancel each other.
    /// </summary>
    static int Bit(CraftButtons buttons, CraftButtons one) => (buttons & one) != 0 ? 1 : 0;

    static void ShowWorkHint(WorkProgress work, string? message) => (work.workHint, work.hintUntil) = (message, work.workAge + HintSeconds);

    public static void Pour(WorkProgress work, double dt, CraftHeld held)
    {
        // The flow swings between 0.33 and 0.45 a second with the age of the work; the measure
        // stops at 1.
        if (held.HasFlag(CraftHeld.Pour)) work.measure = (float)Math.Clamp(work.measure + (0.06 * Math.Sin(2 * work.workAge) + 0.39) * dt, 0, 1);
    }

    /// What counts is how full the measure is when the tap is let go.
    public static bool PourOil(WorkProgress work, double dt, CraftHeld held)
    {
        if (held.HasFlag(CraftHeld.Pour))
        {
            work.pouring = true;
            Pour(work, dt, held);
            return false;
        }
        // `pouring` remembers that the tap was open, so each release is judged just once.
        if (!work.pouring) return false;
        work.pouring = false;
        if (Math.Abs(work.measure - work.oilMark) <= OilTolerance)
        {
            if (++work.stage == 2) return true;
            // The second mark is at least about 0.2 away from the first: 0.40 leads to 0.76, and
            // 0.60 to 0.35.
            work.oilMark = work.oilMark < 0.55f ? 0.76f : 0.35f;
            ShowWorkHint(work, "Второй фитиль");
        }
        else ShowWorkHint(work, work.measure < work.oilMark ? "Не до метки" : "Перелив");
        // Hit or miss, the next try starts empty. A miss keeps both the mark and the stage.
        work.measure = 0;
        return false;
    }

    public static void DrawLoaf(WorkProgress work, Random random)
    {
        // The soonest that a way can shut itself in is like 1, 4, 3, 0: the corner has no free
        // neighbour left, and the cut has its four cells.
        do DrawCut(work, random);
        while (work.cutLength < ShortestCut);
    }

    /// A way over neighbouring cells that ends after six, or where it can go no further.
    static void DrawCut(WorkProgress work, Random random)
    {
        // The first cell is given to the player as already cut, so both counts start at 1.
        work.pattern[0] = work.cut[0] = random.Next(LoafSide * LoafSide);
        work.cutCount = work.cutLength = 1;
        while (work.cutLength < work.pattern.Length)
        {
            var (last, next, found) = (work.pattern[work.cutLength - 1], -1, 0);
            for (var cell = 0; cell < LoafSide * LoafSide; cell++)
            {
                // Counted in columns and rows, because cells 2 and 3 follow each other in number
                // but lie on different edges of the loaf.
                var apart = Math.Abs(cell % LoafSide - last % LoafSide) + Math.Abs(cell / LoafSide - last / LoafSide);
                // The first free neighbour is taken, the second replaces it with a chance of 1 in
                // 2, the third with 1 in 3: all end up equally likely.
                if (apart == 1 && Array.IndexOf(work.pattern, cell, 0, work.cutLength) < 0 && random.Next(++found) == 0) next = cell;
            }
            if (next < 0) return;
            work.pattern[work.cutLength++] = next;
        }
    }

    public static bool CutLoaf(WorkProgress work, CraftButtons buttons)
    {
        // The given first cell can't be taken back.
        if (Bit(buttons, CraftButtons.Undo) == 1 && work.cutCount > 1)
        {
            work.cutCount--;
            work.workHint = null;
            return false;
        }
        var way = buttons & (CraftButtons.Left | CraftButtons.Right | CraftButtons.Up | CraftButtons.Down);
        // Exactly one direction counts. No key and two keys at once are both ignored.
        if (!BitOperations.IsPow2((int)way)) return false;
        var last = work.cut[work.cutCount - 1];
        var column = last % LoafSide + Bit(way, CraftButtons.Right) - Bit(way, CraftButtons.Left);
        var row = last / LoafSide + Bit(way, CraftButtons.Down) - Bit(way, CraftButtons.Up);
        if (column is < 0 or >= LoafSide || row is < 0 or >= LoafSide) return false;
        // From cell 4, Right leads to column 2 of row 1, cell 5. If the pattern has another cell
        // next, only a hint appears and the cuts so far remain.
        if (row * LoafSide + column != work.pattern[work.cutCount])
        {
            ShowWorkHint(work, "Сверь надрез");
            return false;
        }
        work.cut[work.cutCount++] = row * LoafSide + column;
        work.workHint = null;
        return work.cutCount == work.cutLength;
    }

    public static void WriteRecipe(WorkProgress work, Random random)
    {
        // Each herb wants one to three pinches, so the limit of four leaves room for one too many.
        for (var i = 0; i < 3; i++) (work.herbWanted[i], work.herbIn[i]) = (random.Next(3) + 1, 0);
    }

    /// Only a pinch that is added can complete the mixture.
    public static bool PoundHerbs(WorkProgress work, CraftButtons buttons)
    {
        // Adding 3 keeps the remainder from going negative: Left from herb 0 gives 2. The pinches
        // below then belong to the newly chosen herb.
        work.choice = (work.choice + Bit(buttons, CraftButtons.Right) - Bit(buttons, CraftButtons.Left) + 3) % 3;
        ref var pinches = ref work.herbIn[work.choice];
        if (Bit(buttons, CraftButtons.Undo) == 1) pinches = Math.Max(0, pinches - 1);
        if (Bit(buttons, CraftButtons.Press) == 0) return false;
        pinches = Math.Min(pinches + 1, Pinches);
        ShowWorkHint(work, work.herbWanted[work.choice] < pinches ? "Лишняя щепоть" : null);
        // With 2, 1, 1 wanted and 3, 1, 1 in the mortar, one Undo makes them equal but does not
        // finish; it takes another Undo and a Press.
        return work.herbIn.AsSpan().SequenceEqual(work.herbWanted);
    }

    /// <summary>
    /// Depends on nothing but the seed and the time, and stays between 0.2 and 0.8, so the gate can
    /// always reach it.
    /// </summary>
    public static float MillStreamAt(WorkProgress work, double t) =>
        (float)(0.5 + 0.21 * Math.Sin(0.86 * t + 0.27 * work.millSeed) + 0.09 * Math.Sin(1.57 * t + work.millSeed));

    static float MillSwayAt(WorkProgress work, double t) =>
        (float)(0.072 * Math.Sin(2.05 * t + work.millSeed) + (Noise.At(work.millSeed, (float)(0.82 * t)) - 0.5) * 0.18);

    public static void OpenSluice(WorkProgress work, Random random)
    {
        work.millTick = 0;
        work.millSeed = (float)(random.NextDouble() * 512);
        work.millGate = 0.2f;
        // The handle makes up for the first sway, so that handle and sway together give the gate's
        // 0.2 and it does not jump.
        work.millHandle = 0.2f - MillSwayAt(work, 0);
    }

    /// In steps of its own length, whatever the frames are: a server and its guest see the same water.
    public static bool AdvanceSluice(WorkProgress work, CraftHeld held)
    {
        var lever = (held.HasFlag(CraftHeld.Right) ? 1 : 0) - (held.HasFlag(CraftHeld.Left) ? 1 : 0);
        // At an age of 0.03 seconds three steps are due; the remaining 0.6 of a step waits for a
        // later frame.
        var until = (int)Math.Floor(work.workAge / MillStep);
        while (work.millTick < until && work.grist < 1)
        {
            var t = ++work.millTick * MillStep;
            var sway = MillSwayAt(work, t);
            // The limits move with the sway, so the handle can't run on beyond a fully open or
            // shut gate and answers at once when the lever turns.
            work.millHandle = Math.Clamp(work.millHandle + lever * 0.73f * (float)MillStep, -sway, 1 - sway);
            work.millGate = Math.Clamp(sway + work.millHandle, 0, 1);
            var ground = Math.Abs(work.millGate - MillStreamAt(work, t)) <= MillBandHalf ? Grinding : -Spilling;
            work.grist = Math.Clamp(work.grist + ground, 0, 1);
        }
        return work.grist >= 1;
    }

    /// Every second one has a note more.
    public static void ComposePeal(WorkProgress work, Random random)
    {
        work.cutLength = 3 + work.bench!.orders % 2;
        work.pattern[0] = random.Next(3);
        // One or two ropes further round, so no rope comes twice in a row: after rope 2 follows 0
        // or 1.
        for (var i = 1; i < work.cutLength; i++) work.pattern[i] = (work.pattern[i - 1] + random.Next(2) + 1) % 3;
        StartPeal(work);
    }

    /// <summary>
    /// Playing the peal again also throws away the strokes already rung.
    /// </summary>
    static void StartPeal(WorkProgress work) => (work.replayFrom, work.stage, work.sounded) = (work.workAge, 0, -1);

    public static WorkStep RingRopes(WorkProgress work, CraftButtons buttons)
    {
        if (Bit(buttons, CraftButtons.Press) == 1)
        {
            StartPeal(work);
            return new(false);
        }
        if (Listening(work))
        {
            var note = ListeningNote(work);
            // Each note is handed out for sounding once, however many frames it lasts; keys for
            // the ropes are ignored meanwhile.
            if (note < 0 || note == work.sounded) return new(false);
            work.sounded = note;
            return new(false, work.pattern[note]);
        }
        // If several keys come together, Left goes before Down and Down before Right.
        var rope = Bit(buttons, CraftButtons.Left) == 1 ? 0 : Bit(buttons, CraftButtons.Down) == 1 ? 1 : Bit(buttons, CraftButtons.Right) == 1 ? 2 : -1;
        if (rope < 0) return new(false);
        (work.lastBell, work.struckAt) = (rope, work.workAge);
        if (work.pattern[work.stage] != rope)
        {
            // A wrong rope is still heard, but the peal starts over from its first note.
            StartPeal(work);
            ShowWorkHint(work, "Слушай снова");
            return new(false, rope);
        }
        work.workHint = null;
        return new(++work.stage == work.cutLength, rope);
    }

    public static void CutMortises(WorkProgress work, Random random)
    {
        for (var i = 0; i < 4; i++) work.mortise[i] = i + 1;
        // Shuffles from the end, each place drawing from those not yet settled, so every order is
        // equally likely.
        for (var i = 3; i > 0; i--)
        {
            var other = random.Next(i + 1);
            (work.mortise[i], work.mortise[other]) = (work.mortise[other], work.mortise[i]);
        }
        work.pattern[0] = random.Next(4);
        // One to three places further round, so the two joints differ. The choice below likewise
        // never starts on the right one.
        work.pattern[1] = (work.pattern[0] + random.Next(3) + 1) % 4;
        work.choice = (work.pattern[0] + random.Next(3) + 1) % 4;
    }

    public static bool FitTenons(WorkProgress work, CraftButtons buttons, Random random)
    {
        if (Bit(buttons, CraftButtons.Turn) == 1) work.timberBow = !work.timberBow;
        // Moves before Press is looked at, so both in one step try the new place.
        work.choice = (work.choice + Bit(buttons, CraftButtons.Right) - Bit(buttons, CraftButtons.Left) + 4) % 4;
        if (Bit(buttons, CraftButtons.Press) == 0) return false;
        if (work.choice != work.pattern[work.stage])
        {
            ShowWorkHint(work, "Шипы упираются");
            return false;
        }
        if (++work.stage == 2) return true;
        // Set away from the second joint again, so that pressing twice without moving can't finish
        // the work.
        work.choice = (work.pattern[1] + random.Next(3) + 1) % 4;
        ShowWorkHint(work, "Вторая вязка");
        return false;
    }
}
