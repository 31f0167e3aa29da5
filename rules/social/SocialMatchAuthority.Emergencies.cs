/*
 * Runs the one emergency a match can have at a time. Sabotage starts it at a life support
 * terminal, RepairEmergency begins work against it and CompleteRepair ends it. A meeting stops the
 * countdown through PauseEmergency, and ResumeEmergency sets a new end from the time that was
 * left. Each change goes through EmergencyChanged, which tells every player.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// The sabotaged life support: the crew repairs it in time, or the impostor wins.
public sealed partial class SocialMatchAuthority
{
    readonly SocialEmergencyStateObservation emergency;
    /// <summary>
    /// Milliseconds left when the meeting began; 0 unless the emergency is paused.
    /// </summary>
    long pausedEmergencyRemaining;

    public SocialEmergencyStateObservation Emergency()
    {
        var view = emergency.Clone();
        // The pause is tested before the end time, because EndsAtUnixMs is 0 during a pause and
        // would give no time left.
        view.RemainingMs = !view.Active ? 0 : view.PausedForMeeting ? pausedEmergencyRemaining : Math.Max(0, view.EndsAtUnixMs - now);
        return view;
    }

    Outcome Sabotage(Player caller, SocialSabotageCommand command)
    {
        if (state.Phase != SocialPhase.Exploration || !caller.IsImpostor || emergency.Active || now < caller.SabotageReady || caller.Work is not null
            || FindTerminal(terminals, command.TerminalEntityId) is not { Kind: LifeSupportKind } terminal || !At(caller, terminal))
            return Refused("sabotage_unavailable");
        // The cooldown runs from the start of the sabotage, not from its repair.
        caller.SabotageReady = now + config.SabotageCooldownMs;
        OwnChanged(caller);
        // A new id each time, so that a late repair command for an earlier emergency does not
        // match this one.
        emergency.EmergencyId = NewId();
        emergency.Active = true;
        emergency.PausedForMeeting = false;
        emergency.EndsAtUnixMs = now + config.SabotageTimeoutMs;
        emergency.TerminalEntityId = terminal.Id;
        emergency.RoomId = terminal.Room;
        emergency.ApproachX = (float)terminal.ApproachX;
        emergency.ApproachY = (float)terminal.ApproachY;
        summary.Sabotages++;
        Record("sabotage", caller.Id, terminal.Id, "started");
        EmergencyChanged();
        return Done("sabotage_started");
    }

    Outcome RepairEmergency(Player caller, SocialRepairEmergencyCommand command)
    {
        // Just the caller's own work is looked at, so several crew members may repair at the same
        // time.
        if (state.Phase != SocialPhase.Exploration || !caller.IsCrew || emergency is not { Active: true, PausedForMeeting: false }
            || command.EmergencyId != emergency.EmergencyId || caller.Work is not null
            || FindTerminal(terminals, emergency.TerminalEntityId) is not { } terminal || !At(caller, terminal)) return Refused("repair_unavailable");
        var work = NewWork(caller, terminal, command.Context.CorrelationId);
        work.Repair = true;
        caller.Work = work;
        TellActivity(work, "working");
        return Begun("work_started", work);
    }

    void CompleteRepair(Work work)
    {
        ClearEmergency();
        Record("repair", work.Worker.Id, work.Terminal, "restored");
        // The first finished repair is enough: work on the same emergency by others ends as not
        // completed.
        foreach (var player in players)
            if (player.Work is { Repair: true } other) EndWork(other, false, "emergency_restored");
    }

    void PauseEmergency()
    {
        if (!emergency.Active) return;
        // Ending at 1_150_000 and paused at 1_040_000, the emergency keeps 110_000. Resumed at
        // 1_190_000, it then ends at 1_300_000.
        pausedEmergencyRemaining = Math.Max(0, emergency.EndsAtUnixMs - now);
        emergency.PausedForMeeting = true;
        emergency.EndsAtUnixMs = 0;
        EmergencyChanged();
    }

    void ResumeEmergency(long at)
    {
        if (emergency is not { Active: true, PausedForMeeting: true }) return;
        emergency.PausedForMeeting = false;
        emergency.EndsAtUnixMs = at + pausedEmergencyRemaining;
        pausedEmergencyRemaining = 0;
        EmergencyChanged();
    }

    void ClearEmergency()
    {
        emergency.Active = false;
        emergency.PausedForMeeting = false;
        emergency.EndsAtUnixMs = 0;
        pausedEmergencyRemaining = 0;
        // Sent even if nothing was active, as when Finish clears up, so the revision rises then
        // too.
        EmergencyChanged();
    }

    void EmergencyChanged()
    {
        // Raised once before the loop, so that all players get the same revision.
        emergency.ServerRevision++;
        foreach (var player in players) Tell(player, new SocialEmergencyChangedEvent { State = Emergency() });
    }
}
