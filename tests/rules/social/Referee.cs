/*
 * Checks each message and view of a match against the referee's own record of poses, connections,
 * accepted votes and sent commands. Hear takes the deliveries of one step, checks each with
 * HearOne, notes its filled fields, empties it, and then has Look ask the rules for the views of
 * everybody in Places. The checks run after the step, so they compare with the state the rules
 * have then. The caller must update Places before calling the rules, and call Sent and Voted
 * before Hear.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;
using static Pelmora.Rules.Social.SocialMatchAuthority;

namespace Pelmora.Rules.Social;

/// Watches a match from outside: knows where everybody stands, and from that alone what each player may know.
/// A wall without a door, at x = 0, parts the station.
sealed class Referee
{
    /// <summary>
    /// The same radius that SightTests pins down, where 3.5 is seen and 3.51 isn't.
    /// </summary>
    const double Sight = 3.5;

    /// <summary>
    /// Grows through the whole match and is never pruned, since an answer may come long after its
    /// command, as when work is interrupted by a later refresh.
    /// </summary>
    readonly HashSet<(string, string)> sent = [];
    readonly Dictionary<string, string> ballots = [];
    /// <summary>
    /// The last revision seen, by recipient and by kind of view, so that each pair is a series of
    /// its own.
    /// </summary>
    readonly Dictionary<(string, string), ulong> revisions = [];
    readonly Dictionary<string, (SocialLife Life, SocialAlignment Alignment)> fates = [];
    string meeting = "";

    public required SocialMatchAuthority Rules;
    public required FilledFields Fields;

    /// Everybody ever admitted, where it stands, and whether it is connected.
    public readonly Dictionary<string, (Participant Pose, bool Connected)> Places = [];

    /// <summary>
    /// The comparisons bind before the equality, so this asks whether both are on the same side. An
    /// eye at -1 and a target at 2 give true == false, hence no sight; x = 0 counts as east.
    /// </summary>
    public bool Clear(string eye, float x) => Places[eye].Pose.X < 0 == x < 0;

    public void Sent(string hobrin, string correlation) => sent.Add((hobrin, correlation));

    public void Voted(string hobrin, string candidate) => ballots[hobrin] = candidate;

    public void Hear(IReadOnlyList<MatchRules.Delivery> told)
    {
        foreach (var (recipient, payload) in told)
        {
            // The order matters, as Spoil clears the fields that the two calls before it read. A
            // payload shared by two recipients would reach the second one already emptied.
            HearOne(recipient, payload);
            Fields.Note(payload);
            Spoil(payload);
        }
        Look();
    }

    void HearOne(string recipient, IMessage payload)
    {
        switch (payload)
        {
            case SocialOwnStateChangedEvent { State: var own }:
                Assert.Equal(recipient, own.HobrinId);
                CheckOwn(own);
                break;
            case SocialMatchChangedEvent { State: var state }:
                Grows(recipient, "public", state.ServerRevision);
                Assert.Equal(state.Phase == SocialPhase.GameOver, state.WinReason.Length > 0);
                break;
            case SocialMeetingChangedEvent { State: var seen }:
                CheckMeeting(recipient, seen);
                break;
            case SocialEmergencyChangedEvent { State: var emergency }:
                Grows(recipient, "emergency", emergency.ServerRevision);
                break;
            case SocialActionResultEvent result:
                Assert.Contains((recipient, result.CorrelationId), sent);
                break;
            case SocialVisibleActivityEvent activity:
                Assert.Equal(recipient, activity.ObserverHobrinId);
                Assert.True(Sees(recipient, activity.HobrinId));
                Grows(recipient, "visible", activity.ObservedRevision);
                break;
            case SocialVisibleAttackEvent attack:
                Assert.Equal(recipient, attack.ObserverHobrinId);
                CheckWitness(recipient, attack.AttackerHobrinId, attack.VictimHobrinId);
                Grows(recipient, "visible", attack.ObservedRevision);
                break;
            case SocialKillPresentationEvent kill:
                Assert.Equal(recipient, kill.RecipientHobrinId);
                // The victim, and nobody else, gets the message without the name of its attacker.
                Assert.Equal(recipient == kill.VictimHobrinId, kill.AttackerHobrinId.Length == 0);
                if (recipient != kill.VictimHobrinId && recipient != kill.AttackerHobrinId) CheckWitness(recipient, kill.AttackerHobrinId, kill.VictimHobrinId);
                break;
            case SocialMatchEndedEvent:
                Assert.True(Rules.IsTerminal);
                break;
            // Anything not listed fails, so a new kind of event needs a case of its own with a
            // check of who may get it.
            default:
                Assert.Fail($"{recipient} was told {payload.Descriptor.Name}");
                break;
        }
    }

    /// Every view of everybody, and what must hold whatever happened.
    void Look()
    {
        var state = Rules.State();
        Grows("", "public", state.ServerRevision);
        Grows("", "phase", state.PhaseRevision);
        Grows("", "emergency", Rules.Emergency().ServerRevision);
        Grows("", "tasks", state.CrewTasksCompleted);

        // Counts the living crew and impostors, everybody with a role, and the completed tasks
        // still shown in their lists.
        int crew = 0, impostors = 0, dealt = 0, done = 0;
        foreach (var id in Places.Keys)
        {
            var own = Rules.OwnState(id);
            CheckOwn(own);
            CheckMeeting(id, Rules.Meeting(id));
            CheckWorld(id, state);
            CheckTasks(id, own);
            if (!own.Assigned) continue;
            dealt++;
            done += Rules.Tasks(id).Tasks.Count(each => each.Completed);
            if (own.Life == SocialLife.Alive && own.Alignment == SocialAlignment.Impostor) impostors++;
            else if (own.Life == SocialLife.Alive) crew++;
        }
        Assert.Equal(Rules.Started, dealt > 0);
        Assert.Equal(Rules.IsTerminal, Rules.Summary() is not null);
        if (dealt > 0) Assert.InRange(dealt, 4, 6);
        if (!Rules.Started || Rules.IsTerminal) return;
        // One living impostor must face at least two living crew while the match runs. One against
        // one would be parity, which ends it.
        Assert.Equal(1, impostors);
        Assert.True(crew > 1);
        // Not an equality: the dead have an empty task list, so what they completed drops out of
        // this sum but stays in the public count.
        Assert.True(done <= state.CrewTasksCompleted);
        Assert.Equal(state.Phase == SocialPhase.Exploration, state.PhaseEndsAtUnixMs == 0);
    }

    void CheckOwn(SocialOwnStateObservation own)
    {
        // The times at which killing and sabotage are ready would give the impostor away, so for
        // others, and before roles are dealt, they must be zero.
        if (own.Alignment != SocialAlignment.Impostor) Assert.Equal((0, 0), (own.KillReadyAtUnixMs, own.SabotageReadyAtUnixMs));
        Grows(own.HobrinId, "own", own.ServerRevision);
        var before = fates.GetValueOrDefault(own.HobrinId, (SocialLife.Unspecified, SocialAlignment.Unspecified));
        // Sides are dealt once, and nobody comes back to life.
        if (before.Item2 != SocialAlignment.Unspecified) Assert.Equal(before.Item2, own.Alignment);
        // Any state other than unspecified or alive is final, so a dead player can't turn into a
        // disconnected one later.
        if (before.Item1 is not (SocialLife.Unspecified or SocialLife.Alive)) Assert.Equal(before.Item1, own.Life);
        fates[own.HobrinId] = (own.Life, own.Alignment);
    }

    void CheckMeeting(string recipient, SocialMeetingObservation seen)
    {
        // A new meeting starts with no ballots. The record must be cleared before the comparison
        // below, or votes from the last meeting would count.
        if (seen.MeetingId != meeting)
        {
            meeting = seen.MeetingId;
            ballots.Clear();
        }
        if (seen.OwnBallotSubmitted)
        {
            Assert.True(Rules.Assigned(recipient));
            // The lookup throws if the rules claim a ballot that was never recorded by Voted, so
            // that fails the match too.
            Assert.Equal((ballots[recipient], ballots[recipient] == ""), (seen.OwnCandidateHobrinId, seen.OwnSkip));
        }
        else Assert.Equal(("", false), (seen.OwnCandidateHobrinId, seen.OwnSkip));
        Assert.Equal(seen.Resolution == "ejected", seen.EjectedHobrinId.Length > 0);
        if (seen.Resolution.Length == 0) Assert.Empty(seen.Result);
        // Four accepted ballots, for example, may not yield five votes.
        Assert.True(seen.Result.Sum(each => each.Votes) <= ballots.Count);
    }

    void CheckWorld(string recipient, SocialMatchStateObservation state)
    {
        var world = Rules.VisibleWorld(recipient, 1);
        Assert.Equal(recipient, world.RecipientHobrinId);
        // The same series as the activity and attack events, so a world asked for after such an
        // event can't carry an older revision.
        Grows(recipient, "visible", world.ServerRevision);
        if (state.Phase == SocialPhase.GameOver) Assert.Equal((0, 0, 0), (world.Hobrins.Count, world.Bodies.Count, world.Interactables.Count));
        else Assert.Equal(
            Places.Keys.Where(each => Sees(recipient, each) && Rules.Life(each) == SocialLife.Alive).Order(StringComparer.Ordinal),
            world.Hobrins.Select(each => each.HobrinId));
        // Checked one way only for bodies and terminals: nothing out of sight may be listed. For
        // players the comparison above demands exactly those in sight, in ordinal order of their
        // ids.
        Assert.All(world.Bodies, each => Assert.True(Sees(recipient, each.X, each.Y)));
        Assert.All(world.Interactables, each => Assert.True(Sees(recipient, each.X, each.Y)));
        Spoil(world);
    }

    void CheckTasks(string recipient, SocialOwnStateObservation own)
    {
        var tasks = Rules.Tasks(recipient);
        var work = Rules.TaskWork(recipient);
        Assert.Equal((recipient, recipient), (tasks.RecipientHobrinId, work.RecipientHobrinId));
        Assert.Equal(own.Assigned && own.Life == SocialLife.Alive && !Rules.IsTerminal, tasks.Tasks.Count > 0);
        if (own.Alignment == SocialAlignment.Impostor) Assert.DoesNotContain(tasks.Tasks, each => each.Completed);
        if (!work.SampleBReady) Assert.Equal(0, work.SampleB);
        if (work.WorkId.Length > 0) Assert.True(own.Life == SocialLife.Alive && Places[recipient].Connected);
    }

    /// <summary>
    /// Sees asks whether the eye lives, but not whether the other does, so this holds for a victim
    /// who has just died.
    /// </summary>
    void CheckWitness(string recipient, string attacker, string victim)
    {
        Assert.NotEqual(recipient, attacker);
        Assert.NotEqual(recipient, victim);
        Assert.True(Sees(recipient, attacker) && Sees(recipient, victim));
    }

    /// <summary>
    /// The other needs a role but no connection: a dropped player stays visible where it was last
    /// placed.
    /// </summary>
    bool Sees(string eye, string other) =>
        eye != other && Rules.Assigned(other) && Places[other].Pose is var pose && Sees(eye, pose.X, pose.Y);

    bool Sees(string eye, double x, double y)
    {
        var (pose, connected) = Places[eye];
        // The eye itself must be connected, hold a role and be alive. The small slack covers
        // positions that were rounded to float on their way through a message.
        return connected && Rules.Assigned(eye) && Rules.Life(eye) == SocialLife.Alive
            && pose.X < 0 == x < 0 && Math.Sqrt((x - pose.X) * (x - pose.X) + (y - pose.Y) * (y - pose.Y)) <= Sight + 1e-6;
    }

    /// <summary>
    /// An equal revision passes, since the same view may be read twice; only a step back fails. The
    /// first one is compared with zero.
    /// </summary>
    void Grows(string recipient, string what, ulong revision)
    {
        Assert.True(revision >= revisions.GetValueOrDefault((recipient, what)), $"{what} revision of {recipient}");
        revisions[(recipient, what)] = revision;
    }

    /// Whoever has a message may do with it what it likes: the match must not notice.
    static void Spoil(IMessage message)
    {
        foreach (var field in message.Descriptor.Fields.InFieldNumberOrder())
        {
            // A nested message is emptied before the reference to it goes. Clearing the reference
            // alone would leave an object the rules might still hold untouched, and the sharing
            // would go unnoticed. Repeated fields lose their entries, but the entries themselves
            // aren't emptied.
            if (!field.IsRepeated && field.Accessor.GetValue(message) is IMessage part) Spoil(part);
            field.Accessor.Clear(message);
        }
    }
}
