namespace Pelmora.Engine.Ui;

public sealed partial class ElementTree
{
    readonly List<Scheduled> schedule = [];

    /// Seconds, as of the last pass.
    public double Time { get; private set; }

    internal void Start(Scheduled item) => schedule.Add(item);

    void RunSchedule(double now)
    {
        Time = now;
        if (schedule.Count == 0) return;
        var count = schedule.Count; // what is added meanwhile waits for the next pass
        for (var i = 0; i < count; i++)
        {
            if (schedule[i].Owner.Tree != this) continue;
            try { schedule[i].Run(now); }
            catch (Exception error) when (Told(error)) { }
        }
        // Whoever leaves may be back in the same pass.
        foreach (var item in schedule)
            if (item.Owner.Tree != this) item.Park();
        schedule.RemoveAll(static item => item.Done || item.Parked);
    }
}
