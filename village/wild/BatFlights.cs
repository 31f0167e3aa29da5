namespace Pelmora.Village;

/// The vampire's flights from roost to roost. Nobody flies yet.
public sealed class BatFlights(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    /// The roost that the acting traveller has chosen, -1 for none.
    public int batDestination = -1;

    /// The acting traveller is a vampire and can fly.
    public bool VampireForm => village.Watch.vampireNight && village.Clock.MoonIsUp && village.Cast.Acting is { wolfForm: true, morph: >= 1 };

    /// Roosts by number, -1 for none: within reach of a point, nearest to it, and the one that would be flown to.
    public int RoostAt(Vector2 point) => -1;
    public int ClosestRoost(Vector2 point) => -1;
    public int NextRoost(int from, int current) => -1;

    public void HandleMonsterInput(Engine.Input.Keyboard? keys) { }
    public bool StartBatFlight(int destination) => false;
    public bool HuntFromRoost(Resident hunter, Resident prey, double time) => false;
    public void AdvanceBatFlights(double time) { }
    public void DrawBatTravel(Resident person, double time) { }
}
