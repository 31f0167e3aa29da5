/*
 * Draws the same page of controls once through the app's graphics and once with Skia into memory,
 * and compares the two byte by byte at two scales. The app ticks after each change of scale, so
 * that the screen and the tree show the same state when Compare draws the tree again. Small
 * differences are let pass; beyond the limits both pictures are saved and the test fails.
 */
using Pelmora.Engine.Drawing;
using SkiaSharp;

namespace Pelmora.Engine.Ui;

/// Screens drawn through GL and in memory, compared in the same run.
[Collection("Screen")]
public sealed class SameOnEveryDeviceTests
{
    /// <summary>
    /// Both pictures must have this size, since one index reaches into both.
    /// </summary>
    const int Width = 800, Height = 600;

    [Fact]
    public void GlAndMemoryShowTheSame()
    {
        using var app = new App(new()
        {
            Arguments = ["--batch", "-screen-width", $"{Width}", "-screen-height", $"{Height}"],
            Environment = new Dictionary<string, string>(), Output = TextWriter.Null, Time = new MovedTime(),
        });
        app.Scenes.Register("Empty", _ => { });
        app.Start("Empty");
        var panel = app.Scenes.Active!.Create("interface").Add<UiPanel>();
        panel.StyleSheet = Controls.Sheet;
        Controls.Build(panel.Root);
        foreach (var scale in new[] { 1f, 1.25f })
        {
            panel.Scale = scale;
            app.Tick();
            Compare($"controls-{scale * 100}", panel.Tree, app.Do(app.Graphics.ReadScreen));
        }
    }

    static void Compare(string page, ElementTree tree, Picture drawn)
    {
        using var surface = SKSurface.Create(new SKImageInfo(Width, Height, SKColorType.Rgba8888));
        surface.Canvas.Clear(SKColors.Black);
        tree.Draw(surface.Canvas);
        using var pixels = surface.PeekPixels();
        var expected = pixels.GetPixelSpan<byte>();
        var (sum, far) = (0L, 0);
        for (var y = 0; y < Height; y++)
            for (var i = 0; i < Width * 4; i++)
            {
                // Rows read from the screen run from the bottom up: row 0 in memory matches row
                // 599 of the other.
                var difference = Math.Abs(expected[y * Width * 4 + i] - drawn.Pixels[(Height - 1 - y) * Width * 4 + i]);
                sum += difference;
                if (difference > 32) far++;
            }
        // Both limits must hold: a mean difference below 0.3 over 1,920,000 channel values, and
        // fewer than 480 values that differ by more than 32.
        if (sum < 0.3 * Width * Height * 4 && far < Width * Height / 1000) return;
        var folder = Directory.CreateDirectory(Path.Combine(AppContext.BaseDirectory, "pictures"));
        File.WriteAllBytes(Path.Combine(folder.FullName, page + "-gl.png"), drawn.ToPng());
        using var png = surface.Snapshot().Encode(SKEncodedImageFormat.Png, 90);
        File.WriteAllBytes(Path.Combine(folder.FullName, page + "-memory.png"), png.ToArray());
        Assert.Fail($"{page} differs by {sum / (4.0 * Width * Height):F2} a channel, {far} of them by far: see {folder.Name}/{page}-*.png beside the tests.");
    }
}
