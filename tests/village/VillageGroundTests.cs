/*
 * Checks where somebody can stand, walk and drop things, and how routes are found, mostly on a
 * small hand-made map. Ground() builds that map from two rules, one for single pixels and one for
 * trail cells. Standing and walking are tried against the pixels, while TrailSearch goes from cell
 * to cell and fills a list with points. The two rules are given separately, so a wall that routes
 * must respect has to appear in both.
 */
namespace Pelmora.Village;

public class VillageGroundTests
{
    /// 60 x 40 pixels, trail cells of 4, all open but a wall at x 30 to 33 with a gate in rows 16 to 24.
    static VillageGround Ground(Func<int, int, bool>? walkable = null, Func<int, int, bool>? trail = null)
    {
        // Both defaults describe one gate: column 8 is x 32, and its open row 5 is y 20, the
        // middle of rows 16 to 24.
        walkable ??= (x, y) => x is < 30 or > 33 || y is >= 16 and <= 24;
        trail ??= (column, row) => column != 8 || row == 5;
        var cells = new byte[15 * 10];
        for (var i = 0; i < cells.Length; i++) cells[i] = (byte)(trail(i % 15, i / 15) ? 1 : 0);
        return new(new() { width = 60, height = 40, pixelsPerUnit = 32 }, new() { step = 4 }, cells, walkable);
    }

    /// <summary>
    /// The map's edge keeps 4 pixels clear and a wall 3 to the side: 26 + 3 is still open, 27 + 3
    /// is the wall at 30. Coordinates are rounded first, so 3.5 counts as 4. NaN and huge values
    /// must give false, not an index.
    /// </summary>
    [Theory]
    [InlineData(4, 20, true)]
    [InlineData(3.5, 20, true)]
    [InlineData(3.49, 20, false)]
    [InlineData(55, 20, true)]
    [InlineData(56, 20, false)]
    [InlineData(20, 35, true)]
    [InlineData(20, 36, false)]
    [InlineData(26, 8, true)]
    [InlineData(27, 8, false)]
    [InlineData(float.NaN, 8, false)]
    [InlineData(-1e20f, 1e20f, false)]
    public void Four_pixels_around_a_point_decide_whether_it_can_be_stood_on(float x, float y, bool free) =>
        Assert.Equal(free, Ground().CanStand(new(x, y)));

    [Fact]
    public void The_middle_pixel_does_not_count() =>
        Assert.True(Ground((x, y) => (x, y) != (20, 20)).CanStand(new(20, 20)));

    [Fact]
    public void A_segment_tests_its_end_but_never_its_origin()
    {
        var ground = Ground();
        // At x 28 one is already too close to the wall, yet may step away from it.
        Assert.True(ground.OpenSegment(new(28, 8), new(20, 8)));
        Assert.False(ground.OpenSegment(new(28, 8), new(28, 8)));
        Assert.False(ground.OpenSegment(new(20, 8), new(40, 8)));
        Assert.True(ground.OpenSegment(new(20, 20), new(40, 20)));
    }

    [Fact]
    public void Walking_slides_along_a_wall()
    {
        var at = Ground().WalkOnPaths(new(25, 8), new(10, 4));
        // The wall stops x near 26, while the whole 4 of y is still walked.
        Assert.InRange(at.X, 25, 26.5f);
        Assert.Equal(12, at.Y, 4);
    }

    [Fact]
    public void Walking_at_a_slant_slides_round_a_corner()
    {
        var ground = Ground((x, y) => x is < 30 or > 40 || y is < 16 or > 24);
        // The block begins at row 16, so y ends at 12 and x still gets its full 20.
        Assert.Equal(0, Vector2.Distance(new(42, 12), ground.WalkOnPaths(new(22, 8), new(20, 20))), 0.01f);
    }

    /// The bank gives way by one pixel in every seven.
    [Theory]
    [InlineData(0)]
    [InlineData(0.9f)]
    public void Nobody_is_held_on_the_way_along_a_slanted_bank(float towardsIt)
    {
        // Whole-number division moves the edge from x 40 to 39 at row 7. Somebody walking straight
        // down at x 36 must therefore be pushed aside, even without any sideways input.
        var ground = Ground((x, y) => x < 40 - y / 7);
        var at = new Vector2(36, 5);
        for (var frame = 0; frame < 40; frame++) at = ground.WalkOnPaths(at, new(towardsIt, 0.9f));
        // Forty steps of 0.9 would lead to y 41, but the lower edge of the map ends the walk
        // first.
        Assert.InRange(at.Y, 34, 36);
        Assert.Equal(at, ground.WalkOnPaths(at, new(1, 0)));
    }

    [Fact]
    public void A_dropped_thing_lies_ahead_else_turned_else_nearer_else_where_one_stands()
    {
        var ground = Ground();
        // Without a direction the thing falls towards larger y. Next, the spot ahead at x 34 is in
        // the wall, so a quarter turn is taken. Last, x 31 is inside the wall and no spot is free,
        // so the starting point comes back.
        Assert.Equal(new(10, 28), ground.DropSpot(new(10, 20), Vector2.Zero, 8));
        Assert.Equal(new(24, 18), ground.DropSpot(new(24, 8), Vector2.UnitX, 10));
        Assert.Equal(new(31, 8), ground.DropSpot(new(31, 8), Vector2.UnitX, 1));
    }

    [Fact]
    public void Blocked_ground_is_closed_while_its_rule_says_so()
    {
        var ground = Ground();
        var closed = true;
        ground.Block(at => closed && at.X < 15);
        Assert.False(ground.CanStand(new(10, 20)));
        // The rule is asked at each test, so changing what it reads reopens the ground without
        // another call.
        closed = false;
        Assert.True(ground.CanStand(new(10, 20)));
    }

    [Fact]
    public void Cells_are_points_and_far_points_belong_to_the_edge()
    {
        var ground = Ground();
        // Points go to the nearest cell: 2.1 / 4 is 0.525, which rounds to row 1. Cells are
        // numbered row by row, 15 to a row.
        Assert.Equal(2 + 1 * 15, ground.Node(new(9.9f, 2.1f)));
        Assert.Equal(14 + 9 * 15, ground.Node(new(999, 999)));
        Assert.Equal(new(8, 4), ground.TrailPoint(17));
        Assert.False(ground.OpenNode(-1, 0));
        Assert.False(ground.OpenNode(8, 4));
    }

    [Fact]
    public void Trails_of_another_size_stop_the_building()
    {
        // Part cells count as whole ones: 1000 / 16 gives 63 columns and 700 / 16 gives 44 rows,
        // so 2772 bytes fit and 2771 do not.
        var error = Assert.Throws<InvalidOperationException>(() =>
            new VillageGround(new() { width = 1000, height = 700 }, new() { step = 16 }, new byte[2771], (_, _) => true));
        Assert.Equal("Hare trails do not match village dimensions.", error.Message);
        _ = new VillageGround(new() { width = 1000, height = 700 }, new() { step = 16 }, new byte[2772], (_, _) => true);
    }

    [Fact]
    public void Routes_pass_the_gate_and_cut_no_corner()
    {
        var ground = Ground();
        var route = new List<Vector2>();
        new TrailSearch(ground).Find(ground.Node(new(24, 8)), new(44, 8), 0, int.MaxValue, _ => false, route);
        Assert.Equal(new(24, 8), route[0]);
        Assert.Equal(new(44, 8), route[^1]);
        // The gate is entered and left straight from the side. A slanted step would cut past the
        // closed cells above and below it.
        Assert.Contains(new(32, 20), route);
        Assert.Contains(new(28, 20), route);
        Assert.Contains(new(36, 20), route);
    }

    [Fact]
    public void A_route_to_a_closed_place_ends_at_the_nearest_cell()
    {
        var ground = Ground(trail: (column, _) => column != 8);
        var route = new List<Vector2>();
        var search = new TrailSearch(ground);
        search.Find(ground.Node(new(8, 8)), new(44, 8), 0, int.MaxValue, _ => false, route);
        Assert.Equal(new(28, 8), route[^1]);
        // With a limit of 1 the search ends after its first cell and returns the best neighbour,
        // one step nearer.
        search.Find(ground.Node(new(8, 8)), new(44, 8), 0, 1, _ => false, route);
        Assert.Equal(new(12, 8), route[^1]);
        // A reach of 9 is enough at x 16, which is 8 from the goal, but not at x 12.
        search.Find(ground.Node(new(8, 8)), new(24, 8), 9, int.MaxValue, _ => false, route);
        Assert.Equal(new(16, 8), route[^1]);
    }
}
