using Pelmora.Engine.Ui;

namespace Pelmora.Forge.Styles;

/// One compiled sheet for each file that lies directly in assets/ui; what these import lies in folders below.
sealed class Sheets : ISeries
{
    public const string Folder = "assets/ui/";

    public IEnumerable<Product> Products => Source.Files(Folder + "*.css").Select(file => new Sheet(Path.GetFileNameWithoutExtension(file)));

    sealed class Sheet(string name) : Product
    {
        public override string Name => "Styles." + name;
        public override IEnumerable<string> Inputs => [Folder + "**/*.css", "engine/Ui/Style*.cs", "engine/Ui/Keywords.cs"];

        public override void Make(Output output)
        {
            using var bytes = new MemoryStream();
            StyleCompiler.Compile(name + ".css", file => Source.Text(Folder + file)).Write(bytes);
            output.Bytes($"UI/{name}{StyleSheet.FileEnding}", bytes.ToArray());
        }
    }
}
