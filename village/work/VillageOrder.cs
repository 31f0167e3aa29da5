namespace Pelmora.Village;

public enum JobPlace : byte
{
    OilYard, WestOil, SouthOil, Bakehouse, EastBakehouse, HerbClearing, HerbHouse, Watermill, Belfry,
    Carpentry, WestCarpentry, Granary, Shrine, Ferry, NorthBridge, Quarn, Well,
}

/// What is done at a stop: `Supply` takes an item from the satchel, `Fresh` must arrive in time.
public enum JobWork : byte { Gather, Deliver, Inspect, Supply, Light, Fresh }

public readonly record struct JobStop(JobPlace place, JobWork work, string note, QuarnItem item);

/// Pays `wage` coins and one `reward` when all stops are done in their order.
public sealed class VillageOrder(string title, int wage, QuarnItem reward, params JobStop[] stops)
{
    public readonly string title = title;
    public readonly int wage = wage;
    public readonly QuarnItem reward = reward;
    public readonly JobStop[] stops = stops;
}

/// Where a resident stands in its trade's orders.
public sealed class JobCard
{
    public int trade = -1, offer, stage, completedToday, rotation, offset, stride;
    public double readyAt;
}
