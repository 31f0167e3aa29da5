using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

/// The rules of one social-deduction match: who may do what and when, who sees and learns what, and who wins.
/// Every operation first brings the rules clock up to its time. Nothing a player sends raises an error.
public sealed partial class SocialMatchAuthority : MatchRules
{
    readonly Configuration config;
    readonly Func<string, float, float, bool>? canSee;
    readonly Random? fixtureRandom;
    readonly SocialMatchStateObservation state;
    List<Delivery> deliveries = [];
    long now;

    /// `canSee` tells whether a participant's eye reaches a point; without it nobody ever sees anything.
    public SocialMatchAuthority(string matchId, Configuration? configuration = null, int? trustedSeed = null,
        Func<string, float, float, bool>? canSee = null) : base(matchId, "Expected server match GUID.")
    {
        config = configuration ?? new();
        if (config.Fault(trustedSeed.HasValue) is not null) throw new ArgumentException("Invalid bounded social match configuration.");
        this.canSee = canSee;
        if (trustedSeed is { } seed) fixtureRandom = new(seed);
        state = new()
        {
            MatchId = matchId,
            Mode = GameMode.SocialDeduction,
            Phase = SocialPhase.WaitingForPlayers,
            PhaseRevision = 1,
            ServerRevision = 1,
            TaskThreshold = (uint)config.TaskThreshold,
            KillDistance = (float)config.KillDistance,
            BodyReportDistance = (float)config.BodyReportDistance,
            InteractionRadius = (float)config.InteractionRadius,
            VisibilityRadius = (float)config.VisibilityRadius,
            KillCooldownMs = (uint)config.KillCooldownMs,
        };
        emergency = new() { MatchId = matchId };
        meeting = new() { MatchId = matchId };
        summary = new() { MatchId = matchId, Mode = GameMode.SocialDeduction };
    }

    /// What `canSee` or a listener of `BroadcastActivity` has thrown. The operation goes on as if nothing had been seen or heard:
    /// otherwise a kill could stop half-way, with a dead player whom nobody tells.
    public event Action<Exception>? OutsideFailed;

    public SocialPhase Phase => state.Phase;
    public bool Started => state.StartedAtUnixMs > 0;
    public bool IsTerminal => state.Phase == SocialPhase.GameOver;

    public SocialMatchStateObservation State() => state.Clone();

    void Transition(SocialPhase phase, long end)
    {
        state.Phase = phase;
        state.PhaseEndsAtUnixMs = end;
        state.PhaseRevision++;
        PublicChanged();
        meeting.PhaseRevision = state.PhaseRevision;
        foreach (var player in players)
        {
            OwnChanged(player);
            if (InMeeting) TellMeeting(player);
        }
        Record("phase", "", "", phase.ToString());
    }

    void Tell(Player player, IMessage payload) => deliveries.Add(new(player.Id, payload));

    void OwnChanged(Player player)
    {
        player.OwnRevision++;
        Tell(player, new SocialOwnStateChangedEvent { State = OwnState(player.Id) });
    }

    void PublicChanged()
    {
        state.ServerRevision++;
        foreach (var player in players) Tell(player, new SocialMatchChangedEvent { State = State() });
    }

    /// What the running operation has to tell.
    IReadOnlyList<Delivery> Told()
    {
        if (deliveries.Count == 0) return [];
        var told = deliveries;
        deliveries = [];
        return told;
    }

    /// The trusted seed makes a whole match repeatable; any other match draws what nobody can foresee.
    int RandomNumber(int below) => fixtureRandom?.Next(below) ?? System.Security.Cryptography.RandomNumberGenerator.GetInt32(below);
}
