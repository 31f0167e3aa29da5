namespace Pelmora.Village;

/// The clearing where the council sits. Its ground is kept free; its buildings come with the council.
public sealed class CouncilClearing
{
    const float FireReach = 63;

    /// Nothing may rise where people will gather.
    public bool CouncilReservedForGathering(Vector2 at) =>
        Vector2.DistanceSquared(at, councilFireAt) < FireReach * FireReach
        || Math.Abs(at.X - CouncilFrontBay.X) < 74 && at.Y >= CouncilFrontBay.Y - 102 && at.Y <= CouncilFrontBay.Y + 20;

    public bool CouncilWorldBlocks(Vector2 at) => false;
    public void UpdateCouncilWorld(double time) { }
}
