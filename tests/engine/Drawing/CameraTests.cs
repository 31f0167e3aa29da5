using System.Numerics;
using Pelmora.Engine.Drawing;
using Xunit;

namespace Pelmora.Engine;

/// Without a device: all of it is plain data there.
public class CameraTests
{
    static void Near(Vector3 expected, Vector3 actual) => Assert.True(Vector3.Distance(expected, actual) < 1e-3f, $"{actual} is not {expected}");

    [Fact]
    public void An_orthographic_camera_finds_the_screen_point_of_a_world_point()
    {
        using var test = new TestApp();
        var camera = test.Scene.Create("camera").Add<Camera>();
        (camera.Size, camera.SceneObject.Position) = (3.6f, new(1, 2, -10));
        Assert.Equal(1280 / 720f, camera.Aspect, 1e-5);
        Near(new(640, 360, 10), camera.ToScreen(new(1, 2, 0)));
        Near(new(740, 460, 12), camera.ToScreen(new(2, 3, 2)));
        camera.SceneObject.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, MathF.PI / 2);
        Near(new(740, 360, 10), camera.ToScreen(new(1, 3, 0)));
    }

    [Fact]
    public void In_perspective_things_shrink_with_their_distance_and_turning_right_shows_what_is_right()
    {
        using var test = new TestApp();
        var camera = test.Scene.Create("camera").Add<Camera>();
        (camera.Orthographic, camera.FieldOfView) = (false, 90);
        Near(new(640, 360 + 36, 10), camera.ToScreen(new(0, 1, 10)));
        Near(new(640, 360 + 18, 20), camera.ToScreen(new(0, 1, 20)));
        camera.SceneObject.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, MathF.PI / 2);
        Near(new(640, 360, 10), camera.ToScreen(new(10, 0, 0)));
    }

    [Fact]
    public void Aspect_and_projection_stay_as_set_until_they_are_reset()
    {
        using var test = new TestApp();
        var camera = test.Scene.Create("camera").Add<Camera>();
        camera.Viewport = new(0, 0.25f, 1, 0.5f);
        Assert.Equal(1280 / 360f, camera.Aspect, 1e-5);
        Assert.Equal(360, camera.PixelHeight);
        camera.Aspect = 2;
        test.App.Window.Resize(800, 600);
        Assert.Equal(2, camera.Aspect);
        Near(new(400, 300, 0), camera.ToScreen(default));
        var derived = camera.Projection;
        camera.Projection = Matrix4x4.Identity;
        camera.ResetProjection();
        Assert.Equal(derived, camera.Projection);
        camera.ResetAspect();
        Assert.Equal(800 / 300f, camera.Aspect, 1e-5);
    }

    [Fact]
    public void The_main_camera_is_the_first_active_one_with_the_mark()
    {
        using var test = new TestApp();
        test.Scene.Create("lobby").Add<Camera>();
        var first = test.Scene.Create("first").Add<Camera>(camera => camera.IsMain = true);
        var second = test.Scene.Create("second").Add<Camera>(camera => camera.IsMain = true);
        Camera? Main() => test.App.Do(() => Camera.Main);
        Assert.Same(first, Main());
        first.Enabled = false;
        Assert.Same(second, Main());
        first.Enabled = true;
        Assert.Same(first, Main());
        first.SceneObject.Active = second.Enabled = false;
        Assert.Null(Main());
    }
}
