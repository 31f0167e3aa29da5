/*
 * Moves the camera in each late update towards its target, held within the bounds on each axis by
 * itself. The target is set by Follow, either called directly or when the local owner's character
 * spawns; without one the camera stays where it is.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Glides after a character and never shows anything beyond the bounds of its world. It moves before names are laid over its picture.
[Priority(-10)]
public sealed class CameraFollow2D : Component
{
    const float AboveTarget = 0.45f;

    Camera view = null!;
    SceneObject? target;
    Vector2 roomMin = new(-6.27f), roomMax = new(6.27f);
    Vector3 velocity;

    public float SmoothTime { get; set; } = 0.12f;

    public void Follow(SceneObject? character)
    {
        target = character;
        // Drops the speed gathered for the former target, so the glide to the new one starts from
        // rest.
        velocity = default;
    }

    void Follow(NetworkCharacter own) => Follow(own.Visual);

    public void SetWorldBounds(Vector2 minimum, Vector2 maximum)
    {
        // One value that is infinite or not a number spoils the whole sum, so a single test covers
        // all four.
        if (!float.IsFinite(minimum.X + minimum.Y + maximum.X + maximum.Y) || minimum.X >= maximum.X || minimum.Y >= maximum.Y)
            throw new ArgumentException("Camera bounds must have finite, increasing coordinates.");
        (roomMin, roomMax) = (minimum, maximum);
    }

    /// Bounds narrower than the view are shown from their middle.
    public static float ClampToRoom(float value, float min, float max, float halfView) =>
        max - min <= 2 * halfView ? (min + max) / 2 : Math.Clamp(value, min + halfView, max - halfView);

    protected override void OnWake() => view = SceneObject.Get<Camera>()!;
    protected override void OnEnable() => NetworkCharacter.LocalOwnerSpawned += Follow;
    protected override void OnDisable() => NetworkCharacter.LocalOwnerSpawned -= Follow;

    protected override void OnLateUpdate()
    {
        if (target is not { Exists: true }) return;
        // Half the height of the view. With bounds of -6.27 to 6.27 and a half height of 5, the
        // middle stays within -1.27 to 1.27; with 7 it rests at 0.
        var height = view.Size;
        var here = SceneObject.Position;
        var aim = new Vector3(
            ClampToRoom(target.Position.X, roomMin.X, roomMax.X, height * view.Aspect),
            ClampToRoom(target.Position.Y + AboveTarget, roomMin.Y, roomMax.Y, height),
            here.Z);
        // The velocity is carried from frame to frame by the damping. The aim has the camera's own
        // depth, so Z does not change.
        SceneObject.Position = Smooth.Damp(here, aim, ref velocity, SmoothTime, App.Clock.Delta);
    }
}
