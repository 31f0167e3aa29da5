/*
 * Draws the thumb of a scroll view and turns drags into the view's Value. Draw and React both take
 * the thumb's place from Thumb, worked out anew each time, so only the grab offset is kept between
 * events.
 */
using Pelmora.Engine.Drawing;

namespace Pelmora.Engine.Ui;

/// Shows where a scroll view stands; its thumb can be dragged. The style's colour is the thumb's.
sealed class ScrollBar(ScrollView view) : Element("scroll-bar")
{
    const float Shortest = 24;
    float grabbed;

    (float Top, float Length) Thumb
    {
        get
        {
            var height = Box.Height;
            // The thumb takes the share of the bar that the view shows of its content: height 200
            // and HighValue 600 give 200 * 200 / 800 = 50.
            var length = Math.Min(height, Math.Max(Shortest, height * height / (height + view.HighValue)));
            return (view.HighValue > 0 ? (height - length) * view.Value / view.HighValue : 0, length);
        }
    }

    internal override void Draw(UiPainter painter, Rect content)
    {
        if (view.HighValue <= 0) return;
        var (top, length) = Thumb;
        painter.Pill(content with { Y = content.Y + top, Height = length }, Now.Color);
    }

    protected internal override void React(UiEvent message)
    {
        if (view.HighValue <= 0) return;
        var (top, length) = Thumb;
        switch (message)
        {
            case PointerDownEvent { Button: 0 } press:
                var y = ToLocal(press.Position).Y;
                // A press beside the thumb takes it by its middle.
                grabbed = y >= top && y < top + length ? y - top : length / 2;
                MoveTo(y);
                break;
            case PointerMoveEvent move when (State & ElementState.Active) != 0: MoveTo(ToLocal(move.Position).Y); break;
        }

        void MoveTo(float y) => view.Value = (y - grabbed) / Math.Max(1, Box.Height - length) * view.HighValue;
    }
}
