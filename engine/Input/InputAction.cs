using System.Numerics;

namespace Pelmora.Engine.Input;

/// A wish to move, from whatever device a person holds. Each owner has an action of its own to switch on and off.
public sealed class InputAction(Devices devices) : IDisposable
{
    public bool Enabled { get; set; }

    /// Right and up are positive. Not clamped: two keys at once give a longer vector than one.
    public Vector2 Value
    {
        get
        {
            if (!Enabled) return default;
            var walk = devices.Keyboard is { } keys
                ? new Vector2(Any(keys, Key.D, Key.Right) - Any(keys, Key.A, Key.Left), Any(keys, Key.W, Key.Up) - Any(keys, Key.S, Key.Down))
                : default;
            return walk == default ? devices.Stick : walk;
        }
    }

    public void Dispose() => Enabled = false;

    static int Any(Keyboard keys, Key one, Key other) => keys.Held(one) || keys.Held(other) ? 1 : 0;
}
