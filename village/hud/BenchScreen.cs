/*
 * Lays out and draws the open bench: title, yield, buttons, the room with its puzzle, and the
 * instructions. DrawCraftGame works in the board's own units, which Board places and shrinks to
 * fit the screen, and DrawRoom hands over to the drawing of the trade. WorkPanelButton goes the
 * other way, from the pointer to board units, and must use the same Board for its buttons to lie
 * where they are drawn. What differs by trade comes from Trade.All, indexed by the bench's trade.
 */
namespace Pelmora.Village;

public enum BenchButton { None, Help, Close }

/// The open bench: a board with the room in it, the puzzle over the room, and its keys below.
public sealed partial class BenchScreen(QuarnVillage village, HudKit kit)
{
    const int BoardWidth = 466, BoardHeight = 198, SheetHeight = 35, ToolSize = 32;
    /// <summary>
    /// The size of one background picture and of the space in which the puzzles draw.
    /// </summary>
    static readonly Rect room = new(0, 0, 440, 112);

    Texture? workInstruments, workbenches;

    WorkProgress Work => village.Benches.work;

    /// Fingers need larger buttons, and the lower edge for their keys.
    bool Touch => village.App.Handheld;
    Rect WorkHelpButton => Touch ? new(380, 5, 36, 36) : new(386, 11, 32, 25);
    Rect WorkCloseButton => Touch ? new(424, 5, 36, 36) : new(430, 11, 26, 25);
    /// <summary>
    /// On a handheld 52 units at the lower edge stay free, and the board is fitted and centred in
    /// what remains.
    /// </summary>
    float WorkAreaHeight(float height) => Touch ? height - 52 : height;
    /// <summary>
    /// Help lengthens the board by a sheet on the desktop; on touch it replaces the instruction in
    /// the same place, so the height stays the same.
    /// </summary>
    float BoardTall => BoardHeight + (Work.workHelp && !Touch ? SheetHeight : 0);

    /// Never larger than one unit to a unit.
    float WorkPanelScale(float w, float h) => Math.Min(1, Math.Min((w - 12) / BoardWidth, (WorkAreaHeight(h) - 12) / BoardTall));

    (float X, float Y, float Scale) Board(float w, float h)
    {
        // On a screen of 960 by 540 the scale stays 1 and the closed-help board begins at 247,
        // 171. At a width of 320 it shrinks to about 0.66, leaving 6 units on either side.
        var scale = WorkPanelScale(w, h);
        return (MathF.Round((w - BoardWidth * scale) / 2), MathF.Round((WorkAreaHeight(h) - BoardTall * scale) / 2), scale);
    }

    /// The button of the board under the pointer.
    public BenchButton WorkPanelButton(VillageHud hud)
    {
        var surface = kit.HudSurface(village.App.Window);
        // Gives the screen in the units of the pointer, which are also those in which Board must
        // be asked.
        var screen = new Vector2(surface.Width, surface.Height) / kit.ScaleOn(surface);
        var (x, y, scale) = Board(screen.X, screen.Y);
        // Undoes the shift and scale under which the board is drawn, so the button rectangles can
        // be used as they are.
        var at = (hud.Pointer - new Vector2(x, y)) / scale;
        return WorkCloseButton.Contains(at) ? BenchButton.Close : WorkHelpButton.Contains(at) ? BenchButton.Help : BenchButton.None;
    }

    public void DrawCraftGame(float w, float h)
    {
        if (Work.bench is not { } bench) return;
        // Loaded at the first drawing of an open bench and kept; WorkInk and DrawRoom rely on both
        // being there.
        workInstruments ??= WorkshopTexture("Workshop");
        workbenches ??= WorkshopTexture("Workbenches");
        var (x, y, scale) = Board(w, h);
        using var board = kit.Into(x, y, scale);
        kit.HudPanel(new(0, 0, BoardWidth, BoardTall));
        WorkInk(ToolCells[bench.trade], 12, 6);
        kit.HudText(49, 16, WorkTitles[bench.trade], HudPaper);
        DrawYield(bench.trade);
        DrawButton(WorkHelpButton, "?");
        DrawButton(WorkCloseButton, Touch ? "×" : "Esc");
        // The inner origin ends with this line, so the text after it is again placed from the
        // corner of the board.
        using (kit.Into(13, 43, 1, room)) DrawRoom(bench.trade);
        var instruction = Instructions[bench.trade];
        if (Touch)
        {
            kit.HudText(17, 167, Work.workHelp ? WorkBenefit(bench) : instruction, HudPaper);
            return;
        }
        kit.KeyCap(413, 16, "H");
        var left = 17f;
        // KeyAction returns where the next pair begins, so the legend fits itself to the length of
        // its words.
        foreach (var (key, action) in Trade.All[bench.trade].Legend) left = KeyAction(left, key, action);
        if (!Work.workHelp)
        {
            kit.FloatingCaption(BoardWidth / 2, BoardTall + 5, instruction, HudPaper, BoardWidth);
            return;
        }
        kit.Bar(14, 190, 438, 1, WorkPlank);
        kit.HudText(16, 194, instruction, HudPaper);
        kit.HudText(16, 212, WorkBenefit(bench), HudMuted);
    }

    void DrawRoom(int trade)
    {
        // The backgrounds lie below one another in trade order, 112 units each; trade 2 begins at
        // 224. It goes first, since the puzzle and the hint are painted over it.
        kit.DrawCut(workbenches!, room with { Y = room.Height * trade }, room, Color.White);
        Trade.All[trade].Draw(this);
        if (string.IsNullOrEmpty(Work.workHint)) return;
        // The hint is measured so that its box ends at 435 and a longer text grows to the left.
        var width = kit.HudMeasure(Work.workHint) + 12;
        kit.Bar(435 - width, 94, width, 15, HudInk);
        kit.HudText(440 - width, 94, Work.workHint, HudGold);
    }

    void DrawButton(Rect area, string sign)
    {
        // With a keyboard the button looks like a key cap and takes its width from its sign; the
        // area then gives just the left edge.
        if (!Touch)
        {
            WorkKey(area.X, 14, sign);
            return;
        }
        kit.HudPanel(area);
        kit.HudCenter(area.X + area.Width / 2, area.Y + 10, sign, HudPaper);
    }

    void DrawYield(int trade)
    {
        var (first, second) = Trade.All[trade].Yield(Work);
        kit.HudIcon(322, 11, first);
        kit.HudIcon(347, 11, second);
    }

    string WorkBenefit(Worksite bench) => Trade.All[bench.trade].Benefit(village, bench);

    /// <summary>
    /// A missing sheet stops the drawing with its path in the message, rather than failing later
    /// inside WorkInk or DrawRoom.
    /// </summary>
    static Texture WorkshopTexture(string name) =>
        App.Current.Resources.Load<Texture>("QuarnFlat/Hearth/" + name) ?? throw new InvalidOperationException($"The bench cannot be drawn without QuarnFlat/Hearth/{name}.");

    /// <summary>
    /// Cells count from 0, four to a row, so cell 6 is the third in the second row and is cut from
    /// 64, 32.
    /// </summary>
    void WorkInk(int cell, float x, float y, int scale = 1) => WorkInk(cell, x, y, scale, Color.White);

    /// An instrument of the sheet, four to a row.
    void WorkInk(int cell, float x, float y, int scale, Color tint) =>
        kit.DrawCut(workInstruments!, new(cell % 4 * ToolSize, cell / 4 * ToolSize, ToolSize, ToolSize), new(x, y, ToolSize * scale, ToolSize * scale), tint);

    /// Says where it ends.
    float WorkKey(float x, float y, string key)
    {
        var text = kit.HudMeasure(key);
        // A short sign still gets a cap 18 wide; a longer one has 4 units on either side.
        var width = Math.Max(18, text + 8);
        kit.Bar(x, y, width, 17, WorkPlank);
        kit.Bar(x + 1, y, width - 2, 14, WorkCarve);
        kit.HudText(x + (width - text) / 2, y, key, HudPaper);
        return x + width;
    }

    float KeyAction(float x, string key, string action)
    {
        x = WorkKey(x, 167, key) + 6;
        kit.HudText(x, 167, action, HudMuted);
        return x + kit.HudMeasure(action) + 14;
    }

    void WorkBar(float x, float y, float width, float value, Color color)
    {
        kit.Bar(x, y, width, 6, WorkCarve);
        kit.Bar(x, y, width, 1, WorkPlank);
        // Values beyond 0 and 1 are cut off, and rounding down keeps the bar short of its end
        // until the value reaches 1.
        kit.Bar(x, y + 2, MathF.Floor(Math.Clamp(value, 0, 1) * width), 3, color);
    }
}
