/*
 * Audits the shipped map for places that the rules and tables rely on. The constructor loads the
 * map, blocks the council and stall ground, checks the trail cells with the bridge whole, then
 * breaks the bridge and walks the trails outward from the start point. The tests mostly ask
 * Reached, which looks up that walk, and pass their findings to Need. It gathers them in a list
 * that a test asserts empty at its end, so one run can name many faults. xUnit builds a new object
 * for each test, so the list starts with only what the constructor found.
 */
using Pelmora.Engine;

namespace Pelmora.Village;

/// Walks over the shipped map and finds what the rules take for granted: every place that a table names can be reached.
public sealed class MapAuditTests : IDisposable
{
    /// <summary>
    /// Farthest that a trail point may lie from a job place, or from the spot beside its torch, and
    /// still serve it.
    /// </summary>
    const float Reach = 110;
    static readonly Vector2 start = new(894, 714);
    static readonly Vector2[] counters = [new(548, 369), new(1021, 626)];
    /// <summary>
    /// The last profession is left out, so its placements are neither counted nor checked as
    /// villagers.
    /// </summary>
    static readonly string[] trades = Professions[..^1];

    readonly App app = new(new() { Arguments = ["--batch", "--no-graphics"], Output = TextWriter.Null });
    readonly Layout map;
    readonly TrailMap wild;
    /// <summary>
    /// Both come from the same layout and picture, but only ground gets the extra blocks. The
    /// council platforms are tested on empty, because ground has the council bay blocked.
    /// </summary>
    readonly VillageGround ground, empty;
    readonly Dictionary<int, int> walked;
    readonly List<string> violations = [];
    readonly Vector2 bridge;
    readonly List<(string Asset, Vector2? Door)> doors;
    /// <summary>
    /// InBridgeGap reads this whenever it is asked, so switching it opens or closes the gap without
    /// building ground anew. The trail cells do not follow it.
    /// </summary>
    bool bridgeBroken;

    public MapAuditTests()
    {
        var assets = VillageAssets.Load(app.Resources);
        map = Json.Read<Layout>(assets.layout);
        wild = Json.Read<TrailMap>(assets.runeClearings);
        var (pixels, width, height) = (assets.paths.ReadPixels(), assets.paths.Width, assets.paths.Height);
        // The picture has four bytes a pixel and is read with its rows turned over: in a picture 4
        // high, y = 0 reads row 3. Whether the pixel's first byte is above 127 gives the answer.
        VillageGround Ground() => new(map, wild, [.. assets.hareTrails], (x, y) => pixels[((height - 1 - y) * width + x) * 4] > 127);
        (empty, ground) = (Ground(), Ground());
        ground.Block(CouncilFireBlocks);
        ground.Block(at => CouncilBayBlocks(at, CouncilFrontBay));
        ground.Block(WitchStallBlocks);
        bridge = Placed("RepairBridge").Select(each => new Vector2(each.x, each.y + 1)).First();
        ground.Block(InBridgeGap);

        // Each open cell is a place to stand while the bridge is whole; the village closes the gap when it is built.
        for (var node = 0; node < ground.trail.Length; node++)
            if (ground.trail[node] != 0) Need(ground.CanStand(ground.TrailPoint(node)), $"trail cell {ground.TrailPoint(node)} is open but nobody can stand there");
        // This has to wait until the cells were checked with the bridge whole. The walk below goes
        // by trail cells, so those in the gap are emptied before it starts; otherwise walked would
        // lead over the broken bridge.
        bridgeBroken = true;
        for (var node = 0; node < ground.trail.Length; node++)
            if (InBridgeGap(ground.TrailPoint(node))) ground.trail[node] = 0;
        walked = WalkFrom(start);
        // A door is the nearest trail point within 52 of a spot 8 further along y than the
        // workshop. With none in range it is null, which Reached answers with false.
        doors = [.. Placed(Workshops).Select(each => (each.asset, Approach(new(each.x, each.y + 8), 52)))];
    }

    public void Dispose() => app.Dispose();

    [Fact]
    public void PeopleAndWorkshopsCanBeReached()
    {
        Need(ground.CanStand(start), "the start point is blocked");
        var people = Placed(trades).ToList();
        Need(people.Count is >= 8 and <= 47, $"{people.Count} villagers, wanted 8 to 47");
        foreach (var person in people)
        {
            Need(person.clip.Length > 0 && Reached(At(person)), $"{person.asset} at {At(person)} cannot walk or has no clip");
            Need(Vector2.Distance(At(person), start) > 50, $"{person.asset} crowds the start point");
        }
        foreach (var trade in Trade.All)
            Need(Placed(trade.Drawing).Count() <= trade.People.Length, $"{trade.Drawing}: more villagers than names, add one to its People in Trade.cs");
        foreach (var (asset, door) in doors) Need(Reached(door), $"no way to the door of {asset}");
        foreach (var name in Workshops) Need(doors.Exists(door => door.Asset == name), $"no {name} stands in map.txt, and a trade works there");
        Need(Placed("Belfry").Count() == 1, "the belfry is found by its name");

        // Equipment, players and bystanders are laid out round these places.
        foreach (var (name, at) in ((string, Vector2)[])[("start", start), ("first torch", At(Placed("OilTorch").First())), ("belfry door", doors.First(door => door.Asset == "Belfry").Door!.Value)])
            Need(Ring(at, 52, 52).Count(way => ground.OpenSegment(at, way)) >= 5, $"too narrow round the {name}");
        Assert.Empty(violations);
    }

    [Fact]
    public void BrokenBridgeParts()
    {
        Need(Placed("RepairBridge").Count() == 1, "the bridge to mend is found by its name");
        // Forty straight crossings, with y from 46 down to 7 below the bridge's own. They start
        // and end 32 to either side, outside the gap's half width of 21, so a crossing has to pass
        // the whole gap.
        var banks = Enumerable.Range(0, 40).Select(row => (West: bridge + new Vector2(-32, row - 46), East: bridge + new Vector2(32, row - 46))).ToList();
        Need(!banks.Exists(bank => ground.OpenSegment(bank.West, bank.East)), "the broken bridge can be crossed");
        // The gap is open for this one question and closed again before the walk round it.
        bridgeBroken = false;
        var (west, east) = banks.Find(bank => ground.OpenSegment(bank.West, bank.East));
        bridgeBroken = true;
        // Find gives the default pair when no crossing is open, so a west bank of zero means that
        // none was found.
        Need(west != default, "the mended bridge cannot be crossed");
        // An east bank that was not reached counts as 0, so one comparison catches both a missing
        // way and one of 100 steps or fewer.
        Need(WalkFrom(west).GetValueOrDefault(ground.Node(east)) > 100, "the way round the broken bridge is short or missing");
        Assert.Empty(violations);
    }

    [Fact]
    public void NobodyWalksOnTheMillBrook()
    {
        foreach (var at in (Vector2[])[new(1250, 731), new(1260, 736)]) Need(!ground.CanStand(at), $"{at} is water");
        Assert.Empty(violations);
    }

    /// Rules set people down wherever one can stand, and nobody may be walled in there.
    [Fact]
    public void EveryPlaceToStandCanBeLeft()
    {
        var (width, open) = (map.width, new bool[map.width * map.height]);
        // Goes point by point, not by trail cell. Index i is column i % width in row i / width:
        // with a width of 100, index 205 is (5, 2).
        for (var i = 0; i < open.Length; i++) open[i] = ground.CanStand(new(i % width, i / width));
        var places = new Stack<int>([(int)start.X + (int)start.Y * width]);
        while (places.TryPop(out var place))
        {
            if (!open[place]) continue;
            // Closing a point also marks it as visited, so a point pushed by several neighbours is
            // handled once.
            open[place] = false;
            foreach (var next in (ReadOnlySpan<int>)[1, -1, width, -width]) places.Push(place + next);
        }
        // What is still open was not walked to. IndexOf gives -1 when nothing is left; any other
        // value is the first point of a walled-in pocket.
        var closed = Array.IndexOf(open, true);
        Need(closed < 0, $"no way leads from {closed % width}, {closed / width} into the village");
        Assert.Empty(violations);
    }

    [Fact]
    public void LightsFitTheirSlots()
    {
        // The set drops equal points, so a count below the array's length betrays a doubled
        // source.
        var sources = map.lightSources!.Select(each => (each.x, each.y)).ToHashSet();
        Need(map.lightSources!.Length <= 63 && sources.Count == map.lightSources.Length, "at most 63 light sources, no point twice");
        // Only posts whose clip is Lit need a source, and at an exact offset: a post at (100, 200)
        // needs one at (106, 196).
        foreach (var lamp in Placed("LampPost")) Need(lamp.clip != "Lit" || sources.Contains((lamp.x + 6, lamp.y - 4)), $"the lamp post at {At(lamp)} has no source");
        var torches = Placed("OilTorch").Select(At).ToList();
        Need(torches.Count is > 0 and <= 15, $"{torches.Count} torches, wanted 1 to 15");
        Need(torches.All(one => torches.All(other => one == other || Vector2.Distance(one, other) >= 45)), "two torches are closer than 45");
        Assert.Empty(violations);
    }

    [Fact]
    public void WorkAndTradeCanBeReached()
    {
        var torches = Placed("OilTorch").Select(At).ToList();
        // The index is also cast to JobPlace, so the order of VillageJobSites has to match the
        // enum.
        for (var place = 0; place < VillageJobSites.Length; place++)
        {
            var (name, at) = VillageJobSites[place];
            var spot = Approach(at, Reach, apartFromStones: true);
            Need(Reached(spot), $"{name} is out of reach");
            // Without a spot the distance is taken from (0, 0), so the loop can go on after the
            // failure noted above.
            if ((JobPlace)place is JobPlace.Bakehouse or JobPlace.EastBakehouse)
                Need(doors.Exists(door => door is { Asset: "Bakehouse", Door: { } oven } && Vector2.Distance(oven, spot ?? default) < 46), $"no oven near {name}");
            // Only these six places go on to the torch check.
            if ((JobPlace)place is not (JobPlace.Ferry or JobPlace.Granary or JobPlace.HerbClearing or JobPlace.NorthBridge or JobPlace.Quarn or JobPlace.Shrine)) continue;
            var torch = torches.MinBy(each => Vector2.Distance(each, at));
            Need(Vector2.Distance(torch, at) <= 45 && Reached(Approach(torch + new Vector2(0, 5), Reach, apartFromStones: true)), $"no torch in reach at {name}");
        }
        foreach (var counter in counters) Need(Reached(counter), $"the counter at {counter} is out of reach");
        // A cache moves to another of its places in the morning, so it needs two that can be
        // reached.
        foreach (var spots in SalvageSites) Need(spots.Count(spot => Reached(spot)) >= 2, $"the cache at {spots[0]} has fewer than two places");
        // Looks outward in rings of 0, 4, 8 and so on up to 24 and takes the first point where one
        // can stand. Only that point is asked for a way, so a farther one cannot save the roost.
        foreach (var roost in RoostPositions)
            Need(Enumerable.Range(0, 7).SelectMany(ring => Ring(roost, 4 * ring, 4 * ring)).Where(ground.CanStand).Take(1).Any(spot => Reached(spot)), $"the roost at {roost} is out of reach");
        Assert.Empty(violations);
    }

    [Fact]
    public void GuardsAndCouncilHaveTheirGround()
    {
        // A leg is sampled at 401 points, both ends included: a leg 200 long is tested at every
        // half unit.
        foreach (var route in PatrolRoutes)
            foreach (var (from, to) in Legs(route))
                Need(Enumerable.Range(0, 401).All(step => ground.CanStand(Vector2.Lerp(from, to, step / 400f))), $"the patrol from {from} to {to} is blocked");
        for (var seats = 2; seats <= 12; seats++)
            for (var seat = 0; seat < seats; seat++)
            {
                // Seats spread evenly over an ellipse, beginning at a quarter turn: of 4 seats,
                // seat 0 lies at (0, 45) from the fire and seat 1 at (-55, 0). The spots shift
                // with the number of seats, so each number is tried.
                var (sine, cosine) = MathF.SinCos(MathF.Tau * seat / seats + MathF.PI / 2);
                Need(Reached(councilFireAt + new Vector2(55 * cosine, 45 * sine)), $"seat {seat} of {seats} is out of reach");
            }
        Need(Ring(councilFireAt, 64, 52).All(ground.CanStand), "the way round the council fire is blocked");
        for (var platform = 0; platform < 7; platform++)
        {
            // Platforms stand three to a row, middle first, and a row is 43 lower in y than the
            // one before: platform 5 has 5 % 3 = 2 and 5 / 3 = 1, so it lies at (44, -43) from the
            // bay. Its whole field of 37 by 28 points must be free.
            var at = CouncilFrontBay + new Vector2((platform % 3) switch { 1 => -44, 2 => 44, _ => 0 }, -43 * (platform / 3));
            for (var y = -11; y <= 16; y++)
                for (var x = -18; x <= 18; x++)
                    Need(empty.CanStand(at + new Vector2(x, y)), $"no ground for platform {platform}");
        }
        Assert.Empty(violations);
    }

    [Fact]
    public void RuneClearingsLieApart()
    {
        var stones = wild.sites.Select(site => site.Point).ToList();
        var zones = wild.sites.CountBy(site => site.zone).ToList();
        Need(zones.Count >= 5 && zones.TrueForAll(zone => zone.Value >= 3), "five districts with three clearings each are wanted");
        foreach (var at in stones)
        {
            // Two areas are kept clear: a circle of 63 round the fire, and a strip with x less
            // than 74 from 912 and y from 955 to 1077.
            Need(Vector2.Distance(at, councilFireAt) >= 63 && !(Math.Abs(at.X - 912) < 74 && at.Y is >= 955 and <= 1077), $"{at} lies on council ground");
            Need(ground.CanStand(at) && Reached(at + new Vector2(0, 12)), $"{at} is out of reach");
            Need(!Placed("Fir", "BentFir", "Birch", "Oak", "Willow").Any(tree => Vector2.Distance(At(tree), at) < 60), $"a crown hides the altar at {at}");
            Need(PatrolRoutes.SelectMany(Legs).Min(leg => ToSegment(at, leg.From, leg.To)) >= 20, $"{at} lies on a patrol's road");
            // One clearing beyond 600 is enough here, whereas the next check holds against all the
            // others.
            Need(stones.Exists(other => Vector2.Distance(at, other) > 600), $"{at} has no clearing out of its sight");
            Need(stones.TrueForAll(other => other == at || Vector2.Distance(at, other) > 60), $"{at} has another clearing within reach");
        }
        Assert.Empty(violations);
    }

    /// <summary>
    /// Collects and goes on, so later checks still run. The text is built even when the check
    /// holds, so whatever it mentions must be readable in both cases.
    /// </summary>
    void Need(bool holds, string otherwise)
    {
        if (!holds) violations.Add(otherwise);
    }

    IEnumerable<Placement> Placed(params string[] names) => map.objects.Where(each => names.Contains(each.asset));
    static Vector2 At(Placement each) => new(each.x, each.y);

    bool InBridgeGap(Vector2 at) => bridgeBroken && Math.Abs(at.X - bridge.X) < 21 && at.Y >= bridge.Y - 47 && at.Y <= bridge.Y - 6;

    /// The nearest open point of the trails, as doors and job places are chosen.
    Vector2? Approach(Vector2 at, float reach, bool apartFromStones = false) =>
        Enumerable.Range(0, ground.trail.Length).Where(node => ground.trail[node] != 0).Select(ground.TrailPoint)
            .Where(point => Vector2.Distance(at, point) <= reach && ground.CanStand(point) && !(apartFromStones && wild.sites.Any(site => Vector2.Distance(site.Point, point) <= 23)))
            .OrderBy(point => Vector2.Distance(at, point)).Select(point => (Vector2?)point).FirstOrDefault();

    /// Every cell that can be reached over the trails, with its number of steps.
    Dictionary<int, int> WalkFrom(Vector2 from)
    {
        // Breadth first, so the number with which a cell is first entered is its fewest steps. The
        // dictionary doubles as the visited mark, because TryAdd refuses a cell it already has.
        var seen = new Dictionary<int, int> { [ground.Node(from)] = 0 };
        var queue = new Queue<int>(seen.Keys);
        while (queue.TryDequeue(out var node))
        {
            var (column, row) = (node % ground.trailWidth, node / ground.trailWidth);
            // A slanting step also needs both cells beside it open, so no corner is cut: from (4,
            // 4) to (5, 5), both (5, 4) and (4, 5) must be open. It counts as one step like a
            // straight one.
            foreach (var (x, y) in TrailSteps)
                if (ground.OpenNode(column + x, row + y) && (x == 0 || y == 0 || ground.OpenNode(column + x, row) && ground.OpenNode(column, row + y))
                    && seen.TryAdd(node + x + y * ground.trailWidth, seen[node] + 1)) queue.Enqueue(node + x + y * ground.trailWidth);
        }
        return seen;
    }

    /// <summary>
    /// A place need not lie on a trail cell. It counts when one of the 25 cells round it was walked
    /// and a straight open line leads there, so a cell behind a wall does not help.
    /// </summary>
    bool Reached(Vector2? place)
    {
        if (place is not { } at || !ground.CanStand(at)) return false;
        for (var y = -2; y <= 2; y++)
            for (var x = -2; x <= 2; x++)
                if (ground.Node(at) + x + y * ground.trailWidth is var node && walked.ContainsKey(node) && ground.OpenSegment(at, ground.TrailPoint(node))) return true;
        return false;
    }

    /// <summary>
    /// Eight points at eighth turns on an ellipse: with 64 and 52, step 0 is (64, 0) and step 2 is
    /// (0, 52) from the middle.
    /// </summary>
    static IEnumerable<Vector2> Ring(Vector2 middle, float across, float along) =>
        Enumerable.Range(0, 8).Select(step => middle + new Vector2(across * MathF.Cos(step * MathF.PI / 4), along * MathF.Sin(step * MathF.PI / 4)));

    /// <summary>
    /// The second list is the first moved on by one, which closes the round: A, B, C gives A to B,
    /// B to C and C to A.
    /// </summary>
    static IEnumerable<(Vector2 From, Vector2 To)> Legs(PatrolRoute route) => route.points.Zip([.. route.points[1..], route.points[0]]);

    /// <summary>
    /// Projects the point onto the line and clamps the share to the segment. For (3, 4) and a leg
    /// from (0, 0) to (10, 0) the share is 30 / 100, the nearest point (3, 0) and the distance 4.
    /// </summary>
    static float ToSegment(Vector2 at, Vector2 from, Vector2 to) =>
        Vector2.Distance(at, from + (to - from) * Math.Clamp(Vector2.Dot(at - from, to - from) / (to - from).LengthSquared(), 0, 1));
}
