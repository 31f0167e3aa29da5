namespace Pelmora.Village;

/// A resident's satchel and everything that happens to it. Times are level times.
public sealed class PocketOwner
{
    public readonly QuarnSatchel bag = new();
    public Resident? focus, markedBy;
    public Vector2 home, destination, lastStep, trailStep, flightTarget;
    public double nextErrand, walkingClock, markEnd, markLength, snareEnd, snareLength, fedEnd, shotReady, lungeReady, hurtAt;
    public double flightStarted, flightUntil, flightReady, dazzledUntil;
    public bool trailStarted, flightArrived, wounded, patrolBleeding, lost, leftFoot, scentLeftFoot, seeded, flightShrouded;
    public int repels, coins = 3;

    /// Its prints on the ground.
    public int scentPrints, saltPrints, flourPrints;
    public QuarnItem markKind, restraint;
    public SpriteRenderer? hand, flightInk;
    public float beforeFlightAlpha;

    public void RemoveDrawings()
    {
        hand?.SceneObject.Destroy();
        flightInk?.SceneObject.Destroy();
    }
}
