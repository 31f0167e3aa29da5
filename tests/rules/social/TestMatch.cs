/*
 * Wraps a SocialMatchAuthority with a roster and a clock, so that a test can set up a match in a
 * few calls. The constructor admits the players, and Begin readies them and waits until they may
 * walk. Tests then edit Roster or Now and call Refresh or After, as the rules notice neither by
 * themselves. Send gives a command its context and executes it, and Answer, Do, Vote, Kill and
 * Meet build on it.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;
using static Pelmora.Rules.Social.SocialMatchAuthority;

namespace Pelmora.Rules.Social;

/// A match on one small station, with a clock that the test moves. Unless somebody is moved, everybody reaches everything.
public sealed class TestMatch
{
    public const string Id = "0123456789abcdef0123456789abcdef";

    /// Short phases, as a trusted seed allows them.
    public static readonly Configuration Quick = new()
    {
        DiscussionDurationMs = 2_000, VotingDurationMs = 3_000, KillCooldownMs = 1_000, EmergencyCooldownMs = 1_000, SabotageCooldownMs = 1_000,
        PlayerMeetingLimit = 3, MeetingLimit = 8,
    };

    /// <summary>
    /// None is more than 0.5 from the origin, where Join puts everybody.
    /// </summary>
    public static readonly Terminal[] Terminals =
    [
        new() { Id = "table", Kind = "meeting", Room = "hall" },
        new() { Id = "air", Kind = "life-support", Room = "hall", X = 0.5, ApproachX = 0.25 },
        new() { Id = "bench", Kind = "task", Room = "hall", X = -0.5 },
        new() { Id = "mast", Kind = "task", Room = "hall", Y = 0.5, Radius = 1.5 },
    ];

    public static readonly TaskDefinition[] Tasks =
    [
        new() { Id = "hold", TerminalId = "bench" },
        new() { Id = "tune", TerminalId = "bench", Mechanic = SocialTaskMechanic.CircuitCalibration },
        new() { Id = "watch", TerminalId = "mast", Mechanic = SocialTaskMechanic.SensorObservation },
    ];

    public readonly SocialMatchAuthority Rules;
    /// <summary>
    /// Keeps the order of joining, on which Crew and the tests that leave out the last player rely.
    /// Replacing an entry keeps its place, while removing it and adding it again moves it to the
    /// end.
    /// </summary>
    public readonly OrderedDictionary<string, Participant> Roster = [];
    public long Now = 1_000_000;
    int correlations;

    public TestMatch(int players = 4, Configuration? configuration = null, int seed = 1, Func<string, float, float, bool>? canSee = null)
    {
        Rules = new(Id, configuration ?? Quick, seed, canSee ?? ((_, _, _) => true));
        Rules.SetWorld(Terminals, Tasks);
        for (var i = 0; i < players; i++) Join($"p{i}");
        // One refresh for all, so that the players are admitted together.
        Refresh();
    }

    /// With roles dealt and everybody free to walk.
    public static TestMatch Begun(int players = 4, Configuration? configuration = null, int seed = 1, Func<string, float, float, bool>? canSee = null)
    {
        var match = new TestMatch(players, configuration, seed, canSee);
        match.Begin();
        return match;
    }

    /// <summary>
    /// Looked up in the roster on each call. It throws before roles are dealt, and also once the
    /// impostor has been removed from the roster.
    /// </summary>
    public string Impostor => Roster.Keys.First(each => Rules.OwnState(each).Alignment == SocialAlignment.Impostor);
    /// <summary>
    /// Includes the dead, who keep their side, but not those removed from the roster. A test that
    /// removes players should therefore take the array first, or the indexes shift.
    /// </summary>
    public string[] Crew => [.. Roster.Keys.Where(each => Rules.OwnState(each).Alignment == SocialAlignment.Crew)];
    public SocialMatchStateObservation State => Rules.State();

    public void Begin()
    {
        foreach (var id in Roster.Keys) Assert.Equal("ready_updated", Do(id, new SocialReadyCommand { Ready = true }));
        // Dealing roles lasts 1,000 ms; only then does exploration begin.
        After(1_000);
        Assert.Equal(SocialPhase.Exploration, Rules.Phase);
    }

    /// <summary>
    /// Being eligible to resume is what gives a lost player the grace period.
    /// </summary>
    public void Join(string id) => Roster[id] = new() { Id = id, Name = id.ToUpperInvariant(), Room = "hall", JoinOrder = Roster.Count, ResumeEligible = true };

    public void Move(string id, double x, double y = 0, string room = "hall") => Roster[id] = Roster[id] with { X = x, Y = y, Room = room };

    /// <summary>
    /// Whoever is missing from the roster counts as disconnected for the rules.
    /// </summary>
    public IReadOnlyList<MatchRules.Delivery> Refresh() => Rules.Refresh(Roster.Values, Now);

    /// <summary>
    /// The time passes in one jump, followed by a single refresh.
    /// </summary>
    public IReadOnlyList<MatchRules.Delivery> After(long ms)
    {
        Now += ms;
        return Refresh();
    }

    /// <summary>
    /// Built from the current state, so it has to be made just before sending. The counter gives
    /// each command a new correlation.
    /// </summary>
    public SocialActionContext Context(string id) => new()
    {
        MatchId = Id,
        PhaseRevision = State.PhaseRevision,
        CorrelationId = $"c{++correlations}",
        ExpiresAtUnixMs = Now + 5_000,
        ConnectionGeneration = Rules.OwnState(id).ConnectionGeneration,
    };

    /// Gives the command a context of its own unless it has one.
    public IReadOnlyList<MatchRules.Delivery> Send(string id, IMessage command)
    {
        var context = command.Descriptor.FindFieldByNumber(1).Accessor;
        // A test can set an outdated or foreign context beforehand and it will be kept. For the
        // same reason a command object sent twice goes out with its first context and correlation.
        if (context.GetValue(command) is null) context.SetValue(command, Context(id));
        return Rules.Execute(id, command, Now);
    }

    /// <summary>
    /// Relies on the answer being the last delivery, after the changes it caused.
    /// </summary>
    public SocialActionResultEvent Answer(string id, IMessage command) => Assert.IsType<SocialActionResultEvent>(Send(id, command)[^1].Payload);

    /// The reason code of the answer.
    public string Do(string id, IMessage command) => Answer(id, command).ReasonCode;

    public string Vote(string id, string candidate) =>
        Do(id, new SocialCastVoteCommand { MeetingId = Rules.Meeting("").MeetingId, CandidateHobrinId = candidate, Skip = candidate.Length == 0 });

    public string Kill(string victim) => Do(Impostor, new SocialKillCommand { TargetHobrinId = victim });

    /// Calls a meeting and waits for the vote.
    public void Meet(string caller)
    {
        Assert.Equal("meeting_started", Do(caller, new SocialCallMeetingCommand()));
        // Uses the time of Quick whatever the match was given, so it suits only matches whose
        // discussion lasts 2,000 ms.
        After(Quick.DiscussionDurationMs);
        Assert.Equal(SocialPhase.Voting, Rules.Phase);
    }
}
