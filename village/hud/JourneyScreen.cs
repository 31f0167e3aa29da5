/*
 * Paints the sparse overlay of the plain view straight through a GuiPainter, without the HUD kit.
 * DrawJourney draws the mark, the compass and the news in scaled units inside a kept painter
 * state, then the torch prompt in window pixels once that state is restored. DrawMark shows runes
 * or form only to a traveller with the wolf mark, and News picks at most one line. Plaque and Wash
 * do the painting for them.
 */
namespace Pelmora.Village;

/// The plain view's few plaques: runes, the way to the next altar, the compass, and a line of news.
public sealed class JourneyScreen(QuarnVillage village)
{
    static readonly TextStyle journeyText = new(12) { Color = new Color32(228, 218, 192) }, torchPrompt = new(16, Centered: true) { Color = new Color32(228, 218, 192) };
    static readonly Color Board = new Color32(31, 32, 37, 219), Edge = new Color32(139, 134, 106), Full = new Color32(173, 207, 178), Empty = new Color32(100, 98, 89);

    const float PlaqueHeight = 22;

    /// A rune: a staff with twigs, from its place in the row.
    static readonly Rect[] Rune = [new(-2, 16, 1, 10), new(-3, 18, 1, 2), new(-4, 17, 1, 2), new(-1, 20, 1, 2), new(0, 19, 1, 2)];

    readonly KeptText<int> runes = new();
    readonly KeptText<(string Bearing, string Zone)> way = new();
    readonly KeptText<int> compass = new();

    public void DrawJourney(GuiPainter painter)
    {
        var (width, height) = (village.App.Window.Width, village.App.Window.Height);
        var torch = village.Fires.nearestTorch;
        using (painter.Keep())
        {
            // A window of 1920 by 1080 gives min(2, 6.86) = 2; the limits keep the plaques between
            // 0.8 and 2.4 times their size.
            var scale = Math.Clamp(Math.Min(height / 540f, width / 280f), 0.8f, 2.4f);
            painter.Transform = Matrix3x2.CreateScale(scale);
            var who = village.Cast.Acting;
            if (who.carriesWolfMark) DrawMark(painter, who);
            Plaque(painter, width / scale - 88, 10, 78, compass.Of(village.View.quarterTurn, static it => CompassNames[it] + "   ·   Q  ↶"));
            if (News(who) is { } line)
            {
                // The plaque is as wide as its text plus 20 units, so it must be measured before
                // it can be centred.
                var room = painter.Measure(line, journeyText).X + 20;
                // In a low window the plaque would reach down to that of a torch.
                var top = Math.Min(height / scale - 57, torch is null ? float.MaxValue : (height - 60) / scale - PlaqueHeight);
                Plaque(painter, (width / scale - room) / 2, top, room, line);
            }
        }
        if (torch is null) return;
        // Window pixels again, not scaled units. The box starts 54 above the bottom edge, and the
        // news keeps its lower edge at 60 or higher when a torch is near.
        var box = new Rect((width - 194) / 2f, height - 54, 194, 32);
        Wash(painter, box, Board);
        painter.Text(torch.lit ? "F   Потушить факел" : "F   Зажечь факел", box, torchPrompt);
    }

    void DrawMark(GuiPainter painter, Traveller who)
    {
        if (who.wolfForm)
        {
            Plaque(painter, 10, 10, 122, village.Watch.vampireNight ? "Облик вампира" : "Облик оборотня");
            return;
        }
        Plaque(painter, 10, 10, 122, runes.Of(who.runeCount, static it => $"Руны   {it} / 3"));
        // With two runes held the first two signs are Full and the rest Empty. The signs are
        // shifted right by 101 to stand after the caption on the same plaque.
        for (var i = 0; i < TravellerSteps.MostRunes; i++)
            foreach (var part in Rune) Wash(painter, part with { X = part.X + 101 + 10 * i }, i < who.runeCount ? Full : Empty);
        if (who.runeCount == TravellerSteps.MostRunes) Plaque(painter, 10, 34, 157, village.Clock.MoonIsUp ? "T  Принять облик" : "До темноты");
        else if (village.Altars.closestCharged is >= 0 and var closest)
        {
            var stone = village.Altars.stones[closest];
            Plaque(painter, 10, 34, 165, way.Of((VillageView.Bearing(stone.at - who.feet), stone.zone), static it => $"{it.Bearing}  ·  {it.Zone}"));
        }
    }

    /// <summary>
    /// The first match wins: a message hides the rune hint, and that hides the walking hint, which
    /// lasts only while the feet are exactly at the start. Null draws no plaque.
    /// </summary>
    string? News(Traveller who) =>
        village.Messages.Shown is { } message ? message
        : who is { carriesWolfMark: true, wolfForm: false, runeCount: < TravellerSteps.MostRunes } && village.Altars.nearbyStone >= 0 ? "E   Взять руну"
        : who.feet == village.StartAt ? "WASD   Шагать"
        : null;

    static void Plaque(GuiPainter painter, float x, float y, float width, string caption)
    {
        Wash(painter, new(x, y, width, PlaqueHeight), Board);
        Wash(painter, new(x, y, 2, PlaqueHeight), Edge);
        painter.Text(caption, new(x + 8, y, width - 10, PlaqueHeight), journeyText);
    }

    /// <summary>
    /// Leaves the tint white instead of restoring the earlier one, so a caller cannot keep a tint
    /// of its own across this call.
    /// </summary>
    static void Wash(GuiPainter painter, Rect area, Color color)
    {
        painter.Tint = color;
        painter.Fill(area);
        painter.Tint = Color.White;
    }
}
