namespace Pelmora.Village;

/// How the watch is played, on three leaves.
public sealed class GuideBook(QuarnVillage village, HudKit kit)
{
    readonly QuarnVillage village = village;
    readonly HudKit kit = kit;

    public void DrawHearthGuide(float w, float h) { }
}
