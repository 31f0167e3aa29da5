using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// The rings of a star chart, each with a planet on its way, faintly behind a screen that covers the room.
static class StarChart
{
    static readonly Color brass = new Color32(225, 187, 124);

    public static void Paint(Painter painter)
    {
        var center = new Vector2(painter.Width / 2, painter.Height * 1.1f);
        for (var ring = 0; ring < 7; ring++)
        {
            var radius = painter.Width * (0.34f + 0.075f * ring);
            // Width 0 is the thinnest line there is.
            painter.Arc(center, radius, 180, 180, 0, brass.WithAlpha(0.09f));
            var (sine, cosine) = MathF.SinCos(MathF.PI * (ring % 2 == 0 ? 1.16f + 0.025f * ring : 1.88f - 0.03f * ring));
            painter.Disc(center + radius * new Vector2(cosine, sine), 3 + ring % 3 * 1.5f, brass.WithAlpha(0.2f));
        }
    }
}
