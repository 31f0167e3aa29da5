/*
 * Holds the counters of the privacy audit and turns them into named checks and one verdict.
 * `Judge` only reads the counters and `completed`, so they must be up to date before it is called,
 * and it has to be called again if they change. `FarInterval` keeps the count and the first and
 * last time of the views in one stretch, apart for the incoming and the adapter side.
 */
namespace Pelmora.Game;

/// What the privacy audit writes. The fields are the keys, in this order.
sealed class PrivacyReport
{
    public string schema = "hobrin.social-privacy-probe.v1";
    public bool completed, passed, socialModeObserved, farSecurityCoverage;
    public long incomingHookCalls, adapterHookCalls, incomingWorldFrames, adapterWorldFrames;
    public long spawnAuditSamples, ownStateSamples, foreignComponentSamples, initialLegitimateHallHobrins, farWorldFrames, farAdapterFrames;
    public long endpointCheckedCalls, foreignEndpointIncoming, wrongRecipientIncoming, wrongRecipientAdapter, foreignPrivateComponentSamples;
    public long legacyInvestigationSamples, legacyCalibrationSamples, legacyAdapterPayloads;
    public long persistentOutOfSightHobrins, persistentOutOfSightBodies;
    public long farForbiddenIncomingEntries, farForbiddenAdapterEntries, farForbiddenAttackEvents;
    public long earlyPostgamePayloads, probeFailures;
    public double durationSeconds, farSecuritySeconds, maxFarSecurityContinuousSeconds;
    public long matchStartedAtUnixMs;
    public List<FarInterval> stableFarIntervals = [];
    public PrivacyCheck[] checks = [];

    public void Judge(bool recipientsPending)
    {
        // Needs all four at once: 3.9 seconds at a stretch are too few even with 50 frames of each
        // kind. The result is reported beside the checks and has no part in `passed`.
        farSecurityCoverage = maxFarSecurityContinuousSeconds >= 4 && initialLegitimateHallHobrins > 0 && farWorldFrames >= 10 && farAdapterFrames >= 10;
        // The first two checks want counts above zero, so an audit that saw nothing can't pass.
        // The others want zero; adding several counters up works as long as none of them goes
        // below zero.
        checks =
        [
            new("actual_incoming_and_adapter_hooks_exercised", incomingWorldFrames > 0 && adapterWorldFrames > 0 && endpointCheckedCalls > 0),
            new("actual_layer_spawn_audit_exercised", spawnAuditSamples > 0 && ownStateSamples > 0),
            new("only_own_private_rpc_and_adapter_values", wrongRecipientIncoming + wrongRecipientAdapter + foreignEndpointIncoming == 0),
            new("remote_endpoints_never_contain_private_state", foreignPrivateComponentSamples == 0),
            new("social_has_no_legacy_private_or_roster_state", legacyInvestigationSamples + legacyCalibrationSamples + legacyAdapterPayloads == 0),
            new("no_sustained_out_of_sight_network_objects", persistentOutOfSightHobrins + persistentOutOfSightBodies == 0),
            new("far_security_receives_no_out_of_sight_facts", farForbiddenIncomingEntries + farForbiddenAdapterEntries + farForbiddenAttackEvents == 0),
            new("postgame_disclosure_is_terminal", earlyPostgamePayloads == 0),
            new("auditor_is_bounded_and_operational", probeFailures == 0 && !recipientsPending),
        ];
        // Reads the checks built just above, so it has to stay last.
        passed = completed && socialModeObserved && Array.TrueForAll(checks, check => check.passed);
    }
}

sealed class PrivacyCheck(string name, bool passed)
{
    public string name = name;
    public bool passed = passed;
}

/// One stretch of standing still in the security room, by the views that came in it.
sealed class FarInterval
{
    public long incoming_first_unix_ms, incoming_last_unix_ms, adapter_first_unix_ms, adapter_last_unix_ms;
    public int incoming_frames, adapter_frames;

    public void Record(long at, bool fromAdapter)
    {
        // The `ref` arguments let one method keep both sets of fields, which stay flat because
        // their names are the keys.
        if (fromAdapter) Record(at, ref adapter_frames, ref adapter_first_unix_ms, ref adapter_last_unix_ms);
        else Record(at, ref incoming_frames, ref incoming_first_unix_ms, ref incoming_last_unix_ms);
    }

    static void Record(long at, ref int frames, ref long first, ref long last)
    {
        // The count, not a time of zero, tells which view is the first. Times 100, 90, 120 give 3
        // frames, first 100 and last 120: a view that comes out of order doesn't move the end
        // back.
        if (frames++ == 0) first = at;
        last = Math.Max(last, at);
    }
}
