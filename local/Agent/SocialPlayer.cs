using System.Numerics;
using Hobrin.Protocol.Core.V1;
using Hobrin.Protocol.Standard.Communication.V1;
using Hobrin.Protocol.Standard.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Local;

/// Plays a social match as simply as one can: it boards, goes from panel to panel, repairs, reports who lies about and votes for whom
/// it saw attacking. As the impostor it only looks busy, and kills whoever is alone with it.
public sealed partial class SocialPlayer(AgentSession session)
{
    const long Debriefing = 15_000, Chase = 8_000;

    /// From the feet, where its own place and the panels' are told, to the middle of the body, where all else is.
    static readonly Vector2 middle = new(0, 0.46f);

    /// How many times the length of a work it may stand about before it begins.
    public int Leisure { get; init; } = 1;

    readonly StationWalk walk = new();
    ObservationFrame frame = new();
    SocialMatchStateObservation match = new();
    SocialOwnStateObservation own = new();
    Vector2 here;
    bool walking;
    ulong phase;
    long moment;        // in meetings it takes its time, like a person
    string stop = "", suspect = "", found = "";

    /// On the way to it a body can be out of sight.
    SocialVisibleBody? lying;
    long begins, leaves, ready, strikes, givesUp;

    /// The match's time, as the newest observation has it; 0 before the first one.
    public long Now { get; private set; }

    /// Until the match is over and everybody has read how it ended, or the game has gone: then it says no.
    public async Task<bool> Play()
    {
        await session.Accept();
        _ = session.KeepAlive();
        for (var over = long.MaxValue - Debriefing; Now < over + Debriefing;)
        {
            if (await session.Hear() is not { } heard) return match.Phase == SocialPhase.GameOver;
            if (heard.Event is { } happened) Note(happened);
            if (heard.Observation is null) continue;
            frame = heard.Observation;
            await Act();
            if (match.Phase == SocialPhase.GameOver) over = Math.Min(over, Now);
        }
        return true;
    }

    async Task Act()
    {
        // What a frame lacks is not known now.
        if (See<SocialMatchStateObservation>("pelmora.social-match") is not { } state || See<SocialOwnStateObservation>("pelmora.social-own-state") is not { } self
            || See<SocialVisibleWorldObservation>("pelmora.social-visible-world") is not { } world || See<Transform2DObservation>("hobrin.standard.transform2d") is not { } place) return;
        (match, own, Now, here) = (state, self, world.CapturedAtUnixMs, new Vector2(place.X, place.Y) + middle);
        if (phase != match.PhaseRevision)
        {
            phase = match.PhaseRevision;
            moment = Now + Random.Shared.Next(1000, 6000);
            refused.Clear();
            lying = null;
        }
        if (own.Life != SocialLife.Alive) return;
        switch (match.Phase)
        {
            case SocialPhase.WaitingForPlayers when !own.Ready:
                await Ask("ready", "", context => new SocialReadyCommand { Context = context, Ready = true });
                break;
            case SocialPhase.Exploration when own.CanMove: await Explore(world); break;
            case SocialPhase.Discussion when Now >= moment: await Speak(); break;
            case SocialPhase.Voting when Now >= moment: await Vote(); break;
        }
    }

    async Task Explore(SocialVisibleWorldObservation world)
    {
        if (See<SocialOwnTaskWorkObservation>("pelmora.social-task-work") is { WorkId.Length: > 0 } work)
        {
            await Go(default);
            await Work(work);
        }
        else if (Now < repairedAt) await Go(default);
        else if (own.Alignment == SocialAlignment.Impostor)
        {
            if (ready != own.KillReadyAtUnixMs) (ready, strikes) = (own.KillReadyAtUnixMs, own.KillReadyAtUnixMs + Random.Shared.Next((int)match.KillCooldownMs));
            if (Now < strikes || world.Hobrins is not [var prey])
            {
                givesUp = Now + Chase;
                await Tour();
            }
            // Something stands between them: another time.
            else if (Now >= givesUp) strikes = Now + Random.Shared.Next((int)match.KillCooldownMs);
            else if (await Reach(new(prey.X, prey.Y), match.KillDistance))
                await Ask("kill", "", context => new SocialKillCommand { Context = context, TargetHobrinId = prey.HobrinId });
        }
        else if (See<SocialEmergencyStateObservation>("pelmora.social-emergency") is { Active: true, PausedForMeeting: false } emergency)
        {
            if (await Reach(new Vector2(emergency.ApproachX, emergency.ApproachY) + middle))
                await Ask("repair-emergency", "", context => new SocialRepairEmergencyCommand { Context = context, EmergencyId = emergency.EmergencyId });
        }
        else if ((lying = world.Bodies.Append(lying).FirstOrDefault(each => each is not null && !refused.Contains(each.BodyId))) is { } body)
        {
            found = body.VictimDisplayName;
            if (await Reach(new(body.X, body.Y), match.BodyReportDistance))
                await Ask("report-body", body.BodyId, context => new SocialReportBodyCommand { Context = context, BodyId = body.BodyId });
        }
        else await Tour();
    }

    /// From panel to panel, in no order that others could guess, and not in a hurry: people play, too. Where there is no work for it,
    /// it only looks busy.
    async Task Tour()
    {
        if (See<SocialOwnTasksObservation>("pelmora.social-tasks") is not { Tasks.Count: > 0 } list) return;
        if (Now >= leaves)
        {
            // Who went back to finished panels would run out of time.
            SocialTask[] open = [.. list.Tasks.Where(each => !each.Completed && !refused.Contains(each.TaskId))];
            (stop, leaves) = (open.Length > 0 ? open[Random.Shared.Next(open.Length)].TaskId : list.Tasks[Random.Shared.Next(list.Tasks.Count)].TaskId, long.MaxValue);
        }
        var task = list.Tasks.First(each => each.TaskId == stop);
        if (!await Reach(new Vector2(task.ApproachX, task.ApproachY) + middle)) return;
        if (leaves == long.MaxValue)
        {
            begins = Now + Random.Shared.Next(Leisure * (int)task.WorkDurationMs);
            leaves = begins + task.WorkDurationMs;
        }
        if (Now >= begins && list.ContributesToCrewProgress && !task.Completed && !refused.Contains(stop))
            await Ask("work-task", stop, context => new SocialWorkTaskCommand { Context = context, TaskId = stop });
    }

    /// Takes the step that the work asks for, when its time has come.
    async Task Work(SocialOwnTaskWorkObservation work)
    {
        var choice = work.Mechanic == SocialTaskMechanic.CircuitCalibration ? work.RequiredChoice
            : !work.SampleBReady ? SocialTaskChoice.Unspecified
            : work.SampleB > work.SampleA ? SocialTaskChoice.Rising
            : work.SampleB < work.SampleA ? SocialTaskChoice.Falling
            : SocialTaskChoice.Stable;
        if (choice != SocialTaskChoice.Unspecified && Now >= work.NotBeforeUnixMs + 100)
            await Ask("task-step", "", context => new SocialTaskStepCommand { Context = context, WorkId = work.WorkId, StepRevision = work.StepRevision, Choice = choice });
    }

    async Task Speak()
    {
        moment = long.MaxValue;
        if (See<CommunicationPeersObservation>("hobrin.standard.communication.peers")?.AllowedChannels.Contains("discussion") != true) return;
        var text = Accused is { } accused ? $"It was {accused.DisplayName}. I saw it."
            : found.Length > 0 ? $"I have found {found}, and nobody else was there."
            : $"I was in {See<RoomMembershipObservation>("pelmora.room-membership")?.RoomId.Replace("main-", "the ")} and saw nothing.";
        found = "";
        await session.Command("hobrin.standard.communication.send-message",
            new SendMessageCommand { MatchId = match.MatchId, ChannelId = "discussion", Text = text, TtlMs = 300_000, CorrelationId = Guid.NewGuid().ToString("N") });
    }

    async Task Vote()
    {
        if (See<SocialMeetingObservation>("pelmora.social-meeting") is not { OwnBallotSubmitted: false } meeting) return;
        var candidate = Accused?.HobrinId ?? "";
        await Ask("cast-vote", "", context => new SocialCastVoteCommand { Context = context, MeetingId = meeting.MeetingId, CandidateHobrinId = candidate, Skip = candidate.Length == 0 });
    }

    SocialMeetingParticipant? Accused => See<SocialMeetingObservation>("pelmora.social-meeting")?.Participants
        .FirstOrDefault(each => each.HobrinId == suspect && each.Life == SocialLife.Alive);

    /// True when it is there, and stands.
    async Task<bool> Reach(Vector2 place, float distance = 0)
    {
        var way = Vector2.Distance(here, place) < distance * 0.9f ? default : walk.Toward(place, here, Now);
        await Go(way);
        return way == default;
    }

    /// The game forgets a step after a quarter of a second, so each observation is followed by the next; standing needs to be said once.
    async Task Go(Vector2 way)
    {
        if (way == default && !walking) return;
        walking = way != default;
        await session.Command("hobrin.standard.locomotion2d", new Locomotion2DCommand { DesiredMoveX = way.X, DesiredMoveY = way.Y }, 400);
    }
}
