namespace Pelmora.Village;

/// The clearing where the council sits. Its ground is kept free; its buildings come with the council.
public sealed class CouncilClearing
{
    const float FireReach = 63;

    readonly QuarnVillage village;

    public CouncilClearing(QuarnVillage village)
    {
        this.village = village;
        village.Ground.Block(CouncilWorldBlocks);
    }

    /// Nothing may rise where people will gather.
    public static bool CouncilReservedForGathering(Vector2 at) =>
        Vector2.DistanceSquared(at, councilFireAt) < FireReach * FireReach
        || Math.Abs(at.X - CouncilFrontBay.X) < 74 && at.Y >= CouncilFrontBay.Y - 102 && at.Y <= CouncilFrontBay.Y + 20;

    public bool CouncilWorldBlocks(Vector2 at) => false;

    /// The fire lights what is in view.
    public bool CouncilFireInView() => !village.View.OutsideView(councilFireAt, 150);

    /// Who stands for a resident while the council sits.
    public SpriteRenderer? CouncilPortraitFigure(Resident? person) => person?.figure;
    public void UpdateCouncilWorld(double time) { }
    public void AgeCouncilEffigies(int day) { }
}
