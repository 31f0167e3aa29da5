/*
 * Holds one delayed call or one running animation of an element: Begin hands it to the tree, Run
 * moves it on until its share of the time reaches 1, and Park gives it back to its owner.
 */
namespace Pelmora.Engine.Ui;

/// Something that an element does later, or does for a while. It waits while the element is not shown anywhere.
public sealed class Scheduled
{
    readonly double seconds;
    readonly Action? action;
    readonly Action<float>? step;
    double start = double.NaN;

    internal Scheduled(Element owner, double seconds, Action? action, Action<float>? step) =>
        (Owner, this.seconds, this.action, this.step) = (owner, seconds, action, step);

    public bool Done { get; private set; }
    internal Element Owner { get; }
    internal bool Parked { get; private set; }

    public void Cancel() => Done = true;

    internal void Begin(ElementTree tree)
    {
        Parked = false;
        // With an action the wait counts from the first Begin, and later ones keep that start. A
        // step alone starts its clock at its first Run.
        if (double.IsNaN(start) && action is not null) start = tree.Time;
        tree.Start(this);
    }

    internal void Park()
    {
        Parked = true;
        Owner.Park(this);
    }

    internal void Run(double now)
    {
        if (Done) return;
        if (double.IsNaN(start)) start = now;
        var share = seconds <= 0 ? 1 : Math.Clamp((now - start) / seconds, 0, 1);
        Done = share >= 1 - 1e-9;
        step?.Invoke((float)share);
        if (Done) action?.Invoke();
    }
}
