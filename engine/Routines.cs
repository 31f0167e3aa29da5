namespace Pelmora.Engine;

/// The running routines of an App, in the order of their start.
sealed class Routines(App app)
{
    readonly List<Routine> running = [];

    public Routine Start(Component owner, IEnumerator<IWait> steps)
    {
        var routine = new Routine(app, owner, steps);
        running.Add(routine);
        routine.Step(false);
        return routine;
    }

    public void StopOf(Component owner)
    {
        for (var i = 0; i < running.Count; i++)
            if (running[i].Owner == owner) running[i].Stop();
    }

    public void Run()
    {
        Run(endOfFrame: false);
        running.RemoveAll(static routine => !routine.Running);
    }

    public void RunEndOfFrame() => Run(endOfFrame: true);

    void Run(bool endOfFrame)
    {
        var ended = Pass(endOfFrame, onlyWaitingForRoutines: false);
        while (ended) ended = Pass(endOfFrame, onlyWaitingForRoutines: true);
    }

    /// Says whether a routine has ended, so that others may wait no longer. Who is started meanwhile has its turn in the next frame.
    bool Pass(bool endOfFrame, bool onlyWaitingForRoutines)
    {
        var ended = false;
        for (int i = 0, count = running.Count; i < count; i++)
        {
            var routine = running[i];
            if (onlyWaitingForRoutines && routine.Waiting is not Routine) continue;
            if (routine.TryStep(endOfFrame) && !routine.Running) ended = true;
        }
        return ended;
    }
}
