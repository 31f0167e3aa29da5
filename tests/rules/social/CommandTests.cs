using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class CommandTests
{
    [Fact]
    public void AnswersARepeatFromMemory()
    {
        var match = TestMatch.Begun(players: 5);
        match.After(1_000);
        var (impostor, crew) = (match.Impostor, match.Crew);
        var kill = new SocialKillCommand { TargetHobrinId = crew[0], Context = match.Context(impostor) };
        var answer = match.Answer(impostor, kill);
        Assert.Equal("kill_completed", answer.ReasonCode);
        match.Do(crew[1], new SocialCallMeetingCommand());
        match.After(20_000);
        for (var i = 0; i < 6; i++) Assert.Equal(answer, match.Answer(impostor, kill));
        Assert.Single(match.Rules.BodyStates());

        var other = new SocialKillCommand { TargetHobrinId = crew[1], Context = kill.Context };
        Assert.Equal("correlation_conflict", match.Do(impostor, other));
        Assert.Equal("correlation_conflict", match.Do(impostor, new SocialCallMeetingCommand { Context = kill.Context }));
        match.After(9_999);
        Assert.Equal("kill_completed", match.Do(impostor, kill));
        match.After(1);
        Assert.Equal("phase_changed", match.Do(impostor, kill));
    }

    [Fact]
    public void StoresRefusalsOfItsHandlersOnly()
    {
        var match = TestMatch.Begun();
        var ready = new SocialReadyCommand { Context = match.Context("p0") };
        Assert.Equal("phase_unavailable", match.Do("p0", ready));
        var late = new SocialCallMeetingCommand { Context = match.Context("p1") };
        late.Context.PhaseRevision--;
        Assert.Equal("phase_changed", match.Do("p1", late));
        late.Context.PhaseRevision++;
        Assert.Equal("meeting_started", match.Do("p1", late));
        Assert.Equal("phase_unavailable", match.Do("p0", ready));
    }

    public static TheoryData<string, Action<SocialActionContext>, IMessage> Faults => new()
    {
        { "match_mismatch", each => (each.MatchId, each.CorrelationId) = (TestMatch.Id.ToUpperInvariant(), ""), new SocialCallMeetingCommand() },
        { "connection_changed", each => (each.ConnectionGeneration, each.CorrelationId) = (2, ""), new SocialCallMeetingCommand() },
        { "invalid_correlation", each => each.CorrelationId = "", new SocialCallMeetingCommand() },
        { "invalid_correlation", each => each.CorrelationId = "a b", new SocialCallMeetingCommand() },
        { "invalid_correlation", each => (each.CorrelationId, each.PhaseRevision) = (new('a', 65), 0), new SocialCallMeetingCommand() },
        { "invalid_request", each => each.PhaseRevision = 0, new SocialKillCommand() },
        { "invalid_request", _ => { }, new SocialKillCommand { TargetHobrinId = new('a', 129) } },
        { "invalid_request", _ => { }, new SocialWorkTaskCommand { TaskId = new('a', 65) } },
        { "invalid_request", _ => { }, new SocialCastVoteCommand { MeetingId = "m", CandidateHobrinId = "p1", Skip = true } },
        { "invalid_request", _ => { }, new SocialCastVoteCommand { MeetingId = "m" } },
        { "invalid_request", _ => { }, new SocialTaskStepCommand { WorkId = "w", Choice = SocialTaskChoice.Alpha } },
        { "invalid_request", _ => { }, new SocialTaskStepCommand { WorkId = "w", StepRevision = 1, Choice = (SocialTaskChoice)8 } },
        { "phase_changed", each => (each.PhaseRevision, each.ExpiresAtUnixMs) = (0, 0), new SocialCallMeetingCommand() },
        { "action_expired", each => each.ExpiresAtUnixMs -= 5_000, new SocialCallMeetingCommand() },
        { "action_expired", each => each.ExpiresAtUnixMs += 5_001, new SocialCallMeetingCommand() },
        { "meeting_started", each => each.ExpiresAtUnixMs += 5_000, new SocialCallMeetingCommand() },
    };

    [Theory, MemberData(nameof(Faults), DisableDiscoveryEnumeration = true)]
    public void TestsTheFormInOrder(string reason, Action<SocialActionContext> spoil, IMessage command)
    {
        var match = TestMatch.Begun();
        var context = match.Context("p0");
        spoil(context);
        var sent = command.Descriptor.Parser.ParseFrom(command.ToByteString());
        command.Descriptor.FindFieldByNumber(1).Accessor.SetValue(sent, context);
        var answer = match.Answer("p0", sent);
        Assert.Equal(reason, answer.ReasonCode);
        Assert.Equal((reason == "meeting_started", TestMatch.Id), (answer.Accepted, answer.MatchId));
        Assert.True(answer.CorrelationId.Length <= 64);
    }

    [Fact]
    public void RefusesLargeCommandsAndIgnoresForeignOnes()
    {
        var match = TestMatch.Begun();
        var large = new SocialCallMeetingCommand { Context = match.Context("p0") }.ToByteArray();
        // A field that nobody knows still counts.
        var padded = SocialCallMeetingCommand.Parser.ParseFrom([.. large, 0xfa, 0x01, 0x80, 0x10, .. new byte[2_048]]);
        Assert.Equal("invalid_request", match.Do("p0", padded));
        Assert.Empty(match.Rules.Execute("p0", new SocialCallMeetingCommand(), match.Now));
        Assert.Empty(match.Rules.Execute("p0", null, match.Now));
        Assert.Empty(match.Rules.Execute("p0", new SocialMatchStateObservation(), match.Now));
        Assert.Empty(match.Rules.Execute("stranger", new SocialCallMeetingCommand { Context = match.Context("p0") }, match.Now));
    }

    [Fact]
    public void LimitsHowOftenPlayersAct()
    {
        var match = TestMatch.Begun(players: 6);
        match.After(5_000);
        string Act(string id) => match.Do(id, new SocialCancelWorkCommand { WorkId = "none" });

        for (var i = 0; i < 4; i++) Assert.Equal("work_unavailable", Act("p0"));
        Assert.Equal("rate_limited", Act("p0"));
        for (var i = 4; i < 16; i++) Assert.Equal("work_unavailable", Act($"p{i / 4}"));
        Assert.Equal("rate_limited", Act("p4"));
        match.After(500);
        Assert.Equal("work_unavailable", Act("p0"));
        Assert.Equal("rate_limited", Act("p0"));
        for (var i = 0; i < 3; i++) Assert.Equal("work_unavailable", Act("p4"));
        Assert.Equal("rate_limited", Act("p4"));
    }
}
