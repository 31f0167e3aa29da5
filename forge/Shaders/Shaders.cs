namespace Pelmora.Forge.Shaders;

/// Puts the shaders where the program finds them: "assets/shaders/Art/StationFog.glsl" becomes the resource "Art/StationFog".
sealed class Shaders : Product
{
    const string Folder = "assets/shaders/";

    public override IEnumerable<string> Inputs => [Folder + "**/*.glsl"];

    public override void Make(Output output)
    {
        foreach (var file in Source.Files(Folder + "**/*.glsl")) output.Bytes(file[Folder.Length..], Source.Bytes(file));
    }
}
