/*
 * Draws the traveller's portrait and companion on the left, the day dial, guide book and state of
 * the watch on the right, and the result once the watch is over. DrawDuty picks the parts: a
 * finished watch shows its result, a running one the council bell and the counter. Who is acting
 * decides which goal is counted and whether a result is coloured as won, so switching travellers
 * can change both.
 */
namespace Pelmora.Village;

/// The upper corners: who the traveller is, how late it is, and how the watch stands.
public sealed class DutyCard(QuarnVillage village, HudKit kit, WatchTexts texts)
{
    /// <summary>
    /// Runes and orders can share it, since equal numbers give the same text.
    /// </summary>
    readonly KeptText<(int Count, int Of)> counter = new();

    /// A click on it rings.
    public static Rect BellDial(float w) => new(w - 102, 48, 66, 26);

    public void DrawDuty(VillageHud hud, float w, float h)
    {
        var (who, clock) = (village.Cast.Acting, village.Clock);
        kit.DrawFitting(texts.Face, 8, 6);
        if (hud.Points(new(8, 6, 49, 42)))
        {
            if (who.wolfForm) hud.Hover(texts.Title, "До рассвета");
            else hud.Hover(texts.Title, WorkTitles[who.profession], TradePlaces[who.profession]);
        }

        // Sun and moon go round the dial, at the top at noon.
        kit.DrawFitting("Dial", w - 88, 6);
        // timeOfDay is a share of the day, and y grows downward: 0.25 puts the icon 7 to the right
        // of the centre, 0.5 puts it 7 above, 0.75 puts it 7 to the left.
        var (sine, cosine) = Math.SinCos(clock.timeOfDay * Math.Tau);
        kit.MoonIcon(MathF.Round(w - 70 + 7 * (float)sine) - 4, MathF.Round(26 + 7 * (float)cosine) - 4, clock.MoonIsUp);
        if (hud.Points(new(w - 88, 6, 36, 39))) hud.Hover(clock.DayCaption, "Солнечный круг");

        kit.DrawFitting("Book", w - 39, 7);
        kit.KeyCap(w - 25, 32, Keys.Cap(Keys.Guide));
        if (hud.Points(GuideBook.HelpTab(w))) hud.Hover("Путевая книжка", KeyTexts.Guide);

        if (village.Watch.WatchFinished) DrawResult(w, h);
        else if (village.Watch.WatchRunning)
        {
            DrawCouncilBellDial(hud, w);
            DrawCounter(hud, w);
        }
        // Leaves early for a lone traveller, so whatever must be drawn in both cases belongs
        // above.
        if (village.Cast.secondTraveller is null) return;
        kit.DrawFitting("Focus", 60, 13);
        kit.KeyCap(71, 29, Keys.Cap(Keys.Companion));
        if (hud.Points(new(57, 13, 28, 27))) hud.Hover(texts.SecondTravellerSummary, KeyTexts.Switch);
    }

    void DrawResult(float w, float h)
    {
        var result = village.Watch.watchResult;
        // A result 250 wide gives 278; a HUD of 240 holds that to 220, and FitInk then fits the
        // text.
        var width = Math.Min(Math.Max(192, kit.HudMeasure(result) + 28), w - 20);
        var y = Math.Max(68, MathF.Floor(0.23f * h));
        var left = MathF.Floor((w - width) / 2);
        kit.HudPanel(new(left, y, width, 59));
        // The monster wins when the village does not.
        var won = village.Watch.vigil == Vigil.VillageWins != village.Cast.Acting.carriesWolfMark;
        // With the wolf mark, any vigil but VillageWins counts as won; without it, only
        // VillageWins does.
        kit.Bar(left + 3, y + 3, width - 6, 18, won ? HudJade : HudRowan);
        kit.HudCenter(w / 2, y + 4, texts.WatchCaption, won ? HudInk : HudPaper);
        kit.HudCenter(w / 2, y + 22, kit.FitInk(result, width - 14), HudPaper);
        kit.HudCenter(w / 2, y + 39, kit.FitInk(texts.NextWatchHint, width - 14), HudMuted);
    }

    /// Runes for the monster, orders for everybody else.
    void DrawCounter(VillageHud hud, float w)
    {
        var who = village.Cast.Acting;
        kit.DrawFitting(who.carriesWolfMark ? "Rune" : "Book", w - 81, 78);
        kit.Tag(w - 58, 81, counter.Of(who.carriesWolfMark ? (texts.RunesShown, TravellerSteps.MostRunes) : (texts.WatchOrdersShown, VillageWatch.Orders), static it => $"{it.Count}/{it.Of}"), HudGold);
        if (hud.Points(new(w - 81, 78, 70, 27))) hud.Hover(texts.WatchCaption, texts.WatchObjective);
    }

    void DrawCouncilBellDial(VillageHud hud, float w)
    {
        var (council, dial) = (village.Council, BellDial(w));
        var (open, x) = (council.CouncilBellOpen, dial.X);
        kit.Bar(x + 18, 44, 2, 5, HudLeather);
        kit.Bar(x + 45, 44, 2, 5, HudLeather);
        kit.HudPanel(dial);
        var swing = Math.Sin(5 * village.Clock.Unscaled);
        // The swing takes about 1.26 to come round: at 0.3 it is near 1, frame 2; at 0.9 near
        // -0.98, frame 0; between the limits frame 1 shows. A closed bell stays at frame 3.
        kit.DrawCouncilStamp(!open ? 3 : swing < -0.55 ? 0 : swing > 0.55 ? 2 : 1, x + 3, 50);
        kit.HudText(x + 24, 51, "Сход", open ? HudGold : HudMuted);
        var near = open && council.CouncilCanRing;
        if (near) kit.KeyCap(x + 60, 45, Keys.Cap(Keys.Council));
        kit.Bar(x + 25, 68, 32, 2, HudLeather);
        // Progress is held to 0..1 so that the fill stays within its 32 units; 0.5 fills 16.
        kit.Bar(x + 25, 68, MathF.Round(32 * Math.Clamp(council.CouncilBellProgress, 0, 1)), 2, open ? HudGold : HudRim);
        if (hud.Points(dial)) hud.Hover(near ? KeyTexts.Ring : "Вечерний колокол", council.CouncilBellHint, "14:53–18:00");
    }
}
