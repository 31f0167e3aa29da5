/*
 * Turns keys and pointer into satchel actions and draws the belt with its seal, captions and
 * conditions. UpdatePockets handles the number keys and hands the pointer to UpdatePress, which
 * remembers a press until release and then selects, moves or drops the item. Ease advances the
 * highlight and the rune fill towards the real values, and DrawBelt reads the results. The press
 * fields are shared by input and drawing: they decide whether a pocket is being inspected, dragged
 * or merely pointed at. Touch input has a larger drag threshold and a long press for inspection.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The five pockets at the lower edge: keys and mouse take things in hand, move them and lay them on the ground.
public sealed class Belt(QuarnVillage village, HudKit kit, WatchTexts texts)
{
    /// <summary>
    /// Four pitches and one pocket make the belt's width: 4 * 42 + 38 = 206. Change these together.
    /// </summary>
    const int PocketPitch = 42, PocketWidth = 38, BeltWidth = 206, DragFrom = 4, FingerDragFrom = 7;
    const double LongPress = 0.34;

    readonly ConditionRows conditions = new(village.Clock, village.Cast, village.Satchels, kit);
    readonly KeptText<int> inspected = new();
    readonly KeptText<(string Monster, int Runes)> seal = new();
    /// <summary>
    /// The resident whom the eased values below belong to; Ease compares it with the acting one to
    /// notice a switch.
    /// </summary>
    Resident? hudTraveller;
    Vector2 hudPress;
    /// <summary>
    /// The pocket where the press began, or -1 when no press is being followed.
    /// </summary>
    int hudPointerSlot = -1;
    double pocketPressedAt;
    bool hudDragged;
    /// <summary>
    /// Focus is a fractional slot number, so 1.5 lies halfway between the second and third pockets;
    /// -1 means that no pocket has been focused yet.
    /// </summary>
    float pocketFocus = -1, pocketHighlight, runeImprint;

    public static Rect BeltBounds(float w, float h) => new(MathF.Floor((w - BeltWidth) / 2), h - 57, BeltWidth, PocketWidth);
    public static Rect PocketBounds(Rect belt, int slot) => new(belt.X + PocketPitch * slot, belt.Y, PocketWidth, PocketWidth);

    /// A finger that stays on a pocket looks at what is in it.
    bool InspectingPocket => kit.MobileTouchActive && hudPointerSlot >= 0 && !hudDragged && village.Clock.Unscaled - pocketPressedAt >= LongPress;

    /// <summary>
    /// Stays at -1 until the satchel is ready, so Bag is not read before then.
    /// </summary>
    int ActiveSlot => village.Satchels.satchelReady ? village.Satchels.Bag.Active : -1;

    /// How far the news above the belt must rise for the conditions.
    public float Lift => kit.MobileTouchActive ? conditions.Lift : 0;

    /// <summary>
    /// Drops the press without acting on it; both fields must go together, because a slot left
    /// behind would be acted on at the next release.
    /// </summary>
    public void ForgetHudPress() => (hudDragged, hudPointerSlot) = (false, -1);

    /// The seal fills as runes are taken, and the highlight glides to the pocket in hand; another traveller's belt is there at once.
    public void Ease(double elapsed)
    {
        var who = village.Cast.Acting;
        var runes = texts.RunesShown;
        if (hudTraveller != who.localResident)
        {
            hudTraveller = who.localResident;
            runeImprint = runes;
            pocketFocus = ActiveSlot;
            pocketHighlight = ActiveSlot < 0 ? 0 : 1;
            ForgetHudPress();
        }
        runeImprint = VillageView.Towards(runeImprint, runes, (float)(4.5 * elapsed));
        // The share of the remaining distance covered in this step: about 27% for a sixtieth of a
        // second. The exponential makes the glide equally fast at any frame rate.
        var (ease, held) = (Math.Clamp(1 - (float)Math.Exp(-19 * elapsed), 0, 1), ActiveSlot);
        if (held >= 0)
        {
            // A highlight that has almost faded out starts at the new pocket instead of sliding
            // over from the old one.
            if (pocketFocus < 0 || pocketHighlight < 0.03f) pocketFocus = held;
            pocketFocus += (held - pocketFocus) * ease;
        }
        // With empty hands the focus stays where it was and the highlight fades out there.
        pocketHighlight += ((held >= 0 ? 1 : 0) - pocketHighlight) * ease;
    }

    public void UpdatePockets(VillageHud hud, Keyboard? keys, Mouse? mouse, float w, float h)
    {
        // Switching traveller, the end of the watch or a resident who cannot act cancels a
        // half-finished drag, so that its release moves nothing afterwards.
        if (keys?.Pressed(Keys.Companion) == true || village.Watch.WatchFinished || !village.Conditions.ResidentCanAct(village.Cast.Acting.localResident))
        {
            ForgetHudPress();
            return;
        }
        for (var i = 0; keys is not null && i < QuarnSatchel.Size; i++)
        {
            if (!keys.Pressed(Key.Digit1 + i)) continue;
            village.Satchels.SelectItemSlot(i);
            // A number key overrides the pointer; otherwise releasing the button could select or
            // move something on top of it.
            ForgetHudPress();
        }
        UpdatePress(hud.Pointer, mouse, BeltBounds(w, h));
    }

    void UpdatePress(Vector2 pointer, Mouse? mouse, Rect belt)
    {
        var target = PocketUnder(belt, pointer);
        // A press counts when it begins on a pocket; one that begins elsewhere leaves the slot at
        // -1 and the method ends below.
        if (mouse is { Pressed: true } && target >= 0) (hudPointerSlot, hudPress, hudDragged, pocketPressedAt) = (target, pointer, false, village.Clock.Unscaled);
        if (hudPointerSlot < 0) return;
        // Once the pointer has gone far enough the press remains a drag, even if it comes back to
        // where it started.
        hudDragged |= Vector2.Distance(pointer, hudPress) >= (kit.MobileTouchActive ? FingerDragFrom : DragFrom);
        if (mouse is { Released: true })
        {
            // The belt with a margin of 8 at the sides and 5 above and below. A drag let go in
            // this margin or between two pockets does nothing, so a near miss does not throw the
            // stack on the ground.
            var near = new Rect(belt.X - 8, belt.Y - 5, 222, 48);
            if (!hudDragged && target == hudPointerSlot)
            {
                // A long touch was a look at the pocket and must not also take the item in hand.
                if (!InspectingPocket) village.Satchels.SelectItemSlot(target);
            }
            else if (hudDragged && target >= 0 && target != hudPointerSlot) village.Satchels.MoveItemSlot(hudPointerSlot, target);
            else if (hudDragged && !near.Contains(pointer)) village.Satchels.DropItemSlot(hudPointerSlot, wholeStack: true);
            // This comes after the choices above, since InspectingPocket and the drag still need
            // the press.
            ForgetHudPress();
        }
        else if (mouse is not { Held: true }) ForgetHudPress();
    }

    /// <summary>
    /// The 4 units between neighbouring pockets belong to neither, and give -1 like any point off
    /// the belt.
    /// </summary>
    static int PocketUnder(Rect belt, Vector2 point)
    {
        for (var i = 0; i < QuarnSatchel.Size; i++)
            if (PocketBounds(belt, i).Contains(point)) return i;
        return -1;
    }

    public void DrawBelt(VillageHud hud, float w, float h)
    {
        var (belt, satchels) = (BeltBounds(w, h), village.Satchels);
        // Here -1 stands both for no pocket under the pointer and for no drag; no slot in the
        // drawing loop equals it, so every pocket then shows its contents.
        var (under, dragged) = (PocketUnder(belt, hud.Pointer), hudDragged ? hudPointerSlot : -1);
        kit.DrawFitting("Belt", belt.X - 8, belt.Y + 8);
        for (var i = 0; i < QuarnSatchel.Size; i++) DrawPocket(i, belt.X + PocketPitch * i, belt.Y, i == dragged);
        if (pocketHighlight > 0.02f && pocketFocus >= 0) DrawHighlight(MathF.Round(belt.X + PocketPitch * pocketFocus), belt.Y, HudGold.WithAlpha(pocketHighlight));
        if (InspectingPocket && satchels.CountAt(hudPointerSlot) > 0)
        {
            var words = inspected.Of((int)satchels.ItemAt(hudPointerSlot), static it =>
                Satchels.ItemVerb((QuarnItem)it) is { Length: > 0 } verb ? $"{Satchels.ItemName((QuarnItem)it)} · {verb}" : Satchels.ItemName((QuarnItem)it));
            kit.FloatingCaption(belt.X + 103, belt.Y - 23, words, HudPaper, 294);
        }
        if (village.Cast.Acting.carriesWolfMark) DrawSeal(hud, belt);
        if (satchels.CountAt(dragged) > 0)
        {
            // On touch the icon floats 34 above the finger, which would otherwise cover it, but
            // not beyond the top of the screen.
            kit.HudIcon(hud.Pointer.X - 10, kit.MobileTouchActive ? Math.Max(1, hud.Pointer.Y - 34) : hud.Pointer.Y - 10, satchels.ItemAt(dragged));
            if (under < 0) hud.Hover("Положить на землю", "");
        }
        else if (under >= 0) Describe(hud, under);
        // On touch the conditions lie where the inspection caption is, so they give way to it.
        // Their row count is left as it was, and Lift with it.
        if (!InspectingPocket) conditions.DrawConditions(hud, belt);
    }

    void Describe(VillageHud hud, int slot)
    {
        var kind = village.Satchels.ItemAt(slot);
        if (kind == QuarnItem.None)
        {
            hud.Hover("Пустой карман", "");
            return;
        }
        var (verb, hand) = (Satchels.ItemVerb(kind), slot == ActiveSlot ? "Нажмите, чтобы убрать" : "Нажмите, чтобы взять");
        if (verb.Length == 0) hud.Hover(Satchels.ItemName(kind), hand);
        else hud.Hover(Satchels.ItemName(kind), verb, hand);
    }

    void DrawPocket(int slot, float x, float y, bool dragged)
    {
        kit.DrawFitting("Pocket", x, y);
        var count = village.Satchels.CountAt(slot);
        if (!dragged && count > 0) kit.HudIcon(x + 9, y + 9, village.Satchels.ItemAt(slot));
        // A single item needs no number. The digits are set flush right, ending at x + 32 however
        // many there are.
        if (!dragged && count > 1)
        {
            var number = count.ToString(System.Globalization.CultureInfo.InvariantCulture);
            var width = kit.HudMeasure(number);
            kit.Bar(x + 31 - width, y + 22, width + 2, 11, HudInk);
            kit.HudText(x + 32 - width, y + 20, number, HudPaper);
        }
        kit.Bar(x + 3, y + 4, 7, 8, HudInk);
        kit.Bar(x + 4, y + 5, 5, 6, HudLeather);
        // The pocket's sign is a picture of 3 by 5 dots in 15 bits, row by row, with bit 14 at the
        // top left and bit 0 at the bottom right.
        for (var k = 0; k < 15; k++)
            if ((PocketStamps[slot] >> 14 - k & 1) != 0) kit.Bar(x + 5 + k % 3, y + 5 + k / 3, 1, 1, slot == ActiveSlot ? HudGold : HudPaper);
    }

    /// Four corners round the pocket in hand.
    void DrawHighlight(float x, float y, Color gold)
    {
        for (var corner = 0; corner < 4; corner++)
        {
            // Corner 0 is top left, 1 top right, 2 bottom left and 3 bottom right; the two numbers
            // shift the same pair of bars there.
            var (right, low) = (corner % 2, corner / 2);
            kit.Bar(x + 31 * right, y - 1 + 38 * low, 7, 2, gold);
            kit.Bar(x + 37 * right, y + 1 + 31 * low, 1, 5, gold);
        }
    }

    /// The monster's seal: a rune for each that it has taken.
    void DrawSeal(VillageHud hud, Rect belt)
    {
        kit.DrawFitting("Seal", belt.X - 69, belt.Y + 5);
        for (var k = 0; k < 3; k++)
        {
            // Each rune takes its own unit of the imprint: at 1.5 the first is full, the second
            // half full and the third empty.
            var (x, y, full) = (belt.X - 63 + 16 * k, belt.Y + 9, Math.Clamp(runeImprint - k, 0, 1));
            var ink = (Color)Vector4.Lerp(new Vector4(160, 145, 123, 255) / 255, HudJade, full);
            kit.Bar(x + 5, y + 4, 1, 12, ink);
            for (var i = 0; i < 3; i++)
            {
                // The first rune has its branch on the right, the second on the left, and the
                // third has both.
                if (k != 1) kit.Bar(x + 6 + i, y + 8 - i, 1, 1, ink);
                if (k != 0) kit.Bar(x + 4 - i, y + 11 - i, 1, 1, ink);
            }
            kit.Bar(x + 2, y + 20, 8, 1, HudRim);
            // Rounding up shows at least one unit as soon as a rune begins to fill.
            if (full > 0) kit.Bar(x + 2, y + 20, MathF.Ceiling(8 * full), 1, HudJade);
        }
        if (hud.Points(new(belt.X - 69, belt.Y + 5, 58, 31))) DescribeSeal(hud);
    }

    void DescribeSeal(VillageHud hud)
    {
        // The order matters: wolf form hides the rune count, a full seal speaks of taking the
        // form, and a stone is looked up after a negative closestCharged has been ruled out.
        var (who, altars) = (village.Cast.Acting, village.Altars);
        if (who.wolfForm) hud.Hover(texts.MonsterTitle, "");
        else if (who.runeCount == TravellerSteps.MostRunes) hud.Hover(Runes(), village.Clock.MoonIsUp ? KeyTexts.TakeForm : "Печать наполнена до темноты");
        else if (altars.closestCharged < 0) hud.Hover(Runes(), "");
        else
        {
            var stone = altars.stones[altars.closestCharged];
            hud.Hover(Runes(), VillageView.Bearing(stone.at - who.feet), stone.zone);
        }

        string Runes() => seal.Of((texts.MonsterTitle, who.runeCount), static it => $"{it.Monster} · руны {it.Runes}/3");
    }
}
