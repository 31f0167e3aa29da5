using System.Text;
using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// Houses and things as triangles, for the plain view: it turns them itself. Their fronts show the drawing that stands for
/// the house everywhere else, and all other boards a piece of the joinery sheet.
sealed class Reliefs : Product
{
    const int SheetWidth = 512;

    /// The game counts places on the joinery sheet in such steps.
    const int Step = 96;

    /// So much of a pixel keeps the neighbours on the sheet away from an edge.
    const double Edge = 0.03;

    readonly Dictionary<string, (int X, int Y)> places = [];
    readonly List<(Cel Paint, int X, int Y)> joinery = [];
    int nextX, nextY, rowHeight;

    public override IEnumerable<string> Inputs => ["assets/village/*.txt"];

    public override void Make(Output output)
    {
        var solids = Houses.All.Concat(Things.All).Where(each => each.Surface != Surface.Walked).Select(each => (each.Name, (Solid[])[each.Build!()]))
            .Append(("Footbridge", Parts(Things.Footbridge()))).Append(("RepairBridge", Parts(Things.RepairBridge(true)))).ToList();
        using var bytes = new MemoryStream();
        using (var file = new BinaryWriter(bytes, Encoding.UTF8))
        {
            file.Write("QRN1"u8);
            file.Write(solids.Count);
            foreach (var (name, parts) in solids) Write(file, name, parts);
        }
        output.Bytes("QuarnFlat/Village/relief.bytes", bytes.ToArray());

        var sheet = new Raster(SheetWidth, nextY + rowHeight);
        foreach (var (paint, x, y) in joinery) sheet.Draw(paint, x + paint.PivotX, y + paint.PivotY);
        using var picture = sheet.ToBitmap();
        output.Picture("QuarnFlat/Village/joinery.png", picture);
    }

    static Solid[] Parts((Solid Deck, Solid NorthRail, Solid SouthRail) bridge) => [bridge.Deck, bridge.NorthRail, bridge.SouthRail];

    void Write(BinaryWriter file, string name, Solid[] parts)
    {
        var picture = parts[0].Seen(0);
        foreach (var part in parts.Skip(1)) picture.Stamp(part.Seen(0), picture.PivotX, picture.PivotY);
        var (box, faces) = (picture.Bounds(), parts.SelectMany(part => part.Faces()));
        // The foot point is the middle of this size, so that no place in the picture lies left of it.
        var (width, height) = (2 * Math.Max(-box.Left, box.Right), box.Bottom - box.Top);
        var corners = new List<(Spot At, double U, double V)>();
        foreach (var (paint, corner, right, up) in faces)
        {
            Spot At(int x, int y) => new(corner.X + x * right.X + y * up.X, corner.Y + x * right.Y + y * up.Y, corner.H + x * right.H + y * up.H);
            var shown = right == Boards.East && up == Boards.Up ? RowsShown(picture, paint, corner) : 0;
            if (shown > 0) Add(0, shown, (x, y) => (At(x, y).X + width / 2, height - At(x, y).H + At(x, y).Y));
            if (shown == paint.Height) continue;
            var (left, top) = PlaceOf(paint);
            Add(shown, paint.Height, (x, y) => (-left - (x == 0 ? Edge : x - Edge), top + paint.Height - (y == paint.Height ? y - Edge : y + Edge)));

            void Add(int low, int high, Func<int, int, (double, double)> place)
            {
                foreach (var (x, y) in ((int, int)[])[(0, low), (0, high), (paint.Width, high), (paint.Width, high), (paint.Width, low), (0, low)])
                {
                    var (u, v) = place(x, y);
                    corners.Add((At(x, y), u, v));
                }
            }
        }
        file.Write(name);
        file.Write((ushort)width);
        file.Write((ushort)height);
        file.Write(corners.Count);
        // The view looks down: what is high is near.
        foreach (var (at, u, v) in corners)
            foreach (var value in (double[])[at.X, at.Y, -at.H, u, v, 1]) file.Write((float)value);
    }

    /// How much of a board that faces the viewer the drawing shows, counted from its foot.
    static int RowsShown(Cel picture, Cel paint, Spot corner)
    {
        var (left, foot) = (picture.PivotX + (int)corner.X, picture.PivotY - 1 + (int)(corner.Y - corner.H));
        for (var row = 0; row < paint.Height; row++)
            for (var x = 0; x < paint.Width; x++)
                if (paint[x, paint.Height - 1 - row] is var ink && (ink == Ink.None || ink != picture[left + x, foot - row])) return row;
        return paint.Height;
    }

    /// Boards that look the same share a place.
    (int X, int Y) PlaceOf(Cel paint)
    {
        var look = new StringBuilder(paint.Width.ToString(System.Globalization.CultureInfo.InvariantCulture)).Append(' ');
        for (var y = 0; y < paint.Height; y++)
            for (var x = 0; x < paint.Width; x++) look.Append((char)paint[x, y]);
        if (places.TryGetValue(look.ToString(), out var known)) return known;
        if (nextX + paint.Width > SheetWidth) (nextX, nextY, rowHeight) = (0, nextY + rowHeight + 1, 0);
        joinery.Add((paint, nextX, nextY));
        var place = places[look.ToString()] = (nextX, nextY);
        nextX += paint.Width + 1;
        rowHeight = Math.Max(rowHeight, paint.Height);
        return place;
    }
}
