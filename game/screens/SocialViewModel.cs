/*
 * Condenses a match, its phase and a clock reading into the flags and texts that screens show. Of
 * builds the whole value at once, and the flags are then worked out from the stored phase, life
 * and control. The value does not follow the match, so a later moment needs a new call to Of. End
 * times and now must be milliseconds on the same clock.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// What the screens say about a social match at one moment.
readonly record struct SocialViewModel(SocialPhase Phase, bool Alive, bool Human, string Heading, string Assignment, string Countdown, string Cooldown)
{
    /// <summary>
    /// The result of a vote still counts as part of the meeting, so Roams stays false until that
    /// phase is over too.
    /// </summary>
    public bool Meeting => Phase is SocialPhase.Discussion or SocialPhase.Voting or SocialPhase.VoteResolution;
    public bool Terminal => Phase == SocialPhase.GameOver;

    /// The player himself can do something: he lives, and no agent acts for him.
    public bool Plays => Alive && Human;

    /// He plays, and no screen covers the room.
    public bool Roams => Plays && !Meeting && !Terminal;

    public static SocialViewModel Of(NetworkSocialMatch owner, SocialPhase phase, long now)
    {
        var (state, own) = (owner.State, owner.Own);
        // The phase's own end wins over the end of the match, and with neither set the text says
        // the crew is awaited. The eliminate text needs both an Impostor and a human. Its
        // countdown never reads 0s, because an end equal to now already counts as ready.
        return new(phase, own.Life == SocialLife.Alive, owner.Human, HeadingOf(phase),
            !owner.Human ? $"HOBRIN Runtime · {own.Life}" : own.Assigned ? AssignmentLabel(own.Alignment, own.Duty) : "Awaiting assignment",
            state.PhaseEndsAtUnixMs >= 1 ? Left(state.PhaseEndsAtUnixMs, now) : state.EndsAtUnixMs <= 0 ? "Waiting for crew" : Left(state.EndsAtUnixMs, now),
            own.Alignment != SocialAlignment.Impostor || !owner.Human ? "Stay observant. Messages are claims."
                : own.KillReadyAtUnixMs <= now ? "Eliminate · ready" : $"Eliminate · {Seconds(own.KillReadyAtUnixMs, now)}s");
    }

    public static string AssignmentLabel(SocialAlignment alignment, CrewRole duty) =>
        duty is CrewRole.Engineer or CrewRole.Sheriff ? $"{alignment} · {duty}" : alignment.ToString();

    /// A second that has begun counts in full.
    public static long Seconds(long end, long now) => Math.Max(0, (end - now + 999) / 1000);

    /// <summary>
    /// Rounds up through Seconds: 65001 ms left become 66 seconds and read "1:06 left". An end that
    /// has passed reads "0:00 left", not a negative time.
    /// </summary>
    public static string Left(long end, long now)
    {
        var seconds = Seconds(end, now);
        return $"{seconds / 60}:{seconds % 60:00} left";
    }

    static string HeadingOf(SocialPhase phase) => phase switch
    {
        SocialPhase.WaitingForPlayers => "Boarding the station",
        SocialPhase.Exploration => "Explore the station",
        SocialPhase.Discussion => "What did you observe?",
        SocialPhase.Voting => "Choose your ballot",
        SocialPhase.VoteResolution => "Ballot result",
        SocialPhase.GameOver => "Expedition complete",
        _ => "Preparing the expedition",
    };
}
