using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The screens over the village, and which of them the pointer and the keys are for.
public sealed class VillageHud
{
    static readonly Vector2 Nowhere = new(-1000);

    readonly QuarnVillage village;
    readonly WindRose rose;
    readonly DutyCard duty;
    readonly FieldCards cards;
    readonly Belt belt;
    readonly ActionBar actions;
    readonly GuideBook book;
    readonly BatLens lens;
    readonly KeptText<(string First, string Second)> tipParts = new();
    string tipName = "", tipDescription = "";
    double lastInput;

    public VillageHud(QuarnVillage village)
    {
        this.village = village;
        Kit = village.App.State<HudKit>();
        var texts = new WatchTexts(village);
        rose = new(village, Kit);
        duty = new(village, Kit, texts);
        cards = new(village, Kit);
        belt = new(village, Kit, texts);
        actions = new(village, Kit, texts);
        book = new(village, Kit, texts);
        lens = new(village);
        Writing = new(Kit, village.App.Input);
        Council = new(village, Kit);
        Market = new(village, Kit);
        Bench = new(village, Kit);
    }

    public HudKit Kit { get; }
    public PhoneKeyboard Writing { get; }
    public CouncilScreen Council { get; }
    public MarketScreen Market { get; }
    public BenchScreen Bench { get; }

    /// The guide book is open.
    public bool hudHelp;

    /// The frame in which a panel was last opened or closed: its key or click does nothing else.
    public int hudClosedOn = -1;

    /// In HUD units, far away without a mouse.
    public Vector2 Pointer { get; private set; } = Nowhere;

    /// A screen is open, or was closed in this frame: keys and clicks are not for the world.
    public bool HudConsumesInput => village.Online.OnlineMenuOpen || Market.MarketOpen || hudHelp || hudClosedOn == village.Clock.Frame;

    /// Whether the pointer is there.
    public bool Points(Rect area) => area.Contains(Pointer);

    /// The note beside the pointer; the last one who sets it in a frame wins.
    public void Hover(string title, string description) => (tipName, tipDescription) = (title, description);
    public void Hover(string title, string first, string second) => Hover(title, tipParts.Of((first, second), static it => $"{it.First} · {it.Second}"));

    public void ForgetHudPress() => belt.ForgetHudPress();

    /// The first screen that the input is for keeps it: room menu, council, bench, market, book, and last the pockets.
    public void UpdateFlatHudInput(Keyboard? keys, Mouse? mouse)
    {
        var elapsed = Math.Clamp(village.Clock.Unscaled - lastInput, 0, 1);
        lastInput = village.Clock.Unscaled;
        belt.Ease(elapsed);
        var (_, w, h) = Frame(mouse);
        var click = mouse is { Pressed: true };
        if (village.Online.HandleOnlineMenu(this, keys, mouse, w, h)) Market.CloseMarket();
        else if (Council.UpdateCouncilHudInput(this, keys, mouse, w, h) || village.Benches.CraftOpen)
        {
            Market.CloseMarket();
            hudHelp = false;
        }
        else if (!Market.UpdateMarketInput(this, w, h, keys, click) && !book.Update(this, keys, click, w, h))
        {
            belt.UpdatePockets(this, keys, mouse, w, h);
            return;
        }
        ForgetHudPress();
    }

    /// Before a guest has seen its village only the room menu can be used.
    public void WaitForVillage(Keyboard? keys, Mouse? mouse)
    {
        var (_, w, h) = Frame(mouse);
        village.Online.HandleOnlineMenu(this, keys, mouse, w, h);
        ForgetHudPress();
    }

    /// Exactly one screen is drawn, and over it what it says of the thing under the pointer.
    public void DrawFlatHud(GuiPainter painter)
    {
        var (scale, w, h) = Frame(village.App.Input.Mouse);
        (tipName, tipDescription) = ("", "");
        // A screen that fails takes neither the touch controls nor the flight with it.
        try
        {
            using (painter.Keep())
            {
                DrawSunFlash(painter);
                var surface = Kit.HudSurface(village.App.Window);
                Kit.Begin(painter, scale, new(surface.X, village.App.Window.Height - surface.EndY));
                try
                {
                    if (DrawScreen(w, h)) DrawHoverNote(w, h);
                    if (village.Online.VillageSilent) Kit.FloatingCaption(w / 2, MathF.Floor(0.36f * h), "Нет связи с деревней", HudGold, w - 24);
                }
                finally { village.TouchDrawing?.DrawMobileControls(); }
            }
        }
        finally { lens.DrawBatLens(painter); }
    }

    /// Says whether the hover note belongs over it.
    bool DrawScreen(float w, float h)
    {
        if (village.Online.OnlineMenuOpen) village.Online.DrawOnlineMenu(this, w, h);
        else if (village.Online.WaitingForOnlineWorld)
        {
            village.Online.DrawLobbyTab(this, w);
            Kit.FloatingCaption(w / 2, h - 44, village.Online.WaitingLine, HudGold, w - 24);
            return false;
        }
        else if (village.Council.councilPhase is CouncilPhase.PatrolRinging or CouncilPhase.PatrolBriefing)
        {
            Council.DrawPatrolBriefing(this, w, h);
            return false;
        }
        else if (village.Council.CouncilActive) Council.DrawCouncilHud(this, w, h);
        else if (village.Benches.CraftOpen)
        {
            Bench.DrawCraftGame(w, h);
            return false;
        }
        else if (Market.MarketOpen) Market.DrawMarketHud(this, w, h);
        else return DrawField(w, h);
        return true;
    }

    bool DrawField(float w, float h)
    {
        rose.DrawWindRose(this, w);
        duty.DrawDuty(this, w, h);
        cards.DrawTravelPurse(this);
        cards.DrawVillageJobHud(this, w, h);
        village.Online.DrawLobbyTab(this, w);
        belt.DrawBelt(this, w, h);
        actions.DrawMonsterHud(w, h);
        if (!village.Watch.WatchFinished) actions.DrawVillageActions(this, w, h, belt.Lift);
        if (hudHelp) book.DrawHearthGuide(w, h);
        return !hudHelp;
    }

    /// Whoever is dazzled sees white for a moment.
    void DrawSunFlash(GuiPainter painter)
    {
        const double Holds = 0.22, Fades = 1.53;
        if (village.Cast.Acting.localResident.pockets is not { } owner) return;
        var age = ItemUse.SunSlowSeconds - (owner.dazzledUntil - village.Clock.Now);
        if (age >= Holds + Fades) return;
        painter.Tint = new(1, 0.97f, 0.87f, 0.9f * (1 - VillageView.Ramp(0, 1, (float)((age - Holds) / Fades))));
        painter.Fill(new(0, 0, village.App.Window.Width, village.App.Window.Height));
    }

    (float Scale, float W, float H) Frame(Mouse? mouse)
    {
        var surface = Kit.HudSurface(village.App.Window);
        var scale = Kit.ScaleOn(surface);
        Pointer = mouse is null ? Nowhere : HudKit.HudPointOn(surface, mouse.Position, scale);
        return (scale, surface.Width / scale, surface.Height / scale);
    }

    void DrawHoverNote(float w, float h)
    {
        if (tipName.Length == 0 || Kit.MobileTouchActive) return;
        var width = Math.Min(Math.Max(Kit.HudMeasure(tipName), Kit.HudMeasure(tipDescription)) + 18, w - 16);
        var height = tipDescription.Length == 0 ? 23 : 41;
        var x = MathF.Round(Math.Max(8, Math.Min(Pointer.X - width / 2, w - 8 - width)));
        var y = MathF.Round(Pointer.Y > h / 2 ? Pointer.Y - height - 12 : Pointer.Y + 17);
        // The cards of a vote are read together with the note.
        if (village.Council.councilPhase == CouncilPhase.Voting && Council.CouncilTray(w, h).Area is var tray && Points(tray))
            y = MathF.Round(Math.Max(2, tray.Y - height - 3));
        Kit.HudPanel(new(x, y, width, height));
        Kit.HudText(x + 8, y + 4, Kit.FitInk(tipName, width - 15), HudPaper);
        Kit.HudText(x + 8, y + 21, Kit.FitInk(tipDescription, width - 15), HudMuted);
    }
}
