/*
 * Opens a TinyVillage as a handheld of a given screen size and checks how the world reaches the
 * screen: through a smaller camera target, or without one when Target is null. The check for a
 * blank world runs as a routine of the village and takes its sampler as a function, so a test can
 * feed it made pictures and count its looks.
 */
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Village;

/// A handheld draws a large picture at half its size, and falls back when it shows nothing.
public class PhoneWorldTests
{
    static TinyVillage Open(int width, int height, string more = "")
    {
        var tiny = new TinyVillage(arguments: $"-screen-width {width} -screen-height {height} {more}", handheld: true);
        tiny.Tick(2);
        return tiny;
    }

    /// <summary>
    /// Halves are rounded up: 1281 x 721 gives 641 x 361. A row with zeros expects no target at
    /// all, as for 1280 x 719 or an upright screen.
    /// </summary>
    [Theory]
    [InlineData(2400, 1080, 1200, 540)]
    [InlineData(1281, 721, 641, 361)]
    [InlineData(1280, 719, 0, 0)]
    [InlineData(1080, 2400, 0, 0)]
    public void Large_landscape_screens_get_a_picture_of_half_their_size(int width, int height, int drawnWidth, int drawnHeight)
    {
        using var tiny = Open(width, height);
        var camera = tiny.Village.villageCamera;
        Assert.Equal((drawnWidth, drawnHeight), (camera.Target?.Width ?? 0, camera.Target?.Height ?? 0));
        Assert.Equal((float)width / height, camera.Aspect, 0.0001f);
        Assert.Equal(drawnWidth == 0 ? "" : $"Quarn mobile world {drawnWidth}x{drawnHeight} (RGBA8) on {width}x{height}.", tiny.Log.Trim());

        // Held upright, the phone draws all its pixels at once.
        tiny.App.Window.Resize(720, 1280);
        tiny.Tick();
        Assert.Null(camera.Target);
        Assert.Equal(720 / 1280f, camera.Aspect, 0.0001f);
    }

    /// The middle of the screen with so many pixels that differ from the first one.
    static Picture Sample(Rect area, int different, byte by = 13)
    {
        var pixels = new byte[(int)area.Width * (int)area.Height * 4];
        // Pixel 0 stays as it is, because the others are compared with it.
        for (var i = 1; i <= different; i++) pixels[i * 4] = by;
        return new((int)area.Width, (int)area.Height, pixels);
    }

    [Fact]
    public void A_dozen_different_pixels_are_a_world()
    {
        var area = new Rect(0, 0, 64, 32);
        Assert.True(PhoneWorld.HasMobileWorldPixels(Sample(area, 12)));
        Assert.False(PhoneWorld.HasMobileWorldPixels(Sample(area, 11)));
        // Here 2000 of 2048 pixels differ, but a step of 12 is too small to count, while 13
        // counts.
        Assert.False(PhoneWorld.HasMobileWorldPixels(Sample(area, 2000, by: 12)));
    }

    /// <summary>
    /// Two blank looks use up one way of drawing: with 9 blanks, two looks lead to panel resolution
    /// and two more to native cels, 4 in all. With the argument the first step falls away, which
    /// leaves 2.
    /// </summary>
    [Theory]
    [InlineData("", 0, 1, "")]
    [InlineData("", 2, 3, "Retrying at panel resolution.")]
    [InlineData("", 9, 4, "Retrying at panel resolution.|Switched to native sprite cels.")]
    [InlineData("-quarn-native-world", 9, 2, "Switched to native sprite cels.")]
    public void A_blank_world_is_drawn_in_simpler_ways(string argument, int blanks, int looks, string said)
    {
        using var tiny = Open(2400, 1080, argument);
        var (village, seen) = (tiny.Village, new List<Rect>());
        var check = village.StartRoutine(village.Phone!.CheckMobileWorldRendering(area =>
        {
            seen.Add(area);
            return Sample(area, seen.Count > blanks ? 12 : 0);
        }));

        // What is hidden by a menu or another window is not blank.
        village.Hud.hudHelp = true;
        tiny.Tick(5);
        village.Hud.hudHelp = false;
        tiny.App.SetFocus(false);
        tiny.Tick(5);
        Assert.Empty(seen);
        tiny.App.SetFocus(true);
        tiny.Tick(20);

        Assert.True(check.Done);
        // The area is centred on the full screen, not on the half-size picture: 1072 + 256 / 2 =
        // 1200 and 524 + 32 / 2 = 540.
        Assert.Equal(Enumerable.Repeat(new Rect(1072, 524, 256, 32), looks), seen);
        Assert.Equal(said, string.Join('|', tiny.Log.Split('\n').Where(line => line.Contains("blank")).Select(line => line[(line.LastIndexOf(". ", StringComparison.Ordinal) + 2)..].Trim())));
        Assert.False(village.Sky.VeilLifted);
        Assert.Equal(said.Length == 0, village.villageCamera.Target is not null);
    }
}
