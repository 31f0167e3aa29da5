using Pelmora.Engine.Drawing;
using SkiaSharp;

namespace Pelmora.Engine.Ui;

public partial class Element
{
    SKPicture? painted;
    float paintedWidth, paintedHeight;
    Action<Painter>? paint;

    /// Paints in the content rectangle, above the background and below the children. It is called when the size has changed
    /// and after `Repaint`, not in every frame.
    public Action<Painter>? Paint
    {
        get => paint;
        set { paint = value; Repaint(); }
    }

    public void Repaint()
    {
        painted?.Dispose();
        painted = null;
    }

    /// What a control shows by itself in its content rectangle.
    internal virtual void Draw(UiPainter painter, Rect content) { }

    internal SKPicture? Painted(float width, float height)
    {
        if (paint is null || width <= 0 || height <= 0) return null;
        if (painted is not null && paintedWidth == width && paintedHeight == height) return painted;
        Repaint();
        (paintedWidth, paintedHeight) = (width, height);
        using var recorder = new SKPictureRecorder();
        using var painter = new Painter(recorder.BeginRecording(new(0, 0, width, height)), width, height);
        try { paint(painter); }
        finally { painted = recorder.EndRecording(); } // one that fails does so once, not in every frame
        return painted;
    }
}
