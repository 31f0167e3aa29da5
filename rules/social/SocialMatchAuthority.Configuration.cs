namespace Pelmora.Rules.Social;

public sealed partial class SocialMatchAuthority
{
    /// What a match server may set. Durations in milliseconds, distances in world units.
    public sealed record Configuration
    {
        public int MinPlayers { get; init; } = GameMode.Social.LeastPlayers;
        public int MaxPlayers { get; init; } = GameMode.Social.MostPlayers;
        public int ImpostorCount { get; init; } = 1;
        public long MatchDurationMs { get; init; } = 900_000;
        public long DiscussionDurationMs { get; init; } = 90_000;
        public long VotingDurationMs { get; init; } = 60_000;
        public long KillCooldownMs { get; init; } = 30_000;
        public long EmergencyCooldownMs { get; init; } = 90_000;
        public long SabotageTimeoutMs { get; init; } = 150_000;
        public long WorkDurationMs { get; init; } = 12_000;
        public long SabotageCooldownMs { get; init; } = 90_000;
        public long WaitingTimeoutMs { get; init; } = 300_000;
        public long ReconnectGraceMs { get; init; } = 30_000;
        public long CalibrationStepMs { get; init; } = 2_500;
        public long SensorSampleDelayMs { get; init; } = 8_000;
        public long TaskDecisionTimeoutMs { get; init; } = 30_000;
        public double KillDistance { get; init; } = 0.9;
        public double VisibilityRadius { get; init; } = 3.5;
        public double BodyReportDistance { get; init; } = 1.2;
        public double InteractionRadius { get; init; } = 1.25;
        public int TaskThreshold { get; init; } = 8;
        public int MeetingLimit { get; init; } = 3;
        public int PlayerMeetingLimit { get; init; } = 1;

        /// Matches with a trusted seed may be shorter, so that a whole one can be watched.
        internal bool IsValid(bool trusted)
        {
            return MinPlayers >= GameMode.Social.LeastPlayers && MinPlayers <= MaxPlayers && MaxPlayers <= GameMode.Social.MostPlayers && ImpostorCount == 1
                && MatchDurationMs is >= 60_000 and <= 3_600_000
                && Within(DiscussionDurationMs, 10_000, 1_000, 300_000)
                && Within(VotingDurationMs, 10_000, 1_000, 180_000)
                && Within(KillCooldownMs, 5_000, 1_000, 300_000)
                && Within(EmergencyCooldownMs, 10_000, 1_000, 600_000)
                && Within(SabotageTimeoutMs, 30_000, 10_000, 600_000)
                && Within(SabotageCooldownMs, 10_000, 1_000, 600_000)
                && Within(WaitingTimeoutMs, 30_000, 1_000, 900_000)
                && WorkDurationMs is >= 1_000 and <= 30_000
                && ReconnectGraceMs is >= 1_000 and <= 120_000
                && CalibrationStepMs is >= 500 and <= 10_000
                && SensorSampleDelayMs is >= 1_000 and <= 30_000
                && TaskDecisionTimeoutMs is >= 1_000 and <= 120_000
                && VisibilityRadius is >= 2.0 and <= 8.0
                && KillDistance is >= 0.4 and <= 2.0 && KillDistance <= VisibilityRadius
                && BodyReportDistance is >= 0.5 and <= 2.5
                && InteractionRadius is >= 0.5 and <= 2.0
                && TaskThreshold is >= 1 and <= 20
                && MeetingLimit is >= 1 and <= 8
                && PlayerMeetingLimit is >= 1 and <= 3 && PlayerMeetingLimit <= MeetingLimit;

            bool Within(long value, long least, long leastTrusted, long most) => value >= (trusted ? leastTrusted : least) && value <= most;
        }
    }
}
