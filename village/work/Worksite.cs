namespace Pelmora.Village;

/// A workshop of the layout. Its worker stands at the door.
public sealed class Worksite(int trade, Vector2 door)
{
    public readonly int trade = trade;
    public readonly Vector2 door = door;

    /// Works finished here, and sacks of flour that wait at a bakery.
    public int orders, flour;

    /// Until then the bench rests.
    public double ready;
}
