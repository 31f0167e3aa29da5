/*
 * Runs the work that players do at terminals, at most one piece each, kept in the player's Work.
 * WorkTask starts it, StepTask takes the answers of calibration and sensor tasks, and CancelWork
 * gives it up. A hold or a repair succeeds by lasting until its deadline, while the other
 * mechanics must be answered before theirs. Every ending here goes through EndWork, which checks
 * the conditions again, credits the crew and tells the worker. TellActivity shows start and stop
 * to those who can see the worker.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// Work at the terminals: the crew's tasks, the impostor's imitation of them, and repairs.
public sealed partial class SocialMatchAuthority
{
    /// <summary>
    /// CalibrationSteps is also the number of choices that Expected cycles through, so the steps of
    /// one calibration ask for each choice once.
    /// </summary>
    const int CalibrationSteps = 3, MaxAttempts = 3;

    /// <summary>
    /// Keyed by player and task, so two crew members can each complete the same task and both
    /// count. Its size is the crew's progress.
    /// </summary>
    readonly HashSet<(string Hobrin, string Task)> completedTasks = [];

    /// A worker, the terminal it works at, "working" or "stopped", where the worker stands, and when.
    public delegate void ActivityHandler(string hobrin, string terminal, string activity, float x, float y, long at);

    public event ActivityHandler? BroadcastActivity;

    /// <summary>
    /// Worker, terminal, correlation and phase are fixed at the start; WorkValid later compares the
    /// match with them.
    /// </summary>
    sealed class Work(Player worker, string terminal, string correlation, ulong phase)
    {
        public readonly string Id = NewId();
        public readonly Player Worker = worker;
        public readonly string Terminal = terminal;

        /// Of the command that started it, whose sender is still to learn how it ended.
        public readonly string Correlation = correlation;
        /// <summary>
        /// The phase revision at the start. It differs even when the match has left exploration and
        /// come back, so old work cannot complete in a later round.
        /// </summary>
        public readonly ulong Phase = phase;

        /// Empty for a repair.
        public string Task = "";
        public bool Repair;
        public SocialTaskMechanic Mechanic;
        /// <summary>
        /// Both are times on the rules clock: when the work ends by itself, and the earliest moment
        /// an answer is taken.
        /// </summary>
        public long Ends, NotBefore;
        /// <summary>
        /// Step counts the steps already done; Attempts counts the wrong answers at the present
        /// one.
        /// </summary>
        public int Step, Attempts;
        public ulong StepRevision = 1;
        public int SampleA, SampleB;
        public int CalibrationOffset;

        public bool Calibration => Mechanic == SocialTaskMechanic.CircuitCalibration;
        public bool Sensor => Mechanic == SocialTaskMechanic.SensorObservation;

        /// Whether reaching its end is success.
        public bool Hold => Repair || Mechanic == SocialTaskMechanic.MaintenanceHold;

        /// <summary>
        /// With an offset of 2, the three calibration steps expect Alpha + 2, Alpha and Alpha + 1.
        /// A sensor task expects the direction from the first sample to the second.
        /// </summary>
        public SocialTaskChoice Expected =>
            Calibration ? SocialTaskChoice.Alpha + (CalibrationOffset + Step) % CalibrationSteps
            : SampleA < SampleB ? SocialTaskChoice.Rising
            : SampleA > SampleB ? SocialTaskChoice.Falling
            : SocialTaskChoice.Stable;
    }

    /// <summary>
    /// Only builds the work; the caller must still put it in the player's Work. A maintenance hold
    /// keeps this end time, while WorkTask replaces it for the other two mechanics.
    /// </summary>
    Work NewWork(Player worker, Terminal terminal, string correlation) =>
        new(worker, terminal.Id, correlation, state.PhaseRevision) { Ends = now + config.WorkDurationMs };

    Outcome WorkTask(Player caller, SocialWorkTaskCommand command)
    {
        // Only crew are held to doing a task once; an impostor may work the same one again.
        if (state.Phase != SocialPhase.Exploration || Array.Find(tasks, each => each.Id == command.TaskId) is not { } task
            || FindTerminal(terminals, task.TerminalId) is not { } terminal || !At(caller, terminal) || caller.Work is not null
            || caller.IsCrew && completedTasks.Contains((caller.Id, task.Id))) return Refused("task_unavailable");

        var work = NewWork(caller, terminal, command.Context.CorrelationId);
        work.Task = task.Id;
        work.Mechanic = task.Mechanic;
        if (work.Sensor)
        {
            // The second sample is one below, equal to or one above the first, with equal chance:
            // level 30 gives 50, then 49, 50 or 51.
            var level = RandomNumber(60);
            work.SampleA = level + 20;
            work.SampleB = level + RandomNumber(3) + 19;
            work.NotBefore = now + config.SensorSampleDelayMs;
            // The time to decide runs from the moment the second sample can be seen, not from the
            // start.
            work.Ends = work.NotBefore + config.TaskDecisionTimeoutMs;
        }
        else if (work.Calibration)
        {
            work.CalibrationOffset = RandomNumber(CalibrationSteps);
            work.NotBefore = now + config.CalibrationStepMs;
            // Three pauses are added because three are imposed: one now and one after each of the
            // first two steps. The player keeps the whole decision time.
            work.Ends = now + config.TaskDecisionTimeoutMs + CalibrationSteps * config.CalibrationStepMs;
        }
        caller.Work = work;
        TellActivity(work, "working");
        // OwnState says nothing of work, but TaskWork carries the same revision, so it has to rise
        // here too.
        OwnChanged(caller);
        return Begun("work_started", work);
    }

    Outcome StepTask(Player caller, SocialTaskStepCommand command)
    {
        if (caller.Work is not { Hold: false } work || work.Id != command.WorkId || !WorkValid(work)) return Refused("task_step_unavailable");
        // A repeated answer to a step already passed is refused here, so it cannot be taken as a
        // wrong answer to the next one. Neither this refusal nor the one for being early costs an
        // attempt.
        if (command.StepRevision != work.StepRevision) return Refused("task_step_changed", work);
        if (now < work.NotBefore) return Refused("task_step_not_ready", work);
        if (command.Choice != work.Expected)
        {
            // The third wrong answer at one step ends the work. A right answer resets the count,
            // so two mistakes at each step are survivable.
            if (++work.Attempts >= MaxAttempts) EndWork(work, false, "task_attempts_exhausted");
            return Refused("incorrect_task_step", work);
        }
        work.StepRevision++;
        work.Step++;
        work.Attempts = 0;
        OwnChanged(caller);
        // A sensor task is done after one right answer, a calibration after three.
        if (work.Sensor || work.Step >= CalibrationSteps)
        {
            EndWork(work, true, "work_completed");
            return Done("work_completed", work);
        }
        work.NotBefore = now + config.CalibrationStepMs;
        return Begun("task_step_completed", work);
    }

    /// Names the work, or the command that started it, whose answer may still be on its way.
    Outcome CancelWork(Player caller, SocialCancelWorkCommand command)
    {
        // Repairs are not excluded, so they can be cancelled in the same way.
        if (caller.Work is not { } work || work.Id != command.WorkId && work.Correlation != command.WorkId) return Refused("work_unavailable");
        EndWork(work, false, "work_cancelled");
        return Done("work_cancelled");
    }

    /// <summary>
    /// Ends only work due at exactly this time, so the caller must pass the deadline itself and not
    /// merely a later moment. Victory is judged after the loop, when all work due together has been
    /// counted.
    /// </summary>
    void EndDueWork(long deadline)
    {
        foreach (var player in players)
            if (player.Work is { } work && work.Ends == deadline) EndWork(work, work.Hold, work.Hold ? "work_completed" : "task_timed_out");
        EvaluateVictory();
    }

    /// <summary>
    /// Nothing is credited, even to a hold about to finish; the reason reaches each worker as the
    /// result's ReasonCode.
    /// </summary>
    void CancelAllWork(string reason)
    {
        foreach (var player in players)
            if (player.Work is { } work) EndWork(work, false, reason);
    }

    /// <summary>
    /// A terminal that has gone or failed, a worker out of range or sight, and an emergency that is
    /// over or paused for a meeting all make it false.
    /// </summary>
    bool WorkValid(Work work) =>
        state.Phase == SocialPhase.Exploration && state.PhaseRevision == work.Phase && work.Worker.Living
        && (!work.Repair || emergency is { Active: true, PausedForMeeting: false }) && At(work.Worker, FindTerminal(terminals, work.Terminal));

    /// <summary>
    /// The caller asks for success with complete, but WorkValid has the last word: a hold whose
    /// worker walked off ends as work_interrupted.
    /// </summary>
    void EndWork(Work work, bool complete, string reason)
    {
        var worker = work.Worker;
        worker.Work = null;
        var completed = complete && WorkValid(work);
        if (complete && !completed) reason = "work_interrupted";
        OwnChanged(worker);
        // An impostor's finished task passes both branches: it is reported as completed, but
        // nothing is counted.
        if (completed && work.Repair) CompleteRepair(work);
        else if (completed && worker.IsCrew)
        {
            // Add is false for a pair already present, so a task cannot count twice and the result
            // turns into a refusal.
            completed = completedTasks.Add((worker.Id, work.Task));
            if (completed) CountTask(work);
            else reason = "task_unavailable";
        }
        TellActivity(work, "stopped");
        var result = new SocialActionResultEvent
        {
            MatchId = MatchId,
            CorrelationId = work.Correlation,
            Action = work.Repair ? SocialAction.RepairEmergency : SocialAction.WorkTask,
            Accepted = completed,
            Completed = completed,
            ReasonCode = reason,
            WorkId = work.Id,
            PhaseRevision = state.PhaseRevision,
            TaskStepRevision = work.StepRevision,
            TaskStepIndex = (uint)work.Step,
        };
        // Whoever repeats the starting command now wants to know how it ended.
        var key = (worker.Id, work.Correlation);
        if (replays.TryGetValue(key, out var reply)) replays[key] = reply with { Reply = result.Clone() };
        Tell(worker, result);
    }

    void CountTask(Work work)
    {
        // The total is taken from the set, which EndWork has already extended, and must be stored
        // before PublicChanged copies the state to everybody.
        OwnChanged(work.Worker);
        state.CrewTasksCompleted = (uint)completedTasks.Count;
        PublicChanged();
        Record("task", work.Worker.Id, work.Task, "completed");
    }

    /// Whoever sees the worker sees it work; a pretended task looks like any other.
    void TellActivity(Work work, string activity)
    {
        var worker = work.Worker;
        try { BroadcastActivity?.Invoke(worker.Id, work.Terminal, activity, (float)worker.Pose.X, (float)worker.Pose.Y, now); }
        catch (Exception error) { OutsideFailed?.Invoke(error); }
        // SeesPlayer is false for the worker itself, so it gets no event about its own work.
        foreach (var player in players)
            if (SeesPlayer(player, worker))
                Tell(player, new SocialVisibleActivityEvent
                {
                    MatchId = MatchId,
                    ObserverHobrinId = player.Id,
                    HobrinId = worker.Id,
                    TerminalEntityId = work.Terminal,
                    Activity = activity,
                    ObservedAtUnixMs = now,
                    ObservedRevision = ++player.VisibleRevision,
                });
    }
}
