using System.Numerics;

namespace Pelmora.Engine.Input;

/// The mouse as it is in this frame. Whoever moves it is seen from the next frame on.
public sealed class Mouse
{
    internal List<InputEvent> Coming { get; set; } = [];

    /// Screen pixels, y from the bottom.
    public Vector2 Position { get; private set; }

    /// The left button: down, gone down in this frame, let go in this frame.
    public bool Held { get; private set; }
    public bool Pressed { get; private set; }
    public bool Released { get; private set; }

    /// 120 for each notch in this frame; up is positive.
    public float Wheel { get; private set; }

    public void Move(Vector2 position) => Coming.Add(new(InputKind.PointerMove) { Position = position });
    public void Press(int button = 0, int clicks = 1) => Coming.Add(new(InputKind.PointerDown) { Position = Latest, Button = button, Clicks = clicks });
    public void Release(int button = 0) => Coming.Add(new(InputKind.PointerUp) { Position = Latest, Button = button });
    public void Turn(float wheel) => Coming.Add(new(InputKind.Wheel) { Position = Latest, Wheel = wheel });

    /// The mouse has left the window.
    public void Leave() => Coming.Add(new(InputKind.PointerLeave) { Position = Latest });

    /// Another window has the mouse now: what is held is let go, and nothing is meant by it.
    public void Cancel() => Coming.Add(new(InputKind.PointerCancel) { Position = Latest });

    Vector2 Latest
    {
        get
        {
            for (var i = Coming.Count - 1; i >= 0; i--)
                if (Coming[i].Kind >= InputKind.PointerMove) return Coming[i].Position;
            return Position;
        }
    }

    internal void BeginFrame()
    {
        Pressed = Released = false;
        Wheel = 0;
    }

    internal void Take(in InputEvent happened)
    {
        if (happened.Kind < InputKind.PointerMove) return;
        Position = happened.Position;
        Wheel += happened.Wheel;
        if (happened.Button != 0) return;
        if (happened.Kind is InputKind.PointerDown) Held = Pressed = true;
        if (happened.Kind is InputKind.PointerUp) (Held, Released) = (false, true);
        if (happened.Kind is InputKind.PointerCancel) Held = false;
    }
}
