/*
 * Draws a small gauge for one piece of work, in a form chosen by its mechanic. The constructor
 * keeps the observation and hands Draw to the element as its painter. For a timed hold, SetClock
 * turns the time into a number of lit bars and asks for a repaint when that number changes. The
 * other mechanics draw from the observation alone and ignore the clock.
 */
using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// The gauge of the work in hand: a bar that fills, three contacts, or two samples and the line between them.
sealed class TaskInstrument : Element
{
    const int Bars = 36, Ticks = 21;

    static readonly Color grid = new Color32(77, 99, 90), brass = new Color32(225, 187, 124), phosphor = new Color32(157, 208, 175);

    readonly SocialOwnTaskWorkObservation state;
    readonly uint duration;
    /// <summary>
    /// Number of lit bars. It starts at -1, which no clamped result equals, so the first clock
    /// reading of a timed hold causes a repaint.
    /// </summary>
    int graduation = -1;

    public TaskInstrument(SocialOwnTaskWorkObservation state, uint durationMs) : base("task-instrument")
    {
        (this.state, duration, Picking) = (state, durationMs, false);
        Paint = Draw;
    }

    public void SetClock(long now)
    {
        if (state.Mechanic != SocialTaskMechanic.MaintenanceHold || duration == 0) return;
        // The share of time used, scaled to the bars and rounded down: with a duration of 6000 and
        // 1500 ms left, 0.75 * 36 lights 27. The clamp holds the result when now lies before the
        // start or past the deadline.
        var lit = Math.Clamp((int)Math.Floor((1 - (state.DeadlineUnixMs - now) / (double)duration) * Bars), 0, Bars);
        if (lit == graduation) return;
        graduation = lit;
        Repaint();
    }

    void Draw(Painter painter)
    {
        var (w, h) = (painter.Width, painter.Height);
        if (w < 64 || h < 20) return;
        for (var i = 0; i < Ticks; i++)
        {
            // Dividing by one less than the count puts the first tick at 12 and the last at w -
            // 12.
            var x = 12 + (w - 24) * i / (Ticks - 1);
            painter.Line(new(x, h - 5), new(x, h - (i % 5 == 0 ? 12 : 8)), 1, grid);
        }
        switch (state.Mechanic)
        {
            case SocialTaskMechanic.CircuitCalibration: DrawContacts(painter, w, h); break;
            case SocialTaskMechanic.SensorObservation: DrawSamples(painter, w, h); break;
            default:
                for (var i = 0; i < Bars; i++)
                {
                    var x = 13 + (w - 26) * i / (Bars - 1);
                    painter.Line(new(x, h / 2 - 6), new(x, h / 2 + 6), 3, i < graduation ? phosphor : grid);
                }
                break;
        }
    }

    void DrawContacts(Painter painter, float w, float h)
    {
        for (var i = 0; i < 3; i++)
        {
            // The contacts sit in the middle of each third, at 50, 150 and 250 for a width of 300.
            // Adding i to Alpha relies on the three choices having consecutive values in this
            // order.
            var (at, wanted) = (new Vector2(w * (i + 0.5f) / 3, h / 2), state.RequiredChoice == SocialTaskChoice.Alpha + i);
            painter.Line(at with { Y = 4 }, at, 2, grid);
            painter.Disc(at, wanted ? 8 : 5, wanted ? brass : grid);
            painter.Disc(at, 2, wanted ? Color.Black : phosphor);
        }
    }

    void DrawSamples(Painter painter, float w, float h)
    {
        var first = new Vector2(0.22f * w, h / 2);
        painter.Line(new(10, h / 2), new(w - 10, h / 2), 1, grid);
        if (state.SampleBReady)
        {
            // Only the sign of the difference moves the second sample, not its size. With a height
            // of 80 it lies at Y 20 when B is greater and at 40 when both are equal.
            var second = new Vector2(0.78f * w, h / 2 - 0.25f * h * Math.Sign(state.SampleB - state.SampleA));
            painter.Line(first, second, 2, phosphor);
            painter.Disc(second, 4, phosphor);
        }
        painter.Disc(first, 4, brass);
    }
}
