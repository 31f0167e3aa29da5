/*
 * Draws darkness over what lies beyond the viewer's line of sight. OnWake sets colours and
 * triangles once; after that only positions change. Each late update asks PresentationSight for
 * the eye and hands it to Follow, which asks FogRefreshRules whether a rebuild is due. Open then
 * casts the rays, eases each distance towards its new value and lets Place write the vertices, and
 * Upload sends them off and fits the outer frame around them. The previous eye, epoch and radius
 * tell the next call what changed, and clearing initialized makes the next rebuild start without
 * easing.
 */
using System.Numerics;
using System.Text;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Covers what the viewer cannot see: rays from the eye to the next wall, a soft edge there, night beyond.
public sealed class SocialFogRenderer : Component
{
    const int Rays = 192, Order = 2000, First = -400;
    const float Depth = -1, Beyond = 64;

    /// <summary>
    /// The extra last entry repeats the direction of the first, so ray 191 can join its neighbour i
    /// + 1 without wrapping round.
    /// </summary>
    readonly Vector2[] directions = new Vector2[Rays + 1];
    readonly float[] displayedDistances = new float[Rays + 1];
    readonly Mesh mesh = new() { Name = "Social Visibility Fog" }, frame = new() { Name = "Around all that is seen" };
    MeshRenderer view = null!, below = null!, above = null!;
    Camera? viewCamera;
    double nextRefresh, previousRefresh;
    bool initialized, opening;
    Vector2 previousEye;
    ulong previousEpoch;
    float radius = SocialVisibilitySystem.UsualRadius, previousRadius;
    FogPerformanceCounters? performance;
    string performancePath = "";
    bool legacyTiming;

    /// How soft the edge is, in pixels of the screen.
    public float FeatherPixels { get; set; } = 52;

    /// For a scene that wants another radius until the viewer's own is known.
    public void Configure(float value) => radius = float.IsFinite(value) ? Math.Clamp(value, 1, 20) : SocialVisibilitySystem.UsualRadius;

    /// Proof for whoever vouches for a view: what is on the screen now was built for exactly this eye.
    public bool MatchesPresentedSight(Vector2 eye, ulong epoch) => view is { ActiveAndEnabled: true }
        && BroadcastPresentationRules.FogMatches(previousEpoch, previousEye.X, previousEye.Y, epoch, eye.X, eye.Y, initialized);

    protected override void OnWake()
    {
        if (!App.HasWindow)
        {
            // The renderers are not made in this case, so updates must not run: Follow would meet
            // a null view.
            Enabled = false;
            return;
        }
        for (var i = 0; i <= Rays; i++)
        {
            var (sine, cosine) = MathF.SinCos(i * MathF.PI * 2 / Rays);
            directions[i] = new(cosine, sine);
        }
        ReadReportOptions();
        var (colors, indices) = (new Color32[3 * (Rays + 1)], new int[12 * Rays]);
        // Each ray has three vertices: clear at the inner end of the soft edge, black where sight
        // ends, black far outside.
        for (var i = 0; i <= Rays; i++) (colors[3 * i], colors[3 * i + 1], colors[3 * i + 2]) = (new(0, 0, 0, 0), new(0, 0, 0, 255), new(0, 0, 0, 255));
        for (var i = 0; i < Rays; i++)
        {
            var b = 3 * i;
            // Four triangles join ray i to the next. The first two fill the night between edge and
            // far points, the last two the soft band, where alpha runs from 0 to 255.
            ReadOnlySpan<int> corners = [b + 1, b + 2, b + 4, b + 2, b + 5, b + 4, b, b + 1, b + 3, b + 1, b + 4, b + 3];
            corners.CopyTo(indices.AsSpan(12 * i));
        }
        (mesh.Positions, mesh.Colors, mesh.Indices) = (new Vector3[colors.Length], colors, indices);
        (frame.Positions, frame.Colors, frame.Indices) = (new Vector3[8], [.. Enumerable.Repeat(new Color32(0, 0, 0, 255), 8)], [0, 1, 5, 0, 5, 4, 1, 2, 6, 1, 6, 5, 2, 3, 7, 2, 7, 6, 3, 0, 4, 3, 4, 7]);
        Upload();
        var material = App.Resources.Load<Material>("Art/StationFog");
        view = SceneObject.Add<MeshRenderer>(drawn => (drawn.Mesh, drawn.Material, drawn.Order) = (mesh, material is { Supported: true } ? material.Copy() : null, Order));
        var dark = App.Resources.Load<Material>("Art/StationDark");
        below = SceneObject.Add<MeshRenderer>(drawn => (drawn.Mesh, drawn.Material, drawn.Order) = (frame, dark, First));
        above = SceneObject.Add<MeshRenderer>(drawn => (drawn.Mesh, drawn.Material, drawn.Order) = (frame, dark, Order));
    }

    protected override void OnLateUpdate()
    {
        var sees = PresentationSight.TryGet(out var eye, out var sight, out var epoch, strict: false);
        Follow(sees, eye, sight, epoch, PresentationSight.Observer);
    }

    /// Brings the fog in line with what the viewer sees now.
    public void Follow(bool sees, Vector2 eye, float sight, ulong epoch, bool observer)
    {
        var started = App.Clock.RealTime;
        // A spectator without a sight keeps the fog on and closed, while a player without one gets
        // no fog at all.
        view.Enabled = below.Enabled = above.Enabled = observer || sees;
        if (!view.Enabled)
        {
            initialized = false;
            return;
        }
        App.Graphics.SetKeyword("STATION_WATCHED", observer);
        // The old opening must not stay up for another view. Spectators and the legacy timing may
        // have to wait for the deadline, so the dark is uploaded at once; others rebuild in this
        // same call, because initialized is now false.
        if (initialized && (!sees || epoch != previousEpoch)) Collapse(eye);

        var now = App.Clock.RealTime;
        if (sees) Configure(sight);
        var changed = eye != previousEye || epoch != previousEpoch || radius != previousRadius;
        var (refreshed, geometry, upload) = (FogRefreshRules.Refresh(observer, legacyTiming, initialized, changed, opening, now, nextRefresh), 0.0, 0.0);
        if (refreshed)
        {
            // A player's rebuilds between two beats leave the deadline where it is, so frequent
            // changes do not push it back.
            nextRefresh = observer || legacyTiming ? now + 1.0 / 30 : FogRefreshRules.NextIdleDeadline(now, nextRefresh);
            var elapsed = now - previousRefresh;
            previousRefresh = now;
            // A jump of more than half a unit, 0.25 when squared, counts as a new place, and the
            // distances are taken without easing.
            var reset = !initialized || epoch != previousEpoch || Vector2.DistanceSquared(eye, previousEye) > 0.25f || !sees;
            var before = App.Clock.RealTime;
            Open(eye, sees, observer, elapsed, reset);
            geometry = Milliseconds(before);
            (initialized, previousEye, previousEpoch, previousRadius) = (sees, eye, epoch, radius);
            before = App.Clock.RealTime;
            Upload();
            upload = Milliseconds(before);
        }
        if (performance is null || !sees || observer) return;
        var scale = viewCamera is { Orthographic: true, Size: > 0 } ? viewCamera.PixelHeight / (2 * viewCamera.Size) : 0;
        performance.Record(App.Clock.RealTime, Milliseconds(started), geometry, upload, refreshed ? Rays + 1 : 0, refreshed, changed, Vector2.Distance(eye, previousEye) * scale);
    }

    double Milliseconds(double since) => (App.Clock.RealTime - since) * 1000;

    /// Both variables are gone afterwards, whatever they held.
    void ReadReportOptions()
    {
        var (path, variant) = (App.Environment.Take("HOBRIN_FOG_PERF_REPORT"), App.Environment.Take("HOBRIN_FOG_PERF_VARIANT"));
        if (!PrivateFile.Accepts(path, ".json") || variant is not (null or "" or "legacy30")) return;
        (performance, performancePath, legacyTiming) = (new(), path!, variant == "legacy30");
    }

    void WriteReport()
    {
        if (performance is null || !PrivateFile.Accepts(performancePath, ".json")) return;
        try { PrivateFile.Write(performancePath, Encoding.UTF8.GetBytes(Json.Write(performance.Snapshot(legacyTiming), indented: true))); }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException) { App.Log.Warning("The fog's report could not be written: " + error.Message); }
    }

    protected override void OnDestroy()
    {
        WriteReport();
        mesh.Dispose();
        frame.Dispose();
    }

    void Upload()
    {
        mesh.Upload();
        // Index 1 and every third after it are the edge points; their bounding box becomes the
        // hole in the frame.
        var (low, high) = (mesh.Positions[1], mesh.Positions[1]);
        for (var i = 4; i < mesh.Positions.Length; i += 3) (low, high) = (Vector3.Min(low, mesh.Positions[i]), Vector3.Max(high, mesh.Positions[i]));
        for (var i = 0; i < 4; i++)
        {
            var (right, top) = (i is 1 or 2, i > 1);
            // Corners 0 to 3 run low left, low right, high right, high left, and i + 4 is the
            // outer partner. The frame's triangles from OnWake rely on this order.
            frame.Positions[i] = new(right ? high.X : low.X, top ? high.Y : low.Y, 2 * Depth);
            frame.Positions[i + 4] = frame.Positions[i] + new Vector3(right ? Beyond : -Beyond, top ? Beyond : -Beyond, 0);
        }
        frame.Upload();
    }

    void Open(Vector2 eye, bool sees, bool observer, double elapsed, bool reset)
    {
        if (viewCamera is not { Exists: true, ActiveAndEnabled: true }) viewCamera = Camera.Main;
        var width = viewCamera is { Orthographic: true } ? StationAtmosphereRules.FeatherWorldWidth(FeatherPixels, viewCamera.Size, viewCamera.PixelHeight) : 0;
        // Place writes world coordinates, so the object must stand at the origin.
        SceneObject.Position = default;
        opening = false;
        for (var i = 0; i <= Rays; i++)
        {
            var allowed = sees ? Vector2.Distance(eye, SocialVisibilitySystem.SightEndpoint(eye, eye + radius * directions[i])) : 0;
            // With 5 allowed, 3 displayed and 1/30 s elapsed, about 36 % of the gap closes, which
            // gives 3.72. A smaller allowed distance is taken at once.
            var shown = TemporalFogRules.Step(allowed, displayedDistances[i], elapsed, reset);
            if (!observer && !legacyTiming) shown = FogRefreshRules.FinishOpening(allowed, shown);
            // For a player, one ray still short of its distance keeps the rebuilds coming each
            // frame. FinishOpening closes the last 0.0001, so that the easing comes to an end.
            opening |= shown < allowed;
            displayedDistances[i] = shown;
            Place(i, eye, shown * StationAtmosphereRules.InwardFeatherInsetFraction(width, shown), shown);
        }
    }

    /// Everything is dark until there is something to see again.
    void Collapse(Vector2 eye)
    {
        // Inner and edge points all meet in the eye, so the night band covers everything out to
        // Beyond.
        for (var i = 0; i <= Rays; i++) Place(i, eye, 0, 0);
        initialized = false;
        Upload();
    }

    void Place(int ray, Vector2 eye, float inner, float edge)
    {
        mesh.Positions[3 * ray] = new(eye + directions[ray] * inner, Depth);
        mesh.Positions[3 * ray + 1] = new(eye + directions[ray] * edge, Depth);
        mesh.Positions[3 * ray + 2] = new(eye + directions[ray] * Beyond, Depth);
    }
}
