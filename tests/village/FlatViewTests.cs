/*
 * Checks how the flat view turns and zooms, and how drawings choose their picture and order for
 * each bearing. Well registers an album with a single drawing, which TinyVillage takes in place of
 * its own, so that sheets of various sizes can be tried. A turn is requested first and completed
 * over the following frames, so tests run Tick before reading sprites or camera. SetAngle and Zoom
 * act at once and are checked without a frame.
 */
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public class FlatViewTests
{
    /// <summary>
    /// Two wells side by side at the same height, the second one mirrored. Their x must differ,
    /// since it decides the order when seen from the side.
    /// </summary>
    const string WellAt = """{"asset":"Well","clip":"","x":400,"y":200,"flip":false},{"asset":"Well","clip":"","x":420,"y":200,"flip":true}""";

    /// An album with one well of 24 x 32 pixels.
    static Action<Resources> Well(int width = 192, int height = 32, string more = "", string name = "Well") => resources =>
    {
        // The extra text goes in behind the footprint, so it must be empty or begin with a comma.
        resources.Register("QuarnFlat/Objects/Drawings", () =>
            $$"""{"pixelsPerUnit":32,"views":[{"name":"{{name}}","texture":"Well","width":24,"height":32,"pivotX":12,"pivotY":28,"footprint":[-8,-9,8,0]{{more}}}]}""");
        // The picture keeps its path even when the drawing gets another name, because the album
        // names its texture separately.
        resources.Register("QuarnFlat/Objects/Well", () => TinyVillage.Picture(width, height));
        foreach (var companion in new[] { "-TurnInk", "-TurnSite", "-TurnIndex" }) resources.Register("QuarnFlat/Objects/Well" + companion, () => TinyVillage.Picture(1, 1));
    };

    /// <summary>
    /// Eight cels of 24 x 32 fill one row of 192 or two rows of 96. Bearing 2 is the third cel, at
    /// x = 2 * 24 = 48. In the taller sheet it lies in the upper row, and y is 32 because it is
    /// counted from the bottom.
    /// </summary>
    [Theory]
    [InlineData(192, 32, 48, 0)]
    [InlineData(96, 64, 48, 32)]
    public void Each_bearing_shows_its_cel_and_a_mirrored_drawing_the_opposite_one(int width, int height, int x, int y)
    {
        using var tiny = new TinyVillage(TinyVillage.Layout(WellAt), resources: Well(width, height));
        Assert.Equal("", tiny.Log);
        var wells = tiny.Village.Figures.renderedVillage.Children.Where(child => child.Name == "Well").Select(child => child.Get<SpriteRenderer>()!).ToArray();
        tiny.Village.FlatView.RequestTurn(2);
        tiny.Tick(60);
        Assert.Equal(new Rect(x, y, 24, 32), wells[0].Sprite!.Rect);
        // The mirrored well shows bearing 2 + 4 = 6, and six steps of 45° are 270°.
        Assert.EndsWith("270° · 0", wells[1].Sprite!.Name);
        // Seen from the east what lies farther east stands lower.
        Assert.Equal(3200 + 400, wells[0].Order);
        Assert.True(wells[1].Order > wells[0].Order);
    }

    /// <summary>
    /// A width of 191 is one pixel short of eight cels, and two phases would need sixteen. The
    /// sheet in the last two rows is large enough; there the name itself calls for data that the
    /// album lacks.
    /// </summary>
    [Theory]
    [InlineData(191, 32, "", "Well", "Well: atlas 191×32 cannot hold 1 sets of eight 24×32 cels.")]
    [InlineData(192, 32, ",\"phases\":2", "Well", "Well: atlas 192×32 cannot hold 2 sets of eight 24×32 cels.")]
    [InlineData(192, 32, "", "Shrine", "Missing bare facade on Shrine")]
    [InlineData(192, 32, "", "Footbridge", "Missing rail footprints on Footbridge")]
    public void An_album_that_does_not_fit_stops_the_building(int width, int height, string more, string name, string message)
    {
        using var tiny = new TinyVillage(resources: Well(width, height, more, name));
        Assert.Contains(message, tiny.Log);
    }

    [Fact]
    public void A_held_key_turns_at_once_then_after_a_while_then_faster()
    {
        using var tiny = new TinyVillage();
        tiny.App.Input.Keyboard!.Press(Key.Q);
        var turns = new List<int>();
        for (var frame = 0; frame < 50; frame++)
        {
            var before = tiny.Village.FlatView.TargetBearing;
            tiny.Tick(delta: 0.025);
            if (tiny.Village.FlatView.TargetBearing != before) turns.Add(frame);
        }
        // At 0.025 seconds a frame, the second turn comes after 18 frames or 0.45 seconds and the
        // later ones every 14 frames or 0.35 seconds.
        Assert.Equal([0, 18, 32, 46], turns);
        // Four of eight steps is half a circle, so this value holds for either direction of
        // turning.
        Assert.Equal(4, tiny.Village.FlatView.TargetBearing);
    }

    [Fact]
    public void Whoever_stands_in_a_corner_of_the_map_is_seen_from_all_sides()
    {
        using var tiny = new TinyVillage();
        for (var turn = 0; turn < 8; turn++)
        {
            tiny.Village.FlatView.RequestTurn(1);
            // Set anew for each turn, so that he stands in the corner even if something has moved
            // him. The hundred frames let the turn end and the camera follow.
            tiny.Village.Cast.Acting.feet = new(20, 20);
            tiny.Tick(100);
            Assert.False(tiny.Village.View.OutsideView(tiny.Village.Cast.Acting.feet, 0), $"Turn {turn}");
        }
    }

    [Fact]
    public void Shaders_know_how_far_the_view_has_turned()
    {
        using var tiny = new TinyVillage();
        var (flat, globals) = (tiny.Village.FlatView, tiny.App.Graphics.Globals);
        flat.SetAngle(45);
        Assert.Equal(new(16, 0, 0, 0), globals.Get("_QuarnTurnPose"));
        // A full circle has 128 steps of 2.8125°, so 45° is step 16. Adding 1.40625° goes half a
        // step further, which shows as 0.5, while the bearing remains the nearest one, 1.
        flat.SetAngle(46.40625f);
        Assert.Equal(new(16, 0.5f, 1, 0.5f), globals.Get("_QuarnTurnPose"));
        Assert.Equal(1, flat.CurrentBearing);
        flat.SetAngle(-10);
        // Negative angles wrap: -10 becomes 350, which is nearest to a full circle and so to
        // bearing 0.
        Assert.Equal((350, 0), (flat.CameraAngle, flat.CurrentBearing));
    }

    [Fact]
    public void The_wheel_comes_nearer_within_limits()
    {
        using var tiny = new TinyVillage();
        var (flat, camera) = (tiny.Village.FlatView, tiny.Village.villageCamera);
        flat.Zoom(camera, 120, 10);
        // Zooming multiplies: one notch takes the size from 4 to about 3.44. Twenty notches would
        // change it twentyfold, so the loops below are sure to run into the limits of 5.8 and
        // 2.15.
        Assert.Equal(4 * MathF.Exp(-0.15f), camera.Size, 1e-3f);
        for (var i = 0; i < 20; i++) flat.Zoom(camera, -120, 10);
        Assert.Equal(5.8f, camera.Size, 1e-3f);
        for (var i = 0; i < 20; i++) flat.Zoom(camera, 120, 10);
        Assert.Equal(2.15f, camera.Size, 1e-3f);
    }
}
