namespace Pelmora.Village;

/// The list of names that are painted soft.
public sealed class SoftInk
{
    public string[] drawings = [];
}

public sealed class Album
{
    public int pixelsPerUnit;
    public Plate[] views = [];
}

/// A building or object seen from eight sides, one set of eight cels for each phase. The first fields come from the album.
public sealed class Plate
{
    public string name = "", texture = "";
    public int width, height, phases = 1;
    public float pivotX, pivotY;

    /// Opposite corners of the ground it covers, from its foot point.
    public float[]? footprint, northRailBounds, southRailBounds;

    internal Sprite[] frames = [], northRail = [], southRail = [];
    internal Texture? atlas, emission, lightFoot, turnInk, turnSite, turnIndex;
    internal bool garden, nativeSoft;

    internal bool IsBridge => northRail.Length > 0;
}
