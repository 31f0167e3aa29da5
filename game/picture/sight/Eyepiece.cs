/*
 * Keeps one mesh of thin circles, scale marks and small discs, sized by the radius of the sight.
 * OnLateUpdate moves the scene object to the eye and calls Draw only when the radius or the size
 * of a pixel has changed. Draw empties the shared lists, lets Circle, Strip and Disc append to
 * them, and uploads the result; each shape counts its indices from the number of positions already
 * there.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// The fine lines of an eyepiece in the dark around a player's sight. They lie still around the eye and tell nothing of the match.
public sealed class Eyepiece : Component
{
    const int Order = 2002, Corners = 240, Divisions = 120;
    const float Depth = -3;

    /// In a higher window the lines grow along, or they would fade.
    const int Finest = 720;

    /// In radii of the sight: the two circles that hold the scale, and those beyond it, each with a planet somewhere.
    const float Inner = 1.06f, Outer = 1.095f;
    /// <summary>
    /// Planet is an angle in radians, counted from the right.
    /// </summary>
    static readonly (float Radius, float Planet)[] orbits = [(1.36f, 3.72f), (1.68f, 5.98f), (2.02f, 2.71f), (2.4f, 5.86f), (2.82f, 1.2f)];

    static readonly Color brass = new Color32(225, 187, 124);

    readonly Mesh mesh = new() { Name = "Eyepiece" };
    readonly List<Vector3> positions = [];
    readonly List<Color32> colors = [];
    readonly List<int> indices = [];
    MeshRenderer? view;
    (float Radius, float Pixel) drawn;

    protected override void OnWake()
    {
        // Without a usable material there is no view, and OnLateUpdate then does nothing.
        if (App.Resources.Load<Material>("Art/StationFog") is not { Supported: true } material) return;
        view = SceneObject.Add<MeshRenderer>(lines => (lines.Mesh, lines.Material, lines.Order, lines.Enabled) = (mesh, material, Order, false));
    }

    protected override void OnLateUpdate()
    {
        if (view is null) return;
        // The single & makes TryGet run in any case, as eye and radius must be assigned for the
        // lines below. The test for the main camera also guards its use there.
        view.Enabled = !PresentationSight.Observer & PresentationSight.TryGet(out var eye, out var radius, out _, strict: true) && Camera.Main is { Orthographic: true };
        if (!view.Enabled) return;
        SceneObject.Position = new(eye, 0);
        // The width of one pixel in world units, with at most 720 pixels counted. At a Size of 5
        // and 1080 pixels it is 10 / 720, about 0.0139, which covers one and a half real pixels.
        var pixel = 2 * Camera.Main!.Size / Math.Clamp(Camera.Main.PixelHeight, 1, Finest);
        // The eye is left out of the comparison: moving it moves the object, not the mesh.
        if (drawn == (radius, pixel)) return;
        drawn = (radius, pixel);
        Draw(radius, pixel);
    }

    protected override void OnDestroy() => mesh.Dispose();

    void Draw(float radius, float pixel)
    {
        positions.Clear();
        colors.Clear();
        indices.Clear();
        Circle(Inner * radius, pixel, 0.24f);
        Circle(Outer * radius, pixel, 0.15f);
        for (var i = 0; i < Divisions; i++)
        {
            var along = Direction(MathF.Tau * i / Divisions);
            // Marks stand 3 degrees apart. Those at 0, 90, 180 and 270 degrees reach beyond the
            // outer circle, those at every other 15 degrees join both circles, and the rest are
            // shorter.
            var (from, to) = i % 30 == 0 ? (Inner, 1.15f) : i % 5 == 0 ? (Inner, Outer) : (1.078f, Outer);
            Strip([along * from * radius, along * to * radius], pixel, i % 5 == 0 ? 0.24f : 0.15f);
        }
        foreach (var (orbit, planet) in orbits)
        {
            Circle(orbit * radius, pixel, 0.17f);
            // The size of a planet is in pixels, so it does not grow with the sight.
            Disc(Direction(planet) * orbit * radius, 5 * pixel, pixel, 0.2f);
        }
        (mesh.Positions, mesh.Colors, mesh.Indices) = ([.. positions], [.. colors], [.. indices]);
        mesh.Upload();
    }

    static Vector2 Direction(float angle) => new(MathF.Cos(angle), MathF.Sin(angle));

    /// The material squares what covers: so the sides of a line are soft.
    static Color32 Ink(float strength) => brass.WithAlpha(MathF.Sqrt(strength));

    void Circle(float radius, float pixel, float strength)
    {
        // One point more than corners: the last lies on the first and closes the ring.
        Span<Vector2> points = stackalloc Vector2[Corners + 1];
        for (var i = 0; i <= Corners; i++) points[i] = Direction(MathF.Tau * i / Corners) * radius;
        Strip(points, pixel, strength);
    }

    /// A line as thin as the screen can show: full in its middle, nothing at its sides.
    void Strip(ReadOnlySpan<Vector2> points, float pixel, float strength)
    {
        for (var i = 0; i < points.Length; i++)
        {
            // Runs from the point before to the point after, so the strip bends evenly; at an end
            // the point itself stands in for the missing neighbour. The two points must differ, as
            // a length of zero has no direction.
            var way = Vector2.Normalize(points[Math.Min(i + 1, points.Length - 1)] - points[Math.Max(i - 1, 0)]);
            var side = new Vector2(-way.Y, way.X) * 1.3f * pixel;
            var first = positions.Count;
            foreach (var at in (ReadOnlySpan<Vector2>)[points[i] - side, points[i], points[i] + side]) positions.Add(new(at, Depth));
            colors.AddRange([Ink(0), Ink(strength), Ink(0)]);
            // Each point adds three positions: side, middle, side. From the second point on, four
            // triangles join them to the three before, two for each half of the line.
            if (i > 0) indices.AddRange([first - 3, first - 2, first, first - 2, first + 1, first, first - 2, first - 1, first + 1, first - 1, first + 2, first + 1]);
        }
    }

    void Disc(Vector2 middle, float radius, float pixel, float strength)
    {
        const int Sides = 20;
        var first = positions.Count;
        positions.Add(new(middle, Depth));
        colors.Add(Ink(strength));
        for (var i = 0; i < Sides; i++)
        {
            var along = Direction(MathF.Tau * i / Sides);
            positions.Add(new(middle + along * radius, Depth));
            positions.Add(new(middle + along * (radius + 1.5f * pixel), Depth));
            colors.AddRange([Ink(strength), Ink(0)]);
            // After the middle come two positions for each side, one on the rim and one outside
            // it. The remainder leads the last side back to the first: with first at 0, side 19
            // has near 39 and next 1.
            var (near, next) = (first + 1 + 2 * i, first + 1 + 2 * ((i + 1) % Sides));
            // One triangle fills the wedge, two make the rim fade out.
            indices.AddRange([first, near, next, near, near + 1, next, near + 1, next + 1, next]);
        }
    }
}
