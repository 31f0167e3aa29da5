namespace Pelmora.Village;

/// How one resident on the movement channel was last drawn or published.
public sealed class NetGait
{
    public Vector2 previous, face = Vector2.UnitY;
    public double walk, idle;
    public bool placed, moving;
    public readonly QuarnMotion.Track track = new();
}
