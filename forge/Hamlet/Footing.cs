using System.Numerics;

namespace Pelmora.Forge.Hamlet;

/// A triangle of a landmark that touches the ground or lies close above it, seen from above.
readonly record struct Footing(Vector2 A, Vector2 B, Vector2 C)
{
    /// In metres: what is higher lets light in.
    const float Close = 0.5f;

    static readonly Lazy<Footing[]> all = new(() => [.. Model.Landmarks.Where(model => !model.Bridge).SelectMany(Of).Distinct()]);

    public static IReadOnlyList<Footing> All => all.Value;

    public Vector2 Low => Vector2.Min(A, Vector2.Min(B, C));
    public Vector2 High => Vector2.Max(A, Vector2.Max(B, C));

    /// Metres from a point of the ground, 0 below the triangle.
    public float Away(Vector2 at)
    {
        var (ab, bc, ca) = (Side(A, B, at), Side(B, C, at), Side(C, A, at));
        if (ab > 0 && bc > 0 && ca > 0 || ab < 0 && bc < 0 && ca < 0) return 0;
        return Math.Min(Lanes.ToLine(A, B, at), Math.Min(Lanes.ToLine(B, C, at), Lanes.ToLine(C, A, at)));
    }

    static IEnumerable<Footing> Of(Model model)
    {
        for (var i = 0; i < model.Corners.Count; i += 3)
        {
            var (a, b, c) = (model.Corners[i].Place, model.Corners[i + 1].Place, model.Corners[i + 2].Place);
            if (Math.Min(a.Y, Math.Min(b.Y, c.Y)) < Close) yield return new(Above(a), Above(b), Above(c));
        }

        Vector2 Above(Vector3 place) => new(model.Foot.X + place.X, model.Foot.Z + place.Z);
    }

    static float Side(Vector2 from, Vector2 to, Vector2 at) => (to.X - from.X) * (at.Y - from.Y) - (to.Y - from.Y) * (at.X - from.X);
}
