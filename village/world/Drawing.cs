namespace Pelmora.Village;

/// A figure, building, plant or effect: a still picture and clips by name. Its texture is its own.
public sealed class Drawing(string name, Sprite still, Motion[] motions)
{
    Dictionary<string, Motion>? byName;

    public readonly string name = name;
    public readonly Sprite still = still;
    public readonly Motion[] motions = motions;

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
