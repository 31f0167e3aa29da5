/*
 * Takes a short series of pictures after each kill presentation meant for the own player, with a
 * JSON file for each kill. `FollowOwner` keeps the event handler on the present local owner;
 * `Hear` picks the events and starts one `Record` routine for each, which calls `Capture` and
 * `WriteReport` at every offset. Each run leaves through `End`, which writes its last status.
 * `Unbind` ends all open runs when the owner changes or the collector is disabled.
 */
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// A few pictures after each kill that the own player is shown.
partial class RenderedUIEvidence
{
    const int MostPresentations = 4, HeardSamples = 1024;
    const double DeadlineSeconds = 3;

    /// <summary>
    /// Seconds after the event, in rising order. `Record` waits for them one after another, so a
    /// smaller one behind a larger one would be overdue at once.
    /// </summary>
    static readonly double[] PresentationOffsets = [0.04, 0.18, 0.34, 0.62, 0.8];

    /// One kill that is being recorded.
    sealed class Run(NetworkSocialMatch owner, double started, PresentationEvidence evidence)
    {
        public readonly NetworkSocialMatch Owner = owner;
        /// <summary>
        /// Kept from the start, because the same owner object may later show another match.
        /// </summary>
        public readonly string Match = owner.State.MatchId;
        public readonly double Started = started;
        public readonly PresentationEvidence Evidence = evidence;
        public Routine? Routine;
    }

    readonly List<Run> presentationRuns = [];
    /// <summary>
    /// An event that arrives twice is recorded once.
    /// </summary>
    readonly HashSet<string> presentationIds = new(StringComparer.Ordinal);
    readonly float[] audioSamples = new float[HeardSamples];
    NetworkSocialMatch? presentationOwner;
    int presentationEvents;
    bool capturePresentations, captureAudio, presentationOutputFailed;

    void FollowOwner()
    {
        var next = NetworkSocialMatch.LocalOwner;
        if (next == presentationOwner) return;
        Unbind("owner_changed");
        presentationOwner = next;
        if (next is not null) next.PermittedEvent += Hear;
    }

    void Unbind(string status)
    {
        if (presentationOwner is not null) presentationOwner.PermittedEvent -= Hear;
        presentationOwner = null;
        // `End` removes the run from the list, so the loop needs a copy.
        foreach (var run in presentationRuns.ToArray())
        {
            // Stopped first, so that the routine can't go on with a run that has already ended.
            run.Routine?.Stop();
            End(run, status);
        }
    }

    void Hear(IMessage happened)
    {
        // The test that remembers the ID stands last, so an event turned down for another reason
        // doesn't use its ID up. Once four events have been taken, later ones are ignored.
        if (presentationOutputFailed || presentationEvents == MostPresentations || happened is not SocialKillPresentationEvent kill || presentationOwner is not { } owner
            || kill.MatchId != owner.State.MatchId || kill.RecipientHobrinId != owner.Self
            || !Ids.Valid(kill.PresentationId) || !presentationIds.Add(kill.PresentationId)) return;
        var run = new Run(owner, App.Clock.RealTime, new()
        {
            engine_version = App.Facts.EngineVersion, graphics = App.Graphics.Api, version = App.Facts.Version,
            event_index = ++presentationEvents, audio_requested = captureAudio,
        });
        // In the list before the first write, so that `End` and `Unbind` find it.
        presentationRuns.Add(run);
        // The first write shows whether the folder can be used before any picture is taken, and
        // leaves a file with the status "capturing".
        if (WriteReport(run)) run.Routine = StartRoutine(Record(run));
        else End(run, "output_failed");
    }

    IEnumerator<IWait> Record(Run run)
    {
        // Each offset counts from the start of the run, so delays don't add up. After a long frame
        // several may be overdue; they are then taken at the end of one frame after another.
        foreach (var offset in PresentationOffsets)
        {
            while (App.Clock.RealTime - run.Started < offset) yield return Wait.Frame;
            yield return Wait.EndOfFrame;
            // The order matters: no picture is taken for a changed owner or after 3 seconds, and
            // the report is written only after a good capture. The first reason that holds becomes
            // the status.
            var failure =
                run.Owner != presentationOwner || run.Owner is not { IsSpawned: true } || run.Owner.State.MatchId != run.Match ? "owner_changed"
                : App.Clock.RealTime - run.Started > DeadlineSeconds ? "capture_deadline_exceeded"
                : !Capture(run, offset) ? "capture_failed"
                : !WriteReport(run) ? "output_failed"
                : null;
            if (failure is null) continue;
            End(run, failure);
            yield break;
        }
        End(run, "completed");
    }

    void End(Run run, string status)
    {
        // Set before the write, so that the file holds the final status.
        run.Evidence.status = status;
        WriteReport(run);
        presentationRuns.Remove(run);
    }

    bool Capture(Run run, double offset)
    {
        try
        {
            var frame = new PresentationFrame
            {
                target_seconds = offset, phase = Phase, width = App.Window.Width, height = App.Window.Height,
                focused = App.Focused, fullscreen = App.Window.FullScreen,
            };
            // Without a main camera its fields stay zero and `camera_present` stays false; the
            // picture is still taken.
            var camera = Camera.Main;
            if (camera is not null)
            {
                var at = camera.SceneObject.Position;
                (frame.camera_present, frame.camera_orthographic) = (true, camera.Orthographic);
                (frame.camera_x, frame.camera_y, frame.camera_z) = (at.X, at.Y, at.Z);
                (frame.camera_size, frame.camera_aspect, frame.camera_field_of_view) = (camera.Size, camera.Aspect, camera.FieldOfView);
            }
            Listen(frame, camera);
            (frame.elapsed_seconds, frame.captured_at_unix_ms) = (App.Clock.RealTime - run.Started, App.Clock.UtcMs);
            var picture = App.Graphics.ReadScreen();
            (frame.framebuffer_width, frame.framebuffer_height) = (picture.Width, picture.Height);
            // The frame isn't in the list yet, hence the + 1: the first frame of event 2 is
            // "presentation-02-frame-01.png".
            frame.screenshot = $"presentation-{run.Evidence.event_index:00}-frame-{run.Evidence.frames.Count + 1:00}.png";
            File.WriteAllBytes(Path.Combine(directory, frame.screenshot), picture.ToPng());
            // Added only after the image is written, so the report names no picture whose writing
            // failed.
            run.Evidence.frames.Add(frame);
            return true;
        }
        catch (Exception error)
        {
            App.Log.Exception(error);
            // Ends only this run. Unlike a failed report, it doesn't stop later kills from being
            // recorded.
            return false;
        }
    }

    void Listen(PresentationFrame frame, Camera? camera)
    {
        // Set first to the reason that holds if the method returns on the next line.
        frame.audio_status = captureAudio ? "camera_listener_unavailable" : "not_requested";
        if (!captureAudio || camera?.SceneObject.Get<Listener>() is not { ActiveAndEnabled: true }) return;
        App.Audio.ReadOutput(audioSamples);
        // A single NaN or infinity would spoil both the mean and the peak.
        if (!Array.TrueForAll(audioSamples, float.IsFinite))
        {
            frame.audio_status = "nonfinite_samples";
            return;
        }
        (frame.audio_status, frame.audio_measured) = ("local_dsp_samples", true);
        (frame.audio_samples, frame.audio_sample_rate) = (HeardSamples, App.Audio.SampleRate);
        // Root of the mean square, added up as doubles. Samples that switch between 0.5 and -0.5
        // give 0.5 here and 0.5 as the peak.
        frame.audio_rms = Math.Sqrt(audioSamples.Sum(sample => (double)sample * sample) / HeardSamples);
        frame.audio_peak = audioSamples.Max(Math.Abs);
    }

    /// After one failure nothing more is recorded.
    bool WriteReport(Run run)
    {
        try
        {
            // The whole file is written anew under the same name, so it always has the frames so
            // far.
            File.WriteAllText(Path.Combine(directory, $"presentation-{run.Evidence.event_index:00}.json"), Json.Write(run.Evidence, indented: true));
            return true;
        }
        catch (Exception error)
        {
            // Only the first failure is logged; runs still open may fail here again.
            if (!presentationOutputFailed) App.Log.Exception(error);
            presentationOutputFailed = true;
            return false;
        }
    }
}
