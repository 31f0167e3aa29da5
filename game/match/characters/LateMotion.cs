using System.Numerics;
using Pelmora.Net;

namespace Pelmora.Match;

/// How somebody else's character moves, told as late as its place is shown. Else it would walk on the spot before it sets
/// out, and slide on after it has stopped.
sealed class LateMotion(float maxSpeed) : ICharacterMotionState
{
    readonly Queue<(double Time, Vector2 Velocity, FacingDirection Facing)> coming = new(64);

    public Vector2 Velocity { get; private set; }
    public FacingDirection Facing { get; private set; }
    public bool IsMoving => CharacterMotor2D.Moves(Velocity);
    public float MaxSpeed => maxSpeed;

    /// Every frame: what is known now.
    public void Take(Vector2 velocity, FacingDirection facing, double now)
    {
        if (coming.Count == 0) Facing = facing;
        coming.Enqueue((now + ReplicatedPlace.Late, velocity, facing));
        while (coming.Peek().Time <= now) (_, Velocity, Facing) = coming.Dequeue();
    }
}
