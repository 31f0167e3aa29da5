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
        var ended = Pass(endOfFrame: false, onlyWaitingForRoutines: false);
        while (ended) ended = Pass(endOfFrame: false, onlyWaitingForRoutines: true);
        running.RemoveAll(static routine => !routine.Running);
    }

    public void RunEndOfFrame() => Pass(endOfFrame: true, onlyWaitingForRoutines: false);

    /// Says whether a routine has ended, so that others may wait no longer.
    bool Pass(bool endOfFrame, bool onlyWaitingForRoutines)
    {
        var ended = false;
        for (var i = 0; i < running.Count; i++)
        {
            var routine = running[i];
            if (onlyWaitingForRoutines && routine.Waiting is not Routine) continue;
            if (routine.TryStep(endOfFrame) && !routine.Running) ended = true;
        }
        return ended;
    }
}
