using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;

namespace Pelmora;

/// Pages with every picture that the build has made, each with its name.
static class DrawingPages
{
    const int Width = 1240, Height = 660, Gap = 12, Caption = 16, Small = 100, Enlarged = 3;

    public static IEnumerable<Page> All()
    {
        using var app = new App(new() { Arguments = ["--batch", "--no-graphics"] });
        var assets = Path.GetDirectoryName(app.Resources.Find("made", ".txt"))!;
        foreach (var folder in Directory.GetDirectories(assets, "*", SearchOption.AllDirectories).Order())
        {
            // A dash is in the names of what belongs to another picture: its lights, its depth.
            var files = Directory.GetFiles(folder, "*.png").Where(file => !Path.GetFileName(file).Contains('-')).Order();
            var number = 0;
            foreach (var page in Filled(files))
                yield return new($"{Path.GetRelativePath(assets, folder).Replace(Path.DirectorySeparatorChar, '-')}-{++number}", look => new PanelStage(look, root => Build(root, page)));
        }
    }

    /// As many pictures on each page as there is room for, row by row.
    static IEnumerable<List<Place>> Filled(IEnumerable<string> files)
    {
        var page = new List<Place>();
        var (x, y, row) = (0f, 0f, 0f);
        foreach (var file in files)
        {
            var texture = Texture.FromFile(() => File.OpenRead(file));
            var fitting = Math.Min(Width / (float)texture.Width, (Height - Caption) / (float)texture.Height);
            var scale = texture.Height < Small && fitting > Enlarged ? Enlarged : Math.Min(1, fitting);
            var (width, height) = (texture.Width * scale, texture.Height * scale + Caption);
            if (x + width > Width) (x, y, row) = (0, y + row + Gap, 0);
            if (y + height > Height)
            {
                yield return page;
                page = [];
                (x, y, row) = (0, 0, 0);
            }
            page.Add(new(file, x, y, width, height));
            (x, row) = (x + Math.Max(width, 80) + Gap, Math.Max(row, height));
        }
        if (page.Count > 0) yield return page;
    }

    static void Build(Element root, List<Place> page)
    {
        var sheet = new Element();
        (sheet.Style.Width, sheet.Style.Height, sheet.Style.BackgroundColor) = (Length.Percent(100), Length.Percent(100), new(0.35f, 0.38f, 0.36f));
        root.Add(sheet);
        foreach (var (file, x, y, width, height) in page)
        {
            var picture = Picture.Decode(File.ReadAllBytes(file));
            if (width > picture.Width) picture = Enlarge(picture);
            var drawing = new Element();
            (drawing.Style.Position, drawing.Style.Left, drawing.Style.Top) = (Position.Absolute, x + 20, y + 20);
            (drawing.Style.Width, drawing.Style.Height, drawing.Style.BackgroundImage) = (width, height - Caption, new Sprite(Texture.FromPicture(picture)));
            sheet.Add(drawing);
            var name = new Label(Path.GetFileNameWithoutExtension(file), "eyebrow");
            (name.Style.Position, name.Style.Left, name.Style.Top) = (Position.Absolute, x + 20, y + height + 20 - Caption);
            sheet.Add(name);
        }
    }

    /// Each dot stays sharp.
    static Picture Enlarge(Picture picture)
    {
        var (width, height) = (picture.Width * Enlarged, picture.Height * Enlarged);
        var pixels = new byte[width * height * 4];
        for (var i = 0; i < width * height; i++)
            picture.Pixels.AsSpan((i / width / Enlarged * picture.Width + i % width / Enlarged) * 4, 4).CopyTo(pixels.AsSpan(i * 4));
        return new(width, height, pixels);
    }

    sealed record Place(string File, float X, float Y, float Width, float Height);
}
