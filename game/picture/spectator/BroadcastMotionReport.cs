/*
 * Counts what becomes of a spectator's frames, measures the gaps between them and writes both as a
 * small JSON file. BroadcastViewPresenter builds it, calls Rendered, Applied and Presented, raises
 * the attempts and rejections in Counts itself, and calls SaveInTime while it updates and End when
 * it is disabled or quits. `path` is the switch: once null, nothing more is written, while the
 * counting goes on.
 */
using System.Text;
using Pelmora.Engine;

namespace Pelmora.Game;

/// How evenly the views come onto a spectator's screen: counted always, written every five seconds for whoever names a file.
sealed class BroadcastMotionReport
{
    const double Period = 5;
    const int LargestReport = 32_768;
    const string Ending = ".json";

    /// The names of the fields are the keys of the file.
    public sealed record MotionRenderReport
    {
        public double elapsed_seconds;
        public int forced_frame_rate, target_frame_rate, v_sync_count;
        /// <summary>
        /// A judged attempt ends in ack_completed or in one of the rejections. They are tested in
        /// the order render, fog, session, and only the first reason counts.
        /// </summary>
        public long native_frames, applied_frames, ack_attempts, ack_completed, rejected_render, rejected_fog, rejected_session;
        public MotionIntervals.MotionSummary render_intervals = new(), applied_intervals = new(), presented_intervals = new();
    }

    sealed class Report
    {
        public string schema = "hobrin.broadcast-motion.v1";
        public MotionRenderReport render = new();
        public object transport = new();
    }

    readonly App app;
    readonly MotionIntervals renderIntervals = new(), appliedIntervals = new(), presentedIntervals = new();
    string? path;
    bool created;
    /// <summary>
    /// `started` stays -1 until the first Rendered, so elapsed_seconds leaves out the wait before
    /// it.
    /// </summary>
    double next, started = -1;

    /// Both variables are gone afterwards, whatever they held.
    public BroadcastMotionReport(App app)
    {
        this.app = app;
        var (file, rate) = (app.Environment.Take("HOBRIN_BROADCAST_MOTION_REPORT"), app.Environment.Take("HOBRIN_BROADCAST_MOTION_FPS"));
        if (!PrivateFile.Accepts(file, Ending, anyCase: true)) return;
        (path, next) = (file, app.Clock.RealTime + Period);
        // Reached only with an accepted file: a rate alone changes nothing. Without 30 or 60,
        // forced_frame_rate stays 0.
        if (rate is not ("30" or "60")) return;
        Counts.forced_frame_rate = rate == "30" ? 30 : 60;
        (app.Frame.VerticalSync, app.Frame.TargetRate) = (false, Counts.forced_frame_rate);
    }

    public MotionRenderReport Counts { get; } = new();

    public void Rendered()
    {
        var now = app.Clock.RealTime;
        if (started < 0) started = now;
        Counts.native_frames++;
        renderIntervals.Record(now);
    }

    public void Applied()
    {
        Counts.applied_frames++;
        appliedIntervals.Record(app.Clock.RealTime);
    }

    public void Presented()
    {
        Counts.ack_completed++;
        presentedIntervals.Record(app.Clock.RealTime);
    }

    public void SaveInTime(BroadcastSession? session)
    {
        if (path is null || app.Clock.RealTime < next) return;
        // Counted from now, not from the missed moment: due at 5 but called at 12, the next is due
        // at 17.
        next = app.Clock.RealTime + Period;
        SaveMotionReport(session);
    }

    /// The last one.
    public void End(BroadcastSession? session)
    {
        SaveMotionReport(session);
        // Quitting and disabling may both call End; the second finds no path and writes nothing.
        path = null;
    }

    /// Whatever goes wrong ends the reports, never the broadcast.
    void SaveMotionReport(BroadcastSession? session)
    {
        if (path is not { } file) return;
        var (partial, written) = (file + ".partial", false);
        try
        {
            var text = Encoding.UTF8.GetBytes(Json.Write(new Report { render = Snapshot(), transport = session is null ? new() : session.MotionDiagnostics() }));
            if (text.Length > LargestReport || !created && !PrivateFile.Accepts(file, Ending, anyCase: true))
            {
                path = null;
                return;
            }
            using (var stream = PrivateFile.Create(partial))
            {
                // Set only after Create has returned, so a failure in Create deletes nothing.
                written = true;
                stream.Write(text);
                stream.Flush(flushToDisk: true);
            }
            // The text is flushed before it takes the final name, so no half report stands there.
            // The first move does not overwrite: a file that appeared since the check makes it
            // throw, which ends the reports.
            File.Move(partial, file, overwrite: created);
            created = true;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            path = null;
            if (written) Forget(partial);
        }
    }

    MotionRenderReport Snapshot() => Counts with
    {
        elapsed_seconds = started < 0 ? 0 : Math.Max(0, app.Clock.RealTime - started),
        target_frame_rate = app.Frame.TargetRate, v_sync_count = app.Frame.VerticalSync ? 1 : 0,
        render_intervals = renderIntervals.Summary(), applied_intervals = appliedIntervals.Summary(), presented_intervals = presentedIntervals.Summary(),
    };

    static void Forget(string partial)
    {
        try { File.Delete(partial); }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException) { }
    }
}
