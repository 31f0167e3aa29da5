/*
 * Holds the settings of a social match while they are read from JSON and turns them into the
 * rules' own configuration. The fields start from a fresh `Configuration`, so a text that names a
 * few of them changes just those. ReadConfiguration fills an instance and calls ToRules at once;
 * nothing here checks a range, which is left to `Fault` in Initialize.
 */
using Pelmora.Rules.Social;

namespace Pelmora.Match;

/// What `HOBRIN_SOCIAL_CONFIG` may set. What it leaves out stays as the rules have it.
sealed class SocialConfigurationFile
{
    /// <summary>
    /// Static, so it exists before the field initializers of an instance read it. The defaults thus
    /// have one home, in the rules.
    /// </summary>
    static readonly SocialMatchAuthority.Configuration own = new();

    public int MinPlayers = own.MinPlayers, MaxPlayers = own.MaxPlayers, ImpostorCount = own.ImpostorCount;
    public long MatchDurationMs = own.MatchDurationMs, DiscussionDurationMs = own.DiscussionDurationMs, VotingDurationMs = own.VotingDurationMs;
    public long KillCooldownMs = own.KillCooldownMs, EmergencyCooldownMs = own.EmergencyCooldownMs, SabotageTimeoutMs = own.SabotageTimeoutMs;
    public long WorkDurationMs = own.WorkDurationMs, ReconnectGraceMs = own.ReconnectGraceMs, CalibrationStepMs = own.CalibrationStepMs;
    public long SensorSampleDelayMs = own.SensorSampleDelayMs, TaskDecisionTimeoutMs = own.TaskDecisionTimeoutMs;
    public long SabotageCooldownMs = own.SabotageCooldownMs, WaitingTimeoutMs = own.WaitingTimeoutMs;
    public double KillDistance = own.KillDistance, VisibilityRadius = own.VisibilityRadius;
    public double BodyReportDistance = own.BodyReportDistance, InteractionRadius = own.InteractionRadius;
    public int TaskThreshold = own.TaskThreshold, MeetingLimit = own.MeetingLimit, PlayerMeetingLimit = own.PlayerMeetingLimit;

    /// <summary>
    /// Copies field by field: a new setting needs a field above and a line here. Without the line
    /// the text could set it and the match would still play by the default.
    /// </summary>
    public SocialMatchAuthority.Configuration ToRules() => new()
    {
        MinPlayers = MinPlayers,
        MaxPlayers = MaxPlayers,
        ImpostorCount = ImpostorCount,
        MatchDurationMs = MatchDurationMs,
        DiscussionDurationMs = DiscussionDurationMs,
        VotingDurationMs = VotingDurationMs,
        KillCooldownMs = KillCooldownMs,
        EmergencyCooldownMs = EmergencyCooldownMs,
        SabotageTimeoutMs = SabotageTimeoutMs,
        WorkDurationMs = WorkDurationMs,
        ReconnectGraceMs = ReconnectGraceMs,
        CalibrationStepMs = CalibrationStepMs,
        SensorSampleDelayMs = SensorSampleDelayMs,
        TaskDecisionTimeoutMs = TaskDecisionTimeoutMs,
        SabotageCooldownMs = SabotageCooldownMs,
        WaitingTimeoutMs = WaitingTimeoutMs,
        KillDistance = KillDistance,
        VisibilityRadius = VisibilityRadius,
        BodyReportDistance = BodyReportDistance,
        InteractionRadius = InteractionRadius,
        TaskThreshold = TaskThreshold,
        MeetingLimit = MeetingLimit,
        PlayerMeetingLimit = PlayerMeetingLimit,
    };
}
