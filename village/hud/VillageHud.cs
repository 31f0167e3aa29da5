using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The screens over the village, and which of them the pointer and the keys are for.
public sealed class VillageHud
{
    static readonly Vector2 Nowhere = new(-1000);

    readonly QuarnVillage village;
    readonly HudKit kit;
    readonly WindRose rose;
    readonly DutyCard duty;
    readonly Belt belt;
    Vector2 pointer;
    string tipName = "", tipDescription = "";

    public VillageHud(QuarnVillage village)
    {
        this.village = village;
        kit = village.App.State<HudKit>();
        rose = new(village, kit);
        duty = new(village, kit);
        belt = new(village, kit, new(village));
    }

    /// A screen is open, or was closed in this frame: keys and clicks are not for the world.
    public bool HudConsumesInput => false;

    public void UpdateFlatHudInput(Keyboard? keys, Mouse? mouse) { }

    /// Whether the pointer is there.
    public bool Points(Rect area) => area.Contains(pointer);

    /// The note beside the pointer; the last one who sets it in a frame wins.
    public void Hover(string title, string description) => (tipName, tipDescription) = (title, description);

    public void DrawFlatHud(GuiPainter painter)
    {
        var screen = new Vector2(village.App.Window.Width, village.App.Window.Height);
        var scale = HudKit.HudScale(screen);
        pointer = village.App.Input.Mouse is { } mouse ? HudKit.HudPoint(mouse.Position, screen) : Nowhere;
        (tipName, tipDescription) = ("", "");
        var (w, h) = (screen.X / scale, screen.Y / scale);
        using var kept = painter.Keep();
        kit.Begin(painter, scale);
        rose.DrawWindRose(this, w);
        duty.DrawDuty(this, w);
        if (!village.Watch.Finished) belt.DrawVillageActions(this, w, h);
        DrawHoverNote(w, h);
    }

    void DrawHoverNote(float w, float h)
    {
        if (tipName.Length == 0) return;
        var width = Math.Min(Math.Max(kit.HudMeasure(tipName), kit.HudMeasure(tipDescription)) + 18, w - 16);
        var height = tipDescription.Length == 0 ? 23 : 41;
        var x = MathF.Round(Math.Max(8, Math.Min(pointer.X - width / 2, w - 8 - width)));
        var y = MathF.Round(pointer.Y > h / 2 ? pointer.Y - height - 12 : pointer.Y + 17);
        kit.HudPanel(new(x, y, width, height));
        kit.HudText(x + 8, y + 4, kit.FitInk(tipName, width - 15), HudPaper);
        kit.HudText(x + 8, y + 21, kit.FitInk(tipDescription, width - 15), HudMuted);
    }
}
