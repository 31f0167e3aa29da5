using System.Text;

namespace Pelmora.Forge.Shaders;

/// Puts the shaders where the program finds them: "assets/shaders/Art/StationFog.glsl" becomes the resource "Art/StationFog".
/// A line "#include QuarnOrbit/Dusk" stands for that file, so that shaders of one game can share text.
sealed class Shaders : Product
{
    const string Folder = "assets/shaders/", Include = "#include ";

    public override IEnumerable<string> Inputs => [Folder + "**/*.glsl"];

    public override void Make(Output output)
    {
        foreach (var file in Source.Files(Folder + "**/*.glsl")) output.Text(file[Folder.Length..], Whole(file));
    }

    static string Whole(string file)
    {
        var text = new StringBuilder();
        foreach (var line in Source.Lines(file))
            text.Append(line.StartsWith(Include, StringComparison.Ordinal) ? Whole($"{Folder}{line[Include.Length..]}.glsl") : line).Append('\n');
        return text.ToString();
    }
}
