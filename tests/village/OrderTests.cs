/*
 * Carries out the orders of the shipped village with the acting traveller, without graphics. The
 * constructor starts the scene and sets the time to 0.4. WalkTo finds a route over the trails,
 * moves the feet along it and advances the clock by the walking time, since deliveries can spoil
 * on the way. The tests then step the job card at its stops and look at stage, pay, bag and
 * torches.
 */
using Hobrin.Presentation;
using Pelmora.Engine;

namespace Pelmora.Village;

/// The order book in the village as it is shipped.
public sealed class OrderTests : IDisposable
{
    readonly App app = new(new() { Arguments = ["--quarn-server", "--batch", "--no-graphics"], Output = TextWriter.Null });
    readonly QuarnVillage village;
    readonly TrailSearch search;
    readonly List<Vector2> route = [];

    public OrderTests()
    {
        StartScenes.Register(app);
        app.Start(StartScenes.Flat);
        app.Tick();
        village = app.Scenes.First<QuarnVillage>()!;
        village.Clock.timeOfDay = 0.4;
        search = new(village.Ground);
    }

    public void Dispose() => app.Dispose();

    Traveller Who => village.Cast.Acting;

    /// Walks there along the trails, as fast as people do.
    bool WalkTo(Vector2 target)
    {
        search.Find(village.Ground.Node(Who.feet), target, 3, int.MaxValue, village.Ground.Blocked, route);
        // The target is added because the route runs over the trails, and the last stretch may
        // leave them.
        foreach (var point in route.Append(target))
        {
            // The time is reckoned before the feet move, as the distance is measured from where
            // they still are.
            village.Clock.Now += Vector2.Distance(Who.feet, point) / TravellerSteps.HumanSpeed;
            Who.feet = village.Ground.WalkOnPaths(Who.feet, point - Who.feet);
        }
        // Judged by where the feet really ended, not by whether a route was found.
        return village.Jobs.JobCanApproach(Who.feet, target);
    }

    /// With the bridge still broken, and in the time that fresh things keep.
    [Fact]
    public void Every_order_can_be_carried_out()
    {
        var (jobs, owner, problems) = (village.Jobs, village.Satchels.Owner(Who.localResident), new List<string>());
        for (var trade = 0; trade < TradeNames.Length; trade++)
            for (var offer = 0; offer < 8; offer++)
            {
                Who.profession = trade;
                // The card is set back to its first stop with nothing done today, so orders tried
                // earlier in the loop do not count against this one.
                var card = jobs.EnsureVillageJob(Who.localResident, trade)!;
                (card.offer, card.stage, card.completedToday, card.readyAt) = (offer, 0, 0, 0);
                var order = jobs.OrderFor(card);
                for (var i = 0; i < QuarnSatchel.Size; i++) owner.bag.RemoveAt(i, 99);
                // Supply stops need goods brought along, so the emptied bag gets one item for each
                // such stop.
                foreach (var stop in order.stops)
                    if (stop.work == JobWork.Supply) owner.bag.Add(stop.item, 1);
                // All torches go out first, so those found burning at the end belong to this
                // order.
                foreach (var torch in village.Fires.torches) village.Fires.SetTorchLit(torch, false);
                owner.coins = 3;

                for (var stage = 0; stage < order.stops.Length; stage++)
                {
                    var stop = order.stops[stage];
                    if (!WalkTo(jobs.JobWaypoint(stop))) problems.Add($"{order.title}: no way to {stop.place}");
                    jobs.StepVillageJob(card);
                    // An inspection takes time: the first step begins it, and the second, 1.3
                    // later, finishes it.
                    if (stop.work == JobWork.Inspect)
                    {
                        village.Clock.Now += 1.3;
                        jobs.StepVillageJob(card);
                    }
                    // The last stop is left out, because finishing it ends the order; the pay
                    // below shows whether it was done.
                    if (stage < order.stops.Length - 1 && card.stage != stage + 1) problems.Add($"{order.title}: stop {stage} is not done · {village.Messages.runeMessage}");
                }
                // The purse began at 3, so an order with a wage of 5 must leave 8, with one reward
                // and one completed order.
                if ((owner.coins, owner.bag.Total(order.reward), card.completedToday) != (3 + order.wage, 1, 1)) problems.Add($"{order.title}: not paid");
                if (village.Fires.torches.Count(torch => torch.lit) < order.stops.Count(stop => stop.work == JobWork.Light)) problems.Add($"{order.title}: no fire");
            }
        Assert.Empty(problems);
    }

    [Fact]
    public void A_day_has_two_orders_and_what_spoils_is_fetched_again()
    {
        var jobs = village.Jobs;
        Who.profession = 4;
        var card = jobs.LocalVillageJob!;
        (card.offer, card.stage) = (0, 2);
        card.readyAt = village.Clock.Now + 5;
        // The limit is still 5 away, so this call must change nothing. Passing the limit does not
        // change the card either; only the second call sends it from stage 2 back to 1 and clears
        // the time.
        jobs.SpoilDelivery(Who.localResident);
        village.Clock.Now += 6;
        Assert.Equal(2, jobs.LocalVillageJob!.stage);
        jobs.SpoilDelivery(Who.localResident);
        Assert.Equal((1, 0.0), (card.stage, card.readyAt));
        Assert.Equal("Срок доставки истёк. Вернись за новой пробой.", village.Messages.runeMessage);

        (card.stage, card.completedToday) = (0, 2);
        Who.feet = jobs.JobWaypoint(jobs.StopFor(card));
        // With two orders completed the step must not move the card, even at the right place. Dawn
        // makes the job available again.
        jobs.StepVillageJob(card);
        Assert.Equal((0, false), (card.stage, jobs.VillageJobNear));
        jobs.VillageJobsAtDawn();
        Assert.True(jobs.VillageJobNear);

        // A late or doubled key of a guest names a card that has changed since.
        byte[] seen = [4, (byte)card.offer, 0, 0];
        // The same bytes go in twice. The first command moves the card from stage 0 to 1, after
        // which they no longer fit it, so the second must do nothing.
        jobs.NetVillageJobCommand(seen);
        jobs.NetVillageJobCommand(seen);
        Assert.Equal(1, card.stage);
    }

    [Fact]
    public void People_of_one_trade_begin_at_different_places()
    {
        var places = new List<Vector2>();
        foreach (var person in village.Cast.residents.Take(4)) places.Add(village.Jobs.JobWaypoint(village.Jobs.StopFor(village.Jobs.EnsureVillageJob(person, 2)!)));
        // The predicate also matches the place itself, at distance 0, so exactly one match means
        // that the others are at least 104 away.
        foreach (var place in places) Assert.Single(places, other => Vector2.Distance(place, other) < 104);
    }
}
