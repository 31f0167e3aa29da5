using System.Numerics;

namespace Pelmora.Engine.Input;

public enum TouchPhase { Began, Moved, Ended, Cancelled }

/// One finger, in screen pixels from the bottom.
public readonly record struct Touch(int Id, TouchPhase Phase, Vector2 Position);

/// The fingers on a handheld's screen as they are in this frame. Whoever moves them is seen from the next frame on.
public sealed class Touchscreen
{
    readonly List<Touch> coming = [], touches = [];

    /// A finger is here from the frame in which it began to the one in which it ended, both included.
    public IReadOnlyList<Touch> Touches => touches;

    public void Press(int finger, Vector2 at) => coming.Add(new(finger, TouchPhase.Began, at));
    public void Move(int finger, Vector2 to) => coming.Add(new(finger, TouchPhase.Moved, to));
    public void Release(int finger, Vector2 at) => coming.Add(new(finger, TouchPhase.Ended, at));

    /// The system has taken the finger away, for a call or a gesture of its own.
    public void Cancel(int finger, Vector2 at) => coming.Add(new(finger, TouchPhase.Cancelled, at));

    internal void BeginFrame()
    {
        touches.RemoveAll(static touch => touch.Phase is TouchPhase.Ended or TouchPhase.Cancelled);
        for (var i = 0; i < touches.Count; i++) touches[i] = touches[i] with { Phase = TouchPhase.Moved };
        // A tap between two frames is seen for two frames: what follows a beginning or an end waits.
        var waiting = 0;
        for (var i = 0; i < coming.Count; i++)
        {
            var (next, at) = (coming[i], Find(coming[i].Id));
            if (at < 0)
            {
                if (next.Phase is TouchPhase.Began) touches.Add(next);
            }
            else if (touches[at].Phase is not TouchPhase.Moved) coming[waiting++] = next;
            else if (next.Phase is not TouchPhase.Began) touches[at] = next;
        }
        coming.RemoveRange(waiting, coming.Count - waiting);
    }

    int Find(int finger)
    {
        for (var i = 0; i < touches.Count; i++)
            if (touches[i].Id == finger) return i;
        return -1;
    }
}
