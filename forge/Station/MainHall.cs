using System.Text.Json;
using SkiaSharp;

namespace Pelmora.Forge.Station;

/// The main hall and engineering: floor and walls behind everybody, and the southern rims in front.
sealed class MainHall : Product
{
    static readonly SKRect Area = new(-8, -10.5f, 8, 4.5f);

    static readonly Orrery Floor = new(new(0, -.4f), 4.9f,
    [
        (.13f, 2.6f, .016f), (.24f, 3.6f, .022f), (.53f, 4.05f, .066f), (.70f, .95f, .052f), (.88f, 2.22f, .090f), (1.06f, 5.15f, .074f),
        (1.3f, 0, .02f), (1.6f, 0, .02f), (1.95f, 3.47f, .095f), (2.35f, 2.95f, .085f), (2.8f, 3.05f, .02f),
    ]);

    static readonly Room Room = new(Plan.MainHall, Floor, [new(-3.1f, -2.75f), new(3.1f, -2.75f), new(-2.6f, -8.1f), new(2.6f, -8.1f)],
        [Filling.Charts, Filling.Drawers, Filling.Window, Filling.Drawers, Filling.Charts, Filling.Globe]);

    public override void Make(Output output)
    {
        Draw(output, "Art/MainHall", canvas => Room.Behind(canvas, Mood.Calm));
        Draw(output, "Art/MainHallRims", canvas => Room.Front(canvas, Mood.Calm));
        output.Text("Art/MainHall.json", JsonSerializer.Serialize(new
        {
            left = Area.Left, bottom = Area.Top, right = Area.Right, top = Area.Bottom, pixelsPerUnit = Casts.Grain,
            posts = Room.Posts.Select(post => new { x = post.X, y = post.Y }),
        }));
    }

    static void Draw(Output output, string name, Action<SKCanvas> draw)
    {
        using var surface = SKSurface.Create(new SKImageInfo((int)(Area.Width * Casts.Grain), (int)(Area.Height * Casts.Grain)));
        surface.Canvas.Scale(Casts.Grain, -Casts.Grain);
        surface.Canvas.Translate(-Area.Left, -Area.Bottom);
        draw(surface.Canvas);
        using var picture = Edges.Spread(surface);
        output.Picture(name + ".png", picture);
    }
}
