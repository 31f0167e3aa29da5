namespace Pelmora.Village;

/// What the guards see and the blood that they shed, drawn on the ground.
public sealed class WatchInk(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    public void DrawNightWatch(double time) { }
}
