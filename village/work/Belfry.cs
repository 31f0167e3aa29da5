namespace Pelmora.Village;

/// The bell over the village. It hangs still until somebody can ring it.
public sealed class Belfry(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    public Chimes Chimes { get; } = new(village);
    public double bellUntil;

    /// Where the ringing bell points: 1 to somebody wounded, 2 to a charged altar, 0 nowhere.
    public byte FindCraftBellClue(Vector2 origin, out Vector2 point)
    {
        point = origin;
        return 0;
    }

    /// The same for the compass, with its caption.
    public bool CraftBellSignal(out Vector2 point, out string? label)
    {
        (point, label) = (default, null);
        return false;
    }

    public void DrawBelfry(double time) { }
    public void RestorePatrolRinger() { }
    public void MoveDeadlines(double began, double held) { }
}
