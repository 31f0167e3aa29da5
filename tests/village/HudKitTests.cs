/*
 * Checks the arithmetic of the HUD: the scale of its units, the width and shortening of texts, and
 * the angle of the compass. The text test registers a tiny alphabet with known widths, so that
 * each expected number can be added up by hand.
 */
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Village;

public class HudKitTests
{
    /// <summary>
    /// The scale does not simply grow with the window: three times 1280 x 720 gives 4 and not 6.
    /// </summary>
    [Theory]
    [InlineData(1280, 720, 2)]
    [InlineData(600, 300, 1)]
    [InlineData(3840, 2160, 4)]
    public void Units_are_whole_pixels(int width, int height, float scale) => Assert.Equal(scale, HudKit.HudScale(new(width, height)));

    [Fact]
    public void Texts_are_measured_and_cut_to_fit()
    {
        using var app = new App(new() { Arguments = ["--batch", "--no-graphics"], Environment = new Dictionary<string, string>(), Output = new StringWriter() });
        // Widths go by position: space 4, question mark 6, ellipsis 8, а 5 and б 7.
        app.Resources.Register("QuarnFlat/Hearth/LetteringMetrics", () => """{"alphabet":" ?…аб","widths":[4,6,8,5,7]}""");
        app.Resources.Register<Texture>("QuarnFlat/Hearth/Lettering", () => TinyVillage.Picture(256, 16));
        app.Do(() =>
        {
            var kit = new HudKit();
            Assert.Equal(16, kit.HudMeasure("аб "));
            // Unknown letters are measured as question marks, 6 each.
            Assert.Equal(12, kit.HudMeasure("ж漢"));
            Assert.Equal(24, kit.HudMeasure("аб", 32));
            // The natural size is 16: 32 doubles the width, but 12 does not reduce it.
            Assert.Equal(12, kit.HudMeasure("аб", 12));
            Assert.Equal(0, kit.HudMeasure(null));
            var text = "абаба";
            Assert.Same(text, kit.FitInk(text, 29));
            // The whole text is 29 wide. For 28, аба and the ellipsis take 17 + 8 = 25, and one
            // more letter would make 32. The ellipsis stays even where it does not fit.
            Assert.Equal("аба…", kit.FitInk(text, 28));
            Assert.Equal("…", kit.FitInk(text, 3));
            Assert.True(kit.Knows('а'));
            Assert.False(kit.Knows('ж'));
        });
    }

    /// <summary>
    /// Up the map is 0 and right is 90; the yaw is added and the sum wrapped into half a circle
    /// either way. For the last row -90 + 315 = 225, which becomes -135.
    /// </summary>
    [Theory]
    [InlineData(0, 10, 0, 90)]
    [InlineData(0, 0, -10, 0)]
    [InlineData(90, 0, -10, 90)]
    [InlineData(0, 0, 10, 180)]
    [InlineData(315, -10, 0, -135)]
    public void The_compass_turns_with_the_view(float yaw, float x, float y, float deviation) =>
        Assert.Equal(deviation, WindRose.CompassDeviation(yaw, new(x, y)), 1e-3f);
}
