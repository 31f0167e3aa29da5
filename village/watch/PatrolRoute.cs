namespace Pelmora.Village;

/// A closed walk of the guards and the part of the village that it keeps.
public sealed class PatrolRoute(int left, int top, int right, int bottom, params Vector2[] points)
{
    public readonly Vector2[] points = points;

    /// Left and top belong to the area, right and bottom no longer.
    public bool Contains(Vector2 at) => at.X >= left && at.X < right && at.Y >= top && at.Y < bottom;
}
