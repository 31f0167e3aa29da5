/*
 * Plays the task and sabotage rules through a SocialPlay with shortened delays, and judges the
 * result by what each player's channel shows. Before finds where to stand at a terminal, and Work
 * carries one task from its start command to its completion. A player must be placed at the
 * terminal before a command for it is sent. One test brings the crew to victory by tasks, the
 * other starts an emergency and has it repaired.
 */
using System.Numerics;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// The crew's work and what the impostor does against it, by what the players' own channels tell them.
public class TaskTests
{
    const string Quick = """{"KillCooldownMs":5000,"WorkDurationMs":1000,"CalibrationStepMs":500,"SensorSampleDelayMs":1000,"TaskThreshold":4,"SabotageCooldownMs":10000}""";

    /// <summary>
    /// Adds the capsule's offset to the approach point, so the result is the middle of the person
    /// and not the root position.
    /// </summary>
    static Vector2 Before(SocialPlay play, string terminal) =>
        play.Server.App.Scenes.All<SocialTerminal2D>().Single(each => each.EntityId == terminal).ApproachPoint + HobrinCharacter.CapsuleOffset;

    /// Works as a person does: looks at what is shown, and answers.
    static void Work(SocialPlay play, Side player, SocialTask task)
    {
        play.Place(Before(play, task.TerminalEntityId), player);
        var channel = SocialPlay.Of(player);
        Assert.Equal("work_started", play.Do(player, context => new SocialWorkTaskCommand { Context = context, TaskId = task.TaskId }).ReasonCode);
        // A maintenance hold asks for no answers, so the loop is skipped and only the wait for
        // completion at the end remains.
        var done = task.Mechanic == SocialTaskMechanic.MaintenanceHold;
        play.Station.Until(() => channel.ActiveWorkId.Length > 0 || done);
        while (!done)
        {
            // An answer is due only once work is shown and its earliest time is past, here with 50
            // ms to spare. A sensor task also needs its second sample, or the comparison below
            // would have nothing to compare.
            play.Station.Until(() => channel.TaskWork is { WorkId.Length: > 0 } shown && play.Station.Time.UtcMs > shown.NotBeforeUnixMs + 50 && (shown.SampleBReady || task.Mechanic != SocialTaskMechanic.SensorObservation), 10);
            var work = channel.TaskWork;
            // Calibration names the choice itself. Otherwise the two samples decide: a larger B is
            // rising, a smaller one falling, equal ones stable.
            var choice = task.Mechanic == SocialTaskMechanic.CircuitCalibration ? work.RequiredChoice
                : work.SampleB > work.SampleA ? SocialTaskChoice.Rising : work.SampleB < work.SampleA ? SocialTaskChoice.Falling : SocialTaskChoice.Stable;
            var answer = play.Do(player, context => new SocialTaskStepCommand { Context = context, WorkId = work.WorkId, StepRevision = work.StepRevision, Choice = choice });
            Assert.True(answer.Accepted, answer.ReasonCode);
            done = answer.Completed;
            // Without this wait the next turn could read the old step again and answer it twice.
            if (!done) play.Station.Until(() => channel.TaskWork.StepRevision > work.StepRevision, 5);
        }
        // The task that reaches the threshold ends the match, so the end of the game counts as
        // completion too.
        play.Station.Until(() => channel.State.Phase == SocialPhase.GameOver || channel.Tasks.Tasks.Single(each => each.TaskId == task.TaskId).Completed, 5);
    }

    [Fact]
    public void CrewWinsByItsTasks()
    {
        using var play = new SocialPlay(configuration: Quick).Begin();
        var (worker, friend) = (play.Crew[0], play.Crew[1]);
        play.Station.Until(() => SocialPlay.Of(worker).Tasks.Tasks.Count > 0);
        var tasks = SocialPlay.Of(worker).Tasks.Tasks.ToArray();
        Assert.Equal(4, tasks.Length);
        foreach (var task in tasks[..3]) Work(play, worker, task);
        // Three of the four needed tasks are done: the friend sees the shared count, and the match
        // still goes on.
        Assert.Equal((3u, SocialPhase.Exploration), (SocialPlay.Of(friend).State.CrewTasksCompleted, SocialPlay.Of(friend).State.Phase));
        // The friend does a task that the worker has already done. It still counts, and brings the
        // total from three to the threshold of four.
        Work(play, friend, tasks[0]);
        play.Until(SocialPhase.GameOver);
        Assert.All(play.Players, player => Assert.Equal((SocialAlignment.Crew, "tasks_completed"),
            (SocialPlay.Of(player).Postgame.Summary.WinningSide, SocialPlay.Of(player).Postgame.Summary.WinReason)));
    }

    [Fact]
    public void LifeSupportIsSabotagedAndRepaired()
    {
        using var play = new SocialPlay(configuration: Quick).Begin();
        var (impostor, engineer, other) = (play.Impostor, play.Crew[0], play.Crew[1]);
        play.Place(Before(play, "life-support"), impostor);
        // The sabotage cooldown has to run out first, which the impostor's own state tells him.
        play.Station.Until(() => play.Station.Time.UtcMs > SocialPlay.Of(impostor).Own.SabotageReadyAtUnixMs);
        Assert.Equal("sabotage_started", play.Do(impostor, context => new SocialSabotageCommand { Context = context, TerminalEntityId = "life-support" }).ReasonCode);
        play.Station.Until(() => SocialPlay.Of(other).Emergency.Active, 2);
        play.Place(new(-2, -1), impostor);
        var emergency = SocialPlay.Of(other).Emergency;
        // This player was not placed at the emergency's terminal, so the repair is refused. The
        // engineer sends the same command from the right place below.
        Assert.Equal("repair_unavailable", play.Do(other, context => new SocialRepairEmergencyCommand { Context = context, EmergencyId = emergency.EmergencyId }).ReasonCode);

        play.Place(Before(play, emergency.TerminalEntityId), engineer);
        Assert.Equal("work_started", play.Do(engineer, context => new SocialRepairEmergencyCommand { Context = context, EmergencyId = emergency.EmergencyId }).ReasonCode);
        play.Station.Until(() => play.Players.TrueForAll(player => !SocialPlay.Of(player).Emergency.Active), 3);
        Assert.Equal(SocialPhase.Exploration, SocialPlay.Of(other).State.Phase);
    }
}
