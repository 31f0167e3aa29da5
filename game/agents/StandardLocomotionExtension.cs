/*
 * Offers the character's place, motion and movement command under the standard names. Both
 * observations use the authoritative values, not the drawn position, and are null when the state
 * is not fresh.
 */
using Hobrin;
using Hobrin.Protocol.Core.V1;
using Hobrin.Protocol.Standard.V1;

namespace Pelmora.Game;

/// Where the character is, how it moves, and where the agent wants it to go.
sealed class StandardLocomotionExtension(PelmoraGameAdapter game) : IHobrinExtension
{
    public ExtensionPackage Package { get; } = HobrinStandardExtensionPackage.Create(required: true);

    public void Register(IHobrinExtensionRegistrar registry)
    {
        registry.RegisterObservation("hobrin.standard.transform2d", "Coherent server-simulated position and facing from an owner physics snapshot.", _ => Place());
        registry.RegisterObservation("hobrin.standard.motion2d", "Velocity and movement flag from the same authoritative physics snapshot.", _ => Motion());
        // Movement is a lasting intent, so it uses Latest; the game's other commands are Ordered.
        registry.RegisterCommand<Locomotion2DCommand>("hobrin.standard.locomotion2d", "Latest normalized movement intent for the owned multiplayer character.",
            game.Move, CommandDelivery.Latest);
    }

    Transform2DObservation? Place()
    {
        if (!game.HasFreshState) return null;
        var at = game.Character.AuthoritativePosition;
        // Facing counts eighths of a turn, starting at negative Y. 0 gives (0, -1), 1 gives about
        // (0.71, -0.71), 2 gives (1, 0) and 4 gives (0, 1).
        var (sin, cos) = MathF.SinCos((int)game.Character.AuthoritativeFacing * MathF.PI / 4);
        return new() { X = at.X, Y = at.Y, FacingX = sin, FacingY = -cos };
    }

    Motion2DObservation? Motion()
    {
        if (!game.HasFreshState) return null;
        var velocity = game.Character.AuthoritativeVelocity;
        return new() { VelocityX = velocity.X, VelocityY = velocity.Y, IsMoving = CharacterMotor2D.Moves(velocity) };
    }
}
