namespace Pelmora.Game;

public class NameplateLayoutTests
{
    static NameplateLayoutRules.Entry At(ulong id, float x, float y, int source = 0) => new() { Id = id, X = x, Y = y, SourceIndex = source };

    static NameplateLayoutRules.Entry[] Arranged(float width, float height, params NameplateLayoutRules.Entry[] entries)
    {
        NameplateLayoutRules.Arrange(entries, entries.Length, width, height);
        return entries;
    }

    [Fact]
    public void SmallerIdStaysAndOthersGiveWay()
    {
        var placed = Arranged(800, 600, At(ulong.MaxValue, 100, 100, 0), At(7, 100, 100, 1), At(3, 100, 100, 2), At(9, 300, 100, 3));
        Assert.Equal([(2, 100f), (1, 76f), (3, 100f), (0, 124f)], placed.Select(each => (each.SourceIndex, each.Y)));
        Assert.All(placed, each => Assert.True(each.Placed));
    }

    [Theory]
    [InlineData(0, 24)]      // no room above
    [InlineData(578, 554)]   // none below
    [InlineData(-50, 24)]    // brought in first
    public void StaysWithinThePanel(float y, float secondY)
    {
        var placed = Arranged(800, 600, At(1, 900, y), At(2, 900, y));
        Assert.Equal(712, placed[1].X);
        Assert.Equal(secondY, placed[1].Y);
    }

    [Fact]
    public void WhatFindsNoPlaceKeepsItsOwnAndIsNotPlaced()
    {
        var placed = Arranged(100, 46, At(1, 0, 0), At(2, 0, 0), At(3, 5, 6), At(4, float.NaN, 0));
        Assert.Equal([true, true, false, false], placed.Select(each => each.Placed));
        Assert.Equal((5f, 6f), (placed[2].X, placed[2].Y));
        Assert.DoesNotContain(Arranged(87, 600, At(1, 0, 0)), each => each.Placed);
    }

    [Fact]
    public void CountsOnlyToItsCapacity()
    {
        Assert.Equal("count", Assert.Throws<ArgumentOutOfRangeException>(() => NameplateLayoutRules.Arrange(new NameplateLayoutRules.Entry[9], 9, 800, 600)).ParamName);
        Assert.Throws<ArgumentOutOfRangeException>(() => NameplateLayoutRules.Arrange(new NameplateLayoutRules.Entry[1], 2, 800, 600));
        NameplateLayoutRules.Arrange([], 0, 800, 600);
    }
}
