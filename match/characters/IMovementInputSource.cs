using System.Numerics;

namespace Pelmora.Match;

/// Where a character's movement comes from: a person, an agent, a test, or on the server the remote owner.
public interface IMovementInputSource
{
    /// The wanted movement, 0 to 1 long; whoever uses it shortens what is longer.
    Vector2 ReadMovement();
}
