namespace Pelmora.Game;

/// The server's reason codes as sentences.
static class SocialReasons
{
    public static string Text(string? code) => code switch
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
        _ => code?.Replace('_', ' ') ?? "",
    };
}
