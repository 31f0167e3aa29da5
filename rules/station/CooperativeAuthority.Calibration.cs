/*
 * Runs one two-player calibration task at a time. Calibrate receives each command and hands it to
 * Start, Inspect, Submit or Cancel, which return an empty string for success or a reason code.
 * Start leads to AwaitingDiagnostic, Inspect to AwaitingAuthorization, and the right code to
 * Completed; running out of attempts or cancelling ends the task as well. All steps work on the
 * same task object, whose ServerRevision rises with each change, and TellState then spreads the
 * news.
 */
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

// The calibration task: the coordinator reads a code in the main hall, the technician needs it in engineering.
public sealed partial class CooperativeAuthority
{
    /// <summary>
    /// Milliseconds: a task lives five minutes, and two seconds must pass between starts and
    /// between attempts.
    /// </summary>
    const long TaskLife = 300_000, StartPause = 2_000, AttemptPause = 2_000;
    const uint Attempts = 3;

    /// <summary>
    /// Reused for every task and changed in place, so whatever is sent out has to be a clone.
    /// </summary>
    readonly CalibrationTaskStateObservation task;
    /// <summary>
    /// The code of the running task; empty when there is none.
    /// </summary>
    string challenge = "";
    /// <summary>
    /// Submit refuses even the right code while this is false. Start and Finish both reset it, so a
    /// delivery counts only for the task it was made in.
    /// </summary>
    bool authorizationDelivered;
    /// <summary>
    /// The pause between starts is measured from the last successful start, not from the end of
    /// that task.
    /// </summary>
    long lastStart, nextAttempt;
    Terminal diagnostic = new("main-hall", true, 1.0, -0.65, 1.6), calibration = new("engineering", true, 0.25, -6.54, 1.25);

    public bool Active => Runs(task.Status);

    /// Somebody is at it.
    public static bool Runs(CalibrationStatus status) => status is CalibrationStatus.AwaitingDiagnostic or CalibrationStatus.AwaitingAuthorization;

    /// <summary>
    /// Only availability and position change; the room and range given above stay.
    /// </summary>
    public void SetTerminals(bool diagnosticAvailable, double diagnosticX, double diagnosticY,
        bool calibrationAvailable, double calibrationX, double calibrationY)
    {
        diagnostic = diagnostic with { Available = diagnosticAvailable, X = diagnosticX, Y = diagnosticY };
        calibration = calibration with { Available = calibrationAvailable, X = calibrationX, Y = calibrationY };
    }

    /// The participant's controller is gone; a task cannot go on without its partner.
    public IReadOnlyList<Delivery> ControlUnavailable(string participantId)
    {
        var deliveries = new List<Delivery>();
        // Without a running task, or for somebody outside it, nothing changes and nobody is told.
        if (!Active || !IsPartner(participantId)) return deliveries;
        Finish(CalibrationStatus.Cancelled, "participant_control_unavailable");
        TellState(deliveries);
        return deliveries;
    }

    /// <summary>
    /// Finish leaves both ids in place, so the partners still count as such, and see the final
    /// state, until the next Start.
    /// </summary>
    bool IsPartner(string id) => id == task.CoordinatorHobrinId || id == task.TechnicianHobrinId;

    void Calibrate(Participant caller, IMessage command, Heading heading, long now, List<Delivery> deliveries)
    {
        // Overlong input is turned away before it is compared with anything, and leaves the task
        // untouched.
        if (heading.Task.Length > Limits.Identifier || command is SubmitCalibrationCommand { AuthorizationCode.Length: > Limits.Identifier })
        {
            deliveries.Add(new(caller.Id, Rejection(command, heading, "invalid_identifier", now)));
            return;
        }
        // Start stands before the TaskFault check because it has no running task to name. The
        // steps below that check can rely on an active task and a caller who is one of its
        // partners.
        var reason = command switch
        {
            StartCalibrationCommand start => Start(caller, start, now, deliveries),
            _ when TaskFault(caller, heading) is { Length: > 0 } fault => fault,
            InspectDiagnosticCommand => Inspect(caller, deliveries),
            SubmitCalibrationCommand submit => Submit(caller, submit, now, deliveries),
            CancelCalibrationCommand => Cancel(deliveries),
            _ => "invalid_action",
        };
        var accepted = reason.Length == 0;
        var told = accepted ? "accepted" : reason;
        // Built after the step has run, so status and revision are the new ones. It follows the
        // state messages that the step has added to the list.
        deliveries.Add(new(caller.Id, new CalibrationResultEvent
        {
            CorrelationId = heading.Correlation, Action = heading.Action, Accepted = accepted, ReasonCode = told,
            TaskId = task.TaskId, Status = task.Status, ServerRevision = task.ServerRevision, MatchId = MatchId,
        }));
        // An inspection gets a second answer, which alone carries the code and goes only to the
        // caller. When refused, the code is blank and the expiry 0.
        if (command is InspectDiagnosticCommand)
            deliveries.Add(new(caller.Id, new DiagnosticResultEvent
            {
                CorrelationId = heading.Correlation, TaskId = task.TaskId, Accepted = accepted, ReasonCode = told,
                AuthorizationCode = accepted ? challenge : "", Sensitive = true, ExpiresAtUnixMs = accepted ? task.ExpiresAtUnixMs : 0,
                ServerRevision = task.ServerRevision, MatchId = MatchId,
            }));
    }

    /// <summary>
    /// The empty id is tested by itself because task.TaskId may be empty before the first start and
    /// would match it. The id outlives the task, so a late command hears that it has expired or is
    /// not active, rather than that it was not found.
    /// </summary>
    string TaskFault(Participant caller, Heading heading) =>
        heading.Task.Length == 0 || heading.Task != task.TaskId ? "task_not_found"
        : !Active ? task.Status == CalibrationStatus.Expired ? "authorization_expired" : "task_not_active"
        : !IsPartner(caller.Id) ? "task_not_assigned"
        : "";

    string Start(Participant caller, StartCalibrationCommand command, long now, List<Delivery> deliveries)
    {
        // All conditions are tested before anything is changed, so a refused start does not
        // prolong the pause. The partner must be another participant known to hobrins.
        var reason = Active ? "task_already_active"
            : !diagnostic.Available ? "terminal_unavailable"
            : command.TechnicianHobrinId == caller.Id || !hobrins.ContainsKey(command.TechnicianHobrinId) ? "distinct_partner_required"
            : !diagnostic.Reaches(caller) ? "diagnostic_out_of_range"
            : now < lastStart + StartPause ? "task_cooldown"
            : "";
        if (reason.Length > 0) return reason;

        authorizationDelivered = false;
        nextAttempt = 0;
        lastStart = now;
        // 32 random hexadecimal digits, drawn anew for each task, so the code of an earlier one is
        // of no use.
        challenge = RandomNumberGenerator.GetHexString(32);
        task.TaskId = NewId();
        task.CoordinatorHobrinId = caller.Id;
        task.TechnicianHobrinId = command.TechnicianHobrinId;
        task.ExpiresAtUnixMs = now + TaskLife;
        task.AttemptsRemaining = Attempts;
        // Comes after the fields are filled and before the assignments, which carry the revision
        // it sets.
        Change(CalibrationStatus.AwaitingDiagnostic, "participants_assigned");
        Assign(task.CoordinatorHobrinId, CalibrationRole.Coordinator);
        Assign(task.TechnicianHobrinId, CalibrationRole.Technician);
        TellState(deliveries);
        return "";

        void Assign(string id, CalibrationRole role) => deliveries.Add(new(id, new CalibrationAssignmentEvent
        {
            TaskId = task.TaskId, CoordinatorHobrinId = task.CoordinatorHobrinId, TechnicianHobrinId = task.TechnicianHobrinId, Role = role,
            ExpiresAtUnixMs = task.ExpiresAtUnixMs, MatchId = MatchId, ServerRevision = task.ServerRevision,
        }));
    }

    /// <summary>
    /// The coordinator may inspect again while the task runs: the code stays the same and only the
    /// revision rises. The code itself is sent by Calibrate.
    /// </summary>
    string Inspect(Participant caller, List<Delivery> deliveries)
    {
        if (caller.Id != task.CoordinatorHobrinId) return "coordinator_required";
        if (!diagnostic.Available) return "terminal_unavailable";
        if (!diagnostic.Reaches(caller)) return "diagnostic_out_of_range";
        Change(CalibrationStatus.AwaitingAuthorization, "diagnostic_issued");
        TellState(deliveries);
        return "";
    }

    /// <summary>
    /// The refusals before the comparison cost neither an attempt nor a pause; only a code that is
    /// really compared does.
    /// </summary>
    string Submit(Participant caller, SubmitCalibrationCommand command, long now, List<Delivery> deliveries)
    {
        if (caller.Id != task.TechnicianHobrinId) return "technician_required";
        if (!calibration.Available) return "terminal_unavailable";
        if (!calibration.Reaches(caller)) return "calibration_out_of_range";
        if (task.Status != CalibrationStatus.AwaitingAuthorization) return "diagnostic_required";
        if (now < nextAttempt) return "attempt_cooldown";
        if (!authorizationDelivered) return "authorization_not_delivered";

        nextAttempt = now + AttemptPause;
        // The comparison takes the same time wherever two codes of equal length differ. It works
        // on the raw characters, so the case of letters counts.
        var right = CryptographicOperations.FixedTimeEquals(
            MemoryMarshal.AsBytes(command.AuthorizationCode.AsSpan()), MemoryMarshal.AsBytes(challenge.AsSpan()));
        if (right) Finish(CalibrationStatus.Completed, "calibration_completed");
        else
        {
            task.AttemptsRemaining--;
            // AttemptsRemaining has changed without a call to Change, so the revision is raised
            // here. On the third wrong code Finish raises it once more.
            task.ServerRevision++;
            if (task.AttemptsRemaining == 0) Finish(CalibrationStatus.Failed, "attempts_exhausted");
        }
        TellState(deliveries);
        return right ? "" : "invalid_authorization";
    }

    /// <summary>
    /// Either partner may cancel, at any stage of a running task; TaskFault has already turned away
    /// the others.
    /// </summary>
    string Cancel(List<Delivery> deliveries)
    {
        Finish(CalibrationStatus.Cancelled, "participant_cancelled");
        TellState(deliveries);
        return "";
    }

    /// <summary>
    /// Sends nothing by itself: the caller follows with TellState once all its changes are made.
    /// </summary>
    void Change(CalibrationStatus status, string reason)
    {
        task.Status = status;
        task.ReasonCode = reason;
        task.ServerRevision++;
    }

    /// No code survives the task, neither here nor among the stored replies.
    void Finish(CalibrationStatus status, string reason)
    {
        // Status and reason change first, so Active is already false when the code is wiped. The
        // id, the partners and the attempts left stay for the final report.
        Change(status, reason);
        challenge = "";
        authorizationDelivered = false;
        foreach (var (key, stored) in replays)
            if (stored.Reply is DiagnosticResultEvent) replays.Remove(key);
    }

    /// Everybody hears how the task goes; only its two partners see it.
    void TellState(List<Delivery> deliveries)
    {
        foreach (var id in hobrins.Keys)
        {
            deliveries.Add(new(id, new CalibrationProgressObservation
            {
                TaskId = task.TaskId, Status = task.Status, ServerRevision = task.ServerRevision, MatchId = MatchId, ReasonCode = task.ReasonCode,
            }));
            // Others get a state with nothing but the match id, so they learn neither the partners
            // nor the attempts left. Partners get a clone, because the task may change again
            // before the message is sent.
            deliveries.Add(new(id, IsPartner(id) ? task.Clone() : new CalibrationTaskStateObservation { MatchId = MatchId }));
            if (IsPartner(id)) deliveries.Add(new(id, new CalibrationTaskChangedEvent { State = task.Clone() }));
        }
    }
}
