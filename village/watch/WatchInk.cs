/*
 * Draws the night guards near the view with their flying bolts, paints their cones of sight, and
 * leaves fading blood behind bleeding residents. DrawNightWatch runs once a frame: it resets the
 * two fill counts, lets DrawGuard pose sprites and append a cone per guard, appends the stains,
 * and uploads last. WatchVertex and Triangle write at the shared counts `vertices` and `indices`,
 * so the painting must lie between the reset and UploadWatchInk. Sprites and traced cones are kept
 * by guard id from frame to frame, stains in a ring.
 */
namespace Pelmora.Village;

/// The guards with their bolts, what they see, and the blood that they shed. Sight and blood are triangles in one mesh
/// under the figures, written anew in every frame into arrays that stay.
public sealed class WatchInk(QuarnVillage village)
{
    const int SightEdges = 18, Stains = 48;
    const double SightRefresh = 0.09, StainRest = 0.36, StainSeconds = 4.5;
    /// <summary>
    /// In radians, 48 degrees to either side of the look; 18 edges over 96 degrees put neighbouring
    /// rays about 5.3 degrees apart.
    /// </summary>
    const float HalfAngle = 0.837758f;

    static readonly Color32 blood = new(114, 37, 42);

    readonly Dictionary<byte, PatrolInk> patrolInks = [];
    readonly (Vector2 At, double Born)[] watchStains = new (Vector2, double)[Stains];
    /// <summary>
    /// A guard needs at most 100 vertices: 20 for the fan (root and 19 tips) and 80 for 20 strokes
    /// of four. Its indices are 18 * 3 for the fan and 20 * 6 for the strokes, 174 together.
    /// Another stroke or edge needs larger arrays, as the writers check no bounds.
    /// </summary>
    readonly Mesh patrolMesh = new()
    {
        Name = "Линии ночного дозора",
        // Room for twelve guards in view and for every stain.
        Positions = new Vector3[NightPatrols.Capacity * 100 + Stains * 4], Colors = new Color32[NightPatrols.Capacity * 100 + Stains * 4],
        Indices = new int[NightPatrols.Capacity * 174 + Stains * 6],
    };
    MeshRenderer? patrolRenderer;
    double nextBloodSample;
    int nextStain, vertices, indices;

    public void DrawNightWatch(double time)
    {
        if (village.netHeadlessWorld) return;
        foreach (var ink in patrolInks.Values) ink.visible = false;
        vertices = indices = 0;
        if (village.Patrols.patrols.Count > 0 && village.Library.Find("WatchGuard") is { } drawing)
            foreach (var guard in village.Patrols.patrols)
                if (!village.View.OutsideView(guard.position, 100)) DrawGuard(guard, drawing, time);
        // Guards that are gone or out of view keep their sprites, merely switched off, for their
        // return.
        foreach (var ink in patrolInks.Values)
            if (!ink.visible) ink.figure.Enabled = ink.bolt.Enabled = false;
        DrawWatchStains(time);
        UploadWatchInk();
    }

    void DrawGuard(PatrolGuard guard, Drawing drawing, double time)
    {
        var (figures, view) = (village.Figures, village.View);
        if (!patrolInks.TryGetValue(guard.id, out var ink))
            patrolInks[guard.id] = ink = new(figures.Place("Дружинник", drawing.still, guard.position, 0), figures.Place("Болт дружины", village.ItemInks.flightBolt, guard.position, 0));
        // Must be read before the next line enables the figure. A new ink has nextTrace 0 and a
        // returning one a disabled figure; both are traced at once instead of showing an empty or
        // stale fan.
        var seen = ink is { figure.Enabled: true, nextTrace: > 0 };
        ink.figure.Enabled = ink.visible = true;
        var age = Math.Max(0, time - guard.phaseAt);
        // A length above 0 stretches the clip over the phase, so half the reload time shows the
        // middle of the clip. Length 0 means walking or idling on the running time.
        var (gait, length) = guard.phase switch
        {
            PatrolPhase.Reload => (PatrolInk.Reload, NightPatrols.PatrolReloadSeconds),
            PatrolPhase.Fire => (PatrolInk.Fire, NightPatrols.PatrolShotDuration),
            PatrolPhase.Aim => (PatrolInk.Aim, NightPatrols.PatrolWindup),
            _ => (guard.moving ? Gait.Walk : Gait.Idle, 0),
        };
        // Stopping 0.001 short holds the last frame when a phase overruns. The id shifts the
        // free-running gaits, guard 3 by 0.213 seconds, so that guards don't step in unison.
        if (drawing.Find(gait.Of(VillageView.FacingFire(view.ToScreen(guard.look)))) is { } clip)
            figures.SetDrawing(ink.figure, clip.At(length > 0 ? Math.Min(age / length * clip.length, clip.length - 0.001) : guard.id * 0.071 + time));
        figures.PoseFigure(ink.figure, guard.position);

        var shot = guard.shotPoint - guard.position;
        // A shot no longer than one unit gives no usable direction and shows no bolt.
        ink.bolt.Enabled = guard.phase == PatrolPhase.Fire && age < NightPatrols.PatrolShotDuration && shot.LengthSquared() > 1;
        if (ink.bolt.Enabled)
        {
            figures.PoseFigure(ink.bolt, guard.position + shot * (float)Math.Clamp(age / NightPatrols.PatrolShotDuration, 0, 1), 13, 1);
            var way = view.ToScreen(shot);
            ink.bolt.SceneObject.LocalRotation = view.upright * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, MathF.Atan2(-way.Y, way.X));
        }
        // Between traces the old fan is painted around the current position, since its tips are
        // stored relative to the guard.
        if (!seen || time >= ink.nextTrace)
        {
            TracePatrolFan(guard, ink);
            ink.nextTrace = time + SightRefresh;
        }
        PaintPatrolFan(guard, ink);
    }

    void TracePatrolFan(PatrolGuard guard, PatrolInk ink)
    {
        // Normalizing a zero look would give NaN, hence the fixed direction for a very short one.
        var axis = guard.look.LengthSquared() > 0.01f ? Vector2.Normalize(guard.look) : Vector2.UnitY;
        for (var i = 0; i <= SightEdges; i++)
        {
            // Runs from -HalfAngle at i = 0 through 0 at i = 9 to +HalfAngle at i = 18, turning
            // the axis by that angle.
            var (sine, cosine) = MathF.SinCos((2f * i / SightEdges - 1) * HalfAngle);
            ink.fan[i] = village.Patrols.PatrolSightTip(guard, new(axis.X * cosine - axis.Y * sine, axis.X * sine + axis.Y * cosine)) - guard.position;
        }
    }

    /// The rim stays open where a wall cuts the sight.
    void PaintPatrolFan(PatrolGuard guard, PatrolInk ink)
    {
        var aims = guard.phase is PatrolPhase.Aim or PatrolPhase.Fire;
        Color32 wash = aims ? AimWash : SightWash, thread = aims ? AimThread : SightThread;
        var (at, fan) = (guard.position, ink.fan);
        // The transparent root makes the wash fade in from the guard outwards. The tips must
        // follow it directly, because the triangles find tip i at root + i + 1.
        var root = WatchVertex(at, wash with { Alpha = 0 });
        foreach (var tip in fan) WatchVertex(at + tip, wash);
        for (var i = 0; i < SightEdges; i++)
        {
            Triangle(root, root + i + 1, root + i + 2);
            // Neighbouring rays of 100 and 79 are still joined, 100 and 78 are not.
            if (Math.Abs(fan[i].Length() - fan[i + 1].Length()) <= 21) WatchStroke(at + fan[i], at + fan[i + 1], 1.15f, thread);
        }
        WatchStroke(at + 0.1f * fan[0], at + fan[0], 0.9f, thread);
        WatchStroke(at + 0.1f * fan[^1], at + fan[^1], 0.9f, thread);
    }

    void DrawWatchStains(double time)
    {
        if (!village.Council.CouncilActive && time >= nextBloodSample)
        {
            nextBloodSample = time + StainRest;
            foreach (var person in village.Cast.residents)
            {
                if (!person.figure.Enabled || person.pockets is not { patrolBleeding: true }) continue;
                if (Vector2.DistanceSquared(person.at, village.View.cameraFocus) > 420 * 420) continue;
                // The slot number scatters the drops sideways by -1.95 to 1.95: slot 0 gives
                // -1.95, slot 1 gives 1.95, slot 2 gives 1.3.
                watchStains[nextStain] = (person.at + new Vector2((nextStain * 13 % 7 - 3) * 0.65f, 2), time);
                // The ring overwrites its oldest stain. One bleeder has at most 13 live stains
                // (4.5 / 0.36), so three fit into 48, while with four some may vanish before they
                // have faded.
                nextStain = (nextStain + 1) % Stains;
            }
        }
        foreach (var (at, born) in watchStains)
        {
            var age = time - born;
            // A birth time of 0 marks a slot that was never filled.
            if (born <= 0 || age >= StainSeconds) continue;
            var spot = new Vector2(MathF.Round(at.X), MathF.Round(at.Y));
            // Opacity falls evenly from 175 to 0, about 88 after 2.25 seconds.
            WatchStroke(spot - Vector2.UnitX, spot + Vector2.UnitX, 1.7f, blood with { Alpha = (byte)Math.Round((1 - age / StainSeconds) * 175) });
        }
    }

    int WatchVertex(Vector2 at, Color32 color)
    {
        patrolMesh.Positions[vertices] = village.View.World(at);
        patrolMesh.Colors![vertices] = color;
        return vertices++;
    }

    void WatchStroke(Vector2 a, Vector2 b, float width, Color32 color)
    {
        var way = b - a;
        // Strokes shorter than 0.2 are dropped, which also keeps the division by the length below
        // from zero.
        if (way.LengthSquared() < 0.04f) return;
        // Half the width at right angles to the stroke: for way (10, 0) and width 2 it is (0, 1).
        var side = width / 2 * new Vector2(-way.Y, way.X) / way.Length();
        var root = WatchVertex(a + side, color);
        WatchVertex(a - side, color);
        WatchVertex(b - side, color);
        WatchVertex(b + side, color);
        Triangle(root, root + 1, root + 2);
        Triangle(root, root + 2, root + 3);
    }

    void Triangle(int a, int b, int c)
    {
        patrolMesh.Indices[indices++] = a;
        patrolMesh.Indices[indices++] = b;
        patrolMesh.Indices[indices++] = c;
    }

    void UploadWatchInk()
    {
        // With nothing to draw the renderer is hidden and the upload saved; the old mesh contents
        // stay unseen.
        if (vertices == 0)
        {
            if (patrolRenderer is not null) patrolRenderer.Enabled = false;
            return;
        }
        if (patrolRenderer is null && (patrolRenderer = CreateRenderer()) is null) return;
        // What was drawn before and is not now shrinks to a point.
        patrolMesh.Positions.AsSpan(vertices).Fill(patrolMesh.Positions[0]);
        // Zeroed indices form triangles with three equal corners, which cover no area, so the
        // arrays can keep their full length.
        patrolMesh.Indices.AsSpan(indices).Clear();
        patrolRenderer.Enabled = true;
        patrolMesh.Upload();
    }

    /// None without its shader; the next frame asks again.
    MeshRenderer? CreateRenderer()
    {
        if (village.App.Resources.Load<Shader>("QuarnFlat/PatrolSight") is not { } shader) return null;
        return village.Scene.Create("Очертания дозора", village.Figures.renderedVillage).Add<MeshRenderer>(renderer =>
        {
            renderer.Mesh = patrolMesh;
            renderer.Order = Layers.PatrolSight;
            renderer.Material = new(shader);
        });
    }

    /// <summary>
    /// Call it only when drawing has ended, since UploadWatchInk uses this same mesh.
    /// </summary>
    public void ReleaseWatchGraphics() => patrolMesh.Dispose();
}
