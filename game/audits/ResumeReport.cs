/*
 * Holds the results of the resume audit as plain data, without logic of its own. The flags start
 * false and the times and counts at zero, so whatever the audit doesn't set reads as not
 * confirmed.
 */
namespace Pelmora.Game;

/// What the resume audit writes. The fields are the keys, in this order.
sealed class ResumeReport
{
    public string schema = "hobrin.social-resume-client.v1", stage = "starting", reason_code = "";
    public bool completed, passed, credential_memory_ready, connected_resume_rejected, disconnect_observed;
    public bool same_hobrin, same_match, same_private_assignment, alive_preserved, higher_generation, hydrated;
    public bool stale_generation_rejected, own_client_stopped, process_kept_alive, resumed_during_exploration;
    public long created_at_unix_ms, ready_at_unix_ms, disconnected_at_unix_ms, resumed_at_unix_ms;
    public uint public_kill_cooldown_ms;
    public int reconnect_attempts, stationary_samples;
    public double stationary_seconds, duration_seconds;
}
