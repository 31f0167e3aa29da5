/*
 * Shows the time left on food, dazzling, restraint, trails and an open wound. DrawConditions goes
 * through them in a fixed order, and Row leaves out those that have run out, so the remaining
 * plates close up. The running count gives each plate its place and later tells Lift how many rows
 * were needed.
 */
namespace Pelmora.Village;

/// What lasts for a while, in a column beside the belt: strength, fetters, trails, blood.
public sealed class ConditionRows(VillageClock clock, VillageCast cast, Satchels satchels, HudKit kit)
{
    const int RowHeight = 27, InRow = 4;

    readonly KeptText<ValueTuple<string>> trail = new();
    readonly KeptText<int> time = new();
    /// <summary>
    /// Plates placed in the latest drawing. Five of them on a handheld fill one row and start a
    /// second, so Lift becomes 27.
    /// </summary>
    int count;

    /// On a handheld they lie in rows above the belt; each further row takes this much.
    public float Lift => RowHeight * Math.Max(0, (count + InRow - 1) / InRow - 1);

    public void DrawConditions(VillageHud hud, Rect belt)
    {
        // Reset before the check of the satchel, so that Lift does not keep an old height when
        // nothing is drawn.
        count = 0;
        if (!satchels.satchelReady) return;
        var me = cast.Acting.localResident;
        var owner = satchels.Owner(me);
        Row(hud, belt, owner.fedEnd, ItemUse.BreadSeconds, QuarnItem.Bread, "Сытный шаг");
        Row(hud, belt, owner.dazzledUntil, ItemUse.SunSlowSeconds, QuarnItem.SunPowder, "Слепит солнечный прах");
        Row(hud, belt, owner.snareEnd, owner.snareLength, owner.restraint, owner.restraint == QuarnItem.Crossbow ? "Оглушение" : "В силке");
        foreach (var person in cast.residents)
        {
            var other = satchels.Owner(person);
            // One's own trail is shown whoever made it; another's is shown when this resident
            // marked it, with that person's name.
            if (person == me) Row(hud, belt, other.markEnd, other.markLength, other.markKind, "Ваш след виден");
            else if (other.markedBy == me) Row(hud, belt, other.markEnd, other.markLength, other.markKind, null, person);
        }
        if (!owner.wounded) return;
        var day = clock.dayLengthSeconds;
        var untilDawn = 0.25 - clock.timeOfDay;
        // Dawn is at 0.25 of the day. At 0.9 the difference is -0.65, and taking away its floor of
        // -1 leaves 0.35 of a day to wait.
        untilDawn -= Math.Floor(untilDawn);
        Row(hud, belt, clock.Now + untilDawn * day, day, QuarnItem.Bandage, owner.patrolBleeding ? "Кровотечение" : "До рассвета");
    }

    void Row(VillageHud hud, Rect belt, double end, double length, QuarnItem icon, string? label, Resident? whose = null)
    {
        var left = end - clock.Now;
        if (left <= 0) return;
        var plate = kit.MobileTouchActive ? new Rect(belt.X + count % InRow * 52, belt.Y - 28 - count / InRow * RowHeight, 48, 24)
            : new Rect(belt.EndX + 12, belt.Y + 5 - RowHeight * count, 48, 24);
        count++;
        // Rounded up, so a plate that is still visible does not say 0.
        var seconds = (int)Math.Ceiling(left);
        kit.HudPanel(plate);
        kit.HudIcon(plate.X + 1, plate.Y + 1, icon);
        kit.HudText(plate.X + 22, plate.Y + 3, seconds.ToString(System.Globalization.CultureInfo.InvariantCulture), HudJade);
        kit.Bar(plate.X + 5, plate.Y + 20, 38, 1, HudRim);
        // The lower bound on length prevents a division by zero when none was set.
        kit.Bar(plate.X + 5, plate.Y + 20, (float)Math.Ceiling(38 * Math.Clamp(left / Math.Max(length, 0.01), 0, 1)), 1, HudJade);
        if (!hud.Points(plate)) return;
        hud.Hover(label ?? trail.Of(new(VillageCast.TradespersonName(whose)), static it => "След · " + it.Item1),
            time.Of(seconds, static it => $"{it} {Words.Count(it, "секунда", "секунды", "секунд")}"));
    }
}
