namespace Pelmora.Village;

/// Above the belt: what can be done here, with its keys, and the news.
public sealed class ActionBar(QuarnVillage village, HudKit kit, WatchTexts texts)
{
    const int Pitch = 37;

    readonly ActionOffers offers = new(village);
    readonly KeptText<(int Seconds, int Roost)> flight = new();

    public void DrawVillageActions(VillageHud hud, float w, float h, float lift)
    {
        var count = kit.MobileTouchActive ? 0 : offers.CollectVillageActions();
        var (left, y) = (MathF.Round((w - Pitch * count) / 2), h - 89);
        for (var i = 0; i < count; i++)
        {
            var (action, x) = (offers.hearthActions[i], left + Pitch * i);
            kit.HudPanel(new(x + 1, y + 1, 32, 23));
            if (action.art == "CouncilBell") kit.DrawCouncilStamp(1, x + 7, y + 2);
            else if (action.art == "BatFlight") kit.DrawBatStamp(x + 18, y + 13, HudPaper);
            else if (action.art.StartsWith("Face", StringComparison.Ordinal)) kit.DrawBadge(action.art, new(x + 7, y + 3, 20, 19));
            else kit.DrawFitting(action.art, x + 7, y + 2);
            // A long name of a key would cover the picture.
            kit.KeyCap(x + 28, y + (action.key == "Enter" ? 19 : 14), action.key);
            if (hud.Points(new(x, y, 36, 29))) hud.Hover(action.title, Keys.Word(action.trigger));
        }
        var notice = village.Benches.CraftNotice ?? village.Messages.Shown;
        kit.FloatingCaption(w / 2, y - 19 - lift, notice ?? texts.Advice, notice is null ? HudPaper : HudGold, w - 24);
    }

    /// For the vampire, above actions and news: when it can fly again, and where to.
    public void DrawMonsterHud(float w, float h)
    {
        var bats = village.Bats;
        if (!bats.VampireForm) return;
        var who = village.Cast.Acting;
        var left = Math.Max(0, village.Satchels.Owner(who.localResident).flightReady - village.Clock.Now);
        var (from, to) = (bats.RoostAt(who.feet), bats.batDestination);
        if (to < 0 || to == from) to = bats.NextRoost(from, from);
        var caption = flight.Of(((int)Math.Ceiling(left), from < 0 ? -1 : to), static it =>
            it.Seconds > 0 ? $"Стая · {it.Seconds} с"
            : it.Roost < 0 ? "Стая · к метке на компасе"
            : "Перелёт · " + RoostNames[it.Roost]);
        kit.FloatingCaption(w / 2, h - 127, caption, HudMuted, w - 24);
    }
}
