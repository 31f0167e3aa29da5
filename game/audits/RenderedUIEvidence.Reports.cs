/*
 * Gives the shape of the JSON files: `Evidence` goes with one picture of a phase,
 * `PresentationEvidence` with one kill and its list of `PresentationFrame`. A field that the
 * collector doesn't set is written with the value it starts with here.
 */
namespace Pelmora.Game;

// What is written beside the pictures. The fields are the keys, in this order.
partial class RenderedUIEvidence
{
    public sealed class Evidence
    {
        public string schema = "hobrin.rendered-ui.v2";
        public string scope = "Actual rendered standalone frame intervals after two-second warmup, restricted to the current phase and resolution; not hardware presentation timings or Human acceptance by itself.";
        public string phase = "", screenshot = "", engine_version = "", graphics = "", version = "";
        public int width, height, frames, focused_frames;
        /// <summary>
        /// All zero when no interval was collected before the picture.
        /// </summary>
        public double sample_seconds, mean_fps, frame_ms_p50, frame_ms_p95, frame_ms_p99;
        /// <summary>
        /// `Measure` leaves `headless` false, as the collector is created only when there is a
        /// window.
        /// </summary>
        public bool headless, fullscreen;
    }

    public sealed class PresentationEvidence
    {
        public string schema = "hobrin.rendered-presentation.v1";
        public string scope = "Actual framebuffer samples after an own permitted presentation event; no authority/identity lookup. PNG encoding and disk I/O perturb frame timing. Audio values are local DSP samples, not proof of human audibility.";
        /// <summary>
        /// A file that still says "capturing" belongs to a run that goes on or was cut off before
        /// `End`.
        /// </summary>
        public string engine_version = "", graphics = "", version = "", status = "capturing";
        public int event_index;
        public bool audio_requested;
        public List<PresentationFrame> frames = [];
    }

    public sealed class PresentationFrame
    {
        public string screenshot = "", phase = "", audio_status = "";
        /// <summary>
        /// The planned and the real time after the event: 0.18 and 0.21 mean that the picture came
        /// 0.03 seconds late.
        /// </summary>
        public double target_seconds, elapsed_seconds;
        public long captured_at_unix_ms;
        /// <summary>
        /// The first pair is the window's size, the second that of the image read back.
        /// </summary>
        public int width, height, framebuffer_width, framebuffer_height, audio_samples, audio_sample_rate;
        public bool focused, fullscreen, camera_present, camera_orthographic, audio_measured;
        public float camera_x, camera_y, camera_z, camera_size, camera_aspect, camera_field_of_view;
        /// <summary>
        /// Zero means silence only if `audio_measured` is true.
        /// </summary>
        public double audio_rms, audio_peak;
    }
}
