namespace Pelmora.Village;

/// The numbers travel on the wire.
public enum PatrolPhase : byte { Walk, Aim, Chase, Fire, Reload }

/// One of the two guards of a route. Times are level times.
public sealed class PatrolGuard(byte id, Vector2 position, Vector2 look, double now)
{
    /// Twice the number of its route, and one more for the second of the pair, who keeps the distance.
    public readonly byte id = id;
    public Vector2 position = position, look = look, shotPoint, lastSeen;
    public PatrolPhase phase;
    public double phaseAt = now, nextSearch = now + 0.021 * id, chaseUntil, restartAt, blockedSince = -1;
    public bool moving, triedChase;
    public PatrolGuard? partner;

    /// The corner of the route that it heads for, and which way round it walks.
    public int nextCorner, routeDirection = 1;
    public Resident? target;

    /// The way back to the route after a pursuit, from its beginning.
    public readonly List<Vector2> backtrack = new(24);

    /// A guest moves it from where it was to where the last snapshot saw it.
    public bool onSnapshot;
    public Vector2 from, to, toLook;
    public double snapshotAt, snapshotDuration;

    public void SetPatrolPhase(PatrolPhase next, double now) => (phase, phaseAt) = (next, now);
}
