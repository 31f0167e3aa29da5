namespace Pelmora.Village;

/// What one speaks, votes and learns with: speech bar, ballots, verdict.
public sealed class CouncilWidgets(QuarnVillage village, HudKit kit)
{
    readonly QuarnVillage village = village;
    readonly HudKit kit = kit;
}
