/*
 * Lists the faults that the protocol audit tries and keeps the result of each. The checks are all
 * there from the start, so a fault that was never tried still appears in the report.
 */
namespace Pelmora.Game;

/// What the protocol fault audit writes. The fields are the keys, in this order.
sealed class ProtocolFaultReport
{
    public string schema = "hobrin.social-protocol-fault-probe.v1";
    public string scope = "Actual ordinary owned RPC and private authoritative action results; no roles, poses, IDs or payloads.";
    public bool completed, passed;
    public double duration_seconds;
    public int requests_submitted, matching_action_results, probe_failures;
    public ProtocolCheck[] checks =
    [
        new("wrong_match_rejected"), new("expired_request_rejected"), new("stale_phase_kill_rejected"), new("self_target_kill_rejected"),
        new("identical_request_replayed"), new("cross_type_correlation_conflict_rejected"), new("final_ballot_not_overwritten"),
        new("cancel_before_start_ack_stops_work"),
    ];
}

sealed class ProtocolCheck(string name)
{
    public string name = name, outcome = "prerequisite_not_observed";
    public bool completed, passed;

    /// <summary>
    /// Until this is called, `completed` is false and the outcome says so, which tells "not tried"
    /// from "failed". A second call replaces the first verdict.
    /// </summary>
    public void Complete(bool verdict, string why) => (completed, passed, outcome) = (true, verdict, why);
}
