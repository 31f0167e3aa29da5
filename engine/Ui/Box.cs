namespace Pelmora.Engine.Ui;

/// The layout's notes on one element.
sealed class Box
{
    /// The place of the border's outer edge, seen from the parent's.
    public float X, Y, Width, Height;

    /// While a row or column shares out its space: what the child starts from, what it has now, whether that is settled.
    public float Basis, Main;
    public bool Settled;

    /// NaN until asked for.
    public float Natural = float.NaN, Least = float.NaN;
    public bool Placed;
    float width = float.NaN, height, otherWidth = float.NaN, otherHeight;

    public void Forget()
    {
        Natural = Least = width = otherWidth = float.NaN;
        Placed = false;
    }

    public bool KnowsHeight(float at, out float known)
    {
        known = at == width ? height : otherHeight;
        return at == width || at == otherWidth;
    }

    public float RememberHeight(float at, float found)
    {
        (otherWidth, otherHeight) = (width, height);
        (width, height) = (at, found);
        return found;
    }
}
