using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;

namespace Pelmora.Match;

/// Turns a wanted movement into the velocity of a body. The server runs it; an owner's prediction uses the same rules.
public sealed class CharacterMotor2D : Component, ICharacterMotionState
{
    const float DegreesPerRadian = 57.29578f;

    Body? body;
    Vector2 desiredMovement;

    public float MaxSpeed { get; set; } = 2.6f;
    public float Acceleration { get; set; } = 22;
    public float Deceleration { get; set; } = 30;

    public FacingDirection Facing { get; private set; }
    public Vector2 Velocity => body?.Velocity ?? default;
    public bool IsMoving => Moves(Velocity);
    public Vector2 Position => new(SceneObject.Position.X, SceneObject.Position.Y);

    /// Clockwise from down; a direction half-way between two goes to the even one.
    public static FacingDirection FacingFor(Vector2 input)
    {
        var eighths = MathF.Atan2(input.X, -input.Y) * DegreesPerRadian / 45;
        return (FacingDirection)(((int)MathF.Round(eighths, MidpointRounding.ToEven) + 8) % 8);
    }

    /// Anything but a finite vector counts as no movement, and a vector longer than 1 is shortened to 1.
    public static Vector2 Bounded(Vector2 input)
    {
        if (!float.IsFinite(input.X) || !float.IsFinite(input.Y)) return default;
        return input.LengthSquared() > 1 ? Vector2.Normalize(input) : input;
    }

    /// Slower than this nobody walks.
    public static bool Moves(Vector2 velocity) => velocity.LengthSquared() > 0.0025f;

    /// Only an intent of some size turns the character.
    public static bool Turns(Vector2 input) => input.LengthSquared() > 0.01f;

    public void SetDesiredMovement(Vector2 movement)
    {
        desiredMovement = Bounded(movement);
        if (Turns(desiredMovement)) Facing = FacingFor(desiredMovement);
    }

    public Vector2 StepVelocity(Vector2 current, Vector2 input, double seconds)
    {
        var target = input * MaxSpeed;
        var difference = target - current;
        var length = difference.Length();
        var change = (float)((input.LengthSquared() > 0.0001f ? Acceleration : Deceleration) * seconds);
        return length == 0 || change >= 0 && length <= change ? target : current + difference / length * change;
    }

    public void Halt()
    {
        desiredMovement = default;
        if (body is not null) body.Velocity = default;
    }

    protected override void OnWake() => body = SceneObject.Get<Body>();

    protected override void OnFixedStep()
    {
        if (body is not null) body.Velocity = StepVelocity(body.Velocity, desiredMovement, Clock.FixedStep);
    }

    protected override void OnDisable() => Halt();
}
