using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Shows a character's motion as walking or standing pictures. A walk keeps its phase through turns.
public sealed class CharacterAnimationView : Component
{
    const float SlowestWalk = 0.25f;

    static readonly string[] walking = [.. Enum.GetNames<FacingDirection>().Select(name => "Base Layer.Walk_" + name)];
    static readonly string[] standing = [.. Enum.GetNames<FacingDirection>().Select(name => "Base Layer.Idle_" + name)];

    SpriteAnimator? animator;
    SpriteRenderer? spriteRenderer;
    ICharacterMotionState? motionState;
    FacingDirection currentFacing;
    bool started, currentWalking, idleWasHeld;

    /// Whose motion counts when nobody sets another.
    public NetworkCharacter? Character { get; set; }

    /// The setting for reduced motion then also stops the small movements of a standing figure.
    public bool RespectReducedIdleMotion { get; set; }

    public void SetMotionState(ICharacterMotionState? state) => motionState = state;

    protected override void OnWake()
    {
        animator = SceneObject.Get<SpriteAnimator>();
        spriteRenderer = SceneObject.Get<SpriteRenderer>();
    }

    protected override void OnUpdate()
    {
        if ((motionState ?? Character?.SeenMotion) is not { } motion || animator is null || spriteRenderer is null) return;
        var moves = motion.IsMoving;
        var held = !moves && RespectReducedIdleMotion && PelmoraUI.ReducedMotion;
        spriteRenderer.FlipX = motion.Facing is FacingDirection.UpLeft or FacingDirection.DownLeft;
        var facing = Unmirrored(motion.Facing);

        if (!started || facing != currentFacing || moves != currentWalking || held && !idleWasHeld)
        {
            var share = started && moves && currentWalking ? animator.Share % 1 : 0;
            animator.Play((moves ? walking : standing)[(int)facing], share);
            (started, currentFacing, currentWalking) = (true, facing, moves);
        }
        idleWasHeld = held;
        animator.Speed = moves ? Math.Clamp(motion.Velocity.Length() / motion.MaxSpeed, SlowestWalk, 1) : held ? 0 : 1;
    }

    /// Left has drawings of its own; the two slanted left ones are the right ones mirrored.
    static FacingDirection Unmirrored(FacingDirection facing) => facing switch
    {
        FacingDirection.UpLeft => FacingDirection.UpRight,
        FacingDirection.DownLeft => FacingDirection.DownRight,
        _ => facing,
    };
}
