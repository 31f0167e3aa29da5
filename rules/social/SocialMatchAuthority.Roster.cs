/*
 * Keeps the list of players in step with the session. Refresh compares the approved roster with
 * the known players: Admit takes in newcomers and those who return, and Lose deals with those who
 * are missing or have changed connection. A lost player either gets a grace period or is out
 * through Forfeit. ControlUnavailable takes the second way directly. Both public entries judge the
 * match after the losses and return what is to be delivered.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// Who is in the match, and what becomes of those whose connection is lost.
public sealed partial class SocialMatchAuthority
{
    const int MaxApproved = 16, MaxKnown = 32;

    // In the order of their first approval, which is the order of all deliveries; and in the order of their ids.
    readonly List<Player> players = [], playersById = [];
    /// <summary>
    /// Rises when somebody joins, drops, returns or changes readiness.
    /// </summary>
    ulong waitingRevision = 1;

    public IReadOnlyList<Delivery> Refresh(IEnumerable<Participant> approved, long at)
    {
        ArgumentNullException.ThrowIfNull(approved);
        // One more than allowed is enough to notice a roster that is too long without reading all
        // of it: 16 pass, 17 throw.
        var roster = approved.Take(MaxApproved + 1).ToArray();
        // The whole roster is checked before anything is changed, so a bad one throws and leaves
        // the match as it was.
        if (roster.Length > MaxApproved || !Array.TrueForAll(roster, static each => each is not null && HobrinIdentifier(each.Id))
            || !AreDistinct(roster, static each => each.Id)) throw new ArgumentException("Expected distinct bounded approved identities.");

        var lost = new List<Player>();
        foreach (var player in players)
        {
            // Those already disconnected are skipped, or each refresh would start their grace
            // period again.
            if (!player.Connected || Holds(roster, player.Id)) continue;
            player.Pose = player.Pose with { PoseFresh = false };
            lost.Add(player);
        }
        foreach (var participant in roster) Admit(participant, at, lost);
        // The work of those who were lost ends here: nobody knows where they stand.
        Tick(at);
        // Done after Tick, so that the grace period counts from the updated time.
        foreach (var player in lost) Lose(player);
        // Judged once, after all losses: if the last impostor and the last crew member are out in
        // the same refresh, nobody wins, instead of the side that was handled second.
        EvaluateVictory();
        Tick(now);
        return Told();
    }

    /// The player's client has nobody left to steer it: the player is out at once.
    public IReadOnlyList<Delivery> ControlUnavailable(string hobrin, long at)
    {
        Tick(at);
        // No grace period here, even for a player who could resume. One who is already
        // disconnected is left as it is.
        if (Find(hobrin) is { Connected: true } player && !IsTerminal) Forfeit(player, "control_unavailable");
        EvaluateVictory();
        Tick(now);
        return Told();
    }

    /// Where the character of a dropped player stands, which may still be pushed about.
    public void RefreshSuspendedPose(Participant? pose)
    {
        // Once a player is out for good, TransportLostUntil is 0 and this check turns the pose
        // away.
        if (pose is null || Find(pose.Id) is not { Connected: false } player || now >= player.TransportLostUntil) return;
        if (!Coordinate(pose.X) || !Coordinate(pose.Y)) return;
        // Takes over place and room alone; the rest of the stored pose stays, and the character
        // counts as standing still.
        player.Pose = Halted(player.Pose) with { X = pose.X, Y = pose.Y, Room = pose.Room };
    }

    void Admit(Participant participant, long at, List<Player> lost)
    {
        if (Find(participant.Id) is not { } player)
        {
            // With 32 players known, further newcomers are passed over without an error.
            if (players.Count < MaxKnown) Join(participant);
            return;
        }
        if (player.Connected)
        {
            // Another epoch means the old connection is gone though the player is still on the
            // roster. It is treated as lost, and has to come back through the resume check below
            // in a later refresh.
            var replaced = player.Pose.ConnectionEpoch != participant.ConnectionEpoch;
            if (replaced) lost.Add(player);
            player.Pose = replaced ? participant with { PoseFresh = false } : participant;
            return;
        }
        player.Pose = participant;
        // Uses at, because Tick has not run yet in this refresh. Lost at 500_000 with 30_000 of
        // grace, a player may return at 529_999 but not at 530_000. One who is out for good has 0
        // here and is turned away. The generation must have grown, so the old connection cannot be
        // taken for a return.
        if (at >= player.TransportLostUntil || !participant.AuthenticatedResume || participant.ConnectionGeneration <= player.Generation) return;
        player.TransportLostUntil = 0;
        player.Connected = true;
        // From here on, FormFault refuses commands that carry the earlier generation.
        player.Generation = participant.ConnectionGeneration;
        player.Ready = false;
        waitingRevision++;
        OwnChanged(player);
    }

    void Join(Participant participant)
    {
        // Whoever comes after the start or the end just watches, and is not counted as alive.
        var player = new Player(participant, Started || IsTerminal ? SocialLife.Spectator : SocialLife.Alive);
        players.Add(player);
        playersById.Add(player);
        playersById.Sort(static (a, b) => string.CompareOrdinal(a.Id, b.Id));
        waitingRevision++;
        Tell(player, new SocialOwnStateChangedEvent { State = OwnState(player.Id) });
    }

    void Lose(Player player)
    {
        if (!player.Pose.ResumeEligible)
        {
            Forfeit(player, "connection_lost");
            return;
        }
        player.Connected = false;
        player.Ready = false;
        player.TransportLostUntil = now + config.ReconnectGraceMs;
        // The last known place is marked fresh and at rest, so that the character does not drift
        // on or count as stale during the grace period.
        player.Pose = Halted(player.Pose);
        waitingRevision++;
        OwnChanged(player);
    }

    void Forfeit(Player player, string reason)
    {
        player.Connected = false;
        player.TransportLostUntil = 0;
        waitingRevision++;
        // After the end just the connection is noted, so that the life stays as the summary has
        // it.
        if (IsTerminal) return;
        player.Ready = false;
        // The dead and spectators are already out; going on would overwrite how and when they were
        // eliminated.
        if (!player.IsAlive) return;
        Eliminate(player, SocialLife.Disconnected);
        Record("disconnect", player.Id, "", reason);
    }

    static Participant Halted(Participant pose) => pose with { PoseFresh = true, VelocityX = 0, VelocityY = 0 };

    static bool Holds(Participant[] roster, string id)
    {
        foreach (var participant in roster)
            if (participant.Id == id) return true;
        return false;
    }

    Player? Find(string hobrin)
    {
        foreach (var player in players)
            if (player.Id == hobrin) return player;
        return null;
    }
}
