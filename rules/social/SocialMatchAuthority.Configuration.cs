/*
 * Holds the settings of a match, with defaults that the other methods read through config. Fault
 * checks them one after another and returns the sentence for the first value out of range, or
 * null. Some bounds depend on values checked earlier, so the order of the checks matters. The
 * properties can be set just at creation, so a checked configuration stays as it was checked.
 */
using System.Globalization;

namespace Pelmora.Rules.Social;

public sealed partial class SocialMatchAuthority
{
    /// What a match server may set. Durations in milliseconds, distances in world units.
    public sealed record Configuration
    {
        public int MinPlayers { get; init; } = GameMode.Social.LeastPlayers;
        public int MaxPlayers { get; init; } = GameMode.Social.MostPlayers;
        /// <summary>
        /// Fault accepts nothing but 1. TryStart takes this many players from the front of the
        /// shuffled list, and subtracts it when it counts the tasks the crew can do.
        /// </summary>
        public int ImpostorCount { get; init; } = 1;
        public long MatchDurationMs { get; init; } = 900_000;
        public long DiscussionDurationMs { get; init; } = 90_000;
        public long VotingDurationMs { get; init; } = 60_000;
        /// <summary>
        /// Also runs from the moment the roles are dealt, so the first kill has to wait as long as
        /// later ones.
        /// </summary>
        public long KillCooldownMs { get; init; } = 30_000;
        /// <summary>
        /// Runs per player from the meeting that player called. At the start of the match it is not
        /// applied, so the first call needs no wait.
        /// </summary>
        public long EmergencyCooldownMs { get; init; } = 90_000;
        /// <summary>
        /// Time spent in a meeting does not count, as the countdown is paused there.
        /// </summary>
        public long SabotageTimeoutMs { get; init; } = 150_000;
        public long WorkDurationMs { get; init; } = 12_000;
        public long SabotageCooldownMs { get; init; } = 90_000;
        public long WaitingTimeoutMs { get; init; } = 300_000;
        /// <summary>
        /// Given to players whose pose is marked ResumeEligible; others are out as soon as their
        /// connection is lost.
        /// </summary>
        public long ReconnectGraceMs { get; init; } = 30_000;
        public long CalibrationStepMs { get; init; } = 2_500;
        public long SensorSampleDelayMs { get; init; } = 8_000;
        public long TaskDecisionTimeoutMs { get; init; } = 30_000;
        public double KillDistance { get; init; } = 0.9;
        public double VisibilityRadius { get; init; } = 3.5;
        public double BodyReportDistance { get; init; } = 1.2;
        public double InteractionRadius { get; init; } = 1.25;
        /// <summary>
        /// Counted over the whole crew, not per player. TryStart holds the match back if the tasks
        /// on the map cannot add up to it.
        /// </summary>
        public int TaskThreshold { get; init; } = 8;
        /// <summary>
        /// Called meetings and body reports both use this up; once it is reached, bodies can no
        /// longer be reported either.
        /// </summary>
        public int MeetingLimit { get; init; } = 3;
        /// <summary>
        /// Counts just the meetings a player calls, not the bodies it reports.
        /// </summary>
        public int PlayerMeetingLimit { get; init; } = 1;

        /// What no match can be played with, in a sentence that names the value; none when all is well.
        /// Matches with a trusted seed may be shorter, so that a whole one can be watched.
        public string? Fault(bool trusted)
        {
            // A trusted seed lowers the least value of some durations and leaves the upper bounds
            // alone. MinPlayers, VisibilityRadius and MeetingLimit are checked before the values
            // whose bounds use them. With a MeetingLimit of 2, a PlayerMeetingLimit of 3 gives
            // "PlayerMeetingLimit is 3; it must be 1 to 2."
            return Outside(nameof(MinPlayers), MinPlayers, GameMode.Social.LeastPlayers, GameMode.Social.MostPlayers)
                ?? Outside(nameof(MaxPlayers), MaxPlayers, MinPlayers, GameMode.Social.MostPlayers)
                ?? Outside(nameof(ImpostorCount), ImpostorCount, 1, 1)
                ?? Outside(nameof(MatchDurationMs), MatchDurationMs, 60_000, 3_600_000)
                ?? Outside(nameof(DiscussionDurationMs), DiscussionDurationMs, trusted ? 1_000 : 10_000, 300_000)
                ?? Outside(nameof(VotingDurationMs), VotingDurationMs, trusted ? 1_000 : 10_000, 180_000)
                ?? Outside(nameof(KillCooldownMs), KillCooldownMs, trusted ? 1_000 : 5_000, 300_000)
                ?? Outside(nameof(EmergencyCooldownMs), EmergencyCooldownMs, trusted ? 1_000 : 10_000, 600_000)
                ?? Outside(nameof(SabotageTimeoutMs), SabotageTimeoutMs, trusted ? 10_000 : 30_000, 600_000)
                ?? Outside(nameof(SabotageCooldownMs), SabotageCooldownMs, trusted ? 1_000 : 10_000, 600_000)
                ?? Outside(nameof(WaitingTimeoutMs), WaitingTimeoutMs, trusted ? 1_000 : 30_000, 900_000)
                ?? Outside(nameof(WorkDurationMs), WorkDurationMs, 1_000, 30_000)
                ?? Outside(nameof(ReconnectGraceMs), ReconnectGraceMs, 1_000, 120_000)
                ?? Outside(nameof(CalibrationStepMs), CalibrationStepMs, 500, 10_000)
                ?? Outside(nameof(SensorSampleDelayMs), SensorSampleDelayMs, 1_000, 30_000)
                ?? Outside(nameof(TaskDecisionTimeoutMs), TaskDecisionTimeoutMs, 1_000, 120_000)
                ?? Outside(nameof(VisibilityRadius), VisibilityRadius, 2.0, 8.0)
                ?? Outside(nameof(KillDistance), KillDistance, 0.4, Math.Min(2.0, VisibilityRadius))
                ?? Outside(nameof(BodyReportDistance), BodyReportDistance, 0.5, 2.5)
                ?? Outside(nameof(InteractionRadius), InteractionRadius, 0.5, 2.0)
                ?? Outside(nameof(TaskThreshold), TaskThreshold, 1, 20)
                ?? Outside(nameof(MeetingLimit), MeetingLimit, 1, 8)
                ?? Outside(nameof(PlayerMeetingLimit), PlayerMeetingLimit, 1, Math.Min(3, MeetingLimit));

            // Both ends are allowed. NaN fails both comparisons and so counts as outside. The
            // invariant culture keeps the decimal point the same on every server.
            static string? Outside(string name, double value, double least, double most) => value >= least && value <= most ? null
                : string.Create(CultureInfo.InvariantCulture, $"{name} is {value}; it must be {least} to {most}.");
        }
    }
}
