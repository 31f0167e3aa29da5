namespace Pelmora.Game;

/// What the station's rules answer, in words: for whoever pressed a button and wonders why nothing happened. Answers that the screen shows by itself have none.
static class SandboxReasons
{
    public static string Feedback(string code) => code switch
    {
        "role_unavailable" => "Somebody else has this duty.",
        "rate_limited" => "That was too fast for the station. Try again in a moment.",
        "cooling_out_of_range" or "security_out_of_range" or "diagnostic_out_of_range" or "calibration_out_of_range" => "Move closer to the terminal.",

        "repair_interrupted" => "The repair stopped: you left the panel. Start it again.",
        "duty_roles_required" => "Circuits can be adjusted once there are an Engineer and a Sheriff.",
        "incident_conflict" => "Circuits can't be adjusted once the cooling has failed.",
        "maintenance_cycle_capacity" => "This circuit has been adjusted already.",
        "maintenance_cooldown" or "report_cooldown" or "attempt_cooldown" or "task_cooldown" => "Wait two seconds before the next try.",

        "invalid_report_payload" or "invalid_evidence_references" => "The report is not complete: choose a record, and take over the Engineer's evidence.",
        "evidence_required" or "diagnostic_reference_not_delivered" => "The Engineer has to send you the findings first.",
        "insufficient_evidence" => "Noted: the cause is still open. You can report again.",
        "report_already_validated" => "The cause is proven already.",
        "already_restored" => "The cooling runs already.",
        "report_not_supported" => "Wrong: the evidence doesn't support this report. The third wrong one ends the incident.",

        "task_not_found" or "task_not_active" => "No calibration is running. Start one at the Diagnostic Terminal.",
        "task_not_assigned" or "technician_required" => "Only the Technician enters the code.",
        "task_already_active" => "A calibration is running already.",
        "diagnostic_required" => "There is no code yet: the Coordinator has to inspect the diagnostic.",
        "authorization_not_delivered" => "The Coordinator has to send you the code first.",
        "invalid_authorization" => "Wrong code. The third wrong one ends the calibration.",

        "sensitive_requires_direct" => "Private task content goes to one person only: choose the channel \"direct\".",
        "authorization_requires_private_partner" => "Only your partner may get the code.",
        "evidence_requires_sensitive_direct" or "evidence_incident_unavailable" or "evidence_recipient_not_permitted"
            => "Evidence goes only from Engineer to Sheriff, and back, as private task content.",
        "recipient_disconnected" or "recipient_unavailable" => "Your message reached nobody: the other one has left.",
        _ => "",
    };
}
