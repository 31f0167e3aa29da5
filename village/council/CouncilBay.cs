namespace Pelmora.Village;

/// A platform of the exiled: free, or with the likeness of whom it was used for.
public sealed class CouncilBay(Vector2 at, SpriteRenderer floor, SpriteRenderer west, SpriteRenderer east, SpriteRenderer beam, SpriteRenderer lever, SpriteRenderer memory)
{
    public readonly Vector2 at = at;
    public readonly SpriteRenderer floor = floor, west = west, east = east, beam = beam, lever = lever, memory = memory;
    public Resident? exile;

    /// The exile's trade, and the council's day on which he went.
    public int job, day;
    public bool bones;
    public double started;
}
