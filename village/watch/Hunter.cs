namespace Pelmora.Village;

/// The monster that plays itself.
public sealed class Hunter(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    /// What it wears among people.
    public Drawing? hunterCivilian;
    public bool hunterMoving, hunterIsWolf;
    public int hunterRunes;

    /// The route it follows; the council empties it.
    public readonly List<Vector2> hunterPath = [];

    public void StepWatchHunter(double time, double dt) { }
    public void MoveDeadlines(double began, double held) { }
}
