/*
 * Checks who may kill whom, who learns of it, and what a body leads to. Each test begins a match,
 * places players with Move, lets time pass until a kill is allowed and then reads both the answer
 * and the events sent to each recipient. A death stays out of the public state until a meeting
 * reveals it, so several checks are about what must not be told.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public class KillTests
{
    [Fact]
    public void KillsWithinReach()
    {
        var match = TestMatch.Begun(players: 5);
        var (impostor, victim) = (match.Impostor, match.Crew[0]);
        Assert.Equal("target_unavailable", match.Do(match.Crew[1], new SocialKillCommand { TargetHobrinId = victim }));
        Assert.Equal("target_unavailable", match.Kill(impostor));
        // Reach ends at 0.9: the same victim is refused at 0.91 and, once the impostor is free of
        // work, killed at 0.9.
        match.Move(victim, 0.91);
        match.After(2_000);
        Assert.Equal("target_unavailable", match.Kill(victim));
        match.Move(victim, 0.9);
        // An impostor at work cannot kill, even within reach and after waiting. Cancelling the
        // work makes the kill possible at once.
        Assert.Equal("work_started", match.Do(impostor, new SocialWorkTaskCommand { TaskId = "hold" }));
        match.After(2_000);
        Assert.Equal("target_unavailable", match.Kill(victim));
        match.Do(impostor, new SocialCancelWorkCommand { WorkId = match.Rules.TaskWork(impostor).WorkId });
        var before = match.State.ServerRevision;
        Assert.Equal("kill_completed", match.Kill(victim));
        Assert.Equal(SocialLife.Dead, match.Rules.Life(victim));
        // Nobody may learn of a hidden death from the public state.
        Assert.Equal(before, match.State.ServerRevision);
        // The wait between kills starts with the completed one, and 999 ms later the next is still
        // refused.
        match.After(999);
        Assert.Equal("target_unavailable", match.Kill(match.Crew[1]));
    }

    [Fact]
    public void TellsOnlyWhoSawIt()
    {
        // Whoever stands behind x = 2 does not see what is before it.
        TestMatch? match = null;
        // The lambda reads match only when it is called, and therefore match is declared as null
        // first and assigned here.
        match = new(5, canSee: (id, x, _) => match!.Roster[id].X < 2 || x >= 2);
        match.Begin();
        var (impostor, crew) = (match.Impostor, match.Crew);
        var (victim, witness, blind, half) = (crew[0], crew[1], crew[2], crew[3]);
        // Blind and half stand at 2.5 and so see the victim at 2.1 but not the impostor at 1.9.
        // Seeing one of the two is not enough to be told of the attack.
        match.Move(blind, 2.5);
        match.Move(half, 2.5);
        match.Move(victim, 2.1);
        match.Move(impostor, 1.9);
        match.After(1_000);

        var told = match.Send(impostor, new SocialKillCommand { TargetHobrinId = victim });
        Assert.Equal([witness], told.Where(each => each.Payload is SocialVisibleAttackEvent).Select(each => each.Recipient));
        var shown = told.Where(each => each.Payload is SocialKillPresentationEvent)
            .ToDictionary(each => each.Recipient, each => (SocialKillPresentationEvent)each.Payload);
        Assert.Equal([witness, impostor, victim], shown.Keys);
        // The victim is behind the line too and cannot see the attacker, so the victim's copy
        // leaves the name empty. All copies share one PresentationId.
        Assert.Equal([impostor, impostor, ""], shown.Values.Select(each => each.AttackerHobrinId));
        Assert.Single(shown.Values.Select(each => each.PresentationId).Distinct());
        var attack = (SocialVisibleAttackEvent)told.First(each => each.Payload is SocialVisibleAttackEvent).Payload;
        Assert.Equal(attack.ObservedRevision + 1, match.Rules.VisibleWorld(witness, match.Now).ServerRevision);
    }

    /// Eyes and cameras are not the rules' own. What fails there hides, but the kill is done and told whole.
    [Fact]
    public void IsNotStoppedHalfWay()
    {
        var (broken, failures, last) = (false, 0, "");
        // Sight fails for one player alone, and only once broken is set, so that the match can
        // begin undisturbed. The variable last is filled in later, when the roles are known.
        var match = TestMatch.Begun(players: 5, canSee: (id, _, _) => !broken || id != last ? true : throw new InvalidOperationException());
        match.Rules.OutsideFailed += _ => failures++;
        match.Rules.BroadcastActivity += (_, _, _, _, _, _) => throw new InvalidOperationException();
        var (impostor, victim) = (match.Impostor, match.Crew[0]);
        last = match.Crew[1];
        match.After(1_000);
        // The victim is at work when killed, so the kill has to end that work as well. Anything
        // left over would show in the refresh at the end, which must send nothing.
        Assert.Equal("work_started", match.Do(victim, new SocialWorkTaskCommand { TaskId = "hold" }));
        broken = true;
        failures = 0;
        var told = match.Send(impostor, new SocialKillCommand { TargetHobrinId = victim });
        Assert.Equal("kill_completed", Assert.IsType<SocialActionResultEvent>(told[^1].Payload).ReasonCode);
        // crew[1], whose sight throws, is treated as not having seen the kill. The others are told
        // as usual, and the impostor's answer still comes last.
        Assert.Equal([match.Crew[2], match.Crew[3], impostor, victim], told.Where(each => each.Payload is SocialKillPresentationEvent).Select(each => each.Recipient));
        Assert.Contains(told, each => each.Recipient == victim && each.Payload is SocialOwnStateChangedEvent { State.Life: SocialLife.Dead });
        Assert.Equal(2, failures);
        Assert.Empty(match.Refresh());
    }

    [Fact]
    public void StartsAMeetingAtABody()
    {
        var match = TestMatch.Begun(configuration: TestMatch.Quick with { MeetingLimit = 1, PlayerMeetingLimit = 1 });
        var (impostor, crew) = (match.Impostor, match.Crew);
        match.After(1_000);
        match.Kill(crew[0]);
        var body = Assert.Single(match.Rules.Bodies(crew[1])).BodyId;
        // The victim is not shown the body, while a living player in sight of it is.
        Assert.Empty(match.Rules.Bodies(crew[0]));
        // Reporting has a reach of its own: at 1.21 the body is refused, though its id is right.
        match.Move(crew[1], 1.21);
        match.Refresh();
        Assert.Equal("body_unavailable", match.Do(crew[1], new SocialReportBodyCommand { BodyId = body }));
        Assert.Equal("body_unavailable", match.Do(crew[2], new SocialReportBodyCommand { BodyId = "other" }));
        // The impostor may report the victim too. The meeting then shows the death to everybody,
        // and the body is gone.
        Assert.Equal("body_reported", match.Do(impostor, new SocialReportBodyCommand { BodyId = body }));
        Assert.Equal(SocialPhase.Discussion, match.Rules.Phase);
        Assert.Equal(SocialLife.Dead, match.Rules.Meeting("").Participants.Single(each => each.HobrinId == crew[0]).Life);
        Assert.Empty(match.Rules.BodyStates());

        // Long enough for the meeting to end and for the next kill to be allowed. That kill leaves
        // one crew member against one impostor, which is parity.
        match.After(10_000);
        match.Kill(crew[2]);
        Assert.Equal("parity", match.State.WinReason);
    }

    [Fact]
    public void SparesNobodyWhoIsAway()
    {
        var match = TestMatch.Begun(players: 5);
        var away = match.Crew[0];
        // Leaving the roster does not protect a player from a kill. The wait afterwards must not
        // turn Dead into Disconnected.
        match.Roster.Remove(away);
        match.After(1_000);
        Assert.Equal("kill_completed", match.Kill(away));
        Assert.Equal(SocialLife.Dead, match.Rules.Life(away));
        match.After(30_000);
        Assert.Equal(SocialLife.Dead, match.Rules.Life(away));
    }
}
