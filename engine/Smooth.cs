/*
 * Eases a float, Vector2 or Vector3 towards a target: the smaller overloads pad with zeros and
 * share the Vector3 one, while the caller keeps `velocity` from call to call.
 */
using System.Numerics;

namespace Pelmora.Engine;

/// Critically damped movement towards a target: it arrives in about `time` seconds and never swings back.
public static class Smooth
{
    public static float Damp(float value, float target, ref float velocity, float time, double delta)
    {
        var speed = new Vector3(velocity, 0, 0);
        var end = Damp(new Vector3(value, 0, 0), new Vector3(target, 0, 0), ref speed, time, delta).X;
        velocity = speed.X;
        return end;
    }

    public static Vector2 Damp(Vector2 value, Vector2 target, ref Vector2 velocity, float time, double delta)
    {
        var speed = new Vector3(velocity, 0);
        var end = Damp(new Vector3(value, 0), new Vector3(target, 0), ref speed, time, delta);
        velocity = new(speed.X, speed.Y);
        return new(end.X, end.Y);
    }

    public static Vector3 Damp(Vector3 value, Vector3 target, ref Vector3 velocity, float time, double delta)
    {
        // The floor keeps a `time` of 0 from dividing by zero.
        var rate = 2 / Math.Max(time, 1e-4f);
        var x = rate * (float)delta;
        // Close to e^-x without calling Exp: x = 1 gives 1 / 2.715, about 0.368.
        var fading = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
        var away = value - target;
        var step = (velocity + rate * away) * (float)delta;
        velocity = (velocity - rate * step) * fading;
        var end = target + (away + step) * fading;
        // A positive product means `end` lies past the target as seen from `value`; then it stops
        // there with no speed left.
        if (Vector3.Dot(target - value, end - target) <= 0) return end;
        velocity = Vector3.Zero;
        return target;
    }
}
