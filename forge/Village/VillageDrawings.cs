using System.Text.Json;

namespace Pelmora.Forge.Village;

/// The sheets of the village's own drawings, and the list that the game reads with them.
sealed class VillageDrawings : Product
{
    public override IEnumerable<string> Inputs => ["assets/village/*.txt", "village/tables/Trade.cs"];

    public override void Make(Output output) => Write(output, "QuarnFlat/Village/", SceneDrawings.All);

    public static void Write(Output output, string folder, IEnumerable<CelSheet> drawings)
    {
        var records = new List<object>();
        foreach (var drawing in drawings)
        {
            using var sheet = drawing.Sheet().ToBitmap();
            output.Picture(folder + drawing.Name + ".png", sheet);
            records.Add(drawing.Record());
        }
        output.Text(folder + "Drawings.json", JsonSerializer.Serialize(new { drawings = records }));
    }
}
