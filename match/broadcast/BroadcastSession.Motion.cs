/*
 * Gathers counters and timing samples about the flow of views and turns them into one report. The
 * server's and the spectator's halves of the class add to `counts` and to the sample sets while
 * views are built, sent, received and drawn. MotionDiagnostics copies the counters and works out
 * totals, rates and distributions at the moment it is called. Throughout, -1 stands for a time or
 * rate that cannot be told yet.
 */
using Pelmora.Engine;

namespace Pelmora.Match;

// How smoothly the views flow, for the reports. The names of the fields are the keys of the files.
partial class BroadcastSession
{
    public sealed record Distribution
    {
        public long count_all;
        public int count_window;
        /// <summary>
        /// Starts at -1 and not 0, because 0 ms would be a possible measurement.
        /// </summary>
        public double p50_ms = -1, p95_ms = -1, max_window_ms = -1, max_all_ms = -1;
    }

    /// A process counts only what belongs to its own role.
    public sealed record MotionSnapshot
    {
        public long server_observer_due_ticks, server_no_observer_ticks, server_views_built, server_views_sent, server_view_protobuf_bytes;
        public long server_window_full_skips, server_oversize, server_send_failures, server_receipts_accepted, server_receipts_rejected;
        public long server_frames_retired, server_presented_accepted, server_presented_rejected;
        public long client_view_messages, client_views_accepted, client_views_rejected, client_presented;
        public int server_inflight_current_total, server_inflight_current_max, server_window_peak_per_transport;
        public double client_receive_span_seconds, client_receive_mean_hz, client_presented_span_seconds, client_presented_mean_hz;
        public Distribution server_build_ms = new(), server_serialize_ms = new(), server_send_interval_ms = new(), server_receipt_rtt_ms = new();
        public Distribution client_receive_interval_ms = new(), client_source_observed_interval_ms = new();
        public Distribution client_presented_interval_ms = new(), client_receive_to_presented_ms = new();
    }

    readonly MotionSnapshot counts = new();
    readonly Samples buildMs = new(), serializeMs = new(), sendIntervalsMs = new(), receiptRttMs = new();
    readonly Samples receiveIntervalsMs = new(), sourceIntervalsMs = new(), presentedIntervalsMs = new(), receiveToPresentedMs = new();
    /// <summary>
    /// Points on the RealTime clock. The writers test for &gt;= 0, so a first event at time 0 still
    /// counts as one.
    /// </summary>
    double firstReceivedAt = -1, lastReceivedAt = -1, firstPresentedAt = -1, lastPresentedAt = -1;

    public MotionSnapshot MotionDiagnostics()
    {
        var received = Span(counts.client_views_accepted, firstReceivedAt, lastReceivedAt);
        var drawn = Span(counts.client_presented, firstPresentedAt, lastPresentedAt);
        // `with` makes a copy, so the running counters are not changed by a report. DefaultIfEmpty
        // lets Max give 0 when there is no transport, where it would otherwise throw.
        return counts with
        {
            server_inflight_current_total = transports.Values.Sum(each => each.Window.Count),
            server_inflight_current_max = transports.Values.Select(each => each.Window.Count).DefaultIfEmpty().Max(),
            client_receive_span_seconds = received,
            client_receive_mean_hz = Rate(counts.client_views_accepted, received),
            client_presented_span_seconds = drawn,
            client_presented_mean_hz = Rate(counts.client_presented, drawn),
            server_build_ms = Spread(buildMs),
            server_serialize_ms = Spread(serializeMs),
            server_send_interval_ms = Spread(sendIntervalsMs),
            server_receipt_rtt_ms = Spread(receiptRttMs),
            client_receive_interval_ms = Spread(receiveIntervalsMs),
            client_source_observed_interval_ms = Spread(sourceIntervalsMs),
            client_presented_interval_ms = Spread(presentedIntervalsMs),
            client_receive_to_presented_ms = Spread(receiveToPresentedMs),
        };

        static double Span(long count, double first, double last) => count >= 2 ? last - first : -1;
        // There is one interval fewer than there are events: 31 views over 3 seconds make 30 / 3 =
        // 10 Hz. A span of -1 or 0 gives -1, which also avoids dividing by zero.
        static double Rate(long count, double span) => span > 0 ? (count - 1) / span : -1;
    }

    public static Distribution Spread(Samples samples)
    {
        var sorted = samples.Sorted();
        // No samples leave the defaults in place; `sorted[^1]` below would throw on an empty
        // array.
        if (sorted.Length == 0) return new();
        // The ranks and max_window_ms come from the sorted array, while count_all and max_all_ms
        // are read from the collection itself.
        return new()
        {
            count_all = samples.Count, count_window = sorted.Length,
            p50_ms = Samples.Rank(sorted, 0.5), p95_ms = Samples.Rank(sorted, 0.95), max_window_ms = sorted[^1], max_all_ms = samples.Maximum,
        };
    }
}
