namespace Pelmora.Engine.Ui;

public partial class Element
{
    List<Scheduled>? parked;

    /// Runs `action` after so many milliseconds; 0 means with the next pass.
    public Scheduled After(double milliseconds, Action action) => Plan(new(this, milliseconds / 1000, action, null));

    /// Calls `step` in every pass with the share of the time that has gone by, from 0 to 1.
    public Scheduled Animate(double milliseconds, Action<float> step)
    {
        step(0);
        return Plan(new(this, milliseconds / 1000, null, step));
    }

    internal void Park(Scheduled item) => (parked ??= []).Add(item);

    Scheduled Plan(Scheduled item)
    {
        if (Tree is null) Park(item);
        else item.Begin(Tree);
        return item;
    }

    void WakeSchedule()
    {
        if (parked is null) return;
        var waiting = parked;
        parked = null;
        foreach (var item in waiting) item.Begin(Tree!);
    }
}
