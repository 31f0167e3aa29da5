/*
 * Decides once a frame what fingers can press, by whether a screen, a bench or the open village is
 * in front. PollMobileControls fixes the mode, starts a new layout in the touch input, adds that
 * mode's buttons and then has the input look at the fingers, since a new finger is matched against
 * the buttons just added. Buttons carry ordinary keys, so other code can read them as a keyboard.
 * Drawing skips a layout whose mode has changed since.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Which stick and which buttons a handheld offers, by what goes on in the village.
public sealed class TouchLayouts
{
    /// Everything points: menus, council, market.
    public const int Menu = 1;

    /// The village itself, with nothing over it.
    public const int World = 0;
    /// <summary>
    /// Bench modes start here: trade 0 is mode 2, trade 3 is mode 5. As each trade has its own
    /// mode, changing to another makes Layout forget all fingers.
    /// </summary>
    const int TouchBench = 2;

    readonly QuarnVillage village;
    readonly ActionOffers offers;
    readonly Action cancelTouchDrag;

    public TouchLayouts(QuarnVillage village)
    {
        this.village = village;
        offers = new(village);
        Input = new(village.App.Input);
        cancelTouchDrag = village.Hud.ForgetHudPress;
        village.Hud.Kit.MobileTouchActive = true;
    }

    public QuarnTouchInput Input { get; }

    /// The mode that this frame's buttons were laid out for.
    public int laidOutMode { get; private set; }

    bool SomethingIsOpen => village.Online.OnlineMenuOpen || village.Online.WaitingForOnlineWorld || village.Hud.hudHelp
        || village.Council.CouncilActive || village.Hud.Market.MarketOpen;

    /// <summary>
    /// An open screen comes before a bench, so no work buttons are laid out under a menu.
    /// </summary>
    public int TouchMode =>
        SomethingIsOpen ? Menu
        : village.Benches.work.bench is { } bench ? TouchBench + bench.trade
        : World;

    /// Once a frame, before anybody reads keys or the mouse.
    public void PollMobileControls()
    {
        var kit = village.Hud.Kit;
        var surface = kit.HudSurface(village.App.Window);
        var scale = kit.ScaleOn(surface);
        var (w, h) = (surface.Width / scale, surface.Height / scale);
        laidOutMode = TouchMode;
        var walks = laidOutMode == World && !village.Watch.WatchFinished && village.Conditions.ResidentCanAct(village.Cast.Acting.localResident);
        // The walking area is 62 to 143 units wide: a width of 480 gives 137 - 66 = 71, while 640
        // would give 151 and is cut to 143.
        var width = Math.Max(Math.Min(MathF.Floor((w - 206) * 0.5f) - 66, 143), 62);
        Input.Layout(laidOutMode, walks, new(Math.Min(width * 0.5f, 55), h - 58), new(0, Math.Max(h - 157, 0), width, Math.Min(h, 157)));
        if (laidOutMode == World) LayoutWorldButtons(w, h);
        else if (laidOutMode >= TouchBench) LayoutWorkButtons(w, h, laidOutMode - TouchBench);
        Input.Poll(surface, scale, cancelTouchDrag);
    }

    void LayoutWorldButtons(float w, float h)
    {
        Input.Add(WorldTurnCell(0, w, h), Keys.TurnLeft, "turnLeft");
        Input.Add(WorldTurnCell(1, w, h), Keys.TurnRight, "turnRight");
        var who = village.Cast.Acting;
        if (village.Watch.vigil == Vigil.Free && who is { wolfForm: false, morph: <= 0 }) Input.Add(new(5, 4, 50, 44), Keys.ChangeTrade, null);

        var count = CollectActions(who);
        var paged = count > 4;
        // Five or more actions go three to a page, and the fourth cell turns it. Adding 2 rounds
        // up: 5 actions make 2 pages, 7 make 3. Turning past the last page leads back to the
        // first.
        if (paged) Input.LimitPage((count + 2) / 3);
        else Input.LimitPage(0);
        var first = paged ? 3 * Input.Page : 0;
        for (var i = 0; i < (paged ? 3 : 4) && first + i < count; i++)
        {
            var action = offers.hearthActions[first + i];
            Input.Add(WorldActionCell(i, w, h), action.trigger, action.art, action.button);
        }
        // Lies where cell 3 would be. Having no key, it makes the input count Page up, which shows
        // in the next frame's layout.
        if (paged) Input.Add(new(w - 126, h - 95, 57, 42), Key.None, "more", "Ещё");
    }

    /// What can be done here, and what a keyboard has on F2 and F3.
    int CollectActions(Traveller who)
    {
        var (watch, online, spectating) = (village.Watch, village.Online, village.Council.CouncilSpectating);
        var count = watch.WatchFinished ? 0 : offers.CollectVillageActions();
        var begins = !online.NetGuest || (online.OwnerPeer == online.NetLocalPeer && online.Peers.Count > 1);
        // A guest gets this only as the room's owner with another peer present, and only while no
        // watch runs. Others also get it when spectating.
        if (begins && (!watch.WatchRunning || (spectating && !online.NetGuest))) offers.hearthActions[count++] = new(Keys.Watch, "Book", "Дозор", "Дозор");
        if (!watch.WatchFinished && (!online.NetGuest || spectating) && !who.ChangingShape)
        {
            var word = spectating ? "Обзор" : village.Cast.secondTraveller is not null ? "Смена" : "Вдвоём";
            offers.hearthActions[count++] = new(Keys.Companion, "Focus", word, word);
        }
        return count;
    }

    static Rect WorldTurnCell(int i, float w, float h) => new(w - 65 - (i % 2 == 1 ? 0 : 61) + 3, h - 144, 51, 42);
    static Rect WorldActionCell(int i, float w, float h) => new(w - 65 - i % 2 * 61, h - 49 - i / 2 * 46, 57, 42);

    void LayoutWorkButtons(float w, float h, int trade)
    {
        var controls = BenchControls[trade];
        // The last button has no gap after it, hence the 6: three take 3 * 78 - 6 = 228 units, so
        // at width 480 the row starts at 126.
        var left = MathF.Round((w - 78 * controls.Length + 6) / 2);
        for (var i = 0; i < controls.Length; i++) Input.Add(new(left + 78 * i, h - 46, 72, 42), controls[i].key, controls[i].glyph, controls[i].label);
    }
}
