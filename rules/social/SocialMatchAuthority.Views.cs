/*
 * Builds the messages that tell one player what it may know: its own state, the waiting list, the
 * world in its sight, its task list and its current work. Each builder starts from a view that
 * names the match and the recipient, and returns it early, with the rest at defaults, when the
 * recipient is unknown or the moment gives it nothing to learn. OwnState, Tasks and TaskWork carry
 * the player's OwnRevision, which OwnChanged raises before it sends the state. VisibleWorld is the
 * one builder here that changes anything: it advances the recipient's VisibleRevision.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// What each player may know, as messages of its own.
public sealed partial class SocialMatchAuthority
{
    public SocialOwnStateObservation OwnState(string hobrin)
    {
        // Duty and Life are set up front so that an unknown id reads as a crew spectator, the same
        // life that Life() reports for it.
        var view = new SocialOwnStateObservation { MatchId = MatchId, HobrinId = Cut(hobrin, MaxHobrin), Duty = CrewRole.Crew, Life = SocialLife.Spectator };
        if (Find(hobrin) is not { } player) return view;
        view.Alignment = player.Alignment;
        view.Duty = player.Duty;
        view.Life = player.Life;
        view.Assigned = player.Assigned;
        view.Ready = player.Ready;
        view.CanMove = CanMove(player);
        // A crew member's view leaves both times at zero.
        if (player.IsImpostor)
        {
            view.KillReadyAtUnixMs = player.KillReady;
            view.SabotageReadyAtUnixMs = player.SabotageReady;
        }
        view.EmergencyReadyAtUnixMs = player.MeetingReady;
        // The floor of zero matters because of the cast: a limit of 1 with 2 meetings used would
        // otherwise turn -1 into 4294967295.
        view.RemainingMeetings = (uint)Math.Max(0, config.PlayerMeetingLimit - player.MeetingsUsed);
        view.ConnectionGeneration = player.Generation;
        view.ServerRevision = player.OwnRevision;
        return view;
    }

    public SocialWaitingPlayersObservation Waiting(string hobrin)
    {
        var view = new SocialWaitingPlayersObservation
        {
            MatchId = MatchId,
            RecipientHobrinId = Cut(hobrin, MaxHobrin),
            MinPlayers = (uint)config.MinPlayers,
            MaxPlayers = (uint)config.MaxPlayers,
        };
        // Outside the waiting phase the answer still has the player limits, but an empty list and
        // revision 0.
        if (state.Phase != SocialPhase.WaitingForPlayers) return view;
        view.ServerRevision = waitingRevision;
        foreach (var player in players.Where(each => each.Present).OrderBy(each => each.Pose.JoinOrder).Take(GameMode.Social.MostPlayers))
        {
            // Readiness counts only while connected: of three ready players with one dropped, all
            // three are listed, but ReadyCount is 2.
            var ready = player.Ready && player.Connected;
            view.Players.Add(new SocialWaitingPlayer { HobrinId = player.Id, DisplayName = player.Name, Ready = ready, Connected = player.Connected });
            if (ready) view.ReadyCount++;
        }
        return view;
    }

    /// Every call takes the recipient's next revision, also when there is nothing to see.
    public SocialVisibleWorldObservation VisibleWorld(string hobrin, long capturedAt)
    {
        var eye = Find(hobrin);
        // TellActivity advances the same counter, so snapshots and activity events for one
        // recipient share a single rising sequence. An unknown recipient has no counter and gets
        // 0.
        var revision = eye is null ? 0 : ++eye.VisibleRevision;
        var view = new SocialVisibleWorldObservation
        {
            MatchId = MatchId,
            RecipientHobrinId = Cut(hobrin, MaxHobrin),
            CapturedAtUnixMs = capturedAt,
            VisibilityRadius = state.VisibilityRadius,
            ServerRevision = revision,
        };
        // A dead observer, or a match that is over, gives empty lists under a fresh revision,
        // which lets the recipient replace what it saw before.
        if (eye is not { Living: true } || IsTerminal) return view;
        foreach (var player in playersById)
            if (SeesPlayer(eye, player)) view.Hobrins.Add(new SocialVisibleHobrin
            {
                HobrinId = player.Id,
                DisplayName = player.Name,
                X = (float)player.Pose.X,
                Y = (float)player.Pose.Y,
                VelocityX = (float)player.Pose.VelocityX,
                VelocityY = (float)player.Pose.VelocityY,
                ObservedRevision = revision,
            });
        foreach (var body in bodies)
        {
            if (!SeesBody(eye, body)) continue;
            // The revision belongs to this recipient, so it is written on a copy; writing it on
            // body.Shown would alter the message shared by all observers.
            var seen = body.Shown.Clone();
            seen.ObservedRevision = revision;
            view.Bodies.Add(seen);
        }
        // Radius goes out as Reach gives it, so a terminal with radius 0 is shown with the
        // configured interaction radius, the same one that At checks.
        foreach (var terminal in terminals)
            if (terminal.Available && Sees(eye, terminal.X, terminal.Y))
                view.Interactables.Add(new SocialVisibleInteractable
                {
                    EntityId = terminal.Id,
                    Kind = terminal.Kind,
                    RoomId = terminal.Room,
                    X = (float)terminal.X,
                    Y = (float)terminal.Y,
                    Radius = (float)Reach(terminal),
                    ApproachX = (float)terminal.ApproachX,
                    ApproachY = (float)terminal.ApproachY,
                });
        return view;
    }

    /// The impostor has the same list, to pretend by.
    public SocialOwnTasksObservation Tasks(string hobrin)
    {
        var view = new SocialOwnTasksObservation { MatchId = MatchId, RecipientHobrinId = Cut(hobrin, MaxHobrin) };
        // Dead and unassigned players get an empty list with revision 0.
        if (Find(hobrin) is not { Assigned: true, IsAlive: true } player || IsTerminal) return view;
        view.ContributesToCrewProgress = player.IsCrew;
        view.ServerRevision = player.OwnRevision;
        // A terminal that is not available still has its tasks listed, though WorkTask refuses
        // them there. Completed stays false for an impostor, because EndWork adds only crew to
        // completedTasks.
        foreach (var task in tasks)
            if (FindTerminal(terminals, task.TerminalId) is { } terminal)
                view.Tasks.Add(new SocialTask
                {
                    TaskId = task.Id,
                    TerminalEntityId = terminal.Id,
                    RoomId = terminal.Room,
                    X = (float)terminal.X,
                    Y = (float)terminal.Y,
                    ApproachX = (float)terminal.ApproachX,
                    ApproachY = (float)terminal.ApproachY,
                    WorkDurationMs = (uint)config.WorkDurationMs,
                    Mechanic = task.Mechanic,
                    StepCount = StepsOf(task.Mechanic),
                    SampleDelayMs = (uint)config.SensorSampleDelayMs,
                    Completed = player.IsCrew && completedTasks.Contains((player.Id, task.Id)),
                });
        return view;
    }

    public SocialOwnTaskWorkObservation TaskWork(string hobrin)
    {
        var view = new SocialOwnTaskWorkObservation { MatchId = MatchId, RecipientHobrinId = Cut(hobrin, MaxHobrin) };
        if (Find(hobrin) is not { } player) return view;
        view.ServerRevision = player.OwnRevision;
        // Repairs are left out: for them, as for no work at all, the view holds only the revision.
        if (player.Work is not { Repair: false } work || !player.Living || IsTerminal) return view;
        view.WorkId = work.Id;
        view.TaskId = work.Task;
        view.Mechanic = work.Mechanic;
        view.StepRevision = work.StepRevision;
        // Counted from one for the player: with no step finished Step is 0 and the view says 1.
        view.StepIndex = (uint)work.Step + 1;
        view.StepCount = StepsOf(work.Mechanic);
        view.NotBeforeUnixMs = work.NotBefore;
        view.DeadlineUnixMs = work.Ends;
        // Calibration names the choice to make, while a sensor task leaves the player to work it
        // out from the two samples.
        if (work.Calibration) view.RequiredChoice = work.Expected;
        if (!work.Sensor) return view;
        view.SampleA = work.SampleA;
        // The second sample is withheld until its time has come, and SampleBReady tells a missing
        // sample from a value of 0.
        view.SampleBReady = now >= work.NotBefore;
        if (view.SampleBReady) view.SampleB = work.SampleB;
        return view;
    }

    /// <summary>
    /// Anything but a calibration counts as one step, a hold included, although StepTask takes no
    /// steps for a hold.
    /// </summary>
    static uint StepsOf(SocialTaskMechanic mechanic) => mechanic == SocialTaskMechanic.CircuitCalibration ? (uint)CalibrationSteps : 1;
}
