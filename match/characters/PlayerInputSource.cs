using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Input;

namespace Pelmora.Match;

/// The movement that a person enters. It rests while something else takes the keys or the window has no focus.
public sealed class PlayerInputSource : Component, IMovementInputSource
{
    InputAction move = null!;

    public bool TextEntryFocused { get; set; }

    /// Says whether something else takes the keys now: an interface, where there is one.
    public Func<bool> InterfaceCaptured { get; set; } = static () => false;

    /// Not shortened: a diagonal of two keys is longer than 1.
    public Vector2 ReadMovement() =>
        ActiveAndEnabled && App.Focused && !TextEntryFocused && !InterfaceCaptured() ? move.Value : default;

    protected override void OnWake() => move = App.Input.Action("Player/Move");
    protected override void OnEnable() => move.Enabled = true;
    protected override void OnDisable() => move.Enabled = false;
}
