using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// A drawing of the game: frames of one size on one sheet, and the clips that name them. The first frame is the resting picture.
sealed class CelSheet(string name)
{
    const int Widest = 1024;

    readonly List<Cel> frames = [];
    readonly List<(string Name, int Start, int Count, double Seconds)> clips = [];
    int left, top, width, height;
    bool covers;
    Surface surface;

    public string Name => name;
    public Cel First => frames[0];
    public int Columns => Math.Min(frames.Count, Math.Max(1, Widest / Width));
    int Width { get { Measure(); return width; } }

    /// What it is to light and to those who walk there.
    public CelSheet Is(Surface what, bool solid = false)
    {
        (surface, covers) = (what, solid);
        return this;
    }

    public CelSheet Still(Cel cel)
    {
        frames.Add(cel);
        return this;
    }

    /// <param name="seconds">How long each frame stays.</param>
    public CelSheet Clip(string clip, double seconds, params IEnumerable<Cel> cels)
    {
        var start = frames.Count;
        frames.AddRange(cels);
        clips.Add((clip, start, frames.Count - start, seconds));
        return this;
    }

    /// Four clips, one for each way to face: "WalkNorth" …
    public CelSheet Round(string clip, double seconds, Func<Facing, IEnumerable<Cel>> draw)
    {
        foreach (var facing in (Facing[])[Facing.North, Facing.East, Facing.South, Facing.West]) Clip(clip + facing, seconds, draw(facing));
        return this;
    }

    public Raster Sheet()
    {
        Measure();
        var sheet = new Raster(width * Columns, height * ((frames.Count + Columns - 1) / Columns));
        for (var i = 0; i < frames.Count; i++) sheet.Draw(frames[i], i % Columns * width - left, i / Columns * height - top);
        return sheet;
    }

    /// What the game reads beside the sheet.
    public object Record()
    {
        Measure();
        return new
        {
            name, width, height, columns = Columns, frameCount = frames.Count, pivotX = -left, pivotY = -top, covers, surface = (int)surface, glows = surface > Surface.Walked || frames.Any(frame => frame.Glows),
            filled = frames.Select(frame => frame.Bounds()).SelectMany(box => (int[])[box.Left - left, box.Top - top, box.Right - left, box.Bottom - top]),
            clips = clips.Select(clip => new { name = clip.Name, start = clip.Start, count = clip.Count, seconds = clip.Seconds }),
        };
    }

    /// The box round all frames, measured from their pivots.
    void Measure()
    {
        if (width > 0) return;
        var boxes = frames.Select(frame => frame.Bounds()).ToList();
        (left, top) = (boxes.Min(box => box.Left), boxes.Min(box => box.Top));
        (width, height) = (boxes.Max(box => box.Right) - left, boxes.Max(box => box.Bottom) - top);
    }
}
