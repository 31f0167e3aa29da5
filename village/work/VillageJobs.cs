namespace Pelmora.Village;

/// The orders of the job book. Nobody hands them out yet.
public sealed class VillageJobs(QuarnVillage village)
{
    readonly QuarnVillage village = village;

    /// The acting traveller's card, or none.
    public JobCard? LocalVillageJob => null;
    public bool CanUseVillageJob => false;

    /// It stands where its order goes on, and what it would do there.
    public bool VillageJobNear => false;
    public string VillageJobPrompt => "Работа";

    /// Online one of the two orders of a watch must be done in the field.
    public bool FieldOrderRequired => false;

    public VillageOrder OrderFor(JobCard card) => VillageJobBook[card.trade][card.offer];
    public JobStop StopFor(JobCard card) => OrderFor(card).stops[card.stage];

    /// Where a stop is worked, and whether one can do it from a place.
    public Vector2 JobWaypoint(JobStop stop) => VillageJobSites[(int)stop.place].At;
    public bool JobCanApproach(Vector2 from, Vector2 to) => false;

    /// Where the order goes on, for the compass.
    public bool VillageJobWaypoint(out Vector2 point)
    {
        point = default;
        return false;
    }

    public void HandleVillageJobInput(Engine.Input.Keyboard? keys) { }
    public void VillageJobsAtDawn() { }
    public void ResetVillageJobs() { }
    public void ForgetVillageJob(Resident person) { }
}
