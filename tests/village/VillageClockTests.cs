/*
 * Checks that the village clock skips to the next of its marks, finds dawn at 0.25 of a day even
 * across midnight, and advances by elapsed seconds over the day's length.
 */
namespace Pelmora.Village;

public class VillageClockTests
{
    [Theory]
    [InlineData(0.96, 0.25)]
    [InlineData(0.2, 0.25)]
    [InlineData(0.25, 0.5)]
    [InlineData(0.5, 0.755)]
    [InlineData(0.8, 0.94)]
    public void Skipping_goes_to_the_next_mark(double from, double to)
    {
        var clock = new VillageClock { timeOfDay = from };
        clock.AdvanceDay(0, skip: true);
        Assert.Equal(to, clock.timeOfDay);
    }

    /// <summary>
    /// A later value below the earlier one has passed midnight, so 0.2 to 0.1 goes through 0.25 and
    /// 0.99 to 0.05 does not.
    /// </summary>
    [Theory]
    [InlineData(0.24, 0.26, true)]
    [InlineData(0.26, 0.5, false)]
    [InlineData(0.96, 0.25, true)]
    [InlineData(0.99, 0.05, false)]
    [InlineData(0.2, 0.1, true)]
    public void Dawn(double before, double after, bool dawn) => Assert.Equal(dawn, VillageClock.DawnBetween(before, after));

    [Fact]
    public void A_day_lasts_its_length_and_wraps()
    {
        var clock = new VillageClock { timeOfDay = 0.9, dayLengthSeconds = 100 };
        clock.AdvanceDay(20, skip: false);
        Assert.Equal(0.1, clock.timeOfDay, 9);
    }
}
