namespace Pelmora.Village;

/// The six workshops. Their benches come with the crafts.
public sealed class Benches
{
    /// A bench is open and takes the keys.
    public bool CraftConsumesInput => false;

    public bool CraftBridgeGap(Vector2 at) => false;
    public void UpdateCrafts(double time, double dt, Engine.Input.Keyboard? keys) { }
    public void MoveDeadlines(double began, double held) { }
}
