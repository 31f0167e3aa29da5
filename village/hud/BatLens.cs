namespace Pelmora.Village;

/// What the world looks like from within a flight of bats.
public sealed class BatLens(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    /// In screen pixels, after everything else.
    public void DrawBatLens(GuiPainter painter) { }
}
