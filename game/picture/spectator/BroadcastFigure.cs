/*
 * Draws one participant in a spectator's view from the latest state received. Show takes over each
 * new state, and the motion animation reads velocity and facing back from it through
 * ICharacterMotionState. Animate adds the brief squash after an impulse. The picture hangs below
 * root, but the nameplate lives in the interface's world layer, so Remove has to take away both.
 */
using System.Globalization;
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// Somebody in a spectator's view, dressed as the players see him.
sealed class BroadcastFigure : ICharacterMotionState
{
    const double ImpulseSeconds = 0.18;
    const float Impulse = 0.08f;

    readonly SceneObject root, visual;
    readonly CrewFigure figure;
    BroadcastHobrin hobrin;

    public BroadcastFigure(SceneObject above, AtmosphericArtCatalog art, BroadcastHobrin first)
    {
        hobrin = first;
        root = above.Scene.Create("Permitted broadcast avatar", above);
        visual = above.Scene.Create("Visual", root);
        figure = new(art, visual.Add<SpriteRenderer>(), CrewFigure.Upright);
        visual.Add<SpriteAnimator>(animator => animator.Frames = art.characterController);
        visual.Add<CharacterAnimationView>(view => view.RespectReducedIdleMotion = true).SetMotionState(this);
        // The first 16 hex digits make the number, so the same id gives the same order each time.
        // A shorter id or another character there throws.
        Order = ulong.Parse(first.HobrinId.AsSpan(0, 16), NumberStyles.AllowHexSpecifier, CultureInfo.InvariantCulture);
        if (PelmoraUI.WorldLayer is not { } layer) return;
        Name = new(layer) { Text = first.DisplayName };
    }

    public Nameplate? Name { get; }

    /// Decides whose name label takes its place first.
    public ulong Order { get; }

    /// Since when he is pressed together, in real time.
    public double ImpulseAt { get; set; } = -100;

    public Vector3 Feet => root.Position;

    public Vector2 Velocity => new(hobrin.VelocityX, hobrin.VelocityY);
    public FacingDirection Facing => (FacingDirection)hobrin.Facing;
    public bool IsMoving => CharacterMotor2D.Moves(Velocity);
    public float MaxSpeed => 2.6f;

    public void Show(BroadcastHobrin now)
    {
        hobrin = now;
        root.Position = new(new Vector2(now.X, now.Y) - HobrinCharacter.CapsuleOffset, 0);
        figure.Wear((int)now.CosmeticIndex);
        figure.Mark.Enabled = CrewFigure.ShowsChest(Facing);
    }

    public void Animate(double now)
    {
        var age = now - ImpulseAt;
        // Half a sine wave: halfway, at 0.09 s, the figure is 1.08 wide and 0.92 high, and at both
        // ends it is back to 1.
        var pressed = age is >= 0 and < ImpulseSeconds && !PelmoraUI.ReducedMotion ? Impulse * MathF.Sin(MathF.PI * (float)(age / ImpulseSeconds)) : 0;
        // Scaling visual and not root leaves Feet where it is.
        visual.LocalScale = new(1 + pressed, 1 - pressed, 1);
    }

    /// At once: destroying alone would leave him in the picture of this frame.
    public void Remove()
    {
        Name?.Label.Remove();
        root.Active = false;
        root.Destroy();
    }
}
