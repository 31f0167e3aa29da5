/*
 * Takes pictures of the drawn screen and writes frame time figures beside each. `OnUpdate`
 * collects frame intervals for the present phase and window size, starts over when either changes,
 * and decides when a picture is due. Three ways lead to `CapturePhase`: a new phase, F12 and the
 * optional first picture; `pending` lets only one through at a time. Recording of kills runs
 * beside this, driven by `FollowOwner`.
 */
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;

namespace Pelmora.Game;

/// Keeps pictures of what this client has really drawn, with how smoothly it ran: for each phase of a match, and for each kill
/// that its player is shown. F12 takes one more. It only runs on a display, and changes nothing in the game.
public sealed partial class RenderedUIEvidence : Component
{
    /// A new phase or size is drawn slowly at first.
    const double WarmupSeconds = 2;
    /// <summary>
    /// An automatic picture is due before the warmup ends, so its report normally has 0 frames and
    /// 0 for the rates.
    /// </summary>
    const double AutomaticSeconds = 0.55, InitialSeconds = 3;
    /// <summary>
    /// Bounds the memory: at 60 frames a second this is ten minutes. Later frames are left out, the
    /// first ones are kept.
    /// </summary>
    const int MostIntervals = 36_000;

    readonly List<double> intervals = [];
    string directory = "", samplePhase = "";
    int sampleWidth, sampleHeight, focused, captures;
    double started;
    bool pending, capturePhases, phaseCaptured;

    public static void Bootstrap(App app) => app.AfterFirstScene += () =>
    {
        if (app.Arguments.Value("--ui-evidence") is { } folder && app.HasWindow)
            app.Scenes.Lasting.Create("Opt-in rendered UI evidence").Add<RenderedUIEvidence>(evidence => evidence.directory = folder);
    };

    static string Phase => NetworkSocialMatch.LocalOwner?.State.Phase.ToString() ?? "Lobby";

    protected override void OnStart()
    {
        // Made absolute once, so that a later change of the working directory doesn't matter.
        directory = Directory.CreateDirectory(directory).FullName;
        capturePhases = App.Arguments.Has("--ui-capture-phases");
        capturePresentations = App.Arguments.Has("--ui-capture-presentations");
        // Sound is measured only together with the pictures of kills.
        captureAudio = capturePresentations && App.Arguments.Has("--ui-capture-audio-metrics");
        if (App.Arguments.Has("--ui-capture-initial")) StartRoutine(CaptureInitial());
    }

    protected override void OnUpdate()
    {
        if (capturePresentations) FollowOwner();
        var (now, phase) = (App.Clock.RealTime, Phase);
        // Frames of different phases or sizes must not be mixed in one measurement, so a change
        // drops what was collected and restarts the warmup.
        if ((sampleWidth, sampleHeight, samplePhase) != (App.Window.Width, App.Window.Height, phase))
        {
            (sampleWidth, sampleHeight, samplePhase) = (App.Window.Width, App.Window.Height, phase);
            intervals.Clear();
            (phaseCaptured, focused, started) = (false, 0, now);
        }
        if (now - started > WarmupSeconds && intervals.Count < MostIntervals)
        {
            // From seconds to milliseconds: 0.02 becomes 20.
            intervals.Add((float)App.Clock.Delta * 1000f);
            if (App.Focused) focused++;
        }
        // Stands after the measuring, so frames are still counted while a picture is pending. F12
        // pressed in that time is not remembered.
        if (pending) return;
        var due = capturePhases && !phaseCaptured && now - started > AutomaticSeconds;
        if (!due && !(App.Focused && App.Input.Keyboard?.Pressed(Key.F12) == true)) return;
        // F12 sets this too, so a picture taken by hand before the automatic one is due replaces
        // it for this phase.
        phaseCaptured = true;
        StartRoutine(CapturePhase());
    }

    protected override void OnDisable() => Unbind("collector_disabled");

    IEnumerator<IWait> CaptureInitial()
    {
        yield return Wait.Seconds(InitialSeconds);
        yield return StartRoutine(CapturePhase());
    }

    IEnumerator<IWait> CapturePhase()
    {
        // `CaptureInitial` doesn't look at `pending` itself and may meet a picture under way; it
        // then goes without its own.
        if (pending) yield break;
        pending = true;
        // If a file can't be written, `pending` must still be cleared, or no picture would ever
        // follow.
        try
        {
            yield return Wait.EndOfFrame;
            // The counter keeps names apart when phase and size are the same, as in
            // "003-Lobby-1920x1080".
            var name = $"{++captures:000}-{Phase}-{App.Window.Width}x{App.Window.Height}";
            File.WriteAllBytes(Path.Combine(directory, name + ".png"), App.Graphics.ReadScreen().ToPng());
            File.WriteAllText(Path.Combine(directory, name + ".json"), Json.Write(Measure(name + ".png"), indented: true));
        }
        finally { pending = false; }
    }

    Evidence Measure(string screenshot)
    {
        // `Percentile` needs the intervals in rising order. The mean rate is frames over total
        // time, not a mean of rates: 10 ms and 30 ms give 2 / 0.04 = 50.
        var sorted = intervals.Order().ToArray();
        var seconds = sorted.Sum() / 1000;
        return new()
        {
            phase = Phase, screenshot = screenshot,
            engine_version = App.Facts.EngineVersion, graphics = App.Graphics.Api, version = App.Facts.Version,
            width = App.Window.Width, height = App.Window.Height, fullscreen = App.Window.FullScreen,
            frames = sorted.Length, focused_frames = focused, sample_seconds = seconds, mean_fps = seconds > 0 ? sorted.Length / seconds : 0,
            frame_ms_p50 = Percentile(sorted, 0.5), frame_ms_p95 = Percentile(sorted, 0.95), frame_ms_p99 = Percentile(sorted, 0.99),
        };
    }

    /// <summary>
    /// Without samples there is no rank to look up, so the answer is 0.
    /// </summary>
    static double Percentile(double[] sorted, double share) => sorted.Length == 0 ? 0 : Samples.Rank(sorted, share);
}
