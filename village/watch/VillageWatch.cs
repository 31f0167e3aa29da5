namespace Pelmora.Village;

public enum Vigil { Free, OnWatch, VillageWins, WolfWins }

/// The contest of a night. Until it can be begun the village is free to roam.
public sealed class VillageWatch
{
    public Vigil vigil;
    public string watchResult = "";
    public int watchJobs, watchDay;

    /// Whether tonight's monster flies.
    public bool vampireNight;

    public bool Finished => vigil is Vigil.VillageWins or Vigil.WolfWins;

    public string MonsterDrawingName => vampireNight ? "Vampire" : "Werewolf";

    public static bool IsMonsterDrawing(Drawing? drawing) => drawing?.name is "Wolf" or "Werewolf" or "Vampire";

    public void ResumeWatch() { }
    public void ResolveWatchDawn() { }
    public void CheckWatchVictory() { }
    public void EndWatch(Vigil outcome, string text) { }
    public void RecordWatchCraft() { }
}
