namespace Pelmora.Village;

/// The lower edge: what can be done here, with its keys, and the news. Pockets join them with the items.
public sealed class Belt(QuarnVillage village, HudKit kit, ActionOffers offers)
{
    const int Pitch = 37;

    public void DrawVillageActions(VillageHud hud, float w, float h)
    {
        var count = offers.CollectVillageActions();
        var (left, y) = (MathF.Round((w - Pitch * count) / 2), h - 89);
        for (var i = 0; i < count; i++)
        {
            var (action, x) = (offers.hearthActions[i], left + Pitch * i);
            kit.HudPanel(new(x + 1, y + 1, 32, 23));
            if (action.art.StartsWith("Face", StringComparison.Ordinal)) kit.DrawBadge(action.art, new(x + 7, y + 3, 20, 19));
            else kit.DrawFitting(action.art, x + 7, y + 2);
            kit.KeyCap(x + 28, y + 14, action.key);
            if (hud.Points(new(x, y, 36, 29))) hud.Hover(action.title, action.key == "Space" ? "Пробел" : action.key);
        }
        if (village.Clock.Now < village.Messages.messageUntil) kit.FloatingCaption(w / 2, y - 19, village.Messages.runeMessage, HudGold, w - 24);
    }
}
