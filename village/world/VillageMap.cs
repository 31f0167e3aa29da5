namespace Pelmora.Village;

/// The layout file: what stands where. Positions are map pixels, y grows downwards.
public sealed class Layout
{
    public int width, height, pixelsPerUnit, spawnX, spawnY;
    public Placement[] objects = [];
    public LightSource[]? lightSources;
}

/// A drawing with its foot at (x, y).
public sealed class Placement
{
    public string asset = "", clip = "";
    public int x, y;
    public bool flip;
}

public sealed class LightSource
{
    public int x, y;
}

/// The clearings where rune altars rise, and the cell size of the trail grid.
public sealed class TrailMap
{
    public int step;
    public Clearing[] sites = [];
}

public sealed class Clearing
{
    public int x, y;
    public string zone = "";

    public Vector2 Point => new(x, y);
}
