namespace Pelmora.Village;

/// Shortest routes over the trail grid, for the hunter and the hares. One search at a time.
public sealed class TrailSearch(VillageGround ground)
{
    readonly int[] queue = new int[ground.trail.Length];
    readonly int[] parentNode = new int[ground.trail.Length];
    readonly int[] visited = new int[ground.trail.Length];
    int searchId;

    /// Fills `route` with the points from the first cell to the target's cell or, when that is out of reach or
    /// `most` cells have been taken, to the nearest one found. Any cell closer than `near` to the target will do.
    public void Find(int first, Vector2 target, float near, int most, Func<Vector2, bool> blocked, List<Vector2> route)
    {
        route.Clear();
        var goal = ground.Node(target);
        var end = first;
        var nearest = Vector2.DistanceSquared(ground.TrailPoint(first), target);
        searchId++;
        visited[first] = searchId;
        parentNode[first] = -1;
        queue[0] = first;
        for (int taken = 0, waiting = 1; taken < waiting && taken < most; taken++)
        {
            var cell = queue[taken];
            if (cell == goal || Vector2.DistanceSquared(ground.TrailPoint(cell), target) < near * near)
            {
                end = cell;
                break;
            }
            var (x, y) = (cell % ground.trailWidth, cell / ground.trailWidth);
            foreach (var (dx, dy) in TrailSteps)
            {
                if (!ground.OpenNode(x + dx, y + dy)) continue;
                if (dx != 0 && dy != 0 && !(ground.OpenNode(x + dx, y) && ground.OpenNode(x, y + dy))) continue;
                var next = x + dx + (y + dy) * ground.trailWidth;
                if (visited[next] == searchId) continue;
                visited[next] = searchId;
                var point = ground.TrailPoint(next);
                if (blocked(point)) continue;
                parentNode[next] = cell;
                queue[waiting++] = next;
                var distance = Vector2.DistanceSquared(point, target);
                if (distance >= nearest) continue;
                nearest = distance;
                end = next;
            }
        }
        for (var cell = end; cell >= 0; cell = parentNode[cell]) route.Add(ground.TrailPoint(cell));
        route.Reverse();
    }
}
