/*
 * Loads the eight-sided pictures of buildings and objects and tells which cel and which shader
 * values belong to a drawing. The constructor reads the soft names, then both albums, and last
 * maps the village's own sprites to plates; each step needs the one before. Afterwards a plate is
 * found by name, by the texture of a sheet, or through sourceFrames by the sprite it replaces.
 * Configure runs while a material is being built and overwrites defaults set before it. A missing
 * atlas, turn picture or footprint throws during loading, not when the plate is first shown.
 */
using System.Globalization;

namespace Pelmora.Village;

/// The albums of buildings and objects seen from eight sides, and which of the village's own drawings they replace.
public sealed class FlatAlbums
{
    static readonly string[] Gardens = ["HerbCottage", "FerryHouse", "Shrine"];
    static readonly string[] Bridges = ["Footbridge", "RepairBridge"];

    readonly Resources resources;
    readonly int ppu;
    readonly Dictionary<string, Plate> plates = new(StringComparer.Ordinal);
    readonly Dictionary<Texture, Plate> sheets = [];
    readonly HashSet<string> nativeSoftPaint;

    public FlatAlbums(Resources resources, IEnumerable<Drawing> drawings, int pixelsPerUnit)
    {
        this.resources = resources;
        ppu = pixelsPerUnit;
        // Read before the albums, because LoadPlate looks up each plate's name in it. The list may
        // be missing; an empty object is read in its place.
        nativeSoftPaint = new(VillageAssets.Read<SoftInk>(resources.Load<string>("QuarnFlat/SoftInk") ?? "{}", "QuarnFlat/SoftInk").drawings, StringComparer.Ordinal);
        LoadAlbum("Buildings");
        LoadAlbum("Objects");
        // A drawing with a plate is exchanged for cels; only one without can become a soft
        // billboard, and then the sheets of its clips count as well as that of its still picture.
        foreach (var drawing in drawings)
        {
            if (plates.TryGetValue(drawing.name, out var plate)) MapSources(plate, drawing);
            else if (IsSoft(drawing.name))
            {
                softBillboardSheets.Add(drawing.still.Texture);
                foreach (var motion in drawing.motions)
                    foreach (var frame in motion.frames) softBillboardSheets.Add(frame.Texture);
            }
        }
    }

    /// What a sprite of the village becomes.
    public readonly Dictionary<Sprite, (Plate Plate, int Phase)> sourceFrames = [];
    public readonly HashSet<Texture> softBillboardSheets = [];

    public int DrawingCount => plates.Count;

    /// Whether the house comes with its plants; then none are set before it.
    public bool HasGarden(string name) => plates.TryGetValue(name, out var plate) && plate.garden;

    public bool TryGetFrame(string asset, int bearing, out Sprite? sprite)
    {
        // The mask wraps whole turns in both directions: 9 becomes 1 and -1 becomes 7. Only the
        // first eight cels are reached, so this is always phase 0.
        sprite = plates.TryGetValue(asset, out var plate) ? plate.frames[bearing & 7] : null;
        return sprite is not null;
    }

    /// Gives the material of a sheet what the shader needs to turn its drawing.
    public void Configure(Material material, Texture texture, VillageLibrary library)
    {
        var values = material.Values;
        if (!sheets.TryGetValue(texture, out var plate))
        {
            if (softBillboardSheets.Contains(texture)) values.Set("_QuarnInkPass", 1);
            return;
        }
        var source = library[plate.name];
        var rail = texture != plate.atlas;
        // Tells apart the sheets that lead to the same plate: 0 for an ordinary atlas, 1 for a
        // north rail, 2 for a south rail, and -1 for a bridge's deck.
        var turnKind = -1;
        if (plate.IsBridge && !rail)
        {
            material.SetKeyword("QUARN_BRIDGE_DECK", true);
            values.Set("_QuarnNorthRail", plate.northRail[0].Texture);
            values.Set("_QuarnSouthRail", plate.southRail[0].Texture);
            // The deck is drawn below all that stands, so it takes back any cover the drawing
            // asked for; the rails carry it instead.
            values.Set("_QuarnSolidCover", 0);
        }
        else
        {
            material.SetKeyword(plate.garden ? "QUARN_GARDEN" : "QUARN_DRAWING", true);
            material.SetKeyword("QUARN_CEL_DEPTH", true);
            values.Set("_QuarnInkPass", 1);
            values.Set("_QuarnSolidCover", rail || source.Covers ? 1 : 0);
            turnKind = !rail ? 0 : texture == plate.northRail[0].Texture ? 1 : 2;
        }
        values.Set("_QuarnSurface", (int)source.Surface);
        material.SetKeyword("QUARN_GLOW", source.Glows);
        // Unlike the turn pictures, this one may be missing; the shader is told only when it is
        // there.
        if (plate.lightFoot is not null)
        {
            values.Set("_QuarnLightFoot", plate.lightFoot);
            values.Set("_QuarnFootBounds", new Vector4(plate.footprint!));
            values.Set("_QuarnUseLightFoot", 1);
        }
        values.Set("_QuarnTurnInk", plate.turnInk);
        values.Set("_QuarnTurnSite", plate.turnSite);
        values.Set("_QuarnTurnIndex", plate.turnIndex);
        // Of the three a material shows only one, so the shader reads no more than that.
        values.Set("_QuarnTurning", turnKind switch { 1 => plate.turnSite, 2 => plate.turnIndex, _ => plate.turnInk });
        material.SetKeyword("QUARN_PLATE", true);
        values.Set("_QuarnTurnSize", new Vector4(plate.width, plate.height, 16, turnKind));
        // The first number is 1 when all eight bearings lie in one row and 0.5 when they lie in
        // two rows of four.
        values.Set("_QuarnAtlasPhases", new Vector4((float)texture.Width / (8 * plate.width), plate.phases, 0, 0));
        // First the way from the pivot to the middle of the cel, in units; pivotY counts
        // downwards, hence the swapped terms. Then whole division gives the steps of 8 that cover
        // the size plus 32, rounded up: a width of 100 gives 139 / 8 = 17.
        values.Set("_QuarnTurnLayout", new Vector4(
            (plate.width / 2f - plate.pivotX) / ppu, (plate.pivotY - plate.height / 2f) / ppu, (plate.width + 32 + 7) / 8, (plate.height + 32 + 7) / 8));
        values.Set("_QuarnUseCelGlass", plate.emission is not null && source.Surface == Surface.Front ? 1 : 0);
        if (plate.emission is not null) values.Set("_QuarnCelGlass", plate.emission);
        if (plate.garden) values.Set("_QuarnGardenOffset", -0.5f);
    }

    /// <summary>
    /// The winter form of a soft drawing is soft too: the six letters are cut off, so OakWinter is
    /// looked up as Oak.
    /// </summary>
    bool IsSoft(string name) =>
        nativeSoftPaint.Contains(name) || name.EndsWith("Winter", StringComparison.Ordinal) && nativeSoftPaint.Contains(name[..^6]);

    void LoadAlbum(string section)
    {
        var folder = $"QuarnFlat/{section}/";
        var list = resources.Load<string>(folder + "Drawings") ?? throw new InvalidOperationException("Missing directional drawings at " + folder);
        var album = VillageAssets.Read<Album>(list, folder + "Drawings");
        if (album.pixelsPerUnit != ppu) throw new InvalidOperationException("Drawing scale differs from the village map in " + folder);
        foreach (var plate in album.views) LoadPlate(plate, folder + plate.texture, section == "Buildings");
    }

    void LoadPlate(Plate plate, string path, bool building)
    {
        plate.atlas = resources.Load<Texture>(path);
        // Slice throws if the atlas is missing, so the loaded texture goes in unchecked and may be
        // relied on further down.
        plate.frames = Slice(plate, plate.atlas, plate.name);
        plate.lightFoot = resources.Load<Texture>(path + "-LightFoot");
        plate.turnInk = resources.Load<Texture>(path + "-TurnInk");
        plate.turnSite = resources.Load<Texture>(path + "-TurnSite");
        plate.turnIndex = resources.Load<Texture>(path + "-TurnIndex");
        if (plate.turnInk is null || plate.turnSite is null || plate.turnIndex is null) throw new InvalidOperationException("Missing intermediate drawings at " + path);
        if (building || plate.name == "LampPost") plate.emission = resources.Load<Texture>(path + "-Emission");
        plate.nativeSoft = nativeSoftPaint.Contains(plate.name);
        plate.garden = Gardens.Contains(plate.name);
        if (plate.garden && plate.phases != 2) throw new InvalidOperationException("Missing bare facade on " + plate.name);
        if (Bridges.Contains(plate.name))
        {
            if (plate.northRailBounds?.Length != 4 || plate.southRailBounds?.Length != 4) throw new InvalidOperationException("Missing rail footprints on " + plate.name);
            plate.northRail = Slice(plate, resources.Load<Texture>(path + "-NorthRail"), plate.name + " north rail");
            plate.southRail = Slice(plate, resources.Load<Texture>(path + "-SouthRail"), plate.name + " south rail");
        }
        if (plate.footprint?.Length != 4) throw new InvalidOperationException("Missing ground footprint for " + plate.name);
        if (!plates.TryAdd(plate.name, plate)) throw new InvalidOperationException($"The village has two flat drawings {plate.name}.");
        // Add throws if two plates share a texture, since Configure must find one plate for a
        // sheet.
        sheets.Add(plate.atlas!, plate);
        // Can be asked only now that the rails are cut, because IsBridge goes by the north rail's
        // cels.
        if (!plate.IsBridge) return;
        sheets.Add(plate.northRail[0].Texture, plate);
        sheets.Add(plate.southRail[0].Texture, plate);
    }

    /// Eight bearings side by side, or 0 to 3 above 4 to 7; each further phase below.
    Sprite[] Slice(Plate plate, Texture? atlas, string title)
    {
        if (atlas is null) throw new InvalidOperationException("Missing eight-bearing atlas for " + title);
        var (width, height) = (plate.width, plate.height);
        var columns = atlas.Width == 8 * width ? 8 : 4;
        // An atlas with four columns needs twice the rows. Two phases of cels 64 wide and 80 high
        // fill either 512×160 or 256×320.
        if (plate.phases < 1 || atlas.Width != columns * width || atlas.Height != height * plate.phases * 8 / columns)
            throw new InvalidOperationException($"{title}: atlas {atlas.Width}×{atlas.Height} cannot hold {plate.phases} sets of eight {width}×{height} cels.");
        // The album counts the pivot from the top, the sprite from the bottom.
        var pivot = new Vector2(plate.pivotX / width, 1 - plate.pivotY / height);
        var cels = new Sprite[8 * plate.phases];
        for (var i = 0; i < cels.Length; i++)
        {
            // Rows count from the top, the rectangle from the bottom. In the 256×320 atlas cel 13
            // lies in column 1 of row 3, at X 64 and Y 0, and shows 225° in phase 1.
            var cell = new Rect(i % columns * width, atlas.Height - (i / columns + 1) * height, width, height);
            cels[i] = new(atlas, cell, pivot, ppu, $"{title} {45 * (i % 8)}° · {i / 8}");
        }
        return cels;
    }

    void MapSources(Plate plate, Drawing drawing)
    {
        MapSource(plate, drawing.still, 0);
        // Counts only frames not mapped before, so a repeated frame, or the still picture inside a
        // clip, uses up no number.
        var clip = 1;
        foreach (var motion in drawing.motions)
            foreach (var frame in motion.frames)
                if (!sourceFrames.ContainsKey(frame)) MapSource(plate, frame, clip++);
    }

    /// The number at the end of a frame's name is its phase.
    void MapSource(Plate plate, Sprite sprite, int clip)
    {
        var phase = 0;
        if (plate.phases > 1)
        {
            // Only plain digits after the last underscore count: Mill_1 gives 1, while Mill_open
            // or a name without an underscore falls back to the running number.
            phase = int.TryParse(sprite.Name.AsSpan(sprite.Name.LastIndexOf('_') + 1), NumberStyles.None, CultureInfo.InvariantCulture, out var number)
                && sprite.Name.Contains('_') ? number : clip;
            if (phase >= plate.phases) throw new InvalidOperationException($"Unknown native animation cel {plate.name} / {sprite.Name}");
        }
        // Add throws if another drawing has already claimed this sprite, so a sprite cannot stand
        // for two plates.
        sourceFrames.Add(sprite, (plate, phase));
    }
}
