namespace Pelmora.Village;

/// The open bench.
public sealed class BenchScreen(QuarnVillage village, HudKit kit)
{
    readonly QuarnVillage village = village;
    readonly HudKit kit = kit;

    public void DrawCraftGame(VillageHud hud, float w, float h) { }
}
