namespace Pelmora.Village;

/// How the vampire travels from roost to roost; it comes with the watch.
public sealed class BatFlights
{
    public void AdvanceBatFlights(double time) { }
    public void HandleMonsterInput(Engine.Input.Keyboard? keys) { }
    public void DrawBatTravel(Resident person, double time) { }
}
