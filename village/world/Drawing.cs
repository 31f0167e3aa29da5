namespace Pelmora.Village;

/// What a drawing is to the light: ground to walk on, a front with windows, or something with a light of its own.
public enum Surface { Plain, Walked, Front, Fire, Altar, Glow }

/// A figure, building, plant or effect: a still picture and clips by name. Its texture is its own.
public sealed class Drawing(string name, Sprite still, Motion[] motions)
{
    Dictionary<string, Motion>? byName;

    public readonly string name = name;
    public readonly Sprite still = still;
    public readonly Motion[] motions = motions;

    /// Whoever stands behind it shows through.
    public bool Covers { get; init; }

    /// Some of its inks have a light of their own.
    public bool Glows { get; init; } = true;
    public Surface Surface { get; init; }

    /// A clip by name, or none.
    public Motion? Find(string key)
    {
        if (byName is null)
        {
            var found = new Dictionary<string, Motion>(StringComparer.Ordinal);
            foreach (var motion in motions)
                if (!found.TryAdd(motion.name, motion)) throw new InvalidOperationException($"Drawing {name} has two clips {motion.name}.");
            byName = found;
        }
        return byName.GetValueOrDefault(key);
    }

    /// A clip that the rules cannot do without.
    public Motion Clip(string key) => Find(key) ?? throw new InvalidOperationException($"Drawing {name} has no clip {key}.");
}
