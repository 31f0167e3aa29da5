/*
 * Draws the purse and the order card for the traveller now acting. Each of the two draw methods
 * returns early when it has nothing to show. DrawVillageJobHud finds the order and the stop from
 * the local job card, then writes a title and, through Step, a line for the next move. Both lines
 * are held in KeptText, so they are put together again only when a value in their tuple changes.
 * Nothing here changes the job or the purse.
 */
namespace Pelmora.Village;

/// What the day pays: the purse, and the order that the acting traveller is on.
public sealed class FieldCards(QuarnVillage village, HudKit kit)
{
    readonly KeptText<(string Title, int Stage, int Stops, int Wage, bool Watch)> heading = new();
    readonly KeptText<(string Line, bool Key, int Seconds, HudKit Kit, float Room)> task = new();

    public void DrawTravelPurse(VillageHud hud)
    {
        if (!village.Satchels.satchelReady) return;
        kit.DrawMarketCoinCount(9, 54, village.Satchels.Owner(village.Cast.Acting.localResident).coins);
        if (hud.Points(new(9, 54, 58, 21))) hud.Hover("Сбережения", "За работу в деревне. Принимают ведьма и инженер.");
    }

    public void DrawVillageJobHud(VillageHud hud, float w, float h)
    {
        var jobs = village.Jobs;
        if (!jobs.CanUseVillageJob || jobs.LocalVillageJob is not { } card) return;
        // At the daily limit one line replaces the title and the step, so the plate shrinks from
        // 38 units to 22.
        var done = card.completedToday >= VillageJobs.DailyOrderLimit;
        var width = Math.Min(w - 24, 273);
        var plate = new Rect(MathF.Round((w - width) / 2), 38, width, done ? 22 : 38);
        // The open book would cut through its letters.
        if (hud.hudHelp && plate.EndY > GuideBook.HelpWindow(w, h).Y) return;
        kit.HudPanel(plate);
        if (done)
        {
            kit.HudCenter(w / 2, 42, "Работа на сегодня закончена", HudMuted);
            return;
        }
        var (order, stop) = (jobs.OrderFor(card), jobs.StopFor(card));
        var watch = village.Watch.WatchRunning && jobs.FieldOrderRequired && !village.Cast.Acting.carriesWolfMark;
        // The stage counts from zero: stage 0 of 3 stops with a wage of 5 reads "1/3 · +5".
        var title = heading.Of((order.title, card.stage + 1, order.stops.Length, order.wage, watch),
            static it => $"{(it.Watch ? "Дозор · " : "")}{it.Title} · {it.Stage}/{it.Stops} · +{it.Wage}");
        kit.HudCenter(w / 2, 42, kit.FitInk(title, width - 14), HudGold);
        var here = jobs.JobCanApproach(village.Cast.Acting.feet, jobs.JobWaypoint(stop));
        var step = Step(card, stop, here, width - 28);
        kit.HudCenter(w / 2, 59, step, here ? HudPaper : HudJade);
        // The compass shows the way with the same sign.
        if (!here) kit.Diamond(MathF.Round((w - kit.HudMeasure(step)) / 2) - 8, 67, HudJade);
        if (hud.Points(plate)) hud.Hover(VillageJobSites[(int)stop.place].Name, stop.note);
    }

    /// Where to go, or what to do there; what spoils says how long it keeps, however long the rest is.
    string Step(JobCard card, JobStop stop, bool here, float room)
    {
        var (now, fresh) = (village.Clock.Now, stop.work == JobWork.Fresh);
        // The first case that holds wins, so the name of the place hides all others until the
        // traveller is there.
        var line = !here ? VillageJobSites[(int)stop.place].Name
            : fresh && card.readyAt <= now ? "Вернуть пробу"
            : stop.work == JobWork.Inspect && card.readyAt > now ? "Осмотр…"
            : stop.note;
        // Compares the string object, not its letters: only the stop's own note gets the key in
        // front, and never under touch.
        var key = here && ReferenceEquals(line, stop.note) && !kit.MobileTouchActive;
        // Seconds round up, so 2.1 left shows as 3 and 0 is shown only when the time has run out;
        // -1 means no countdown at all. The kit travels in the tuple because the static lambda
        // cannot reach the field.
        return task.Of((line, key, fresh ? (int)Math.Ceiling(Math.Max(0, card.readyAt - now)) : -1, kit, room), static it =>
        {
            var (before, after) = (it.Key ? KeyTexts.JobStep : "", it.Seconds < 0 ? "" : $" · {it.Seconds} с");
            return before + it.Kit.FitInk(it.Line, it.Room - it.Kit.HudMeasure(before) - it.Kit.HudMeasure(after)) + after;
        });
    }
}
