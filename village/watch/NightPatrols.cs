namespace Pelmora.Village;

/// The guards of a patrol night; they come with the watch.
public sealed class NightPatrols(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    public void ConsiderPatrolNight(double time) { }
    public void StepPatrols(double time, double dt) { }

    /// The same for a guest, who only shows them.
    public void StepPatrolPresentation(double time, double dt) { }
    public void StartPatrols(int seed, double time) { }
    public void EndPatrols() { }
    public void ResetPatrolNight() { }
    public void BeginPatrolBriefing() { }
    public void ReleasePatrolNight() { }
}
