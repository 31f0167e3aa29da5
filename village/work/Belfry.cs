namespace Pelmora.Village;

/// The bell over the village. It hangs still until somebody can ring it.
public sealed class Belfry
{
    public void DrawBelfry(double time) { }
    public void MoveDeadlines(double began, double held) { }
}
