using System.Text.Json;
using SkiaSharp;

namespace Pelmora.Forge.Station;

/// Many drawings on one picture, and a list that says where each is and where it stands.
sealed class Sheet(int width)
{
    const int Gap = 2;

    readonly record struct Part(string Name, SKImage Picture, SKImage? Cloth, SKImage? Hat, SKRect Frame, SKPointI At);

    readonly List<Part> parts = [];
    int x, y, row;

    public void Add(string name, Cast cast) => Add(name, cast.Picture, cast.Cloth, cast.Frame, cast.Hat);

    /// <param name="frame">What the picture shows, in world units round its pivot.</param>
    public void Add(string name, SKImage picture, SKImage? cloth, SKRect frame, SKImage? hat = null)
    {
        if (x + picture.Width > width) (x, y, row) = (0, y + row + Gap, 0);
        parts.Add(new(name, picture, cloth, hat, frame, new(x, y)));
        (x, row) = (x + picture.Width + Gap, Math.Max(row, picture.Height));
    }

    public void Write(Output output, string path, bool cloth = false)
    {
        Write(output, path + ".png", part => part.Picture);
        if (cloth)
        {
            Write(output, path + "Cloth.png", part => part.Cloth);
            Write(output, path + "Hat.png", part => part.Hat);
        }
        output.Text(path + ".json", JsonSerializer.Serialize(new
        {
            pixelsPerUnit = parts[0].Picture.Width / parts[0].Frame.Width,
            sprites = parts.Select(part => new
            {
                name = part.Name, x = part.At.X, y = part.At.Y, width = part.Picture.Width, height = part.Picture.Height,
                pivotX = -part.Frame.Left / part.Frame.Width, pivotY = part.Frame.Bottom / part.Frame.Height,
            }),
        }));
    }

    void Write(Output output, string name, Func<Part, SKImage?> pick)
    {
        using var surface = SKSurface.Create(new SKImageInfo(width, y + row));
        foreach (var part in parts)
            if (pick(part) is { } picture) surface.Canvas.DrawImage(picture, part.At.X, part.At.Y, SKSamplingOptions.Default);
        using var spread = Edges.Spread(surface);
        output.Picture(name, spread);
    }
}
