/*
 * Draws a centred row of the offers that ActionOffers collects, and one line of news above it.
 * DrawVillageActions measures the whole row before drawing, because all offers show their words or
 * none does. DrawMonsterHud is separate and adds the vampire's line on its flight.
 */
namespace Pelmora.Village;

/// Above the belt: what can be done here, with its keys, and the news.
public sealed class ActionBar(QuarnVillage village, HudKit kit, WatchTexts texts)
{
    const int Pitch = 37, LongestTitle = 18;

    readonly ActionOffers offers = new(village);
    readonly KeptText<(int Seconds, int Roost)> flight = new();

    public void DrawVillageActions(VillageHud hud, float w, float h, float lift)
    {
        // With touch controls the row stays empty and nothing is collected, but the news is still
        // drawn.
        var count = kit.MobileTouchActive ? 0 : offers.CollectVillageActions();
        var (width, y) = (0f, h - 89);
        for (var i = 0; i < count; i++) width += Width(offers.hearthActions[i], named: true);
        // Words need the full width with a margin of 12 on both sides. Three offers with words of
        // 60 take 3 * 98 = 294, so they fit from a width of 318; below that only pictures are
        // drawn.
        var named = width <= w - 24;
        var x = MathF.Round((w - (named ? width : Pitch * count)) / 2);
        for (var i = 0; i < count; i++) x += Draw(hud, offers.hearthActions[i], x, y, named);
        // News of the craft goes before other messages, and advice fills the line when there is
        // neither.
        var notice = village.Benches.CraftNotice ?? village.Messages.Shown;
        kit.FloatingCaption(w / 2, y - 19 - lift, notice ?? texts.Advice, notice is null ? HudPaper : HudGold, w - 24);
    }

    /// <summary>
    /// Width and Draw both measure through this, so the shortened form must be chosen here alone.
    /// </summary>
    static string Words(HearthAction action) => action.title.Length <= LongestTitle ? action.title : action.button;

    /// The picture, and when there is room also the words.
    float Width(HearthAction action, bool named) => Pitch + (named ? kit.HudMeasure(Words(action)) + 1 : 0);

    float Draw(VillageHud hud, HearthAction action, float x, float y, bool named)
    {
        var width = Width(action, named);
        kit.HudPanel(new(x + 1, y + 1, width - 5, 23));
        // The art's name decides who paints it: two have stamps of their own, faces are badges,
        // the rest are fittings.
        if (action.art == "CouncilBell") kit.DrawCouncilStamp(1, x + 7, y + 2);
        else if (action.art == "BatFlight") kit.DrawBatStamp(x + (named ? 16 : 18), y + 13, HudPaper);
        else if (action.art.StartsWith("Face", StringComparison.Ordinal)) kit.DrawBadge(action.art, new(x + 7, y + 3, 20, 19));
        else kit.DrawFitting(action.art, x + 7, y + 2);
        if (named) kit.HudText(x + 30, y + 3, Words(action), HudPaper);
        kit.KeyCap(x + width - 11, y + 18, action.key);
        if (hud.Points(new(x, y, width - 1, 29))) hud.Hover(action.title, Keys.Word(action.trigger));
        return width;
    }

    /// For the vampire, above actions and news: when it can fly again, and where to.
    public void DrawMonsterHud(float w, float h)
    {
        var bats = village.Bats;
        if (!bats.VampireForm) return;
        var who = village.Cast.Acting;
        var left = Math.Max(0, village.Satchels.Owner(who.localResident).flightReady - village.Clock.Now);
        var (from, to) = (bats.RoostAt(who.feet), bats.batDestination);
        // Without a chosen goal, or with the one he is already at, the next roost is named.
        if (to < 0 || to == from) to = bats.NextRoost(from, from);
        // The key holds all that the text depends on. Seconds are rounded up, so 0.2 left still
        // reads as 1, and waiting is told before any place.
        var caption = flight.Of(((int)Math.Ceiling(left), from < 0 ? -1 : to), static it =>
            it.Seconds > 0 ? $"Стая · {it.Seconds} с"
            : it.Roost < 0 ? "Стая · к метке на компасе"
            : "Перелёт · " + RoostNames[it.Roost]);
        kit.FloatingCaption(w / 2, h - 127, caption, HudMuted, w - 24);
    }
}
