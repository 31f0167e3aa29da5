/*
 * Checks the bookkeeping of broadcast delivery: the window of views sent but not yet confirmed,
 * the timing of what is due, and the summary of measured times. All times are passed in as plain
 * numbers, so the results are exact.
 */
using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora.Game;

public class DeliveryTests
{
    [Fact]
    public void FullWindowOpensWithAReceiptForAnyOfItsViews()
    {
        var window = new BroadcastDeliveryWindow();
        for (var sequence = 1ul; sequence <= 8; sequence++) Assert.True(window.RecordSent(sequence, sequence));
        Assert.False(window.RecordSent(9, 9));
        // The receipt for view 3 also retires 1 and 2. It was sent at 3 and confirmed at 10, which
        // gives 7, and five of the eight remain.
        Assert.True(window.TryAcknowledge(3, 10, out var retired, out var roundTrip));
        Assert.Equal((3, 7.0, 5, 8), (retired, roundTrip, window.Count, window.PeakCount));
        Assert.Equal(7, window.OldestPendingAge(11));   // the fourth is the oldest now
        Assert.False(window.TryAcknowledge(3, 10, out _, out _));
        Assert.False(window.TryAcknowledge(0, 10, out _, out _));
        // Sequence 8 was already sent, 9.5 lies before the receipt at 10, and NaN is no time. None
        // of these refusals spoils the valid call at the end.
        Assert.False(window.RecordSent(8, 10));
        Assert.False(window.RecordSent(9, 9.5));
        Assert.False(window.RecordSent(9, double.NaN));
        Assert.True(window.RecordSent(9, 10));
    }

    [Fact]
    public void MissedTicksAreSkippedOnTheOldGrid()
    {
        var cadence = new BroadcastDeliveryCadence();
        Assert.Equal([new(true, true), default, new(false, true), new(true, true)], new[] { 0, 0.02, 0.034, 0.1 }.Select(cadence.Take));
        Assert.Equal(new(true, true), cadence.Take(1.01));
        // After the late call at 1.01 the next turn is 31/30, about 1.033, on the grid that began
        // at 0. Counting from the call itself would give about 1.043.
        Assert.Equal(31 / 30.0, cadence.NextObserverAt, 6);
        // 0.5 lies before the last accepted time of 1.01, so going back is refused like the values
        // that are no usable time.
        foreach (var never in new[] { 0.5, -1, double.NaN, double.PositiveInfinity }) Assert.Equal(default, cadence.Take(never));
    }

    [Fact]
    public void SpreadCoversTheLatestAndTheLargestOfAll()
    {
        var samples = new Samples();
        Assert.Equal(new(), BroadcastSession.Spread(samples));
        samples.Add(-1);
        // The -1 isn't counted. The values fall from 1500 to 1, so the window of the last 1024
        // holds 1024 to 1: the median is 512, the 95th percentile is 972.8 rounded up to 973, and
        // 1500 survives only in the maximum of all.
        for (var i = 1500; i > 0; i--) samples.Add(i);
        Assert.Equal(new() { count_all = 1500, count_window = 1024, p50_ms = 512, p95_ms = 973, max_window_ms = 1024, max_all_ms = 1500 }, BroadcastSession.Spread(samples));
    }
}
