using System.Numerics;

namespace Pelmora.Engine.Input;

public enum InputKind { KeyDown, KeyUp, Text, Composition, PointerMove, PointerDown, PointerUp, Wheel, PointerLeave, PointerCancel }

/// One thing that happened to keyboard or mouse, in the order in which it happened.
public readonly record struct InputEvent(InputKind Kind)
{
    public Key Key { get; init; }

    /// The letter that the key means on this person's keyboard, small and Latin also on a Russian one: shortcuts go by it.
    public char Letter { get; init; }

    public Modifiers Modifiers { get; init; }
    public bool Repeat { get; init; }

    /// What was written, or what is being composed; an empty composition has been given up.
    public string Text { get; init; } = "";

    /// The caret within a composition.
    public int Caret { get; init; }

    /// Screen pixels, y from the bottom.
    public Vector2 Position { get; init; }

    /// 0 left, 1 middle, 2 right.
    public int Button { get; init; }

    /// 2 for the second press of a double click, and so on.
    public int Clicks { get; init; }

    /// 120 for each notch; up is positive.
    public float Wheel { get; init; }
}
