/*
 * Checks how players' timed tasks are started, answered step by step, completed and broken off by
 * the match rules. A test begins a TestMatch, sends a SocialWorkTaskCommand for "hold", "tune" or
 * "watch", moves the match clock with After and reads the deliveries that come back. Step answers
 * the current step of a worker's task, and Ends picks out the reports that a task is over.
 * Commands take no time on the match clock, so waits can be checked to the millisecond.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class WorkTests
{
    /// <summary>
    /// Keeps results whose action is WorkTask, so the reply to the command that broke the work off,
    /// such as a cancel or a wrong step, is not counted as an end of work.
    /// </summary>
    static IEnumerable<string> Ends(IEnumerable<MatchRules.Delivery> told) =>
        told.Select(each => each.Payload).OfType<SocialActionResultEvent>()
            .Where(each => each.Action == SocialAction.WorkTask).Select(each => each.ReasonCode);

    /// <summary>
    /// Reads the work afresh on each call, so the answer carries the current work id and step
    /// revision. Pass a revision to send one that does not match; null means the current one.
    /// </summary>
    static string Step(TestMatch match, string worker, SocialTaskChoice choice, ulong? revision = null)
    {
        var work = match.Rules.TaskWork(worker);
        return match.Do(worker, new SocialTaskStepCommand { WorkId = work.WorkId, StepRevision = revision ?? work.StepRevision, Choice = choice });
    }

    [Fact]
    public void CompletesAHoldAtItsOwnTime()
    {
        var match = TestMatch.Begun();
        var (crew, impostor) = (match.Crew[0], match.Impostor);
        var start = new SocialWorkTaskCommand { TaskId = "hold", Context = match.Context(crew) };
        Assert.Equal("work_started", match.Do(crew, start));
        Assert.Equal("work_started", match.Do(impostor, new SocialWorkTaskCommand { TaskId = "hold" }));
        Assert.Equal("task_step_unavailable", Step(match, crew, SocialTaskChoice.Confirm));
        Assert.Equal("task_unavailable", match.Do(crew, new SocialWorkTaskCommand { TaskId = "tune" }));
        // The hold lasts 12,000 ms: nothing ends at 11,999 and both ends arrive one millisecond
        // later. The impostor's end is reported like the crew member's, but the crew count rises
        // by one, not two.
        Assert.Empty(Ends(match.After(11_999)));
        Assert.Equal(["work_completed", "work_completed"], Ends(match.After(1)));
        Assert.Equal(1u, match.State.CrewTasksCompleted);
        // The same command with the same context is a repeat and gets the present outcome of its
        // work. A new command for the finished task is refused to the crew member, while the
        // impostor, who has nothing marked completed, may start again.
        Assert.Equal("work_completed", match.Do(crew, start));
        Assert.True(match.Rules.Tasks(crew).Tasks.Single(each => each.TaskId == "hold").Completed);
        Assert.DoesNotContain(match.Rules.Tasks(impostor).Tasks, each => each.Completed);
        Assert.Equal("task_unavailable", match.Do(crew, new SocialWorkTaskCommand { TaskId = "hold" }));
        Assert.Equal("work_started", match.Do(impostor, new SocialWorkTaskCommand { TaskId = "hold" }));
    }

    [Fact]
    public void CalibratesInThreeSteps()
    {
        var match = TestMatch.Begun();
        var crew = match.Crew[0];
        match.Do(crew, new SocialWorkTaskCommand { TaskId = "tune" });
        var asked = new List<SocialTaskChoice>();
        for (var step = 1u; step <= 3; step++)
        {
            var work = match.Rules.TaskWork(crew);
            Assert.Equal((step, step, 3u), ((uint)work.StepRevision, work.StepIndex, work.StepCount));
            asked.Add(work.RequiredChoice);
            // A step opens 2,500 ms after it begins: 2,400 is too early, 100 more is enough. One
            // wrong answer in each step makes three in the task, and it still completes, so wrong
            // answers do not add up across steps.
            match.After(2_400);
            Assert.Equal("task_step_not_ready", Step(match, crew, work.RequiredChoice));
            match.After(100);
            Assert.Equal("task_step_changed", Step(match, crew, work.RequiredChoice, step + 1));
            Assert.Equal("incorrect_task_step", Step(match, crew, SocialTaskChoice.Confirm));
            match.After(1_000);
            Assert.Equal(step < 3 ? "task_step_completed" : "work_completed", Step(match, crew, work.RequiredChoice));
        }
        Assert.Equal([SocialTaskChoice.Alpha, SocialTaskChoice.Beta, SocialTaskChoice.Gamma], asked.Order());
        Assert.Equal(1u, match.State.CrewTasksCompleted);
        Assert.Equal("", match.Rules.TaskWork(crew).WorkId);
    }

    [Fact]
    public void HidesTheSecondSampleUntilItIsTaken()
    {
        var seen = new HashSet<SocialTaskChoice>();
        // The thirty seeds, 0 to 29,000, must between them bring up rising, falling and stable
        // samples, or the final count of three fails.
        for (var seed = 0; seed < 30_000; seed += 1_000)
        {
            var match = TestMatch.Begun(seed: seed);
            var crew = match.Crew[0];
            match.Do(crew, new SocialWorkTaskCommand { TaskId = "watch" });
            match.After(7_999);
            var work = match.Rules.TaskWork(crew);
            Assert.Equal((false, 0), (work.SampleBReady, work.SampleB));
            match.After(1);
            work = match.Rules.TaskWork(crew);
            Assert.True(work.SampleBReady);
            Assert.InRange(work.SampleA, 20, 79);
            var trend = work.SampleB > work.SampleA ? SocialTaskChoice.Rising : work.SampleB < work.SampleA ? SocialTaskChoice.Falling : SocialTaskChoice.Stable;
            seen.Add(trend);
            Assert.Equal("work_completed", Step(match, crew, trend));
        }
        Assert.Equal(3, seen.Count);
    }

    /// <summary>
    /// Each row holds a task, the expected reason and an action that returns the deliveries to
    /// search. A move needs a Refresh before the rules take notice of it.
    /// </summary>
    public static TheoryData<string, string, Func<TestMatch, string, IReadOnlyList<MatchRules.Delivery>>> Breaks => new()
    {
        { "hold", "work_interrupted", (match, who) => { match.Move(who, 0, room: "attic"); return match.Refresh(); } },
        { "hold", "work_interrupted", (match, who) => { match.Move(who, 0.8); return match.Refresh(); } },
        { "hold", "work_cancelled", (match, who) => match.Send(who, new SocialCancelWorkCommand { WorkId = match.Rules.TaskWork(who).WorkId }) },
        { "tune", "task_timed_out", (match, _) => match.After(37_500) },
        { "watch", "task_timed_out", (match, _) => match.After(38_000) },
        { "hold", "phase_changed", (match, who) => match.Send(who, new SocialCallMeetingCommand()) },
        { "hold", "life_changed", (match, who) => match.Rules.ControlUnavailable(who, match.Now) },
        { "tune", "match_over", (match, _) => match.Rules.ControlUnavailable(match.Impostor, match.Now) },
    };

    /// <summary>
    /// The rows hold delegates, which the test runner cannot serialize, so they are enumerated when
    /// the test runs and not at discovery.
    /// </summary>
    [Theory, MemberData(nameof(Breaks), DisableDiscoveryEnumeration = true)]
    public void TellsWhyWorkEnded(string task, string reason, Func<TestMatch, string, IReadOnlyList<MatchRules.Delivery>> end)
    {
        var match = TestMatch.Begun(players: 5);
        var crew = match.Crew[0];
        var start = new SocialWorkTaskCommand { TaskId = task, Context = match.Context(crew) };
        match.Do(crew, start);
        Assert.Equal([reason], Ends(end(match, crew)));
        Assert.Equal(0u, match.State.CrewTasksCompleted);
        Assert.Equal("", match.Rules.TaskWork(crew).WorkId);
        if (reason != "task_timed_out") Assert.Equal(reason, match.Do(crew, start));
    }

    [Fact]
    public void GivesUpAfterThreeWrongAnswers()
    {
        var match = TestMatch.Begun();
        var crew = match.Crew[0];
        match.Do(crew, new SocialWorkTaskCommand { TaskId = "tune" });
        match.After(2_500);
        Assert.Equal("incorrect_task_step", Step(match, crew, SocialTaskChoice.Rising));
        Assert.Equal("incorrect_task_step", Step(match, crew, SocialTaskChoice.Rising));
        var work = match.Rules.TaskWork(crew);
        // Send gives the whole list where Do gives one reason. The third wrong answer brings the
        // end of the work and, last, the reply to the step itself, which still says
        // incorrect_task_step.
        var told = match.Send(crew, new SocialTaskStepCommand { WorkId = work.WorkId, StepRevision = work.StepRevision, Choice = SocialTaskChoice.Rising });
        Assert.Equal(["task_attempts_exhausted"], Ends(told));
        Assert.Equal("incorrect_task_step", ((SocialActionResultEvent)told[^1].Payload).ReasonCode);
    }

    /// The cancel may overtake the answer that would name the work.
    [Fact]
    public void CancelsByTheStartingCommand()
    {
        var match = TestMatch.Begun();
        var crew = match.Crew[0];
        var start = new SocialWorkTaskCommand { TaskId = "hold", Context = match.Context(crew) };
        match.Do(crew, start);
        // The correlation id of the starting command serves as the work id. The end of the work,
        // not accepted, is told before the accepted cancel.
        var told = match.Send(crew, new SocialCancelWorkCommand { WorkId = start.Context.CorrelationId });
        Assert.Equal([(SocialAction.WorkTask, false), (SocialAction.CancelWork, true)],
            told.Select(each => each.Payload).OfType<SocialActionResultEvent>().Select(each => (each.Action, each.Accepted)));
    }

    [Fact]
    public void ShowsWorkToThoseAroundAndToTheBroadcast()
    {
        var match = TestMatch.Begun(players: 5);
        var heard = new List<(string, string, string)>();
        match.Rules.BroadcastActivity += (hobrin, terminal, activity, _, _, _) => heard.Add((hobrin, terminal, activity));
        var impostor = match.Impostor;
        match.Move(match.Crew[0], 4);
        match.Refresh();
        var told = match.Send(impostor, new SocialWorkTaskCommand { TaskId = "watch" });
        // Crew[0], moved 4 away, is not told, and neither is the impostor who does the work.
        Assert.Equal(match.Crew[1..], told.Where(each => each.Payload is SocialVisibleActivityEvent { Activity: "working" }).Select(each => each.Recipient));
        match.Roster.Remove(impostor);
        match.Refresh();
        Assert.Equal([(impostor, "mast", "working"), (impostor, "mast", "stopped")], heard);
    }
}
