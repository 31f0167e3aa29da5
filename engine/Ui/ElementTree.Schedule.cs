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
            if (schedule[i].Owner.Tree != this) { schedule[i].Park(); continue; }
            try { schedule[i].Run(now); }
            catch (Exception error) when (Told(error)) { }
        }
        schedule.RemoveAll(static item => item.Done || item.Parked);
    }
}
