/*
 * Turns lists of drawings and their textures into sprites and motions, and keeps drawings under
 * unique names. `LoadExtensionDrawings` has `Read` parse a folder's list and load a texture for
 * each wanted entry, which `Cut` checks and slices into frames; the results are then stored by
 * name. Faults in the data throw while loading, but an absent list simply yields nothing. Entries
 * measure y downwards from the top of a frame, while sprites measure it upwards from the bottom,
 * so `Cut` and `Filled` both turn it over.
 */
namespace Pelmora.Village;

/// The list of drawings beside their textures, as the forge writes it.
public sealed class ExtensionAlbum
{
    public ExtensionDrawing[] drawings = [];
}

public sealed class ExtensionDrawing
{
    public string name = "";
    /// <summary>
    /// The pivot is in pixels from the left and top edge of a frame, not of the whole atlas.
    /// </summary>
    public int width, height, columns, frameCount, pivotX, pivotY;
    public ExtensionClip[] clips = [];
    public bool covers, glows;

    /// For each frame the left, top, right and bottom edge of what is not empty.
    public int[] filled = [];
    public Surface surface;
}

public sealed class ExtensionClip
{
    public string name = "";
    public int start, count;
    /// <summary>
    /// How long one frame lasts, not the whole clip.
    /// </summary>
    public double seconds;
}

/// All drawings of the village by name.
public sealed class VillageLibrary
{
    /// Beasts and traders have one coat for all weathers.
    static readonly string[] OneCoat = ["Werewolf", "Vampire", "Witch", "Engineer"];

    /// All that a room server needs of the creatures.
    static readonly string[] Beasts = ["Werewolf", "Vampire", "BatFlight"];

    readonly Dictionary<string, Drawing> library = new(StringComparer.Ordinal);

    /// <summary>
    /// A drawing stored under two names comes up twice here.
    /// </summary>
    public IReadOnlyCollection<Drawing> All => library.Values;

    public Drawing this[string name] => library.GetValueOrDefault(name) ?? throw new InvalidOperationException($"The village has no drawing {name}.");

    public Drawing? Find(string name) => library.GetValueOrDefault(name);

    public void Add(Drawing drawing) => Add(drawing.name, drawing);

    /// The creatures come from an album of their own; without it there are none.
    public void LoadExtensionDrawings(Resources resources, bool onlyBeasts)
    {
        // The filter also spares a room server the textures of what it leaves out.
        foreach (var drawing in Read(resources, "QuarnFlat/Creatures/", onlyBeasts ? name => Beasts.Contains(name) : _ => true))
        {
            Add(drawing);
            // Both names lead to the same object, so asking for the winter coat needs no special
            // case.
            if (OneCoat.Contains(drawing.name)) Add(drawing.name + "Winter", drawing);
        }
    }

    /// Cuts the drawings listed in a folder's "Drawings"; none when there is no such list.
    public static List<Drawing> Read(Resources resources, string folder, Predicate<string> wanted)
    {
        var drawings = new List<Drawing>();
        if (resources.Load<string>(folder + "Drawings") is not { } list) return drawings;
        foreach (var entry in VillageAssets.Read<ExtensionAlbum>(list, folder + "Drawings").drawings)
            if (wanted(entry.name)) drawings.Add(Cut(entry, resources.Load<Texture>(folder + entry.name)));
        return drawings;
    }

    public static Drawing Cut(ExtensionDrawing entry, Texture? atlas)
    {
        // Rounds up: 10 frames in 4 columns take (10 + 3) / 4 = 3 rows. Without columns or frames
        // it is 0, which is refused below, so `frames[0]` exists.
        var rows = entry.columns > 0 ? (entry.frameCount + entry.columns - 1) / entry.columns : 0;
        if (atlas is null || rows == 0 || atlas.Width != entry.width * entry.columns || atlas.Height != entry.height * rows
            || entry.clips.Any(clip => clip.start < 0 || clip.count < 1 || clip.count > entry.frameCount - clip.start))
            throw new InvalidOperationException("Incorrect Quarn drawing atlas: " + entry.name);
        // With a height of 64, a `pivotY` of 48 becomes 1 - 0.75 = 0.25 from the bottom.
        var pivot = new Vector2((float)entry.pivotX / entry.width, 1 - (float)entry.pivotY / entry.height);
        var frames = new Sprite[entry.frameCount];
        if (entry.filled.Length != 0 && entry.filled.Length != 4 * frames.Length) throw new InvalidOperationException("Incorrect Quarn drawing atlas: " + entry.name);
        for (var i = 0; i < frames.Length; i++)
        {
            // Frames run left to right from the top row down.
            var cell = new Rect(i % entry.columns * entry.width, atlas.Height - (i / entry.columns + 1) * entry.height, entry.width, entry.height);
            frames[i] = new(atlas, cell, pivot, name: $"{entry.name}_{i}", filled: Filled(entry, i, cell));
        }
        // Three frames of 0.2 seconds start at 0, 0.2 and 0.4 and last 0.6 in all.
        return new(entry.name, frames[0], [.. entry.clips.Select(clip => new Motion(
            clip.name, clip.seconds * clip.count, [.. Enumerable.Range(0, clip.count).Select(i => i * clip.seconds)], frames[clip.start..(clip.start + clip.count)]))])
        {
            Covers = entry.covers,
            Glows = entry.glows,
            Surface = entry.surface,
        };
    }

    static Rect? Filled(ExtensionDrawing entry, int frame, Rect cell)
    {
        if (entry.filled.Length == 0) return null;
        var (left, top, right, bottom) = (entry.filled[4 * frame], entry.filled[4 * frame + 1], entry.filled[4 * frame + 2], entry.filled[4 * frame + 3]);
        // In a cell 64 high, top 10 and bottom 60 give a box that starts 4 above the cell's lower
        // edge and is 50 high.
        return new(cell.X + left, cell.EndY - bottom, right - left, bottom - top);
    }

    void Add(string name, Drawing drawing)
    {
        // Loading the same album twice ends here too.
        if (!library.TryAdd(name, drawing)) throw new InvalidOperationException($"The village has two drawings {name}.");
    }
}
