using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// What both stations are built from, beside their `House`.
static class StationParts
{
    /// Makes solid whatever the plan doesn't call a floor.
    public static void Enclose(SceneObject walls, FloorPlan plan)
    {
        foreach (var (min, max) in plan.Walls())
            walls.Add<BoxCollider>(wall => (wall.Size, wall.Offset) = (max - min, (min + max) / 2));
    }

    public static void Room(Scene scene, string id, params Vector2[] contour) => scene.Create("Room " + id).Add<RoomVolume2D>().Configure(id, contour);

    /// The player's eye and ear. Beyond these bounds they show nothing.
    public static void Eye(Scene scene, Vector2 at, Vector2 min, Vector2 max)
    {
        var eye = scene.Create("Main camera");
        eye.Position = new(at, -10);
        eye.Add<Camera>(camera =>
        {
            (camera.IsMain, camera.Orthographic, camera.Size, camera.LowerInFront) = (true, true, 3.4f, true);
            // The lobby's `--backdrop`, as in Art/Night.
            camera.Background = new Color32(4, 27, 24);
        });
        eye.Add<Listener>();
        eye.Add<CameraFollow2D>().SetWorldBounds(min, max);
    }
}
