/*
 * Draws the six bench puzzles from the progress in Work, without changing it. DrawRoom sets the
 * origin and paints the background, then calls the method that belongs to the trade. The methods
 * share the sheet of instruments through WorkInk and the plain bars of the kit, and they take the
 * rules of the mill and the bells from BenchPuzzles. Stage, choice, pattern and cut mean something
 * different in each puzzle, so a field has to be read together with its own drawing.
 */
namespace Pelmora.Village;

/// The six puzzles, in units of the room behind them.
public sealed partial class BenchScreen
{
    static readonly Color resting = new(0.78f, 0.75f, 0.69f), struck = new(1, 0.99f, 0.82f), hanging = new(0.76f, 0.73f, 0.72f);
    static readonly string[] ropeKeys = ["A", "S", "D"], ropeNumbers = ["1", "2", "3"];

    public void DrawOilMeasure()
    {
        WorkInk(0, 42, -2, 2);
        kit.Bar(74, 37, 41, 2, HudMuted);
        kit.Bar(76, 39, 2, 52, WorkBronze);
        kit.Bar(110, 39, 2, 52, WorkBronze);
        kit.Bar(78, 90, 32, 3, WorkBronze);
        // The vessel is 49 units deep and its floor lies at 91. A measure of 0.6 gives 29 units,
        // with the surface at 62; the mark below uses the same scale, so the two can be compared
        // by eye.
        var oil = MathF.Round(Work.measure * 49);
        kit.Bar(78, 91 - oil, 32, oil, WorkHoney);
        if (oil > 0) kit.Bar(78, 91 - oil, 32, 2, HudGold);
        // The stream is a row of drops 8 apart. The start moves down with time and wraps after 8,
        // which looks like steady falling, and the drops end at the surface of the oil.
        for (var y = 39 + (int)(Work.workAge * 45) % 8; Work.pouring && y < 91 - oil; y += 8) kit.Bar(94, y, 2, 4, HudGold);
        var mark = MathF.Round(Work.oilMark * 49);
        kit.Bar(104, 91 - mark, 18, 2, HudGold);
        kit.Bar(114, 89 - mark, 6, 6, HudGold);
        for (var i = 0; i < 2; i++)
        {
            var x = 246 + 72 * i;
            WorkInk(8, x - 30, 17, 2, i == Work.stage ? Color.White : resting);
            if (i == Work.stage) kit.Bar(x - 14, 83, 32, 2, HudGold);
            // Lamps before the current stage are done and burn; the current one is bright and
            // underlined, and a later one stays dim.
            if (i >= Work.stage) continue;
            var flicker = (int)(Work.workAge * 4) % 3;
            kit.Bar(x - 2, 48 - flicker, 6, flicker + 6, WorkHoney);
            kit.Bar(x, 53 - (flicker + 6) / 2, 2, (flicker + 6) / 2, HudPaper);
        }
    }

    /// The pattern on the left, and what has been cut of it on the right.
    public void DrawLoaves()
    {
        WorkInk(14, 41, 3, 3);
        WorkInk(1, 244, 3, 3);
        DrawCuts(76, Work.pattern.AsSpan(0, Work.cutLength), HudGold);
        DrawCuts(279, Work.cut.AsSpan(0, Work.cutCount), HudJade);
        // The knife lies at the last cell cut. At least one cell must have been cut already, or
        // the index would be -1.
        var knife = Work.cut[Work.cutCount - 1];
        WorkInk(9, 277 + 13 * (knife % 3), 12 + 13 * (knife / 3));
    }

    /// <summary>
    /// Cells are numbered 0 to 8 by rows, so cell 5 is the last of the middle row. The span must
    /// not be empty, because its first and last cells are marked.
    /// </summary>
    void DrawCuts(float left, ReadOnlySpan<int> cells, Color end)
    {
        for (var cell = 0; cell < 9; cell++) kit.Bar(Dot(cell).X, Dot(cell).Y, 2, 2, WorkPlank);
        for (var i = 1; i < cells.Length; i++)
        {
            var (from, to) = (Dot(cells[i - 1]), Dot(cells[i]));
            var (corner, size) = (Vector2.Min(from, to), Vector2.Abs(from - to));
            // The bar covers the rectangle between two dots. It is a line when they share a row or
            // column: from cell 0 to 1 it is 15 by 2.
            kit.Bar(corner.X, corner.Y, size.X + 2, size.Y + 2, WorkCarve);
        }
        kit.Bar(Dot(cells[0]).X - 2, Dot(cells[0]).Y - 2, 6, 6, HudPaper);
        kit.Bar(Dot(cells[^1]).X - 1, Dot(cells[^1]).Y - 1, 4, 4, end);

        Vector2 Dot(int cell) => new(left + 13 * (cell % 3), 35 + 13 * (cell / 3));
    }

    public void DrawApothecary()
    {
        var (wanted, mixed) = (0, 0);
        for (var i = 0; i < 3; i++)
        {
            var (left, chosen) = (95 * i, i == Work.choice);
            if (chosen)
            {
                kit.Bar(left + 8, 2, 88, 1, WorkBronze);
                kit.Bar(left + 8, 2, 1, 68, WorkBronze);
                kit.Bar(left + 95, 2, 1, 68, WorkBronze);
                kit.Bar(left + 8, 69, 88, 2, HudGold);
            }
            WorkInk(i + 2, left + 18, 5, 2);
            kit.HudText(left + 21, 73, HerbNames[i], chosen ? HudPaper : HudMuted);
            // Places run to the larger of asked and added, so a surplus shows too. With 2 asked
            // and 3 added there are two jade marks and a honey one on a darker ground.
            for (var j = 0; j < Math.Max(Work.herbWanted[i], Work.herbIn[i]); j++)
            {
                var (x, asked) = (left + 29 + 9 * j, j < Work.herbWanted[i]);
                kit.Bar(x - 1, 91, 6, 5, asked ? WorkBronze : WorkCarve);
                if (j < Work.herbIn[i]) kit.Bar(x, 92, 4, 3, asked ? HudJade : WorkHoney);
            }
            wanted += Work.herbWanted[i];
            mixed += Work.herbIn[i];
        }
        WorkInk(10, 309, 12, 3);
        // The fill is everything added over everything asked, 3 of 6 being half; WorkBar stops it
        // at full.
        WorkBar(333, 95, 48, (float)mixed / wanted, HudJade);
    }

    public void DrawSluice()
    {
        const int Left = 129, Width = 247;
        WorkInk(5, 13, 8, 3);
        WorkInk(11, 116, 0);
        kit.Bar(Left, 31, Width, 12, WorkCarve);
        kit.Bar(Left, 40, Width, 3, WorkRiver);
        for (var k = 1; k < 12; k++) kit.Bar(Left + Width * k / 12, 32, 1, 6, WorkPlank);
        // The left edge comes from MillBandHalf but the drawn width is a fixed 54, so a change to
        // that half-width must be carried over to the numbers here.
        var band = MathF.Round((BenchPuzzles.MillStream(Work) - BenchPuzzles.MillBandHalf) * Width + Left);
        kit.Bar(band, 33, 54, 6, WorkRiver);
        kit.Bar(band, 31, 2, 10, HudJade);
        kit.Bar(band + 52, 31, 2, 10, HudJade);
        var gate = MathF.Round(Work.millGate * Width);
        // The 126 already contains Left: the gate is 7 wide and starts 3 before its position on
        // the channel.
        kit.Bar(gate + 126, 25, 7, 24, WorkBronze);
        kit.Bar(gate + 128, 24, 3, 22, HudPaper);

        kit.HudIcon(125, 57, QuarnItem.Flour);
        var grinds = BenchPuzzles.MillInBand(Work);
        WorkBar(155, 69, 221, Work.grist, grinds ? HudGold : WorkBronze);
        // Flour falls into the sack, or out of it.
        for (var k = 0; k < 3 && Work.grist > 0; k++)
        {
            // Three grains, 4 units apart, repeat a fall of 12 units and move one unit every 8
            // ticks.
            var fall = (4 * k + Work.millTick / 8) % 12;
            // In the band the grains drop from above to the sack's icon; outside it they trickle
            // away from the end of the filled bar.
            var (x, y) = grinds ? (140 + 3 * (k % 2), 49 + fall) : (155 + MathF.Round(Work.grist * 221) - fall / 3, 73 + fall);
            kit.Bar(x, y, 2, 2, k == 1 ? WorkHoney : HudPaper);
        }
    }

    public void DrawBellRopes()
    {
        var (listening, note) = (BenchPuzzles.Listening(Work), BenchPuzzles.ListeningNote(Work));
        for (var i = 0; i < 3; i++)
        {
            var x = 86 + 91 * i;
            // While the player listens, the bell of the sounding note is lit, and a negative note
            // lights none. Afterwards the bell last struck stays lit for 0.24 s.
            var lit = listening ? note >= 0 && Work.pattern[note] == i : Work.workAge - Work.struckAt < 0.24 && Work.lastBell == i;
            kit.Bar(x - 24, 0, 2, 10, WorkBronze);
            WorkInk(6, x - 57, lit ? 10 : 6, 2, lit ? struck : hanging);
            WorkKey(x - 36, 81, (Touch ? ropeNumbers : ropeKeys)[i]);
            if (!lit) continue;
            kit.Bar(x - 52, 38, 3, 13, HudGold);
            kit.Bar(x, 38, 3, 13, HudGold);
        }
        WorkInk(12, 306, 0, 3);
        kit.HudText(323, 84, listening ? "Слушай…" : "Повтори", listening ? HudMuted : HudGold);
        // One place for each note of the tune, filled for those already repeated correctly up to
        // stage.
        for (var j = 0; j < Work.cutLength; j++)
        {
            kit.Bar(325 + 14 * j, 49, 8, 6, WorkPlank);
            if (j < Work.stage) kit.Bar(326 + 14 * j, 50, 6, 4, HudJade);
        }
    }

    /// The comb fits where every tenon is as long as the mortise below it is deep.
    public void DrawTenons()
    {
        WorkInk(7, 33, 9, 2);
        WorkInk(13, 52, 52);
        kit.Bar(143, 10, 144, 9, WorkPlank);
        for (var i = 0; i < 4; i++)
        {
            var x = 176 + 36 * i;
            // Both rows are the same four sizes, turned by different amounts: the comb by choice,
            // the beam by the pattern of this stage. Sizes 1, 2, 3, 4 with choice 1 give tenons of
            // 12, 18, 24 and 6. Equal turns make the rows match.
            var (tenon, depth) = (6 * Work.mortise[(i + Work.choice) % 4], 6 * Work.mortise[(i + Work.pattern[Work.stage]) % 4]);
            kit.Bar(x - 33, 19, 33, tenon, WorkHoney);
            kit.Bar(x - 29, 19, 2, tenon - 1, WorkBronze);
            // The wood left below a mortise ends at 88. At 6 units a step, a size of 5 leaves 2
            // units of it.
            kit.Bar(x - 33, 56 + depth, 33, 32 - depth, WorkPlank);
            kit.Bar(x - 33, 56 + depth, 33, 2, HudGold);
            kit.Bar(x, 57, 3, 31, WorkPlank);
        }
        kit.Bar(143, 88, 144, 4, WorkBronze);
        kit.HudIcon(334, 19, Work.timberBow ? QuarnItem.Crossbow : QuarnItem.Snare, 2);
        for (var k = 0; k < 2; k++)
        {
            kit.Bar(337 + 22 * k, 73, 13, 6, WorkBronze);
            if (k < Work.stage) kit.Bar(338 + 22 * k, 74, 11, 3, HudJade);
        }
    }
}
