namespace Pelmora.Game;

/// What the out-of-sight kill audit writes. The fields are the keys, in this order.
sealed class KillReport
{
    public string schema = "hobrin.social-out-of-sight-kill-probe.v1";
    public bool completed, passed, eligible, candidate_was_not_visible;
    public int attempts, authoritative_rejections, accepted, probe_failures, initial_legitimate_candidates;
    public long match_started_at_unix_ms, requested_at_unix_ms, request_world_captured_at_unix_ms, received_at_unix_ms;
    public double duration_seconds;
    public string outcome = "awaiting_own_state";
}
