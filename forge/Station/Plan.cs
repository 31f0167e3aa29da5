using SkiaSharp;

namespace Pelmora.Forge.Station;


/// Where there is floor. Everything else is solid; walls, rims and doorways follow from it.
sealed record Plan(SKRect[] Floors)
{
    public static readonly Plan
        MainHall = new([new(-6.27f, -3.4f, 6.27f, 2.6f), new(-.9f, -5, .9f, -3.4f), new(-4.2f, -9, 4.2f, -5)]),
        Social = new([
            new(-3.2f, -3.4f, 3.2f, 1.6f), new(-.7f, -5, .7f, -3.4f), new(-2.4f, -9.3f, 2.4f, -5), new(3.2f, .2f, 7, 1.4f),
            new(5.9f, 1.4f, 7, 2.3f), new(4.7f, 2.3f, 8.2f, 5.2f), new(3.3f, -5.3f, 4.3f, .2f), new(3.3f, -8.4f, 7, -5.3f)]);

    /// The northern walls, from the left to the right of each: from, to, y. A doorway parts a wall in two.
    public IEnumerable<(float From, float To, float Y)> Walls()
    {
        foreach (var floor in Floors)
        {
            var from = floor.Left;
            foreach (var door in Floors.Where(f => f.Top == floor.Bottom && f.Left < floor.Right && f.Right > floor.Left).OrderBy(f => f.Left))
            {
                if (door.Left > from) yield return (from, door.Left, floor.Bottom);
                from = door.Right;
            }
            if (from < floor.Right) yield return (from, floor.Right, floor.Bottom);
        }
    }

    /// Where a passage opens into a room, from post to post.
    public IEnumerable<(SKPoint From, SKPoint To)> Doors()
    {
        foreach (var a in Floors)
            foreach (var b in Floors.Where(b => Passage(a) != Passage(b)))
                if (a.Bottom == b.Top && a.Left < b.Right && b.Left < a.Right) yield return (new(Math.Max(a.Left, b.Left), a.Bottom), new(Math.Min(a.Right, b.Right), a.Bottom));
                else if (a.Right == b.Left && a.Top < b.Bottom && b.Top < a.Bottom) yield return (new(a.Right, Math.Max(a.Top, b.Top)), new(a.Right, Math.Min(a.Bottom, b.Bottom)));
    }

    static bool Passage(SKRect floor) => Math.Min(floor.Width, floor.Height) < 2;
}
