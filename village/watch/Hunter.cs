namespace Pelmora.Village;

/// The monster that plays itself; there is none before a watch begins.
public sealed class Hunter
{
    public bool hunterMoving;

    public void StepWatchHunter(double time, double dt) { }
    public void MoveDeadlines(double began, double held) { }
}
