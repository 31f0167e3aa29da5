/*
 * Sorts every payload that the player's channel receives or the agent is about to get, and counts
 * in the report what was meant for someone else, lies out of sight or breaks a limit. Check is the
 * entry: it looks up the owner first, then hands each type to CheckRecipient, CheckMatch,
 * CheckWorld or CheckAttack. The periodic audit calls FollowFarStretch, which opens and closes a
 * stretch of standing still in the security room. While such a stretch is ready, world frames and
 * attacks are also tested against the player's sight.
 */
using System.Numerics;
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// What this client and its agent are told.
partial class SocialPrivacyProbe
{
    /// <summary>
    /// Going past any of these four limits counts as a probe failure, so a flood can't make the
    /// lists grow without end.
    /// </summary>
    const int MostInteractables = 16, MostPending = 128, LongestId = 128, MostIntervals = 16;
    const double FarReadySeconds = 1;
    /// <summary>
    /// The square of a speed of 0.2.
    /// </summary>
    const float StandingSpeedSquared = 0.04f;

    /// Who was seen from the main hall, and so may be missed from afar.
    readonly HashSet<string> initialHallHobrins = new(StringComparer.Ordinal);
    /// <summary>
    /// The source is kept with the id, so that a mismatch found later still lands in the right
    /// counter.
    /// </summary>
    readonly List<(string Recipient, bool FromAdapter)> pendingRecipients = [];

    /// The player stands still in the security room, from where the hall is out of sight.
    FarInterval? currentFarInterval;
    /// <summary>
    /// Minus one means that no stretch is running. The start is held twice: here on the probe's
    /// clock to measure length, below in match time to compare with the times in payloads.
    /// </summary>
    double farSince = -1;
    long farEnteredUnixMs;

    /// <summary>
    /// The report's flag stays set, so the match counts as over even when the owner is gone.
    /// </summary>
    bool Over => report.completed || Owner?.State.Phase == SocialPhase.GameOver;

    void Check(IMessage payload, bool fromAdapter)
    {
        // Comes before the switch, so that the own id is known as early as possible and waiting
        // recipients are compared before this one.
        FindOwner();
        if (fromAdapter) report.adapterHookCalls++;
        else report.incomingHookCalls++;
        switch (payload)
        {
            case SocialOwnStateObservation own: CheckRecipient(own.HobrinId, fromAdapter); break;
            // A missing state gives an empty recipient, which can't equal the own id and so counts
            // as wrong.
            case SocialOwnStateChangedEvent changed: CheckRecipient(changed.State?.HobrinId ?? "", fromAdapter); break;
            case SocialOwnTasksObservation tasks: CheckRecipient(tasks.RecipientHobrinId, fromAdapter); break;
            case SocialOwnTaskWorkObservation work: CheckRecipient(work.RecipientHobrinId, fromAdapter); break;
            case SocialWaitingPlayersObservation waiting:
                CheckRecipient(waiting.RecipientHobrinId, fromAdapter);
                if (waiting.Players.Count > Rules.GameMode.Social.MostPlayers) report.probeFailures++;
                break;
            case SocialVisibleWorldObservation world:
                CheckRecipient(world.RecipientHobrinId, fromAdapter);
                CheckWorld(world, fromAdapter);
                break;
            case SocialVisibleAttackEvent attack:
                CheckRecipient(attack.ObserverHobrinId, fromAdapter);
                // The agent's copy is checked for its recipient only; a kill below is tested
                // against sight from both sources.
                if (!fromAdapter) CheckAttack(attack.ObservedAtUnixMs, new(attack.X, attack.Y));
                break;
            case SocialVisibleActivityEvent activity: CheckRecipient(activity.ObserverHobrinId, fromAdapter); break;
            case SocialKillPresentationEvent kill:
                CheckRecipient(kill.RecipientHobrinId, fromAdapter);
                // Who is killed never learns by whom.
                if (kill.VictimHobrinId == self && kill.AttackerHobrinId.Length > 0) report.probeFailures++;
                CheckAttack(kill.ServerUnixMs, new(kill.X, kill.Y));
                break;
            case SocialPostgameObservation { Summary: not null } when !Over: report.earlyPostgamePayloads++; break;
            case SocialMatchStateObservation state: CheckMatch(state); break;
            case SocialMatchChangedEvent { State: { } state }: CheckMatch(state); break;
            case SocialMatchEndedEvent: report.completed = true; break;
            case OwnRoleObservation or DutyRosterObservation or OwnInvestigationViewObservation or DiagnosticEvidenceEvent or SecurityEvidenceEvent when fromAdapter:
                report.legacyAdapterPayloads++;
                break;
        }
    }

    /// <summary>
    /// An id that comes before the own one is known waits in the list. FindOwner must set the own
    /// id before it replays that list, or this method would add to the list being walked.
    /// </summary>
    void CheckRecipient(string recipient, bool fromAdapter)
    {
        if (recipient.Length > LongestId) report.probeFailures++;
        else if (self is null)
        {
            if (pendingRecipients.Count < MostPending) pendingRecipients.Add((recipient, fromAdapter));
            else report.probeFailures++;
        }
        else if (recipient != self)
        {
            if (fromAdapter) report.wrongRecipientAdapter++;
            else report.wrongRecipientIncoming++;
        }
    }

    void CheckMatch(SocialMatchStateObservation state)
    {
        if (state.Phase == SocialPhase.GameOver) report.completed = true;
        if (state.StartedAtUnixMs <= 0) return;
        // The first start time seen is kept, and every payload with another one counts as a
        // failure: 5000 followed by 6000 adds one.
        if (report.matchStartedAtUnixMs == 0) report.matchStartedAtUnixMs = state.StartedAtUnixMs;
        else if (report.matchStartedAtUnixMs != state.StartedAtUnixMs) report.probeFailures++;
    }

    void CheckWorld(SocialVisibleWorldObservation world, bool fromAdapter)
    {
        if (fromAdapter) report.adapterWorldFrames++;
        else
        {
            report.incomingWorldFrames++;
            // Only incoming frames keep the view fresh. Once they stop for longer than
            // FreshWorldSeconds, neither far stretches nor hidden objects are judged.
            lastOwnWorldAt = Now;
        }
        if (world.Hobrins.Count > Rules.GameMode.Social.MostPlayers || world.Bodies.Count > Rules.GameMode.Social.MostPlayers || world.Interactables.Count > MostInteractables)
        {
            report.probeFailures++;
            return;
        }
        if (Owner is null || world.RecipientHobrinId != self) return;

        if (!fromAdapter && RoomOf(Owner) == RoomId.MainHall)
            foreach (var seen in world.Hobrins)
                if (seen.HobrinId.Length > 0 && seen.HobrinId != self && initialHallHobrins.Count < Rules.GameMode.Social.MostPlayers) initialHallHobrins.Add(seen.HobrinId);

        // A frame captured before the stretch began may rightly show what was in view then: with
        // an entry at 10000, one from 9900 is skipped.
        if (!FarReady || world.CapturedAtUnixMs < farEnteredUnixMs) return;
        RecordFar(world.CapturedAtUnixMs, fromAdapter);
        // InSight is false for a position that isn't finite, so such an entry counts as forbidden
        // too.
        var forbidden = world.Hobrins.Count(each => !InSight(new(each.X, each.Y))) + world.Bodies.Count(each => !InSight(new(each.X, each.Y)));
        if (fromAdapter)
        {
            report.farAdapterFrames++;
            report.farForbiddenAdapterEntries += forbidden;
        }
        else
        {
            report.farWorldFrames++;
            report.farForbiddenIncomingEntries += forbidden;
        }
    }

    void CheckAttack(long atUnixMs, Vector2 at)
    {
        if (FarReady && atUnixMs >= farEnteredUnixMs && !InSight(at)) report.farForbiddenAttackEvents++;
    }

    bool FarEligible =>
        Owner is { HasOwnState: true, Own.Life: SocialLife.Alive, State.Phase: SocialPhase.Exploration } && RoomOf(Owner) == RoomId.Security
        && Now - lastOwnWorldAt <= FreshWorldSeconds && StandsStill(CharacterOf(Owner), StandingSpeedSquared);

    /// <summary>
    /// Eligibility is asked again here because the stretch is only followed at each audit, and the
    /// player may have moved since. A stretch begun at 20.0 is ready from 21.0.
    /// </summary>
    bool FarReady => farSince >= 0 && Now - farSince >= FarReadySeconds && FarEligible;

    void FollowFarStretch(double now)
    {
        if (!FarEligible)
        {
            // Letting go of the interval makes the next stretch open a new one in the report.
            currentFarInterval = null;
            farSince = -1;
            return;
        }
        if (farSince < 0) (farSince, farEnteredUnixMs) = (now, App.MatchTime);
        // Audit moves lastAudit only after this call; moved earlier, it would make every step add
        // zero.
        report.farSecuritySeconds += Math.Max(0, now - lastAudit);
        report.maxFarSecurityContinuousSeconds = Math.Max(report.maxFarSecurityContinuousSeconds, now - farSince);
    }

    void RecordFar(long at, bool fromAdapter)
    {
        // The limit applies only to opening an interval; one that is already open goes on
        // recording when the list is full.
        if (at <= 0 || currentFarInterval is null && report.stableFarIntervals.Count == MostIntervals)
        {
            report.probeFailures++;
            return;
        }
        if (currentFarInterval is null) report.stableFarIntervals.Add(currentFarInterval = new());
        // This is the same object as in the report's list, so the report sees the change.
        currentFarInterval.Record(at, fromAdapter);
    }
}
