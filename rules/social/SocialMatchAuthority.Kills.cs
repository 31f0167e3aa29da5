/*
 * Handles kills, the bodies they leave and the reports of them, and holds the step by which every
 * elimination here passes. Kill checks the target, leaves a body, calls Eliminate and tells those
 * who saw it. ReportBody marks a body as reported and opens a meeting. Eliminate changes a
 * player's life but does not judge the match, so its callers must see to it that EvaluateVictory
 * follows.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// Kills, the bodies they leave, their discovery, and how a player drops out of the match.
public sealed partial class SocialMatchAuthority
{
    // In the order of the kills; a body stays where it fell.
    readonly List<Body> bodies = [];

    sealed class Body(SocialVisibleBody shown)
    {
        public readonly SocialVisibleBody Shown = shown;
        /// <summary>
        /// Once set, the body is gone from all views and cannot be reported again.
        /// </summary>
        public bool Reported;
    }

    /// The unreported bodies that the observer sees.
    public IReadOnlyList<SocialVisibleBody> Bodies(string observer) =>
        Find(observer) is { } eye ? [.. bodies.Where(each => SeesBody(eye, each)).Select(each => each.Shown.Clone())] : [];

    /// All unreported bodies, for the server itself.
    public IReadOnlyList<SocialVisibleBody> BodyStates() => [.. bodies.Where(each => !each.Reported).Select(each => each.Shown.Clone())];

    bool SeesBody(Player eye, Body body) => !body.Reported && Sees(eye, body.Shown.X, body.Shown.Y);

    Outcome Kill(Player attacker, SocialKillCommand command)
    {
        // One reason covers all these cases, so the attacker does not learn whether the target is
        // unknown, out of sight, too far off or still barred by the cooldown.
        if (state.Phase != SocialPhase.Exploration || !attacker.IsImpostor || attacker.Work is not null || now < attacker.KillReady
            || Find(command.TargetHobrinId) is not { } victim || !SeesPlayer(attacker, victim)
            || Distance(attacker.Pose, victim.Pose.X, victim.Pose.Y) > config.KillDistance) return Refused("target_unavailable");

        // Chosen while the victim is still alive, and made up of those who see both attacker and
        // victim. It is a new list, so adding to it below leaves players alone.
        var audience = players.FindAll(each => each != attacker && each != victim && SeesPlayer(each, attacker) && SeesPlayer(each, victim));
        // Copied now, because the victim's pose may change later while the body must stay.
        var (x, y) = ((float)victim.Pose.X, (float)victim.Pose.Y);
        var body = new SocialVisibleBody { BodyId = NewId(), VictimHobrinId = victim.Id, VictimDisplayName = victim.Name, X = x, Y = y };
        bodies.Add(new(body));
        Eliminate(victim, SocialLife.Dead);
        attacker.KillReady = now + config.KillCooldownMs;
        OwnChanged(attacker);
        summary.Kills++;
        foreach (var witness in audience)
            Tell(witness, new SocialVisibleAttackEvent
            {
                MatchId = MatchId,
                ObserverHobrinId = witness.Id,
                AttackerHobrinId = attacker.Id,
                VictimHobrinId = victim.Id,
                X = x,
                Y = y,
                ObservedAtUnixMs = now,
                ObservedRevision = ++witness.VisibleRevision,
            });
        // Added after the attack events have gone out, so witnesses get both events, while
        // attacker and victim get just the presentation.
        audience.Add(attacker);
        audience.Add(victim);
        // One id for all recipients, so that their events belong to the same kill.
        var presentation = NewId();
        foreach (var recipient in audience)
            Tell(recipient, new SocialKillPresentationEvent
            {
                MatchId = MatchId,
                RecipientHobrinId = recipient.Id,
                PresentationId = presentation,
                BodyId = body.BodyId,
                VictimHobrinId = victim.Id,
                // The dead take no secret with them.
                AttackerHobrinId = recipient == victim ? "" : attacker.Id,
                X = x,
                Y = y,
                ServerUnixMs = now,
            });
        Record("kill", attacker.Id, victim.Id, "dead");
        // Last, because it may finish the match, and the summary sent then must already hold this
        // kill.
        EvaluateVictory();
        return Done("kill_completed");
    }

    Outcome ReportBody(Player caller, SocialReportBodyCommand command)
    {
        // A missing body and a reported one fail the same pattern. If the meetings are used up,
        // the body stays unreported.
        if (state.Phase != SocialPhase.Exploration || summary.Meetings >= config.MeetingLimit
            || bodies.Find(each => each.Shown.BodyId == command.BodyId) is not { Reported: false } body
            || !SeesBody(caller, body)
            || Distance(caller.Pose, body.Shown.X, body.Shown.Y) > config.BodyReportDistance) return Refused("body_unavailable");
        // Set before the meeting begins, so that no view made from then on still shows the body.
        body.Reported = true;
        summary.BodyReports++;
        BeginMeeting(caller, "body_report");
        return Done("body_reported");
    }

    /// Outside a meeting only the player itself is told: the others find out, or not.
    void Eliminate(Player player, SocialLife life)
    {
        // Set before the work is ended and the player is told, so that both work from the new
        // life.
        player.Life = life;
        player.EliminatedAt = now;
        if (player.Work is { } work) EndWork(work, false, "life_changed");
        OwnChanged(player);
        if (!InMeeting) return;
        // A ballot is withdrawn when its owner disconnects: if one of three voters leaves before
        // the count, two ballots are counted. A player voted out keeps its ballot in its own view.
        if (life == SocialLife.Disconnected) player.Ballot = null;
        // The participants hold a copy of each life from the start of the meeting, so it has to be
        // brought up to date here.
        foreach (var participant in meeting.Participants)
            if (participant.HobrinId == player.Id) participant.Life = life;
        PublicChanged();
        foreach (var each in players) TellMeeting(each);
    }
}
