/*
 * Resets the shared village and opens a new watch, on the authority only. NetStartWatch first
 * clears what the last round left in movement, benches, jobs, council and satchels, then draws the
 * kind of night and the rival, places everybody, and only at the end marks the round as started
 * and asks for states to all.
 */
namespace Pelmora.Village;

public sealed partial class VillageOnline
{
    /// Begins a watch of everybody who is in the room: one of them is the monster, and only he learns of it.
    public void NetStartWatch()
    {
        if (net is not { IsAuthority: true } session || session.Peers.Count < 2 || village.Watch.WatchRunning) return;
        var (watch, cast, random, now) = (village.Watch, village.Cast, village.Dice.councilRandom, village.Clock.Now);
        movement.NetStopMovement();
        village.Benches.NetResetCraft();
        village.Clearing.FinishCouncilClearing();
        village.Clearing.NetClearMemorials();
        village.Jobs.ResetVillageJobs();
        watch.vampireNight = random.Next(2) == 0;
        village.Bats.batDestination = -1;
        foreach (var site in village.Benches.worksites) (site.orders, site.flour, site.ready) = (0, 0, 0);
        village.Benches.SetBridge(false);
        village.Belfry.bellUntil = 0;
        village.Council.ResetCouncil();

        village.Hunter.TurnBack(now);
        cast.watchHunter = null;
        cast.secondTraveller = null;
        (watch.watchJobs, watch.watchDay, watch.villageFieldOrderDone, watch.watchResult) = (0, 1, false, "");
        // Only peers who hold a seat are drawn from, since the rival is looked up in netSeats:
        // with peers 1, 2, 3 and seats for 1 and 3, the choice is between 1 and 3.
        var seated = session.Peers.Where(seats.netSeats.ContainsKey).ToArray();
        cast.rivalTraveller = seats.netSeats[seated[random.Next(seated.Length)]];
        village.Satchels.ResetSatchelRound();
        snapshots.netNotices.Clear();
        seats.PlaceEverybody();
        village.Altars.Reset();
        foreach (var torch in village.Fires.torches) village.Fires.SetTorchLit(torch, false);

        watch.vigil = Vigil.OnWatch;
        village.Clock.timeOfDay = 0.3;
        // Raised on each start, so that what still belongs to the previous watch can be told
        // apart.
        netRound++;
        village.Market.ResetMarketRound();
        session.SetRoundStarted(true);
        HurryAll();
    }
}
