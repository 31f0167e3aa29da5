using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

public sealed partial class SocialMatchAuthority
{
    /// An approved, connected player as the session sees it at a refresh.
    public sealed record Participant
    {
        public string Id { get; init; } = "";
        public string Name { get; init; } = "";
        public string Room { get; init; } = "";
        public double X { get; init; }
        public double Y { get; init; }
        public double VelocityX { get; init; }
        public double VelocityY { get; init; }
        public bool PoseFresh { get; init; } = true;

        /// Another epoch is another connection of the same player.
        public ulong ConnectionEpoch { get; init; }

        /// Grows each time the player resumes its seat.
        public ulong ConnectionGeneration { get; init; } = 1;

        /// A lost connection leaves time to return instead of costing the match.
        public bool ResumeEligible { get; init; }
        public bool AuthenticatedResume { get; init; }
        public int JoinOrder { get; init; }
    }

    /// What the match knows of a participant, from its first approval to the end.
    sealed class Player(Participant pose, SocialLife life)
    {
        public readonly string Id = pose.Id;
        public Participant Pose = pose;
        public ulong Generation = pose.ConnectionGeneration;
        public bool Connected = true;
        public bool Ready;

        /// When a dropped player can no longer return; 0 while it is connected and once it is out for good.
        public long TransportLostUntil;

        public bool Assigned;
        public SocialAlignment Alignment;
        public CrewRole Duty = CrewRole.Crew;
        public SocialLife Life = life;
        public long EliminatedAt;
        public long KillReady, SabotageReady, MeetingReady;
        public int MeetingsUsed;
        public Work? Work;

        /// In the current or last meeting: whom it voted for, empty for a skip.
        public string? Ballot;

        public ulong OwnRevision = 1;
        public ulong VisibleRevision;

        public string Name => Pose.Name is null ? "" : Cut(Pose.Name, 24);
        public bool IsImpostor => Alignment == SocialAlignment.Impostor;
        public bool IsCrew => Alignment == SocialAlignment.Crew;
        public bool IsAlive => Life == SocialLife.Alive;

        /// Connected and in play: may see and act.
        public bool Living => Connected && Assigned && IsAlive;

        /// In the waiting room, or sure to be let in again for a while.
        public bool Present => Connected || TransportLostUntil > 0;
    }
}
