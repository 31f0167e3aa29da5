using System.Numerics;
using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

/// An event runs down from the root to its target, then bubbles up again.
public enum EventPhase { Up, Down }

public abstract class UiEvent
{
    public Element Target { get; internal set; } = null!;
    public bool Stopped { get; private set; }
    public bool DefaultPrevented { get; private set; }

    /// A control has used the event; those above it leave it alone.
    internal bool Used { get; set; }

    /// Whether it is handed to elements above and below its target.
    internal virtual bool Travels => true;

    /// Whether switched-off elements are passed over.
    internal virtual bool NeedsEnabled => false;

    /// No further handler sees the event. What the target does by itself still happens.
    public void Stop() => Stopped = true;

    /// The target does nothing by itself. Further handlers still see the event.
    public void PreventDefault() => DefaultPrevented = true;
}

public abstract class PointerEvent : UiEvent
{
    /// In the panel's coordinates, y down.
    public Vector2 Position { get; internal init; }
    public int Button { get; internal init; }

    /// 2 for the second press of a double click, and so on.
    public int Clicks { get; internal init; }
    public Modifiers Modifiers { get; internal init; }
    internal override bool NeedsEnabled => true;
}

public sealed class PointerDownEvent : PointerEvent;
public sealed class PointerMoveEvent : PointerEvent;
public sealed class PointerUpEvent : PointerEvent;

/// Each element that the pointer comes to lie over gets one of its own.
public sealed class PointerEnterEvent : PointerEvent
{
    internal override bool Travels => false;
    internal override bool NeedsEnabled => false;
}

public sealed class PointerLeaveEvent : PointerEvent
{
    internal override bool Travels => false;
    internal override bool NeedsEnabled => false;
}

public sealed class ClickEvent : UiEvent { internal override bool NeedsEnabled => true; }

public sealed class WheelEvent : UiEvent
{
    public Vector2 Position { get; internal init; }

    /// 120 a notch, above 0 away from the user.
    public float Delta { get; internal init; }
}

public sealed class KeyDownEvent : UiEvent
{
    public Key Key { get; internal init; }

    /// What the key means on this person's keyboard, small and Latin: "copy" is the key with the C.
    public char Letter { get; internal init; }
    public Modifiers Modifiers { get; internal init; }
    public bool Repeated { get; internal init; }
    public bool Shift => (Modifiers & Modifiers.Shift) != 0;
    public bool Control => (Modifiers & Modifiers.Control) != 0;
    public bool Alt => (Modifiers & Modifiers.Alt) != 0;
    public bool Command => (Modifiers & Modifiers.Command) != 0;

    /// Held with one of these a key means something else than by itself.
    internal bool Shortcut => Control || Alt || Command;
}

public sealed class FocusInEvent : UiEvent;
public sealed class FocusOutEvent : UiEvent;

/// The user changed a field's value; it bubbles, so that a form can listen once for all of its fields.
public sealed class ChangeEvent : UiEvent;
