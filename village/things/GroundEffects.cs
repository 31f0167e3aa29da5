namespace Pelmora.Village;

/// What lies in wait on the ground: snares, flour, prints, and the bolts over it.
public sealed class GroundEffects(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    public readonly List<WatchSnare> watchSnares = [];
    public readonly List<DustCircle> dustCircles = [];
    public readonly List<WatchBolt> watchBolts = [];

    /// The prints that can be seen, and the figures that rest.
    public readonly List<MarkPrint> hearthPrints = [];
    public readonly Stack<MarkPrint> restingPrints = [];

    /// A new watch begins on clean ground.
    public void Clear() { }
    public void LayWatchSnare(Vector2 at, Resident owner, double now) { }
    public void SprinkleFlour(Vector2 at, Resident owner, double now) { }
    public void ShootBolt(Resident shooter, Resident victim, double now) { }
    public void PlaceMark(Resident walker, Resident observer, QuarnItem kind, double now, double duration) { }
    public void UpdateItemEffects(double now) { }

    /// A council has stopped everything where it lies; the view may turn all the same.
    public void PoseSuspended(double now) { }
    public void MoveDeadlines(double began, double held) { }
}
