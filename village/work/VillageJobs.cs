namespace Pelmora.Village;

/// The orders of the job book. Nobody hands them out yet.
public sealed class VillageJobs
{
    public void HandleVillageJobInput(Engine.Input.Keyboard? keys) { }
}
