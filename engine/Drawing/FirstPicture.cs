using Pelmora.Engine.Text;
using Pelmora.Engine.Ui;
using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// Finding the system's fonts and making ready what lays out and draws an interface takes as long as opening a window.
/// Another thread does it meanwhile, on a small picture that nobody sees.
static class FirstPicture
{
    public static void Prepare() => ThreadPool.UnsafeQueueUserWorkItem(static _ =>
    {
        // What fails here fails again where it is needed, and is told there.
        try { Draw(); }
        catch (Exception) { }
    }, null);

    static void Draw()
    {
        using var surface = SKSurface.Create(new SKImageInfo(64, 32));
        var tree = new ElementTree(new Fonts()) { Size = new(64, 32) };
        var button = new Button("Pelmora");
        button.Style.BackgroundColor = Color.White;
        tree.Root.Add(button);
        tree.Update(0);
        tree.Draw(surface.Canvas);
    }
}
