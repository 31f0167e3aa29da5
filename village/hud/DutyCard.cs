namespace Pelmora.Village;

/// Who the traveller is, and how late it is.
public sealed class DutyCard(QuarnVillage village, HudKit kit)
{
    public void DrawDuty(VillageHud hud, float w)
    {
        var (who, clock) = (village.Cast.Acting, village.Clock);
        kit.DrawFitting(FaceFittings[who.wolfForm ? 6 : who.profession], 8, 6);
        if (hud.Points(new(8, 6, 49, 42)))
        {
            if (who.wolfForm) hud.Hover(village.Watch.vampireNight ? "Вампир" : "Оборотень", "До рассвета");
            else hud.Hover(TradeNames[who.profession], $"{WorkTitles[who.profession]} · {TradePlaces[who.profession]}");
        }

        // Sun and moon go round the dial, at the top at noon.
        kit.DrawFitting("Dial", w - 88, 6);
        var (sine, cosine) = Math.SinCos(clock.timeOfDay * Math.Tau);
        kit.MoonIcon(MathF.Round(w - 70 + 7 * (float)sine) - 4, MathF.Round(26 + 7 * (float)cosine) - 4, clock.MoonIsUp);
        if (hud.Points(new(w - 88, 6, 36, 39))) hud.Hover(clock.DayCaption, "Солнечный круг");
    }
}
