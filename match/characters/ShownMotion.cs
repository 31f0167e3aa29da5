using System.Numerics;
using Pelmora.Net;

namespace Pelmora.Match;

/// How somebody else's character is seen to move. Its place is shown later than the server's word about its speed comes:
/// by that word it would walk on the spot before it sets out, and slide on after it has stopped.
sealed class ShownMotion(NetworkCharacter character, ReplicatedPlace place) : ICharacterMotionState
{
    public Vector2 Velocity => place.Velocity;
    public bool IsMoving => CharacterMotor2D.Moves(Velocity);
    public FacingDirection Facing => IsMoving ? CharacterMotor2D.FacingFor(Velocity) : character.Facing;
    public float MaxSpeed => character.MaxSpeed;
}
