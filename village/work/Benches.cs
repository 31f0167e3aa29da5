namespace Pelmora.Village;

/// The workshops and the bridge that their first carpenter mends. Work at the benches comes with the crafts.
public sealed class Benches
{
    const int DoorReach = 52;

    readonly QuarnVillage village;
    readonly VillageGround ground;
    readonly List<(int Cell, byte Open)> bridgeTrail = [];
    Vector2? bridgePivot;

    /// Finds the doors; a workshop that nobody can enter stops the building. The trails avoid the bridge as long as it is broken.
    public Benches(QuarnVillage village)
    {
        this.village = village;
        ground = village.Ground;
        ground.Block(CraftBridgeGap);
        foreach (var placement in ground.map.objects)
        {
            if (placement.asset == "RepairBridge") bridgePivot = new(placement.x, placement.y + 1);
            if (Array.IndexOf(Workshops, placement.asset) is >= 0 and var trade) worksites.Add(new(trade, DoorOf(placement)));
        }
        for (var cell = 0; cell < ground.trail.Length; cell++)
        {
            if (ground.trail[cell] == 0 || !CraftBridgeGap(ground.TrailPoint(cell))) continue;
            bridgeTrail.Add((cell, ground.trail[cell]));
            ground.trail[cell] = 0;
        }
    }

    /// In the order of the layout, which is their number on the wire.
    public readonly List<Worksite> worksites = [];
    public bool bridgeMended;

    /// The acting traveller's bench, and the workshop that it is heading for.
    public WorkProgress work = new();
    public Worksite? workTarget;

    /// The time of all benches.
    public double craftTime;

    /// A bench is open and takes the keys.
    public bool CraftConsumesInput => false;

    /// At the door of its own trade; and whether that bench still rests.
    public bool CraftNear => false;
    public bool CraftOnCooldown => workTarget is { } site && site.ready > craftTime;
    public Vector2 CraftWaypoint => workTarget?.door ?? village.Cast.Acting.feet;

    /// What the last work has brought, or none.
    public string? CraftNotice => craftTime < work.noticeUntil ? work.workNotice : null;

    /// Where the bell is rung.
    public Vector2 CouncilBellDoor => worksites.Find(site => site.trade == 4)?.door ?? new(float.NegativeInfinity);

    public bool CraftBridgeGap(Vector2 at) =>
        !bridgeMended && bridgePivot is { } pivot && Math.Abs(at.X - pivot.X) < 21 && at.Y >= pivot.Y - 47 && at.Y <= pivot.Y - 6;

    public void UpdateCrafts(double time, double dt, Engine.Input.Keyboard? keys) { }
    public void MoveDeadlines(double began, double held) { }

    /// The nearest free cell of the trails before the house.
    Vector2 DoorOf(Placement placement)
    {
        var front = new Vector2(placement.x, placement.y + 8);
        var (cell, reach) = (ground.Node(front), (DoorReach + ground.wildMap.step - 1) / ground.wildMap.step);
        Vector2? door = null;
        var nearest = float.PositiveInfinity;
        for (var row = -reach; row <= reach; row++)
            for (var column = -reach; column <= reach; column++)
            {
                var (x, y) = (cell % ground.trailWidth + column, cell / ground.trailWidth + row);
                if (!ground.OpenNode(x, y)) continue;
                var point = ground.TrailPoint(x + y * ground.trailWidth);
                var distance = Vector2.DistanceSquared(point, front);
                if (distance >= nearest || !ground.CanStand(point)) continue;
                (nearest, door) = (distance, point);
            }
        return door ?? throw new InvalidOperationException($"Cannot approach {placement.asset} at {front}");
    }
}
