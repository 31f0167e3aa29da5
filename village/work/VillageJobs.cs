/*
 * Runs the daily work orders. A resident's JobCard points at a trade, one of its orders and the
 * current stop, and a key press moves it on. HandleVillageJobInput steps the card directly or, for
 * an online guest, sends what the guest saw to be compared in NetVillageJobCommand. Both ways end
 * in StepVillageJob, where Work decides whether the stop is done and Finish moves on or pays. The
 * card's readyAt has two uses: the end of an inspection's wait, and the deadline of a Fresh
 * delivery.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The orders of the job book: who is on which one, and the work at each of its stops.
public sealed class VillageJobs
{
    public const int DailyOrderLimit = 2;
    const int SearchReach = 110, Offers = 8;
    const float VillageJobReach = 24, Crowded = 104, ClearOfRunes = 23, OvenReach = 46;
    const double InspectionSeconds = 1.25, ShortestDelivery = 16, DeliveryPace = 26, DeliverySpare = 10;

    readonly QuarnVillage village;
    readonly Dictionary<Resident, JobCard> jobCards = [];
    /// <summary>
    /// These arrays are indexed by the number of a JobPlace, so VillageJobSites must keep the order
    /// of that enum.
    /// </summary>
    readonly Vector2[] jobApproaches, jobTorchApproaches;
    readonly Fixture?[] jobTorches;

    /// Finds the places from which the stops are worked, while the bridge is still broken.
    public VillageJobs(QuarnVillage village)
    {
        this.village = village;
        jobApproaches = [.. VillageJobSites.Select(site => FindVillageJobApproach(site.At))];
        // MinBy gives null when there are no torches, and Light stops then fall back to the site's
        // own approach.
        jobTorches = [.. VillageJobSites.Select(site => village.Fires.torches.MinBy(torch => Vector2.DistanceSquared(torch.position, site.At)))];
        jobTorchApproaches = [.. jobTorches.Select(torch => torch is null ? default : FindVillageJobApproach(torch.position + new Vector2(0, 5)))];
    }

    Traveller Who => village.Cast.Acting;
    double Now => village.Clock.Now;

    /// A guest's own card, as the server told it.
    public JobCard? remoteJob;

    /// The acting traveller's card, or none.
    public JobCard? LocalVillageJob => village.Online.NetGuest ? remoteJob : EnsureVillageJob(Who.localResident, Who.profession);

    public bool CanUseVillageJob =>
        Who is { wolfForm: false, morph: <= 0 } && !village.Watch.WatchFinished && !village.Council.CouncilActive
        && !village.Benches.CraftOpen && village.Conditions.ResidentCanAct(Who.localResident);

    /// It stands where its order goes on, and what it would do there.
    public bool VillageJobNear => CanUseVillageJob && LocalVillageJob is { } card && !DoneForToday(card) && JobCanApproach(Who.feet, JobWaypoint(StopFor(card)));

    public string VillageJobPrompt => LocalVillageJob is not { } card ? "Работа" : StopFor(card).work switch
    {
        JobWork.Gather => "Забрать",
        JobWork.Deliver or JobWork.Fresh => "Доставить",
        JobWork.Inspect => card.readyAt <= 0 ? "Осмотреть" : "Сверить",
        JobWork.Supply => "Сдать",
        JobWork.Light => "Огонь",
        _ => "Работа",
    };

    /// Online one of the two orders of a watch must be done in the field.
    public bool FieldOrderRequired => village.Online.Shared && !village.Watch.villageFieldOrderDone;

    public VillageOrder OrderFor(JobCard card) => VillageJobBook[card.trade][card.offer];
    public JobStop StopFor(JobCard card) => OrderFor(card).stops[card.stage];

    static bool DoneForToday(JobCard card) => card.completedToday >= DailyOrderLimit && card.stage <= 0;

    /// Where a stop is worked, and whether one can do it from a place.
    public Vector2 JobWaypoint(JobStop stop) => (stop.work == JobWork.Light && jobTorches[(int)stop.place] is not null ? jobTorchApproaches : jobApproaches)[(int)stop.place];

    /// <summary>
    /// Samples the straight line at a quarter, half and three quarters, so at the full 24 units the
    /// ground is tested at 6, 12 and 18. The two ends are not tested.
    /// </summary>
    public bool JobCanApproach(Vector2 from, Vector2 to)
    {
        if (Vector2.DistanceSquared(from, to) > VillageJobReach * VillageJobReach) return false;
        for (var i = 1; i < 4; i++)
            if (!village.Ground.CanStand(Vector2.Lerp(from, to, i / 4f))) return false;
        return true;
    }

    /// Where the order goes on, for the compass.
    public bool VillageJobWaypoint(out Vector2 point)
    {
        point = default;
        if (!CanUseVillageJob || LocalVillageJob is not { completedToday: < DailyOrderLimit } card) return false;
        point = JobWaypoint(StopFor(card));
        return true;
    }

    /// <summary>
    /// A guest does not change its card here but sends what it saw: trade, offer, stage, and
    /// whether readyAt was set.
    /// </summary>
    public void HandleVillageJobInput(Keyboard? keys)
    {
        if (keys?.Pressed(Keys.Job) != true || LocalVillageJob is not { } card) return;
        if (!VillageJobNear)
        {
            if (VillageJobWaypoint(out _)) village.Messages.TellRunes("Поручение ждёт у зелёной метки на компасе");
        }
        else if (village.Online.NetGuest) village.Online.NetSendCommand(JobCommand, [(byte)card.trade, (byte)card.offer, (byte)card.stage, card.readyAt > 0 ? (byte)1 : (byte)0]);
        else StepVillageJob(card);
    }

    /// The acting guest works a stop. When its card is no longer the one it saw, the key came twice or too late.
    public void NetVillageJobCommand(byte[] payload)
    {
        if (!CanUseVillageJob || EnsureVillageJob(Who.localResident, Who.profession) is not { } card) return;
        // The last byte tells apart the two presses of an Inspect stop, which share trade, offer
        // and stage. `>` binds before `!=` and `==`, which go left to right, so this compares
        // (payload[3] != 0) with (card.readyAt > 0).
        if (payload[0] == card.trade && payload[1] == card.offer && payload[2] == card.stage && payload[3] != 0 == card.readyAt > 0) StepVillageJob(card);
    }

    /// Somebody's card for a trade, made when it is first asked for.
    public JobCard? EnsureVillageJob(Resident? person, int trade)
    {
        if (person is null || trade < 0 || trade >= VillageJobBook.Length) return null;
        if (!jobCards.TryGetValue(person, out var card))
        {
            var random = village.Dice.workRandom;
            // The stride is 1, 3, 5 or 7. An odd stride shares no factor with the 8 offers, so
            // eight steps meet each offer once; an even one would skip some.
            jobCards[person] = card = new() { offset = random.Next(Offers), stride = 2 * random.Next(Offers / 2) + 1 };
        }
        // Changing trade drops the order in hand but keeps completedToday, so it brings no extra
        // orders that day.
        if (card.trade != trade)
        {
            card.trade = trade;
            card.stage = 0;
            card.readyAt = 0;
            SelectFirstVillageOrder(card);
        }
        return card;
    }

    /// A delivery that has taken too long sends its carrier back.
    public void SpoilDelivery(Resident person)
    {
        if (jobCards.TryGetValue(person, out var card) && StopFor(card).work == JobWork.Fresh && Now > card.readyAt) Spoil(person, card);
    }

    /// <summary>
    /// Going back one stage makes the carrier do the stop before again, and Finish then sets a new
    /// deadline. A Fresh stop therefore must not be the first of an order.
    /// </summary>
    void Spoil(Resident person, JobCard card)
    {
        card.readyAt = 0;
        card.stage--;
        village.Messages.TellPerson(person, "Срок доставки истёк. Вернись за новой пробой.");
    }

    /// The first order of its walk that does not begin where others are on their way to.
    void SelectFirstVillageOrder(JobCard card)
    {
        var (fewest, offset) = (int.MaxValue, card.offset);
        for (var i = 0; i < Offers && fewest > 0; i++)
        {
            // With trade 1, offset 2, stride 3 and rotation 0 the offers tried are 3, 6, 1 and so
            // on. A trade needs at least 8 orders in the book, as the walk can reach any index
            // from 0 to 7.
            var offer = (card.trade + card.offset + card.stride * (card.rotation + i)) % Offers;
            var first = JobWaypoint(VillageJobBook[card.trade][offer].stops[0]);
            var met = 0;
            foreach (var other in jobCards.Values)
                if (other != card && other is { trade: >= 0, completedToday: < DailyOrderLimit } && Vector2.DistanceSquared(JobWaypoint(StopFor(other)), first) < Crowded * Crowded) met++;
            // A tie keeps the earlier offer. The shifted offset is held in a local, since the walk
            // still reads card.offset.
            if (met >= fewest) continue;
            (fewest, card.offer, offset) = (met, offer, (card.offset + card.stride * i) % Offers);
        }
        // Moving the start by the steps skipped makes the formula in Finish agree with the offer
        // chosen. In the example, choosing 6 at i = 1 turns offset 2 into 5, and 5 + 3 * 0 + 1 is
        // again 6.
        card.offset = offset;
    }

    /// The acting traveller works the stop where it stands.
    public void StepVillageJob(JobCard card)
    {
        if (!CanUseVillageJob || DoneForToday(card)) return;
        var stop = StopFor(card);
        if (JobCanApproach(Who.feet, JobWaypoint(stop)) && Work(card, stop)) Finish(card, stop);
    }

    /// False while the stop is not done.
    bool Work(JobCard card, JobStop stop)
    {
        switch (stop.work)
        {
            // `or` belongs to the pattern, so the trade test holds for both bakehouses. Other
            // deliveries need only arrival and reach default.
            case JobWork.Deliver when card.trade == Trade.Miller && stop.place is JobPlace.Bakehouse or JobPlace.EastBakehouse:
                village.Benches.RestockVillageOven(JobWaypoint(stop), OvenReach);
                return true;
            // The first press starts the wait: begun at 100, the stop can be completed from
            // 101.25. Presses in between leave readyAt as it is, so they do not restart it.
            case JobWork.Inspect when card.readyAt <= 0:
                card.readyAt = Now + InspectionSeconds;
                village.Messages.TellRunes("Осмотр начат. Подожди и сверь результат.");
                return false;
            case JobWork.Inspect:
                return Now >= card.readyAt;
            // TakeItem runs in the guard: when it succeeds the item is already gone, the guard is
            // false and default finishes the stop.
            case JobWork.Supply when !village.Satchels.TakeItem(stop.item, 1):
                village.Messages.TellRunes("В сумке нет нужного припаса · " + Satchels.ItemName(stop.item));
                return false;
            case JobWork.Light when jobTorches[(int)stop.place] is { } torch:
                village.Fires.SetTorchLit(torch, true);
                return true;
            case JobWork.Fresh when Now > card.readyAt:
                Spoil(Who.localResident, card);
                return false;
            default:
                return true;
        }
    }

    void Finish(JobCard card, JobStop done)
    {
        var order = OrderFor(card);
        card.readyAt = 0;
        if (++card.stage < order.stops.Length)
        {
            var next = StopFor(card);
            // A distance of 260 gives 260 / 26 + 10 = 20 seconds; one of 104 gives 14, which is
            // raised to 16.
            if (next.work == JobWork.Fresh)
                card.readyAt = Now + Math.Max(ShortestDelivery, Vector2.Distance(JobWaypoint(done), JobWaypoint(next)) / DeliveryPace + DeliverySpare);
            village.Messages.TellRunes("Дальше · " + VillageJobSites[(int)next.place].Name);
            return;
        }
        card.completedToday++;
        // Wraps after 8 orders, when the odd stride has brought each offer once.
        card.rotation = (card.rotation + 1) % Offers;
        card.offer = (card.offset + card.stride * card.rotation + card.trade) % Offers;
        card.stage = 0;
        village.Satchels.AwardCoins(order.wage);
        village.Satchels.AwardItem(order.reward, 1);
        village.Watch.RecordWatchFieldOrder();
        village.Messages.TellRunes($"{order.title} · +{order.wage} {Words.Count(order.wage, "монета", "монеты", "монет")}");
    }

    /// <summary>
    /// Stage and readyAt stay, so an order begun the day before goes on.
    /// </summary>
    public void VillageJobsAtDawn()
    {
        foreach (var card in jobCards.Values) card.completedToday = 0;
    }

    public void ResetVillageJobs()
    {
        jobCards.Clear();
        remoteJob = null;
        village.Watch.villageFieldOrderDone = false;
    }

    public void ForgetVillageJob(Resident person) => jobCards.Remove(person);

    /// The nearest place on the trails, clear of where altars rise; the point itself when there is none.
    Vector2 FindVillageJobApproach(Vector2 about)
    {
        var ground = village.Ground;
        // The reach in cells is rounded up: with a step of 8, 117 / 8 gives 14. The search covers
        // a square, so a corner may lie farther away than SearchReach.
        var (cell, reach) = (ground.Node(about), (SearchReach + ground.wildMap.step - 1) / ground.wildMap.step);
        var (column, row) = (cell % ground.trailWidth, cell / ground.trailWidth);
        var (best, nearest) = (about, float.PositiveInfinity);
        for (var y = row - reach; y <= row + reach; y++)
            for (var x = column - reach; x <= column + reach; x++)
            {
                if (!ground.OpenNode(x, y)) continue;
                var point = ground.TrailPoint(x + y * ground.trailWidth);
                var distance = Vector2.DistanceSquared(point, about);
                if (distance < nearest && ground.CanStand(point) && ClearOfAltars(point)) (best, nearest) = (point, distance);
            }
        return best;
    }

    bool ClearOfAltars(Vector2 point)
    {
        foreach (var site in village.Ground.wildMap.sites)
            if (Vector2.DistanceSquared(point, site.Point) <= ClearOfRunes * ClearOfRunes) return false;
        return true;
    }
}
