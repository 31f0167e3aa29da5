namespace Pelmora.Village;

public enum Species { Hare, Bird, Firefly }

/// A wild animal. Its state stays in memory when it leaves only as long as its figure does.
public sealed class Animal(Species species, int networkId, int drawingKind, Motion idle, Motion travel, SpriteRenderer ink, Vector2 at)
{
    public readonly Species species = species;

    /// Its name on the wire, and the place of its drawing among `NetSpecies`.
    public readonly int networkId = networkId, drawingKind = drawingKind;
    public readonly Motion idle = idle, travel = travel;
    public readonly SpriteRenderer ink = ink;
    public Motion? hop, gather;
    public Motion currentPose = idle;

    /// The pose on the wire.
    public int PoseNumber
    {
        get => currentPose == travel ? 1 : currentPose == hop ? 2 : currentPose == gather ? 3 : 0;
        set => currentPose = value switch { 1 => travel, 2 => hop, 3 => gather, _ => null } ?? idle;
    }

    public double poseTime, crouchTime, depart, decide, fright;

    public Vector2 at = at, home = at, destination = at;

    /// Where it looks, or how a fleeing firefly drifts.
    public Vector2 drift = Vector2.UnitX;
    public float phase, lift, fade = 1;
    public bool fleeing;

    /// A hare's way: the points still to come, and the bound it is in.
    public readonly List<Vector2> route = [];
    public int waypoint, landingWaypoint, cornerChoice;
    public float boundDistance, distanceAtSegmentStart;
    public double boundDuration;
    public Vector2 segmentStart;

    public bool OnTheWay => waypoint < route.Count;
}
