using SkiaSharp;

namespace Pelmora.Forge.Station;


/// The six signs of the crew: white, bold, told apart by shape alone. Drawn in a square of one unit around the middle.
static class Marks
{
    static readonly string[] Shapes =
    [
        "M-.30,0 A.30,.30 0 1 1 .30,0 A.30,.30 0 1 1 -.30,0Z",                                             // dot
        "M-.46,-.15 H.46 V.15 H-.46Z",                                                                      // bar
        "M-.14,-.46 H.14 V-.14 H.46 V.14 H.14 V.46 H-.14 V.14 H-.46 V-.14 H-.14Z",                          // cross
        "M-.47,0 A.47,.47 0 1 1 .47,0 A.47,.47 0 1 1 -.47,0Z M-.23,0 A.23,.23 0 1 0 .23,0 A.23,.23 0 1 0 -.23,0Z",   // ring
        "M0,.42 L.48,-.14 V-.42 H.34 L0,-.02 L-.34,-.42 H-.48 V-.14Z",                                      // chevron
        "M-.40,-.40 H.40 V.40 H-.40Z M-.17,-.17 V.17 H.17 V-.17Z",                                          // square
    ];

    /// Size of a sign as the game scales it: 0.45 of it on a chest, 0.28 on a body.
    public const float Size = .28f;

    public static void Draw(SKCanvas canvas, int index, float x, float y, float size, SKColor colour)
    {
        using var path = SKPath.ParseSvgPathData(Shapes[index]);
        using var paint = new SKPaint { IsAntialias = true, Color = colour };
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(size);
        canvas.DrawPath(path, paint);
        canvas.Restore();
    }
}
