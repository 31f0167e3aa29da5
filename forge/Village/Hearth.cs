using System.Text.Json;
using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// The pictures of the HUD: letters, fittings on one sheet, and what lies in pockets and on the ground.
sealed class Hearth : Product
{
    const string Folder = "QuarnFlat/Hearth/";

    static readonly string[] Signs = ["Flame", "Fang", "Hand", "Book", "Rune", "Trade", "Salvage"];

    public override IEnumerable<string> Inputs => ["assets/village/*.txt", "village/tables/ItemFacts.cs", "village/tables/Trade.cs"];

    public override void Make(Output output)
    {
        var letters = new Letters();
        Write(output, "Lettering", letters.Atlas());
        output.Text(Folder + "LetteringMetrics.json", letters.Metrics());
        foreach (var item in ItemFacts.All) Write(output, item.Picture, Square(item.Picture));
        foreach (var name in (string[])["SalvageBox", "SalvageBoxEmpty"])
        {
            var chest = new Raster(24, 18);
            chest.Draw(Fittings.Chest(name), 12, 16);
            Write(output, name, chest);
        }
        Write(output, "CouncilStamps", CouncilPictures.Stamps());
        Write(output, "CouncilPortraits", CouncilPictures.Portraits());
        Write(output, "Workshop", Instruments.Sheet());
        Write(output, "Workbenches", BenchRooms.Sheet());
        Write(output, "Thumbstick", Thumbstick.Sheet());
        WriteFittings(output);
    }

    static void WriteFittings(Output output)
    {
        var parts = new List<(string Name, Raster Picture)>
        {
            ("Compass", Plain(Fittings.Compass())), ("Dial", Plain(Fittings.Dial())), ("Belt", Plain(Fittings.Belt())), ("Pocket", Plain(Fittings.Pocket())),
            ("Seal", Plain(Fittings.Seal())), ("Focus", Plain(Fittings.Focus())),
        };
        for (var i = 0; i < People.Trades.Length; i++) parts.Add((VillageTables.FaceFittings[i], Plain(Fittings.Face(People.Trades[i]))));
        parts.Add((VillageTables.FaceFittings[^1], Plain(Fittings.BeastFace())));
        parts.Add((VillageTables.VampireFace, Plain(Fittings.Face(People.Vampire))));
        parts.AddRange(Signs.Concat(ItemFacts.All.Select(item => item.Picture)).Select(name => (name, Square(name))));

        var sheet = new Raster(256, 256);
        var cuts = new List<object>();
        var (x, y, row) = (0, 0, 0);
        foreach (var (name, picture) in parts.OrderByDescending(part => part.Picture.Height))
        {
            if (x + picture.Width > sheet.Width) (x, y, row) = (0, y + row + 1, 0);
            sheet.Draw(picture, x, y);
            cuts.Add(new { name, x, y, w = picture.Width, h = picture.Height });
            (x, row) = (x + picture.Width + 1, Math.Max(row, picture.Height));
        }
        if (y + row > sheet.Height) throw new InvalidOperationException("The fittings need a larger sheet.");
        Write(output, "Fittings", sheet);
        output.Text(Folder + "FittingsCuts.json", JsonSerializer.Serialize(new { cuts }));
    }

    /// An item in the middle of its 20 x 20.
    static Raster Square(string name)
    {
        var picture = new Raster(20, 20);
        picture.Draw(Fittings.Item(name), 10, 10);
        return picture;
    }

    static Raster Plain(Cel cel)
    {
        var picture = new Raster(cel.Width, cel.Height);
        picture.Draw(cel, cel.PivotX, cel.PivotY);
        return picture;
    }

    static void Write(Output output, string name, Raster picture)
    {
        using var bitmap = picture.ToBitmap();
        output.Picture(Folder + name + ".png", bitmap);
    }
}
