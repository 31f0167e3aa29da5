/*
 * Times the rules of a social match without scene or network, on a clock in milliseconds that is
 * merely a number passed along. Run brings one match to a busy moment and measures Refresh and
 * Look there, then lets Play judge whole matches. Begin readies a match for both; Refresh hands in
 * world and crew, and Send wraps each command in the context it needs. Nanoseconds and Allocated
 * repeat an action and give its cost for one call.
 */
using System.Diagnostics;
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules.Social;
using static Pelmora.Rules.Social.SocialMatchAuthority;

namespace Pelmora.Bench;

/// The match rules: what one tick of a full station costs, and how many whole matches a core can judge.
static class Rules
{
    const string Match = "0123456789abcdef0123456789abcdef";
    const int Tick = 100;

    static readonly Terminal[] terminals =
    [
        new() { Id = "hall-meeting", Kind = "meeting", Room = "hall" },
        new() { Id = "life-support", Kind = "life-support", Room = "hall", X = 0.5 },
        .. Enumerable.Range(0, 4).Select(i => new Terminal { Id = $"panel-{i}", Kind = "task", Room = "hall", Y = i * 0.2 }),
    ];

    /// <summary>
    /// Each task names the panel of the same number by its TerminalId, so the two lists have to
    /// agree.
    /// </summary>
    static readonly TaskDefinition[] tasks = [.. Enumerable.Range(0, 4).Select(i => new TaskDefinition { Id = $"panel-{i}", TerminalId = $"panel-{i}" })];

    /// <summary>
    /// The ids come from the index and are the same in every run: player 3 is 00000003 followed by
    /// 24 zeros.
    /// </summary>
    static readonly Participant[] crew = [.. Enumerable.Range(0, 6).Select(i => new Participant
    {
        Id = new Guid(i, 0, 0, new byte[8]).ToString("N"), Name = $"Player {i}", Room = "hall", X = i * 0.1, JoinOrder = i, ResumeEligible = true,
    })];

    public static void Run(Report report)
    {
        var now = 1_000_000L;
        var rules = Begin(ref now);
        // Two at work and a body on the floor.
        var impostor = crew.First(each => rules.OwnState(each.Id).Alignment == SocialAlignment.Impostor).Id;
        var others = crew.Where(each => each.Id != impostor).ToArray();
        // A kill has a time from which it is ready, as Play checks too, so thirty seconds go by
        // before the command.
        now += 30_000;
        Refresh(rules, now);
        Send(rules, impostor, new SocialKillCommand { TargetHobrinId = others[0].Id }, now);
        // The range takes the second and third of the others; the first is the victim.
        foreach (var worker in others[1..3]) Send(rules, worker.Id, new SocialWorkTaskCommand { TaskId = "panel-0" }, now);

        // Copies of one message are the yardstick: they take machine and runtime out of the figures.
        var state = rules.State();
        var copy = Nanoseconds(() => state.Clone());
        void Add(string name, double nanoseconds) => report.Add(name, nanoseconds / 1_000, "us", nanoseconds / copy);

        // From here the clock stands still, so repeated refreshes all see the same moment and the
        // work cannot run to its end meanwhile.
        Add("social-refresh", Nanoseconds(() => Refresh(rules, now)));
        Add("social-views", Nanoseconds(() => Look(rules, now)));
        report.Add("allocation", Allocated(() => Refresh(rules, now)), "bytes");
        report.Add("views-allocation", Allocated(() => Look(rules, now)), "bytes");
        // One match is itself thousands of refreshes, so twenty a round are enough.
        var match = Nanoseconds(Play, rounds: 20);
        // A second has 1e9 nanoseconds: a match of 50 ms makes 20 a second.
        report.Add("matches", 1e9 / match, "1/s", match / copy);
    }

    /// <summary>
    /// The crew is handed in before anybody can be ready, and a second later another refresh lets
    /// the rules move on. The clock is passed by reference so that the caller goes on from there.
    /// </summary>
    static SocialMatchAuthority Begin(ref long now)
    {
        var rules = new SocialMatchAuthority(Match, trustedSeed: 1, canSee: (_, _, _) => true);
        Refresh(rules, now);
        foreach (var player in crew) Send(rules, player.Id, new SocialReadyCommand { Ready = true }, now);
        now += 1_000;
        Refresh(rules, now);
        return rules;
    }

    static void Refresh(SocialMatchAuthority rules, long now)
    {
        // World and crew are handed in afresh each time, so the cost of both is part of every
        // measured refresh.
        rules.SetWorld(terminals, tasks);
        rules.Refresh(crew, now);
    }

    /// What the session asks for after each refresh.
    static void Look(SocialMatchAuthority rules, long now)
    {
        foreach (var player in crew)
        {
            rules.State();
            rules.OwnState(player.Id);
            rules.Waiting(player.Id);
            rules.VisibleWorld(player.Id, now);
            rules.Meeting(player.Id);
            rules.Tasks(player.Id);
            rules.TaskWork(player.Id);
            rules.Emergency();
        }
        rules.BodyStates();
    }

    /// A kill, a meeting without result, then the crew finishes its tasks: about four minutes, refreshed ten times a second.
    static void Play()
    {
        // Clock and rules are new for each call, so no match inherits anything from the one
        // before.
        var now = 1_000_000L;
        var rules = Begin(ref now);
        for (var i = 0; !rules.IsTerminal; i++)
        {
            now += Tick;
            Refresh(rules, now);
            // In any other phase only time passes. Nobody votes, and the meeting has to run out by
            // itself.
            if (rules.Phase != SocialPhase.Exploration) continue;
            // One player acts in a pass, so with six of them each has a turn every 0.6 s of match
            // time.
            var player = crew[i % crew.Length].Id;
            var own = rules.OwnState(player);
            if (own.Life != SocialLife.Alive) continue;
            if (own.Alignment == SocialAlignment.Impostor)
            {
                // The impostor kills only while no body lies there, no meeting has an id and the
                // kill is ready; otherwise the turn goes by.
                if (rules.BodyStates().Count == 0 && rules.Meeting("").MeetingId.Length == 0 && now >= own.KillReadyAtUnixMs)
                    Send(rules, player, new SocialKillCommand { TargetHobrinId = crew.First(each => each.Id != player).Id }, now);
            }
            else if (rules.BodyStates() is [var body, ..]) Send(rules, player, new SocialReportBodyCommand { BodyId = body.BodyId }, now);
            else if (rules.TaskWork(player).WorkId.Length == 0 && rules.Tasks(player).Tasks.FirstOrDefault(each => !each.Completed) is { } task)
                Send(rules, player, new SocialWorkTaskCommand { TaskId = task.TaskId }, now);
        }
    }

    static void Send(SocialMatchAuthority rules, string hobrin, IMessage command, long now)
    {
        // Field 1 of each command sent here is its context. Setting it through the descriptor lets
        // one method serve them all; a message with another type there would not fit. The phase
        // revision is read afresh, since it may have changed since the last command.
        command.Descriptor.FindFieldByNumber(1).Accessor.SetValue(command, new SocialActionContext
        {
            MatchId = Match,
            PhaseRevision = rules.State().PhaseRevision,
            CorrelationId = Guid.NewGuid().ToString("N"),
            ExpiresAtUnixMs = now + 5_000,
            ConnectionGeneration = 1,
        });
        rules.Execute(hobrin, command, now);
    }

    /// The best of several rounds: whatever else the machine does only makes it slower.
    static double Nanoseconds(Action act, int rounds = 20_000)
    {
        var best = double.MaxValue;
        for (var attempt = 0; attempt < 15; attempt++)
        {
            var start = Stopwatch.GetTimestamp();
            for (var i = 0; i < rounds; i++) act();
            // Each attempt gives the average of its calls, and the lowest of fifteen averages is
            // kept.
            best = Math.Min(best, Stopwatch.GetElapsedTime(start).TotalNanoseconds / rounds);
        }
        return best;
    }

    /// <summary>
    /// The average over a thousand calls, counting only what this thread allocates.
    /// </summary>
    static double Allocated(Action act)
    {
        const int Rounds = 1_000;
        var before = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < Rounds; i++) act();
        return (double)(GC.GetAllocatedBytesForCurrentThread() - before) / Rounds;
    }
}
