namespace Pelmora.Village;

/// The guards of a patrol night; they come with the watch.
public sealed class NightPatrols
{
    public void ConsiderPatrolNight(double time) { }
    public void StepPatrols(double time, double dt) { }
    public void DrawNightWatch(double time) { }
    public void EndPatrols() { }
}
