using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Match;

/// Who a character is, which room it stands in, and what drives its motor.
[Priority(-100)]
public sealed class HobrinCharacter : Component
{
    /// From the drawn feet to the centre of the capsule: eye, reach, room and body position are there.
    public static readonly Vector2 CapsuleOffset = new(0, 0.46f);

    /// Narrower than the gap between two spawn places, and with room to spare in a passage 1.2 high.
    public static readonly Vector2 CapsuleSize = new(0.4f, 0.6f);

    CharacterMotor2D? motor;
    ICharacterMotionState? motionState;
    IMovementInputSource? commands;

    /// Made up when nobody gave one.
    public string HobrinId { get; private set; } = "";
    public string RoomId { get; set; } = "";
    public CharacterRole Role { get; set; }

    public void SetInputSource(IMovementInputSource? source) => commands = source;
    public void SetMotionState(ICharacterMotionState? state) => motionState = state;

    public void SetIdentity(string id)
    {
        if (string.IsNullOrWhiteSpace(id)) throw new ArgumentException("Hobrin ID cannot be empty.", nameof(id));
        HobrinId = id;
    }

    public CharacterState CaptureState()
    {
        var at = SceneObject.Position;
        var motion = motionState ?? motor;
        return new(HobrinId, new(at.X, at.Y), motion?.Velocity ?? default, RoomId, motion?.Facing ?? default, motion?.IsMoving ?? false, Role, InteractionState.None);
    }

    protected override void OnWake()
    {
        if (string.IsNullOrWhiteSpace(HobrinId)) HobrinId = Ids.New();
        motor = SceneObject.Get<CharacterMotor2D>();
    }

    protected override void OnUpdate() => motor?.SetDesiredMovement(commands?.ReadMovement() ?? Vector2.Zero);
}
