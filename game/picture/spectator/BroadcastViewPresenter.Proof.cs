using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// The proof: at the end of a frame the presenter looks at what was really drawn. Only a view that is there as a whole is confirmed.
partial class BroadcastViewPresenter
{
    const float Near = 1e-4f;
    const int LeastWidth = 320, LeastHeight = 180, MostPixels = 8_294_400, LargestProbe = 4_194_304;

    readonly Dictionary<string, ulong> confirmed = new(StringComparer.Ordinal);
    BroadcastMotionReport motion = null!;
    SocialFogRenderer? fog;
    Matrix4x4? canonicalProjection;
    string? probePath;
    int renderedFrame = -1;
    bool capturePending;

    /// The next picture is this camera's.
    void Look(Camera? next)
    {
        if (camera == next) return;
        if (camera is not null) camera.Rendered -= Rendered;
        camera = next;
        if (camera is not null) camera.Rendered += Rendered;
    }

    void Rendered(Camera drawn)
    {
        if (renderedFrame == App.Clock.FrameNumber) return;
        renderedFrame = App.Clock.FrameNumber;
        if (Applied is not null && session is { Fresh: true }) motion.Rendered();
    }

    void VouchSoon()
    {
        if (capturePending || Applied is null || camera is not { ActiveAndEnabled: true } || session is not { Fresh: true }
            || session.Presented?.View.Sequence == Applied.Sequence) return;
        StartRoutine(AcknowledgeFrame(Applied));
    }

    IEnumerator<IWait> AcknowledgeFrame(BroadcastView frame)
    {
        capturePending = true;
        try
        {
            yield return Wait.EndOfFrame;
            motion.Counts.ack_attempts++;
            if (!PictureIsOf(frame)) motion.Counts.rejected_render++;
            else if (!AllIsSeen(frame)) motion.Counts.rejected_fog++;
            else if (!Confirm(frame)) motion.Counts.rejected_session++;
        }
        finally { capturePending = false; }
    }

    /// The camera drew in this frame, and it drew this view.
    bool PictureIsOf(BroadcastView frame)
    {
        if (!ActiveAndEnabled || camera is not { ActiveAndEnabled: true } || renderedFrame != App.Clock.FrameNumber || PelmoraUI.InputCaptured) return false;
        if (Applied?.Sequence != frame.Sequence || !BroadcastObserverRules.SameScope(Applied.Scope, frame.Scope)) return false;
        var (at, turn, area) = (camera.SceneObject.Position, camera.SceneObject.Rotation, camera.Viewport);
        return BroadcastPresentationRules.CameraPoseMatches(frame.Camera, camera.Orthographic, at.X, at.Y, at.Z, camera.Size, camera.Aspect, turn.X, turn.Y, turn.Z, turn.W)
            && BroadcastPresentationRules.CameraViewportMatches(frame.Camera.Aspect, App.Window.Width, App.Window.Height, area.X, area.Y, area.Width, area.Height)
            && canonicalProjection is { } wanted && ProjectionMatches(camera.Projection, wanted);

        // A number that is none is near nothing.
        static bool ProjectionMatches(Matrix4x4 a, Matrix4x4 b)
        {
            for (var i = 0; i < 16; i++)
                if (!(Math.Abs(a[i / 4, i % 4] - b[i / 4, i % 4]) < Near)) return false;
            return true;
        }
    }

    /// The fog was made for this eye, and the state of the match can be read to the last letter.
    bool AllIsSeen(BroadcastView frame)
    {
        if (fog is not { Exists: true }) fog = App.Scenes.First<SocialFogRenderer>();
        return fog is not null && fog.MatchesPresentedSight(new(frame.Camera.X, frame.Camera.Y), frame.Scope.ViewEpoch) && hud is { StateVisible: true };
    }

    bool Confirm(BroadcastView frame)
    {
        // What was confirmed once counts on, though its line has made room for another. `confirmed` holds facts of this view only.
        var references = confirmed.Select(each => new BroadcastEvidenceRef { EvidenceId = each.Key, Version = each.Value }).ToList();
        foreach (var fact in hud!.VisibleFacts)
            if (!confirmed.ContainsKey(fact.EvidenceId)) references.Add(new() { EvidenceId = fact.EvidenceId, Version = fact.Version });
        if (!session!.MarkPresented(frame, references, (ulong)Math.Max(1, App.Clock.FrameNumber), App.Window.Width, App.Window.Height, hud.RosterVisible(frame))) return false;
        motion.Presented();
        foreach (var each in references) confirmed[each.EvidenceId] = each.Version;
        CaptureProbeOnce();
        return true;
    }

    void ForgetConfirmed(BroadcastView frame)
    {
        foreach (var (id, version) in confirmed)
            if (!frame.Facts.Any(fact => fact.EvidenceId == id && fact.Version == version && frame.ObservedAtUnixMs < fact.RetentionExpiresAtUnixMs)) confirmed.Remove(id);
    }

    /// The variable is gone afterwards, whatever it held.
    void ReadProbe()
    {
        var path = App.Environment.Take("HOBRIN_BROADCAST_PROBE_PNG");
        if (PrivateFile.Accepts(path, ".png", anyCase: true)) probePath = path;
    }

    /// A picture of the first view that was confirmed. There is no second attempt.
    void CaptureProbeOnce()
    {
        if (probePath is not { } path) return;
        probePath = null;
        var (width, height) = (App.Window.Width, App.Window.Height);
        if (width < LeastWidth || height < LeastHeight || (long)width * height > MostPixels || !PrivateFile.Accepts(path, ".png", anyCase: true)) return;
        try
        {
            if (App.Graphics.ReadScreen().ToPng() is { Length: > 0 and <= LargestProbe } png) PrivateFile.Write(path, png);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or InvalidOperationException) { }
    }
}
