namespace Pelmora.Engine.Drawing;

/// Finds the shaders, which are text files: beside the program, or in the folder that it was built from.
static class ShaderFiles
{
    static readonly Lazy<string> folder = new(Find);

    public static string Read(string path) => File.ReadAllText(Path.Combine(folder.Value, path + ".glsl"));
    public static bool Has(string path) => File.Exists(Path.Combine(folder.Value, path + ".glsl"));

    static string Find()
    {
        for (var at = AppContext.BaseDirectory; at is not null; at = Path.GetDirectoryName(at))
            if (Path.Combine(at, "assets", "shaders") is var here && File.Exists(Path.Combine(here, "Common.glsl"))) return here;
        throw new DirectoryNotFoundException("The folder assets/shaders is missing beside the program.");
    }
}
