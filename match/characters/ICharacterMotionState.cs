using System.Numerics;

namespace Pelmora.Match;

/// How a character moves right now, whoever knows it: its motor, the network or a spectator's view.
public interface ICharacterMotionState
{
    Vector2 Velocity { get; }
    FacingDirection Facing { get; }
    bool IsMoving { get; }
    float MaxSpeed { get; }
}

public enum FacingDirection { Down, DownRight, Right, UpRight, Up, UpLeft, Left, DownLeft }
