using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// Who sees whom and what, who may walk, and who may talk to whom.
public sealed partial class SocialMatchAuthority
{
    public SocialLife Life(string hobrin) => Find(hobrin)?.Life ?? SocialLife.Spectator;

    public bool Assigned(string hobrin) => Find(hobrin) is { Assigned: true };

    public bool CanMove(string hobrin) => Find(hobrin) is { } player && CanMove(player);

    public bool CanSee(string observer, float x, float y) => Find(observer) is { } eye && Sees(eye, x, y);

    public bool IsVisible(string observer, string target) =>
        Find(observer) is { } eye && Find(target) is { } seen && SeesPlayer(eye, seen);

    /// An empty recipient stands for everybody.
    public bool CanCommunicate(string sender, string? recipient, string? channel)
    {
        if (recipient is null || Find(sender) is not { Living: true } speaker) return false;
        var toAll = recipient.Length == 0;
        return state.Phase switch
        {
            SocialPhase.Discussion or SocialPhase.Voting => channel == "discussion" && (toAll || Find(recipient) is { Living: true }),
            SocialPhase.Exploration => channel == "proximity" && toAll
                || channel is "direct" or "proximity" && Find(recipient) is { } listener && SeesPlayer(speaker, listener),
            _ => false,
        };
    }

    bool CanMove(Player player) => player is { Connected: true, IsAlive: true } && state.Phase is SocialPhase.WaitingForPlayers or SocialPhase.Exploration;

    /// In play for the others: a dropped player stands where it was left, and can be seen, killed and voted for.
    bool TargetAlive(Player? player) => player is { Assigned: true, IsAlive: true } && (player.Connected || now < player.TransportLostUntil);

    bool SeesPlayer(Player eye, Player target) =>
        eye != target && TargetAlive(target) && Fresh(target.Pose) && Sees(eye, target.Pose.X, target.Pose.Y);

    // The line of sight comes last: it is the dear part.
    bool Sees(Player eye, double x, double y) =>
        eye.Living && Fresh(eye.Pose) && Distance(eye.Pose, x, y) <= config.VisibilityRadius
        && Reaches(eye, (float)x, (float)y);

    bool Reaches(Player eye, float x, float y)
    {
        try { return canSee is not null && canSee(eye.Id, x, y); }
        catch (Exception error)
        {
            OutsideFailed?.Invoke(error);
            return false;
        }
    }

    bool At(Player player, Terminal? terminal) =>
        terminal is { Available: true } && Fresh(player.Pose) && player.Pose.Room == terminal.Room
        && Distance(player.Pose, terminal.X, terminal.Y) <= Reach(terminal) && Sees(player, terminal.X, terminal.Y);

    double Reach(Terminal terminal) => terminal.Radius > 0 ? terminal.Radius : config.InteractionRadius;
}
