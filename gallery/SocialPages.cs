/*
 * Makes the pages of a social match in two ways. Most tell one client made-up observations through
 * a SocialStage: Social places six people, and Explore, Work, Meet and End add the state of their
 * phase before the page's own step runs. The spectator pages use Watched, which plays a match with
 * commands and looks on. Seat 0 is the person whose program is shown, and the helpers agree on the
 * seats' parts, such as seat 4 as the accused and as the impostor of the debrief.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine.Input;
using Pelmora.Game;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora;

/// A social match, moment by moment, as each kind of person sees it.
static class SocialPages
{
    /// <summary>
    /// Must stay above All, since Work searches it while All is being built. Explore puts each
    /// entry into the world, and Tasks makes a task of each entry of the kind Task, so an id here
    /// is also a task's id.
    /// </summary>
    static readonly (string Id, string Room, string Kind, float X, float Y)[] consoles =
    [
        ("hall-meeting", RoomId.MainHall, SocialTerminal2D.Meeting, 0, 0.4f), ("life-support", RoomId.Engineering, SocialTerminal2D.LifeSupport, 1.4f, -6.4f),
        ("hall-panel", RoomId.MainHall, SocialTerminal2D.Task, 2.5f, -1.6f), ("engine-panel", RoomId.Engineering, SocialTerminal2D.Task, -1.5f, -7.9f),
        ("security-panel", RoomId.Security, SocialTerminal2D.Task, 6.44f, 4.3f), ("storage-panel", RoomId.Storage, SocialTerminal2D.Task, 5.6f, -7.2f),
    ];

    public static readonly Page[] All =
    [
        Social("boarding", stage => Board(stage, ready: false)),
        Social("boarding-ready", stage => Board(stage, ready: true)),
        Social("role-crew", stage => Assign(stage, SocialAlignment.Crew, CrewRole.Engineer)),
        Social("role-impostor", stage => Assign(stage, SocialAlignment.Impostor, CrewRole.Crew)),

        Explore("explore-crew", crew: true, 0, -1.5f),
        Explore("explore-impostor", crew: false, 0, -1.5f),
        Explore("explore-agent", crew: true, 0, -1.5f, stage => stage.App.Do(() => stage.Player.Own!.SceneObject.Get<PlayerInputSource>()!.Enabled = false)),
        Explore("actions-far", crew: true, 0, -3.2f, stage => stage.Press(Key.E)),
        Explore("actions-meeting", crew: true, 0, -0.6f, stage => stage.Press(Key.E)),
        Explore("actions-task", crew: true, 2.5f, -2.6f, stage => stage.Press(Key.E)),
        Explore("actions-impostor", crew: false, 1.4f, -7.4f, stage => stage.Press(Key.E)),
        Work("work-hold", new() { Mechanic = SocialTaskMechanic.MaintenanceHold, TaskId = "hall-panel" }),
        Work("work-circuits", new() { Mechanic = SocialTaskMechanic.CircuitCalibration, TaskId = "engine-panel", StepIndex = 2, StepCount = 3, RequiredChoice = SocialTaskChoice.Beta }),
        Work("work-sensors", new() { Mechanic = SocialTaskMechanic.SensorObservation, TaskId = "security-panel", StepIndex = 1, StepCount = 1, SampleA = 12, SampleB = 17, SampleBReady = true }),

        Explore("body", crew: true, 0, -1.5f, stage => stage.Fall(4, 0.9f, -1.6f)),
        Explore("body-report", crew: true, 0, -1.5f, stage => { stage.Fall(4, 0.9f, -1.6f); stage.Press(Key.E); }),
        Explore("alarm-crew", crew: true, 0, -1.5f, Alarm),
        Explore("alarm-repair", crew: true, 1.4f, -7.4f, stage => { Alarm(stage); stage.Press(Key.E); }),
        Explore("alarm-impostor", crew: false, 0, -1.5f, Alarm),
        Explore("chat", crew: true, 0, -1.5f, stage => { Talk(stage); stage.Press(Key.T); stage.Write("I saw you there."); }),
        Explore("chat-news", crew: true, 0, -1.5f, Talk),
        Explore("menu", crew: true, 0, -1.5f, stage => stage.Click("Menu")),
        Explore("rules", crew: true, 0, -1.5f, stage => stage.Click("Rules")),
        Explore("refused", crew: true, 0, -1.5f, stage => stage.Tell(new SocialActionResultEvent { MatchId = Station.MatchId, Action = SocialAction.WorkTask, ReasonCode = "work_interrupted" })),

        Meet("discussion", SocialPhase.Discussion, Talk),
        Meet("ballot", SocialPhase.Voting, stage => stage.Click(stage.Id(4))),
        Meet("ballot-cast", SocialPhase.Voting, stage => stage.Tell(Meeting(stage, seen => (seen.OwnBallotSubmitted, seen.OwnCandidateHobrinId) = (true, stage.Id(4))))),
        Meet("ballot-refused", SocialPhase.Voting, stage => stage.Tell(new SocialActionResultEvent { MatchId = Station.MatchId, Action = SocialAction.CastVote, ReasonCode = "ballot_unavailable" })),
        Meet("ballot-chat", SocialPhase.Voting, stage => { Talk(stage); stage.Click("Messages (3)"); }),
        Meet("tally-exile", SocialPhase.VoteResolution, stage => stage.Tell(Tally(stage, exiled: true))),
        Meet("tally-nobody", SocialPhase.VoteResolution, stage => stage.Tell(Tally(stage, exiled: false))),
        Meet("after-tally", SocialPhase.VoteResolution, stage => { stage.Tell(Tally(stage, exiled: false)); stage.Enter(SocialPhase.Exploration, 252); }),
        Meet("meeting-dead", SocialPhase.Discussion, stage => { Talk(stage); Become(stage, SocialLife.Dead); }),

        Explore("killed", crew: true, 0, -1.5f, stage => { stage.Fall(0, 0, -1.5f); Become(stage, SocialLife.Dead); }),
        Explore("exiled", crew: true, 0, -1.5f, stage => Become(stage, SocialLife.Ejected)),
        Explore("came-late", crew: true, 0, -1.5f, stage => Become(stage, SocialLife.Spectator)),
        End("debrief-won", SocialAlignment.Crew, "tasks_completed"),
        End("debrief-lost", SocialAlignment.Impostor, "sabotage_expired"),
        End("debrief-nobody", SocialAlignment.Unspecified, "match_timeout"),

        new("spectator", look => new Watched(look, SocialPhase.Exploration)),
        new("spectator-discussion", look => new Watched(look, SocialPhase.Discussion)),
        new("spectator-verdict", look => new Watched(look, SocialPhase.VoteResolution)),
    ];

    /// <summary>
    /// The stage is built anew whenever the page is opened. The step runs after everybody is
    /// placed, and half a second passes after it so that the interface can catch up.
    /// </summary>
    static Page Social(string name, Action<SocialStage> play, SocialPhase phase = SocialPhase.WaitingForPlayers) => new(name, look =>
    {
        var stage = new SocialStage(look, guests: 5, phase);
        // Two rows of three: seats 0 to 2 stand at x -0.9, 0 and 0.9 with y -1.6, seats 3 to 5 at
        // the same x with y -0.5.
        for (var i = 0; i < 6; i++) stage.Place(i, i % 3 * 0.9f - 0.9f, i < 3 ? -1.6f : -0.5f);
        play(stage);
        stage.Wait(0.5);
        return stage;
    });

    /// The character stands at that point; the others are near it.
    static Page Explore(string name, bool crew, float x, float y, Action<SocialStage>? then = null) => Social(name, stage =>
    {
        (int Who, float X, float Y)[] others = [(1, x - 0.7f, y + 0.3f), (2, x + 0.6f, y - 0.3f), (3, x - 1.6f, y - 0.2f)];
        stage.Place(0, x, y);
        foreach (var (who, atX, atY) in others) stage.Place(who, atX, atY);
        // Seats 4 and 5 are sent away and not added to the visible people below. That leaves seat
        // 4 free to be the one who falls in the pages with a body.
        for (var i = 4; i < 6; i++) stage.Place(i, 5, -7);
        stage.Wait(0.3);
        (stage.Own.Assigned, stage.Own.Alignment, stage.Own.Duty) = (true, crew ? SocialAlignment.Crew : SocialAlignment.Impostor, crew ? CrewRole.Engineer : CrewRole.Crew);
        // All consoles are in the world, but their radius of 1.25 decides what is near. At (0,
        // -0.6) the meeting console at (0, 0.4) is 1 away and within it; at (0, -3.2) the nearest
        // console is almost 3 away.
        foreach (var (id, room, kind, atX, atY) in consoles)
            stage.World.Interactables.Add(new SocialVisibleInteractable { EntityId = id, RoomId = room, Kind = kind, X = atX, Y = atY, Radius = 1.25f });
        foreach (var (who, atX, atY) in others) stage.World.Hobrins.Add(new SocialVisibleHobrin { HobrinId = stage.Id(who), DisplayName = SocialStage.Name(who), X = atX, Y = atY });
        // Role, consoles and people are set before the phase is entered, and the page's step comes
        // last, so what it tells or presses meets a running exploration.
        stage.Enter(SocialPhase.Exploration, 252, Tasks(stage));
        then?.Invoke(stage);
    }, SocialPhase.Exploration);

    static Page Work(string name, SocialOwnTaskWorkObservation work)
    {
        // This runs while All is being built, and an id that is not among the consoles throws
        // there. The character is put 1 below the console, within its radius: for engine-panel at
        // (-1.5, -8.9).
        var (_, _, _, x, y) = consoles.First(console => console.Id == work.TaskId);
        return Explore(name, crew: true, x, y - 1, stage =>
        {
            // Each opening stamps a clone with the ids and the clock of its own stage, so a
            // message that an earlier stage was told stays as it was.
            work = work.Clone();
            (work.MatchId, work.RecipientHobrinId, work.WorkId, work.DeadlineUnixMs) = (Station.MatchId, stage.Id(0), "work", stage.Now + 9_000);
            stage.Tell(work);
            // The result names the same work as the observation before it. Both are told before E
            // is pressed, so the work is already going on when the actions open.
            stage.Tell(new SocialActionResultEvent { MatchId = Station.MatchId, Action = SocialAction.WorkTask, Accepted = true, WorkId = work.WorkId, ReasonCode = "work_started" });
            stage.Press(Key.E);
        });
    }

    static Page Meet(string name, SocialPhase phase, Action<SocialStage> then) => Social(name, stage =>
    {
        (stage.Own.Assigned, stage.Own.Alignment) = (true, SocialAlignment.Crew);
        // The phase is given twice: the stage starts in it, and here it is entered together with
        // the meeting. Steps that tell a changed meeting afterwards use the same meeting id.
        stage.Enter(phase, 47, Meeting(stage));
        then(stage);
    }, phase);

    static Page End(string name, SocialAlignment winner, string reason) => Social(name, stage =>
    {
        // The summary is written by hand, so its counts are not worked out from the players below.
        SocialMatchSummary summary = new() { MatchId = Station.MatchId, WinningSide = winner, WinReason = reason, DurationMs = 412_000, Kills = 2, BodyReports = 1, Meetings = 2, Votes = 9 };
        for (var i = 0; i < 6; i++)
        {
            // Seat 4 is the impostor and alone wins when the impostors do. With an unspecified
            // winner neither comparison holds, so nobody has won.
            var impostor = i == 4;
            // Seat 2 is dead and seat 5 ejected; the others survive, the impostor among them.
            var life = i switch { 2 => SocialLife.Dead, 5 => SocialLife.Ejected, _ => SocialLife.Alive };
            summary.Players.Add(new SocialFinalPlayer
            {
                HobrinId = stage.Id(i), DisplayName = SocialStage.Name(i), Alignment = impostor ? SocialAlignment.Impostor : SocialAlignment.Crew, Duty = (CrewRole)(1 + i % 3),
                Life = life, Survived = life == SocialLife.Alive, TeamWon = winner == (impostor ? SocialAlignment.Impostor : SocialAlignment.Crew),
            });
        }
        stage.Enter(SocialPhase.GameOver, 0, new SocialPostgameObservation { MatchId = Station.MatchId, Summary = summary });
    }, SocialPhase.Exploration);

    static void Board(SocialStage stage, bool ready)
    {
        // The count must agree with the list below: seats 1 to 3 are ready, which makes 3, and
        // seat 0 brings it to 4, the least number of players. Seat 4 is connected but not ready,
        // and seat 5 is not connected.
        SocialWaitingPlayersObservation waiting = new() { MatchId = Station.MatchId, RecipientHobrinId = stage.Id(0), MinPlayers = 4, MaxPlayers = 6, ReadyCount = ready ? 4u : 3u };
        for (var i = 0; i < 6; i++) waiting.Players.Add(new SocialWaitingPlayer { HobrinId = stage.Id(i), DisplayName = SocialStage.Name(i), Connected = i != 5, Ready = i == 0 ? ready : i < 4 });
        stage.Own.Ready = ready;
        stage.Tell(waiting);
    }

    static void Assign(SocialStage stage, SocialAlignment alignment, CrewRole duty)
    {
        // Follows the order of a match: boarding with everybody needed ready, then the roles, then
        // exploration with the tasks. Alignment and duty are set before the first of these phases
        // is entered.
        Board(stage, ready: true);
        (stage.Own.Assigned, stage.Own.Alignment, stage.Own.Duty) = (true, alignment, duty);
        stage.Enter(SocialPhase.RoleAssignment, 1);
        stage.Enter(SocialPhase.Exploration, 300, Tasks(stage));
    }

    static void Become(SocialStage stage, SocialLife life)
    {
        // Changed before it is told, so that what is told carries the new life.
        stage.Own.Life = life;
        stage.Tell();
    }

    /// <summary>
    /// The terminal and the room are those of life-support among the consoles. alarm-repair stands
    /// 1 below it, so E finds it within reach. The alarm ends 30 seconds after the stage's present
    /// time.
    /// </summary>
    static void Alarm(SocialStage stage) => stage.Tell(new SocialEmergencyStateObservation
    {
        MatchId = Station.MatchId, EmergencyId = "emergency", Active = true, EndsAtUnixMs = stage.Now + 30_000, TerminalEntityId = "life-support", RoomId = RoomId.Engineering, ServerRevision = 2,
    });

    static void Talk(SocialStage stage)
    {
        // Three messages, from seats 1, 4 and 2. ballot-chat clicks "Messages (3)", so another
        // message here needs another label there.
        stage.Say(1, "I was in Engineering the whole time, ask Halvard.", 40);
        stage.Say(4, "Кто видел Мори у реактора? Он ушёл из зала примерно минуту назад и не вернулся.", 20);
        stage.Say(2, "Skip?");
    }

    static SocialOwnTasksObservation Tasks(SocialStage stage)
    {
        SocialOwnTasksObservation tasks = new() { MatchId = Station.MatchId, RecipientHobrinId = stage.Id(0), ContributesToCrewProgress = true, ServerRevision = 1 };
        // Four consoles are tasks. The count is read before each one is added, so the mechanics
        // are numbered 1, 2, 3, 1, and only the fourth, storage-panel, is completed.
        foreach (var (id, room, kind, _, _) in consoles)
            if (kind == SocialTerminal2D.Task)
                tasks.Tasks.Add(new SocialTask
                {
                    TaskId = id, TerminalEntityId = id, RoomId = room, Mechanic = (SocialTaskMechanic)(1 + tasks.Tasks.Count % 3), WorkDurationMs = 12_000, SampleDelayMs = 4_000, StepCount = 3, Completed = tasks.Tasks.Count == 3,
                });
        return tasks;
    }

    /// <summary>
    /// Every call makes a whole new message with the same meeting id. The change is applied last
    /// and so can override what is set here.
    /// </summary>
    static SocialMeetingObservation Meeting(SocialStage stage, Action<SocialMeetingObservation>? change = null)
    {
        SocialMeetingObservation meeting = new() { MatchId = Station.MatchId, MeetingId = "meeting" };
        // Seats 2 and 3 are dead; seat 4, whom the ballots name, is alive.
        for (var i = 0; i < 6; i++) meeting.Participants.Add(new SocialMeetingParticipant { HobrinId = stage.Id(i), DisplayName = SocialStage.Name(i), Life = i is 2 or 3 ? SocialLife.Dead : SocialLife.Alive });
        change?.Invoke(meeting);
        return meeting;
    }

    static IMessage Tally(SocialStage stage, bool exiled) => Meeting(stage, seen =>
    {
        (seen.Resolution, seen.EjectedHobrinId) = exiled ? ("ejected", stage.Id(4)) : ("no_ejection", "");
        // With an exile seat 4 has 3 votes against 1 and 1. Without one it has 2, as many as the
        // entry that names no candidate, so nobody leads.
        seen.Result.Add(new SocialVoteTally { CandidateHobrinId = stage.Id(4), Votes = exiled ? 3u : 2 });
        seen.Result.Add(new SocialVoteTally { CandidateHobrinId = stage.Id(5), Votes = 1 });
        seen.Result.Add(new SocialVoteTally { Votes = exiled ? 1u : 2 });
    });

    /// A match of four, and the program of somebody who watches it.
    sealed class Watched : Hands, IStage
    {
        readonly SocialPlay play = new();

        public Watched(Look look, SocialPhase phase)
        {
            // The match must have begun before the spectator is let in.
            play.Begin();
            // A spectator reads nothing about what can't be drawn.
            Player = play.Station.Watch('b', look: look with { Drawn = true });
            // Exploration needs nothing more; both other phases first go through a discussion.
            if (phase != SocialPhase.Exploration)
            {
                // The caller is moved to the middle of the hall before the command is sent, since
                // the match judges the call itself.
                play.Place(new(0, -0.1f), play.Crew[0]);
                play.Do(play.Crew[0], context => new SocialCallMeetingCommand { Context = context });
                play.Until(SocialPhase.Discussion);
                Say(play.Crew[1], "I was in Engineering the whole time, ask Halvard.");
                Say(play.Impostor, "Кто видел Мори у реактора? Он ушёл из зала примерно минуту назад и не вернулся.");
                Say(play.Crew[2], "Skip?");
            }
            if (phase == SocialPhase.VoteResolution)
            {
                play.Until(SocialPhase.Voting);
                // The accused is a crew member, the same one who called the meeting.
                var accused = SocialPlay.Of(play.Crew[0]).Self;
                // Everybody votes for that one, the accused too, so the result can't be a tie.
                // Each ballot takes the meeting's id from what its own player knows.
                foreach (var player in play.Players.ToArray())
                    play.Do(player, context => new SocialCastVoteCommand { Context = context, MeetingId = SocialPlay.Of(player).Meeting.MeetingId, CandidateHobrinId = accused });
                // The page waits until exploration is back, so it shows the verdict as it stands
                // after the voting is over.
                play.Until(SocialPhase.Exploration);
            }
            Wait(0.5);
        }

        void Say(Side player, string text)
        {
            // Sent through the player's own chat and program, each with a new correlation id. The
            // second of waiting afterwards lets one message arrive before the next person writes.
            player.App.Do(() => SocialPlay.ChatOf(player).Submit(new SendMessageCommand { MatchId = Station.MatchId, CorrelationId = Ids.New(), ChannelId = "discussion", Text = text, TtlMs = 60_000 }));
            Wait(1);
        }

        public override Side Player { get; }
        public void Tick(double seconds) => play.Station.Tick(1, seconds);
        public override void Wait(double seconds) => play.Station.Seconds(seconds);
        public void Dispose() => play.Dispose();
    }
}
