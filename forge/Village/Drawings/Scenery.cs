using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// A tree, a house or a thing: how it looks and, beside that, what it is to those who walk there. Map and game read it from here.
/// <param name="Ground">The ground that it closes round its place: left, back, right, front. Without it one walks through.</param>
sealed record Scenery(string Name, Func<Cel> Draw, double[]? Ground = null)
{
    static readonly Dictionary<string, Scenery> all = Houses.All.Concat(Trees.All).Concat(Things.All).Concat(SceneDrawings.Upright).ToDictionary(each => each.Name);

    public Scenery(string name, Func<Solid> build, double[]? ground = null) : this(name, () => build().Seen(0), ground) => Build = build;

    /// What is made of boards can be seen from every side; the others face the viewer.
    public Func<Solid>? Build { get; }

    /// Whoever stands behind it shows through.
    public bool Covers { get; init; } = Ground is not null;
    public Surface Surface { get; init; }

    public static Scenery? Of(string name) => all.GetValueOrDefault(name);
}
