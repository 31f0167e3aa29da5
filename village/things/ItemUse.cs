namespace Pelmora.Village;

/// What an item in hand does, and to whom.
public sealed class ItemUse(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    public bool CanUseHeldItemNow => false;
    public bool CanCycleItemTarget => false;

    /// Keeps the target while it is valid, else picks the best one; `cycle` goes on to the next.
    public void RefreshFocus(bool cycle) { }
    public void UseActiveItem() { }
    public void DrawFocus(double time) { }
}
