/*
 * Turns a reason code into the sentence a player reads, by one exact match on the code's text.
 * Nothing is stored or sent, so the same code gives the same answer except where the wording comes
 * from SandboxReasons. Codes that mean the same to the player share an arm, as "parity",
 * "crew_parity" and "impostor_parity" do. A code without an arm is still shown, in a plainer form.
 */
namespace Pelmora.Game;

/// The server's reason codes as sentences.
static class SocialReasons
{
    /// <summary>
    /// The match is case-sensitive, so a code spelled otherwise than here drops to the last arm.
    /// That arm swaps underscores for spaces, so "door_locked" would read "door locked", and null
    /// gives an empty string. The limit of three wrong choices is plain text in two sentences, and
    /// both must change if the rule does. The wording for "rate_limited" is kept in SandboxReasons.
    /// </summary>
    public static string Feedback(string? code) => code switch
    {
        "parity" or "crew_parity" or "impostor_parity" => "Impostor reached parity",
        "timeout" or "match_timeout" => "The expedition timer expired",
        "crew_tasks" or "tasks_completed" => "Crew completed the required station work",
        "not_visible" => "That target is no longer in sight.",
        "out_of_range" => "Move closer to interact.",
        "work_started" => "Work started. Stay near the panel.",
        "kill_cooldown" => "Eliminate is still cooling down.",
        "ready_updated" => "Readiness updated.",
        "vote_recorded" => "Ballot recorded.",
        "task_completed" or "work_completed" => "Station work complete.",
        "meeting_started" => "Crew assembly called.",
        "waiting_timeout" => "Not enough ready participants",
        "all_players_lost" => "The expedition ended after all participants disconnected",
        "sabotage_expired" => "Life support failed",
        "all_crew_eliminated" => "Crew were eliminated",
        "impostor_eliminated" or "impostors_eliminated" => "The Impostor was eliminated",
        "task_step_completed" => "Contact accepted.",

        "kill_completed" => "Eliminated. Be gone before the body is found.",
        "target_unavailable" => "Too late: your target is out of reach.",
        "sabotage_started" => "Life support is failing. The crew has to repair it in time.",
        "sabotage_unavailable" => "Life support can't be sabotaged now.",
        "repair_unavailable" => "Life support can't be repaired from here.",
        "emergency_restored" => "Somebody else has repaired life support.",
        "body_unavailable" => "This body can't be reported now.",
        "meeting_unavailable" => "No meeting can be called now.",

        "task_unavailable" => "This work can't be done from here.",
        "task_step_changed" or "task_step_not_ready" => "That was too early. Look again.",
        "incorrect_task_step" => "Wrong choice. The third in a row stops the work.",
        "task_attempts_exhausted" => "The work stopped: three wrong choices. Start it again.",
        "task_timed_out" => "The work stopped: time ran out. Start it again.",
        "work_interrupted" => "The work stopped: you left the terminal. Start it again.",
        "task_step_unavailable" or "work_unavailable" => "This work has stopped already.",
        "work_cancelled" => "Work cancelled.",
        "rate_limited" => SandboxReasons.Feedback("rate_limited"),
        _ => code?.Replace('_', ' ') ?? "",
    };
}
