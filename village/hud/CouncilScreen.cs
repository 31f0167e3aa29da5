namespace Pelmora.Village;

/// The council, and the briefing before a patrol night.
public sealed class CouncilScreen(QuarnVillage village, HudKit kit)
{
    readonly QuarnVillage village = village;
    readonly HudKit kit = kit;

    public void DrawCouncilHud(VillageHud hud, float w, float h) { }
    public void DrawPatrolBriefing(VillageHud hud, float w, float h) { }

    /// True when the input was for the council.
    public bool UpdateCouncilHudInput(VillageHud hud, Engine.Input.Keyboard? keys, Engine.Input.Mouse? mouse, float w, float h) => false;
}
