namespace Pelmora.Village;

public enum Vigil { Free, OnWatch, VillageWins, WolfWins }

/// The contest of a night. Until it can be begun the village is free to roam.
public sealed class VillageWatch(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    public Vigil vigil;
    public string watchResult = "";
    public int watchJobs, watchDay;

    /// Online one of the two orders must be done in the field.
    public bool villageFieldOrderDone;

    /// Whether tonight's monster flies.
    public bool vampireNight;

    public bool Finished => vigil is Vigil.VillageWins or Vigil.WolfWins;

    public string MonsterDrawingName => vampireNight ? "Vampire" : "Werewolf";

    public static bool IsMonsterDrawing(Drawing? drawing) => drawing?.name is "Wolf" or "Werewolf" or "Vampire";

    /// Begins offline; in a duel one of the two travellers is the monster.
    public void BeginWatch(bool duel) { }

    /// Loads the village anew and begins a watch there.
    public void ReplayWatch(bool duel) { }
    public void ResumeWatch() { }
    public void ResolveWatchDawn() { }
    public void CheckWatchVictory() { }
    public void EndWatch(Vigil outcome, string text) { }

    /// A finished work counts for the watch, and so does a field order.
    public void RecordWatchCraft() { }
    public void RecordWatchFieldOrder() { }
}
