namespace Pelmora.Village;

/// Everything that the village is built from, as the files of "QuarnFlat/Village/" hold it.
public sealed class VillageAssets
{
    const string Folder = "QuarnFlat/Village/";

    public required string layout, runeClearings;
    public required byte[] hareTrails;

    /// The walk mask: red from 128 up can be walked on.
    public required Texture paths;

    /// The map from above.
    public required Sprite ground;

    /// The glow round every light source, over the whole map.
    public required Sprite lanternLight;

    /// Which light source lights a place; the light maps are made together with the layout.
    public Texture? lightOwners;
    public required IReadOnlyList<Drawing> drawings;
    public Clip? thunderClip;

    /// How lit the ground is and how its light looks, then the air of a night.
    public required Shader lightShader, groundLightShader, weatherShader;

    /// They draw the ground, all that is on it, and the air over it.
    public required Shader groundShader, inkShader, airShader;

    public static VillageAssets Load(Resources resources) => new()
    {
        layout = Need<string>(resources, "layout"),
        runeClearings = Need<string>(resources, "runeClearings"),
        hareTrails = Need<byte[]>(resources, "hareTrails"),
        paths = Need<Texture>(resources, "paths"),
        ground = Need<Sprite>(resources, "ground"),
        lanternLight = Need<Sprite>(resources, "lanternLight"),
        lightOwners = resources.Load<Texture>(Folder + "lightOwners"),
        drawings = VillageLibrary.Read(resources, Folder, _ => true),
        thunderClip = resources.Load<Clip>(Folder + "thunder"),
        lightShader = Need<Shader>(resources, "Light"),
        groundLightShader = Need<Shader>(resources, "GroundLight"),
        groundShader = Need<Shader>(resources, "Ground"),
        weatherShader = Need<Shader>(resources, "Weather"),
        inkShader = Need<Shader>(resources, "Ink"),
        airShader = Need<Shader>(resources, "Air"),
    };

    /// Reads one of the village's lists; who has to mend it is told which one it was.
    public static T Read<T>(string text, string path) where T : new()
    {
        try { return Json.Read<T>(text); }
        catch (FormatException error) { throw new FormatException($"{path}: {error.Message}", error); }
    }

    static T Need<T>(Resources resources, string name) where T : class =>
        resources.Load<T>(Folder + name) ?? throw new InvalidOperationException($"The village cannot be built without {Folder}{name}.");
}
