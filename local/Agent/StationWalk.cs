using System.Numerics;

namespace Pelmora.Local;

/// Finds the way about the station of the social match: the bridge tells nothing of walls. All points are the middle of a body.
sealed class StationWalk
{
    const float Near = 0.5f, Narrowest = 0.5f, SmallestRoom = 2;
    const long Patience = 800, Detour = 500;

    static readonly (Vector2 Min, Vector2 Max)[] floors = StationFloors.Social;

    /// What comes next is on top.
    readonly Stack<Vector2> way = [];
    Vector2 end;
    float least;
    long since, aside;
    int side = -1;

    /// Which way to go now; none when it is there.
    public Vector2 Toward(Vector2 place, Vector2 here, long now)
    {
        if (Vector2.Distance(here, place) < Near) return default;
        if (way.Count == 0 || Vector2.Distance(place, end) > Near) Plan(here, place, now);
        while (way.Count > 1 && Vector2.Distance(here, way.Peek()) < Near)
        {
            way.Pop();
            (least, since) = (float.MaxValue, now);
        }
        var line = (way.Count > 1 ? way.Peek() : place) - here;
        var distance = line.Length();
        if (distance < least - 0.1f) (least, since) = (distance, now);
        // Somebody stands in the way: round him on the right, and next time on the left.
        else if (now - since > Patience) (least, since, aside, side) = (float.MaxValue, now + Detour, now + Detour, -side);
        line /= distance;
        return now < aside ? Vector2.Normalize(line + side * new Vector2(line.Y, -line.X)) : line;
    }

    void Plan(Vector2 from, Vector2 to, long now)
    {
        way.Clear();
        (end, least, since) = (to, float.MaxValue, now);
        way.Push(to);
        var start = FloorAt(from);
        if (Lead(start, start, FloorAt(to)) && way.Count > 1) PassThrough(start);
    }

    /// Puts the doorways on the way, and says whether there is one. The station has no round ways.
    bool Lead(int floor, int before, int goal)
    {
        if (floor == goal) return true;
        for (var next = 0; next < floors.Length; next++)
        {
            if (next == floor || next == before || Doorway(floors[floor], floors[next]) is not { } door || !Lead(next, floor, goal)) continue;
            PassThrough(next);
            way.Push(door);
            return true;
        }
        return false;
    }

    /// Things stand in a room: only from its middle the way is free to all of it.
    void PassThrough(int floor)
    {
        var (min, max) = floors[floor];
        if (max.X - min.X > SmallestRoom && max.Y - min.Y > SmallestRoom) way.Push((min + max) / 2);
    }

    static Vector2? Doorway((Vector2 Min, Vector2 Max) one, (Vector2 Min, Vector2 Max) other)
    {
        var (low, high) = (Vector2.Max(one.Min, other.Min), Vector2.Min(one.Max, other.Max));
        var opening = high - low;
        return Math.Min(opening.X, opening.Y) >= 0 && Math.Max(opening.X, opening.Y) > Narrowest ? (low + high) / 2 : null;
    }

    static int FloorAt(Vector2 point)
    {
        var nearest = 0;
        for (var floor = 1; floor < floors.Length; floor++) if (Away(floor) < Away(nearest)) nearest = floor;
        return nearest;

        float Away(int floor) => Vector2.DistanceSquared(point, Vector2.Clamp(point, floors[floor].Min, floors[floor].Max));
    }
}
