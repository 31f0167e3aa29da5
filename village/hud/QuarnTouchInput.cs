using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Turns fingers into what the game reads everywhere: held keys, a mouse, and a stick to walk with.
/// Each frame the layouts offer a stick and buttons, then `Poll` looks where the fingers are. In HUD units, y down.
public sealed class QuarnTouchInput(Devices devices)
{
    /// How far the stick can be pulled; the first part of the way does nothing yet.
    public const float Travel = 31;
    const float DeadPart = 0.12f, RingHalf = 42;

    /// Where the mouse is while no finger points.
    static readonly Vector2 Away = new(-10000);

    readonly Contact[] fingers = new Contact[16];
    readonly Button[] buttons = new Button[20];
    readonly Key[] keys = new Key[16];
    Vector2 restingOrigin, dragOrigin, lastPointer = Away, published = Away;
    Rect stickArea, stickRingBounds;
    int mode = -1;
    bool pointerMoved, pointing;

    enum Owner { None, Stick, Button, Pointer, Ignored }

    record struct Contact(int id, Owner owner, Key key, bool seen);

    /// Without a glyph it is not seen; without a key it leads to the next page.
    public readonly record struct Button(Rect area, Key key, string? glyph, string label);

    public int ButtonCount { get; private set; }
    public Rect Surface { get; private set; }
    public float Scale { get; private set; }
    public bool StickVisible { get; private set; }
    public Vector2 StickOrigin { get; private set; }

    /// From 0 to 1 long.
    public Vector2 Stick { get; private set; }
    public int Page { get; private set; }

    public Button GetButton(int i) => buttons[i];

    /// Whether a finger holds this key.
    public bool Down(Key key) => key != Key.None && Array.IndexOf(keys, key) >= 0;

    /// Begins a frame's layout. Another mode forgets all fingers.
    public void Layout(int nextMode, bool stickVisible, Vector2 stickOrigin, Rect walkArea)
    {
        if (nextMode != mode)
        {
            Clear();
            (Page, mode) = (0, nextMode);
        }
        (restingOrigin, StickVisible, stickArea) = (stickOrigin, stickVisible, walkArea);
        stickRingBounds = new(RingHalf, walkArea.Y, Math.Max(walkArea.EndX - RingHalf, RingHalf) - RingHalf, walkArea.Height - RingHalf);
        if (!stickVisible || (Stick == default && !Owns(Owner.Stick))) ReleaseStick();
        ButtonCount = 0;
    }

    public void Add(Rect area, Key key, string? glyph, string label = "") => buttons[ButtonCount++] = new(area, key, glyph, label);

    public void LimitPage(int totalPages)
    {
        if (totalPages < 2 || Page >= totalPages) Page = 0;
    }

    public void Poll(Rect safeArea, float scale, Action cancelPointer)
    {
        (Surface, Scale, pointerMoved) = (safeArea, scale, false);
        foreach (ref var finger in fingers.AsSpan()) finger.seen = false;
        if (devices.Touchscreen is { } screen)
            for (var i = 0; i < screen.Touches.Count; i++)
            {
                var touch = screen.Touches[i];
                Track(touch, new((touch.Position.X - safeArea.X) / scale, (safeArea.EndY - touch.Position.Y) / scale), cancelPointer);
            }
        for (var i = 0; i < fingers.Length; i++)
            if (fingers[i] is { owner: not Owner.None, seen: false }) Release(i, cancelPointer);
        Publish();
    }

    /// Nothing is touched any more, and nothing held.
    public void Clear()
    {
        Array.Clear(fingers);
        ReleaseStick();
        lastPointer = Away;
        pointerMoved = false;
        Publish();
    }

    void Track(in Touch touch, Vector2 hud, Action cancelPointer)
    {
        var (slot, free) = (-1, -1);
        for (var i = 0; i < fingers.Length && slot < 0; i++)
        {
            if (fingers[i].owner == Owner.None) free = free < 0 ? i : free;
            else if (fingers[i].id == touch.Id) slot = i;
        }
        if (slot < 0)
        {
            if (touch.Phase is not TouchPhase.Began || free < 0) return;
            fingers[slot = free] = Capture(touch.Id, hud);
        }
        ref var finger = ref fingers[slot];
        finger.seen = true;
        if (finger.owner == Owner.Pointer) (lastPointer, pointerMoved) = (touch.Position, true);
        if (touch.Phase is TouchPhase.Ended or TouchPhase.Cancelled) Release(slot, touch.Phase is TouchPhase.Cancelled ? cancelPointer : null);
        else if (finger.owner == Owner.Stick && StickVisible) Pull(hud);
    }

    /// Pulled too far, the stick follows the finger.
    void Pull(Vector2 hud)
    {
        var pull = hud - dragOrigin;
        if (pull.Length() > Travel) pull *= Travel / pull.Length();
        dragOrigin = hud - pull;
        StickOrigin = Vector2.Clamp(dragOrigin, new(stickRingBounds.X, stickRingBounds.Y), new(stickRingBounds.EndX, Math.Max(stickRingBounds.Y, stickRingBounds.EndY)));
        var strength = Math.Clamp((pull.Length() / Travel - DeadPart) / (1 - DeadPart), 0, 1);
        Stick = strength == 0 ? default : Vector2.Normalize(pull) * strength;
    }

    /// Whom a new finger belongs to, for all of its life.
    Contact Capture(int id, Vector2 hud)
    {
        for (var i = 0; i < ButtonCount; i++)
        {
            if (!buttons[i].area.Contains(hud)) continue;
            if (buttons[i].key == Key.None) Page++;
            return new(id, Owner.Button, buttons[i].key, false);
        }
        if (StickVisible && stickArea.Contains(hud))
        {
            if (Owns(Owner.Stick)) return new(id, Owner.Ignored, Key.None, false);
            dragOrigin = hud;
            return new(id, Owner.Stick, Key.None, false);
        }
        return new(id, Owns(Owner.Pointer) ? Owner.Ignored : Owner.Pointer, Key.None, false);
    }

    bool Owns(Owner owner)
    {
        foreach (var finger in fingers)
            if (finger.owner == owner) return true;
        return false;
    }

    void Release(int slot, Action? cancelPointer)
    {
        if (fingers[slot].owner == Owner.Stick) ReleaseStick();
        if (fingers[slot].owner == Owner.Pointer) cancelPointer?.Invoke();
        fingers[slot] = default;
    }

    void ReleaseStick() => (Stick, StickOrigin) = (default, restingOrigin);

    /// Moves the current keyboard and mouse to where the fingers have them; only what has changed.
    void Publish()
    {
        for (var i = 0; i < fingers.Length; i++)
        {
            var (before, now) = (keys[i], fingers[i].owner == Owner.Button ? fingers[i].key : Key.None);
            if (before == now) continue;
            var held = Down(now);
            keys[i] = now;
            if (before != Key.None && !Down(before)) devices.Keyboard?.Release(before);
            if (now != Key.None && !held) devices.Keyboard?.Press(now);
        }
        var points = Owns(Owner.Pointer);
        if (!points && !pointerMoved) lastPointer = Away;
        if (lastPointer != published) devices.Mouse?.Move(published = lastPointer);
        if (points == pointing) return;
        pointing = points;
        if (points) devices.Mouse?.Press();
        else devices.Mouse?.Release();
    }
}
