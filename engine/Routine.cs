namespace Pelmora.Engine;

/// Steps that wait across frames. Whoever waits for it goes on in the frame in which it ends.
public sealed class Routine : IWait
{
    readonly IEnumerator<IWait> steps;
    readonly App app;
    bool stepping;
    int notBefore;

    internal Routine(App app, Component owner, IEnumerator<IWait> steps)
    {
        this.app = app;
        this.steps = steps;
        Owner = owner;
    }

    public bool Running { get; private set; } = true;
    public bool Done => !Running;

    internal Component Owner { get; }
    internal IWait? Waiting { get; private set; }

    /// Runs the `finally` parts of the steps.
    public void Stop()
    {
        if (!Running) return;
        Running = false;
        if (!stepping) Dispose();
    }

    /// Goes on if the wait is over. Only the end of another routine lets it go on more than once in a frame.
    internal bool TryStep(bool endOfFrame)
    {
        if (!Running || stepping || app.Clock.FrameNumber < notBefore) return false;
        if (Waiting is not Routine && Waiting == Wait.EndOfFrame != endOfFrame) return false;
        try { if (Waiting is { Done: false }) return false; }
        catch (Exception error) { Fail(error); return true; }
        Step(endOfFrame);
        return true;
    }

    internal void Step(bool endOfFrame)
    {
        do
        {
            stepping = true;
            try
            {
                if (steps.MoveNext()) Waiting = steps.Current;
                else Running = false;
            }
            catch (Exception error)
            {
                stepping = false;
                Fail(error);
                return;
            }
            stepping = false;
        }
        while (Running && Waiting is Routine { Done: true });

        if (!Running) Dispose();
        var next = Waiting == Wait.Frame || Waiting == Wait.EndOfFrame && endOfFrame;
        notBefore = app.Clock.FrameNumber + (next ? 1 : 0);
    }

    void Fail(Exception error)
    {
        app.Log.Exception(error);
        Stop();
    }

    void Dispose()
    {
        try { steps.Dispose(); }
        catch (Exception error) { app.Log.Exception(error); }
    }
}
